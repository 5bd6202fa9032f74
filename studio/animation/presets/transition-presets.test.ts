/*
 * Tests the transition presets against the real catalogue and store, from the list of looks to the
 * transition that ends up at a cut. The length is checked alone with a made-up range, then
 * applying is checked on small timelines filled for each case. Calls within one case build on each
 * other, since the store keeps the transition that the call before it left.
 */
import { expect, it } from 'vitest'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { TransitionsStore } from '@/document/core/transitions-store'
import { findTransitionPreset, listPresets } from './catalogue'
import { applyTransitionPreset, clampPresetDuration } from './transition-presets'

it('offers only looks that their styles can draw', () => {
  for (const { id, presentation, direction, parameters } of listPresets({ library: 'transition' })) {
    const definition = transitionDefinition(presentation)!
    expect(definition, id).toBeDefined()
    if (direction) expect(definition.directions, id).toContain(direction)
    // A style without parameters gives an empty list, so a preset that sets one for it fails here.
    const known = definition.parameters?.map(({ key }) => key) ?? []
    expect(known, id).toEqual(expect.arrayContaining(Object.keys(parameters ?? {})))
  }
})

// The preset asks for 0.5 s × 30 = 15 frames. Handles of 8 win even over the minimum of 10.
it.each([
  [{}, 15, false],
  [{ handleFrames: 8 }, 8, true],
  [{ durationFrames: 200 }, 60, true],
  [{ durationFrames: 3 }, 10, true],
])('holds a length of %j to %i frames', (options, durationInFrames, clamped) => {
  const preset = { ...findTransitionPreset('transition:whip-push')!, durationSeconds: 0.5 }
  // Without directions in the style, the preset's own direction must be dropped.
  const definition = {
    ...transitionDefinition('slide')!,
    minDuration: 10,
    maxDuration: 60,
    hasDirection: false,
  }
  const result = clampPresetDuration(preset, definition, { fps: 30, ...options })
  expect(result).toMatchObject({ clamped, patch: { durationInFrames, direction: undefined } })
})

it('adds a transition at a cut, then only restyles it', () => {
  // Clips a and b meet at frame 200, while c starts at 400 and so shares no cut with a.
  fillTimeline({
    items: [makeClip('a', 'V1', 100, 200), makeClip('b', 'V1', 200, 300), makeClip('c', 'V1', 400, 500)],
  })
  const apply = (rightClipId: string, presetId: string) =>
    applyTransitionPreset({ leftClipId: 'a', rightClipId, presetId }, 30)
  expect(apply('b', 'transition:whip-push')).toMatchObject({
    status: 'applied',
    durationInFrames: 12,
    replaced: false,
  })
  // The second look brings its own length too; its 36 frames fit the clips, so nothing is clamped.
  expect(apply('b', 'transition:dip-to-black')).toMatchObject({ replaced: true, clamped: false })
  expect(TransitionsStore.getState().transitions).toMatchObject([
    { leftClipId: 'a', presentation: 'dipToColorDissolve', properties: { color: '#000000' } },
  ])
  // The key itself must be gone, so that the direction of the earlier slide does not linger.
  expect(TransitionsStore.getState().transitions[0]).not.toHaveProperty('direction')
  expect(apply('c', 'transition:whip-push').status).toBe('skipped')
  expect(apply('b', 'transition:none')).toMatchObject({ reason: 'unknown_preset' })
})

it('stands beside a cut whose one clip has no footage left there', () => {
  // At the cut, a has 200 unused source frames after its end, while b starts at its very first
  // frame.
  const film = { sourceDuration: 300, sourceFps: 30 }
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, { ...film, sourceStart: 0, sourceEnd: 100 }),
      makeClip('b', 'V1', 100, 200, { ...film, sourceStart: 0, sourceEnd: 100 }),
    ],
  })
  const request = { leftClipId: 'a', rightClipId: 'b', presetId: 'transition:soft-dissolve' }
  expect(applyTransitionPreset(request, 30)).toMatchObject({ durationInFrames: 30, clamped: false })
  // A share of 0 lays the whole second after the cut, where only a needs spare footage.
  expect(TransitionsStore.getState().transitions).toMatchObject([{ alignment: 0 }])
})
