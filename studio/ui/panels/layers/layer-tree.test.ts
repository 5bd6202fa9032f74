/*
 * Checks the shape, keys and routes of the built layer tree, including parents in a ring,
 * compositions that play themselves and very deep nesting. The helpers make small layer lists, and
 * a resolve function stands for the store of compositions.
 */
import { expect, test } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { TimelineItem, Track } from '@/document/records'
import { buildLayerTree, type LayerTreeNode } from './layer-tree'

/**
 * V2 has the lower order, so it becomes track 1 and its layers come before those of V1.
 */
const tracks = [
  { id: 'V2', order: 0 },
  { id: 'V1', order: 1 },
] as Track[]
const listOf = (...items: TimelineItem[]) => ({ items, tracks })
const under = (parentItemId: string) => ({ transformParent: { parentItemId } }) as Partial<TimelineItem>
const playing = (id: string, compositionId: string) =>
  makeClip(id, 'V1', 0, 30, { type: 'composition', compositionId })

const outline = (nodes: readonly LayerTreeNode[]): unknown[] =>
  nodes.map(({ item, children }) => (children.length > 0 ? [item.id, outline(children)] : item.id))

test('layers stand under their parents; rings of parents stay in the tree', () => {
  const tree = buildLayerTree(
    listOf(
      makeClip('shot', 'V1', 0, 30),
      makeClip('hand', 'V2', 0, 30, under('arm')),
      makeClip('arm', 'V1', 40, 30),
      makeClip('lost', 'V2', 50, 30, under('gone')),
      makeClip('a', 'V2', 60, 30, under('b')),
      makeClip('b', 'V2', 70, 30, under('a')),
    ),
  )
  // The hand moves under its arm although they lie on different tracks. The lost layer has a
  // parent that does not exist and stays at the top, as do a and b, which are parents of each
  // other.
  expect(outline(tree)).toEqual(['lost', 'a', 'b', 'shot', ['arm', ['hand']]])
  expect(tree.map(({ trackNumber }) => trackNumber)).toEqual([1, 1, 1, 2, 2])
})

test('a compound clip that plays itself further down unfolds once', () => {
  const compositions = new Map([
    ['card', listOf(playing('inner', 'badge'))],
    ['badge', listOf(playing('again', 'card'), makeClip('star', 'V2', 0, 30))],
  ])
  const resolve = (id: string) => compositions.get(id)
  const [first, second] = buildLayerTree(listOf(playing('x', 'card'), playing('y', 'card')), resolve)
  // The star lies on V2 and so comes before again. That one would play card, which is already on
  // the route, and therefore has no contents.
  const [star, again] = first!.contents[0]!.contents
  expect([star!.key, again!.contents]).toEqual(['x/inner/star', []])
  expect(second!.contents[0]!.contents[0]!.key).toBe('y/inner/star')
  expect(star!.route).toEqual([
    { compositionId: 'card', clipId: 'x' },
    { compositionId: 'badge', clipId: 'inner' },
  ])
})

test('compound clips in compound clips are built when they are unfolded', () => {
  const resolve = (id: string) => listOf(playing('a', `${id}a`), playing('b', `${id}b`))
  let [layer] = buildLayerTree(listOf(playing('clip', 'x')), resolve)
  // Each level holds two compound clips with new ids, so the guard against repeats never ends the
  // descent. Building everything at once would double the work 60 times; the loop opens only the
  // second clip of each level.
  for (let level = 0; level < 60; level++) [, layer] = layer!.contents
  expect(layer!.route).toHaveLength(60)
})
