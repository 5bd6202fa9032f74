/*
 * Runs the grade clipboard against the real items store, registry and undo history. A timeline
 * with mixed effects, no effects and a locked track is filled, one grade is copied and pasted onto
 * three clips at once, and a single undo must bring the former effects back.
 */
import { expect, it } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { EffectEntry } from '@/document/records'
import { registerBuiltInEffects } from '../catalogue'
import { GradeClipboardStore } from './grade-clipboard'

// The clipboard tells colour effects by their registered category; without this call none would
// count as colour and nothing would be copied.
registerBuiltInEffects()

const effect = (id: string, gpuEffectType: string): EffectEntry => ({
  id,
  effect: { type: 'gpu-effect', gpuEffectType, params: {} },
})
const typesOf = (id: string) =>
  ItemsStore.getState()
    .itemById.get(id)!
    .effects?.map((entry) => entry.effect.gpuEffectType)

it('pastes a grade in the place of the old one, as one step', () => {
  fillTimeline({
    items: [
      makeClip('graded', 'V1', 0, 10, {
        effects: [effect('a', 'gpu-color-wheels'), effect('b', 'gpu-box-blur'), effect('c', 'gpu-levels')],
      }),
      makeClip('other', 'V1', 10, 20, {
        effects: [effect('d', 'gpu-box-blur'), effect('e', 'gpu-sepia'), effect('f', 'gpu-zoom-blur')],
      }),
      makeClip('plain', 'V1', 20, 30),
      makeClip('locked', 'V2', 0, 10),
    ],
    tracks: { V2: { locked: true } },
  })
  const { copyClipGrade, pasteClipGrade, hasClipGrade } = GradeClipboardStore.getState()
  copyClipGrade('graded')
  pasteClipGrade(['other', 'plain', 'locked'])
  // The sepia at index 1 gives way to the two colour effects, while both blurs keep their places.
  expect(typesOf('other')).toEqual(['gpu-box-blur', 'gpu-color-wheels', 'gpu-levels', 'gpu-zoom-blur'])
  expect(typesOf('plain')).toEqual(['gpu-color-wheels', 'gpu-levels'])
  // V2 is locked, so its clip takes no grade.
  expect(hasClipGrade(ItemsStore.getState().itemById.get('locked')!)).toBe(false)

  stepEditorHistory('undo')
  expect(typesOf('other')).toEqual(['gpu-box-blur', 'gpu-sepia', 'gpu-zoom-blur'])
})
