/*
 * Runs the items store through its edits and checks both the records and the indexes derived from
 * them. A long random run compares the indexes with what the plain list gives. The other tests pin
 * which objects survive an edit, how trims treat neighbours and source frames, and that removal
 * reaches the selection. They share one global store, so they rely on the timeline being filled
 * anew before each test, with a at frames 0 to 50 and b at 100 to 150.
 */
import { beforeEach, expect, it } from 'vitest'
import { seededRandom } from '@/base/seeded-random'
import { splitClip } from './clip-pieces'
import { ItemsStore } from './items-store'
import { SelectionStore } from './selection-store'
import { fillTimeline, makeClip } from './timeline-fixture'

const store = () => ItemsStore.getState()
const byId = (id: string) => store().itemById.get(id)

beforeEach(() => {
  fillTimeline({ items: [makeClip('a', 'V1', 0, 50), makeClip('b', 'V1', 100, 150)] })
})

it('keeps its indexes in step through any row of edits', () => {
  // The fixed seed repeats the same edits on every run, so a failure can be reproduced.
  const random = seededRandom(7)
  const pick = (count: number) => Math.floor(random() * count)
  const anyId = () => store().items[pick(store().items.length)]?.id ?? ''
  for (let step = 0; step < 400; step++) {
    const from = pick(5000)
    const edits = [
      () => store()._addItem(makeClip(`new-${step}`, `V${pick(4)}`, from, from + 1 + pick(90))),
      () => store()._moveItem(anyId(), from, `V${pick(4)}`),
      () => store()._updateItem(anyId(), { durationInFrames: 1 + pick(200) }),
      () => {
        const item = store().itemById.get(anyId())
        // An id without an item, or a split that gives no pieces, leaves the store alone in this
        // step.
        const pieces = item && splitClip(item, from, 30)
        if (pieces) store()._putPieces([pieces])
      },
      () => step % 3 === 0 && store()._removeItems([anyId(), 'missing']),
    ]
    edits[pick(edits.length)]?.()
  }
  const { items, itemById, itemsByTrackId, maxItemEndFrame } = store()
  // Removal can run in one step of three at most, so the list grows and the checks below see a
  // well filled timeline.
  expect(items.length).toBeGreaterThan(70)
  expect(new Map(itemById)).toEqual(new Map(items.map((item) => [item.id, item])))
  expect(itemById.size).toBe(items.length)
  expect(maxItemEndFrame).toBe(Math.max(...items.map((item) => item.from + item.durationInFrames)))
  const listed = [...itemsByTrackId].flatMap(([trackId, list]) => {
    expect(list.map((item) => item.from)).toEqual(list.map((item) => item.from).sort((a, b) => a - b))
    expect(list.every((item) => item.trackId === trackId)).toBe(true)
    return list
  })
  expect(new Set(listed)).toEqual(new Set(items))
})

it('leaves records, lists and tracks that an edit does not touch', () => {
  store()._addItem(makeClip('c', 'V2', 0, 10))
  const before = store()
  store()._updateItems([
    ['a', { label: 'a' }],
    ['missing', { label: 'x' }],
  ])
  // Label a is already set and the other id is unknown, so no new state may be set at all.
  expect(store()).toBe(before)
  store()._updateItem('c', { label: 'named', mediaId: undefined })
  expect(byId('c')).toMatchObject({ label: 'named' })
  expect(byId('c')).not.toHaveProperty('mediaId')
  expect(store().itemsByTrackId.get('V1')).toBe(before.itemsByTrackId.get('V1'))
  expect(before.itemById.get('c')?.label).toBe('c')
})

it('stops a trim at the neighbour unless told otherwise and takes the source frame at the cut', () => {
  // b would start at 30, but a ends at 50, so -70 is cut to -50.
  store()._trimItemStart('b', -70)
  expect(byId('b')).toMatchObject({ from: 50, durationInFrames: 100, sourceStart: 50 })
  store()._trimItemEnd('a', 20, { skipAdjacentClamp: true })
  expect(byId('a')).toMatchObject({ durationInFrames: 70, sourceEnd: 70 })
  store()._trimItemStart('b', 10, { sourceFrame: 93 })
  expect(byId('b')).toMatchObject({ from: 60, sourceStart: 93 })
  store()._updateItem('b', { isReversed: true })
  // A reversed clip starts at the end of its source window. That end is exclusive, so 120 gives
  // 121 and sourceStart stays 93.
  store()._trimItemStart('b', 10, { sourceFrame: 120 })
  expect(byId('b')).toMatchObject({ from: 70, sourceStart: 93, sourceEnd: 121 })
})

it('leaves the size of a fitted layer to the canvas', () => {
  store()._updateItemTransform('a', {})
  expect(byId('a')).not.toHaveProperty('transform')
  store()._updateItemTransform('a', { x: 5 })
  expect(byId('a')?.transform).toEqual({ x: 5 })
})

it('takes removed items out of the selection', () => {
  SelectionStore.getState().selectItems(['b', 'a'])
  store()._removeItems(['a'])
  expect(SelectionStore.getState().selectedItemIds).toEqual(['b'])
})
