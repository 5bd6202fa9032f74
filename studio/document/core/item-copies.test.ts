/*
 * Checks that copies are tied to each other and no longer to their sources, through origins,
 * links, parents, landings and lowered tracks. New ids are not known beforehand, so the copies are
 * compared with one another.
 */
import { expect, it } from 'vitest'
import { copyItems } from './item-copies'
import type { ItemPatch } from './item-patch'
import { makeClip } from './timeline-fixture'

it('gives copies their own origin and links and leads their references to each other', () => {
  const parented = (parentItemId: string) =>
    ({ linkedGroupId: 'link', transformParent: { parentItemId } }) as ItemPatch
  // 100.4 is rounded to the whole frame 100.
  const at = (trackId: string) => ({ from: 100.4, trackId })
  const copies = copyItems(
    [
      makeClip('parent', 'V1', 0, 50, { linkedGroupId: 'link' }),
      makeClip('child', 'V2', 0, 50, { ...parented('parent'), originId: 'parent' }),
      makeClip('other', 'V3', 0, 50, parented('elsewhere')),
    ],
    [at('V1'), at('V2'), at('V3')],
  )
  const [parent, child, other] = copies
  expect(copies.map(({ trackId, from }) => [trackId, from])).toEqual([
    ['V1', 100],
    ['V2', 100],
    ['V3', 100],
  ])
  expect(child?.transformParent?.parentItemId).toBe(parent?.id)
  // `elsewhere` is not among the copied items, so the parent stays.
  expect(other?.transformParent?.parentItemId).toBe('elsewhere')
  // `child` names `parent` as its origin and `parent` is its own, so both copies share one new
  // origin.
  expect(parent?.originId).toBe(child?.originId)
  expect(parent?.originId).not.toBe('parent')
  expect(new Set(copies.map((copy) => copy.linkedGroupId)).size).toBe(1)
  expect(parent?.linkedGroupId).not.toBe('link')
})

it('lets a copied sound land with the copied layer, and a copied voice lower the copied tracks', () => {
  const alignedTo = { itemId: 'title', event: 'land', offsetFrames: 0, frame: 10 } as const
  const items = [
    makeClip('title', 'V1', 0, 50),
    makeClip('hit', 'A1', 10, 30, { alignedTo }),
    makeClip('voice', 'A2', 0, 50, { audioDucking: { duckOthersDb: -12, targetTrackIds: ['A1', 'A9'] } }),
  ]
  const places = [
    { from: 90, trackId: 'V1' },
    { from: 100, trackId: 'A3' },
    { from: 90, trackId: 'A4' },
  ]
  const [title, hit, voice] = copyItems(items, places)
  // Both items move by 90 frames, so the landing at 10 becomes 100 and the offset stays 0.
  expect(hit!.alignedTo).toEqual({ ...alignedTo, itemId: title!.id, frame: 100 })
  // A1 is followed to A3, where its item went; nothing was copied from A9, so it stays.
  expect(voice!.audioDucking!.targetTrackIds).toEqual(['A3', 'A9'])
  expect(copyItems([items[1]!], [places[1]!])[0]).not.toHaveProperty('alignedTo')
})
