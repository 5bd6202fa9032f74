/*
 * Checks when a reversed clip is replaced by a copy that plays forward, and when it goes on
 * playing its own file backwards. Exports are checked through the render data of a whole
 * composition, previews by calling the swap directly.
 */
import { expect, it } from 'vitest'
import type { VideoItem } from '@/document/records'
import { makeComposition, makeKeys, makeSolid, makeTransition } from './frame-fixture'
import { buildCompositionRenderData } from './nested-compositions'
import { reversedClipOnCopy } from './reversed-copies'

const clip = makeSolid('clip', '', {
  type: 'video',
  mediaId: 'film',
  src: 'film',
  sourceStart: 10,
  sourceEnd: 70,
  sourceDuration: 200,
  isReversed: true,
  reverseConformSrc: 'copy',
}) as VideoItem

/**
 * The second item gives a transition its right clip.
 */
function exported(fields: Partial<VideoItem>, composition: Parameters<typeof makeComposition>[1] = {}) {
  const items = [{ ...clip, ...fields } as VideoItem, makeSolid('next', '', { from: 60 })]
  return buildCompositionRenderData(makeComposition(items, composition), 'export').itemsById.get('clip')
}

it('plays a reversed clip of an export forward from its copy', () => {
  const item = exported({})
  // The start moves from 10 to 0, since the copy begins with the clip's own first picture.
  expect(item).toMatchObject({ src: 'copy', sourceStart: 0, speed: 1 })
  expect([item?.isReversed, item?.mediaId]).toEqual([undefined, undefined])
})

// The table calls `exported` while the tests are being collected, before any of them runs.
it.each([
  ['has no copy', exported({ reverseConformSrc: undefined })],
  ['changes its speed', exported({}, { keyframes: [makeKeys('clip', { speedRamp: [[0, 2]] })] })],
  ['shows more under a transition', exported({}, { transitions: [makeTransition('clip', 'next')] })],
  ['was analysed', exported({ depth: { mode: 'matte' } as VideoItem['depth'] })],
])('plays its own file backwards when it %s', (_, item) => {
  expect(item).toMatchObject({ src: 'film', isReversed: true })
})

it('previews under a transition from a copy of the whole source alone', () => {
  // The length equals `sourceDuration`, so the two cases differ in `isWhole` alone.
  const fields = { reverseConformPreviewSrc: 'small', reverseConformPreviewSourceDuration: 200 }
  const shown = (isWhole: boolean) =>
    reversedClipOnCopy({ ...clip, ...fields, reverseConformPreviewIsSourceLevel: isWhole } as VideoItem, {
      fps: 30,
      isJoined: true,
      mode: 'preview',
      useProxy: true,
    })
  expect([shown(true).src, shown(false).src]).toEqual(['small', 'film'])
})
