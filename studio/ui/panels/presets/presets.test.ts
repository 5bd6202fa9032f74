import { beforeEach, expect, test, vi } from 'vitest'
import { findPreset } from '@/animation/presets/catalogue'
import { installNoticePresenter } from '@/base/notices'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { effectPreviewStage } from './effect-preview'
import { presetAppliedToast, presetUnavailableReason } from './preset-outcome'
import { presetPreviewStyle } from './preset-preview-style'
import { presetApplyOptions } from './preset-settings'
import { textPresetPose } from './text-preset-tiles'

const presetOf = (id: string) => findPreset(id).preset!
const nameKey = (key: string) => key
const told: string[] = []

beforeEach(() => {
  fillTimeline({ items: [] })
  told.length = 0
  installNoticePresenter(({ kind, title }) => told.push(`${kind} ${title}`))
})

test('the picture covers the stage of an effect preview', () => {
  const effects = [{ gpuEffectType: 'gpu-invert', params: {} }]
  const square = { width: 100, height: 100 }
  const { original, processed } = effectPreviewStage('plate', square, effects, { width: 320, height: 180 })
  expect(original.item.transform).toMatchObject({ width: 320, height: 320 })
  expect(original.item.effects).toBeUndefined()
  expect(processed.item.effects).toMatchObject([{ id: 'preview-0', effect: effects[0] }])
})

test.each([
  ['text:rise', [], 'editor.animatePresets.selectClipFirst'],
  ['text:rise', ['video'], 'presets.saved.textOnly'],
  ['motion:fade-in', ['video'], null],
  ['motion:fade-in', ['video', 'audio'], 'editor.animatePresets.incompatibleProperty'],
])('%s on %j is refused with %s', (id, types, reason) => {
  const clips = types.map((type) => makeClip(type, type === 'audio' ? 'A1' : 'V1', 0, 100))
  expect(presetUnavailableReason(presetOf(id), clips, nameKey)).toBe(reason)
})

test('the weightiest outcome is told', () => {
  const result = { itemId: 'a', presetId: 'p' }
  const applied = { ...result, status: 'applied', applicationId: 'x' } as const
  const skipped = (reason: 'no_room' | 'transition_region') =>
    ({ ...result, status: 'skipped', reason }) as const
  const translate = vi.fn(nameKey)
  presetAppliedToast([skipped('no_room'), skipped('transition_region')], 'Rise', translate)
  presetAppliedToast([{ ...applied, skippedParts: ['blur'], replaced: ['Pop'] }], 'Rise', translate)
  presetAppliedToast([{ ...applied, replaced: ['Pop', 'Pop'] }, skipped('no_room')], 'Rise', translate)
  expect(told).toEqual([
    'warning editor.animatePresets.transitionBlocked',
    'info presets.saved.leftOut',
    'success presets.saved.appliedReplacing',
  ])
  expect(translate).toHaveBeenLastCalledWith('presets.saved.appliedReplacing', {
    name: 'Rise',
    replaced: 'Pop',
  })
})

test('settings scale the length of a preset and leave what was not changed to it', () => {
  const rise = presetOf('text:rise')
  expect(presetApplyOptions(rise, { durationScale: 1, intensityScale: 1 })).toEqual({})
  expect(presetApplyOptions(rise, { durationScale: 2, intensityScale: 0.5, staggerFrames: 12 })).toEqual({
    durationFrames: 36,
    intensity: 0.5,
    staggerFrames: 12,
  })
})

test('a card that only fades has a ramp in place of outlines', () => {
  expect(presetPreviewStyle({ motion: 'enter', from: { opacity: 0 } })).toMatchObject({
    ghosts: null,
    ramp: 'in',
  })
  expect(presetPreviewStyle({ motion: 'exit', to: { x: -1, opacity: 0 } })).toMatchObject({
    ghosts: { near: { x: -0.5 } },
    variables: { '--mpv-to-x': '-100%', '--mpv-far-x': '-100%' },
    ramp: null,
  })
})

test('a sample text holds only what the preset gives it', () => {
  const pose = (id: string) => {
    const preset = presetOf(id)
    if (preset.library !== 'text' || 'entry' in preset) throw new Error(id)
    return textPresetPose(preset, 'Title', { width: 320, height: 180, fontSize: 40 }).item
  }
  expect(pose('text:rise')).toMatchObject({ textMotion: { in: { presetId: 'rise' } } })
  expect(pose('text:rise')).not.toHaveProperty('textAnimators')
  expect(pose('text:waterfall').textAnimators).toHaveLength(1)
})
