/*
 * Tests the search for loops and for the layers that others need, mostly on one small scene that
 * the tests share and only read. In it d hangs under c and c under b, a takes its x from b by a
 * link, and e turns towards c and reads the opacity of a in an expression. The camera stands
 * apart, with nothing that names it.
 */
import { describe, expect, it } from 'vitest'
import type { ItemKeyframes, LayerBehaviour, TimelineItem } from '@/document/records'
import { makeContext, makeKeyframes, makeLayer } from '../values/layer-fixture'
import {
  dependsThroughParentsOrLinks,
  diagnoseAnimationGraph,
  drivesTransformElsewhere,
  findLinkCycle,
  isParentedTo,
  renderDependencyIds,
} from './dependencies'

const link = (targetProperty: string, sourceItemId: string, sourceProperty: string) => ({
  type: 'link' as const,
  targetProperty,
  sourceItemId,
  sourceProperty,
  enabled: true,
  timeOffsetFrames: 0,
})
const under = (id: string, parentItemId: string) =>
  makeLayer(id, {}, { transformParent: { parentItemId } as TimelineItem['transformParent'] })
const lookAt = {
  id: 'b',
  type: 'look-at',
  targetProperty: 'rotation',
  enabled: true,
  sourceItemId: 'c',
  angleOffset: 0,
}

const items = [
  makeLayer('a'),
  makeLayer('b'),
  under('c', 'b'),
  under('d', 'c'),
  makeLayer('e'),
  makeLayer('cam', {}, { type: 'camera' }),
]
const keyframes: ItemKeyframes[] = [
  makeKeyframes('a', {}, { propertyLinks: [link('x', 'b', 'x')] }),
  makeKeyframes(
    'e',
    {},
    {
      behaviours: [lookAt as LayerBehaviour],
      expressions: [
        { type: 'expression', targetProperty: 'opacity', source: 'prop("a", "opacity")', enabled: true },
      ],
    },
  ),
]
const { getItem, getKeyframes } = makeContext(items, keyframes)

describe('loops', () => {
  it('are found before a link closes them, number by number', () => {
    // a/x already reads b/x, so letting b/x read a/x closes a loop. The third case is free because
    // a/y reads nothing.
    expect(findLinkCycle('b', 'x', 'a', 'x', keyframes)).toEqual(['b', 'a', 'b'])
    expect(findLinkCycle('b', 'position', 'a', 'position', keyframes)).toEqual(['b', 'a', 'b'])
    expect(findLinkCycle('b', 'x', 'a', 'y', keyframes)).toBeNull()
    expect(findLinkCycle('a', 'x', 'a', 'x', keyframes)).toEqual(['a', 'a'])
  })

  it('count through parents as well', () => {
    const depends = (item: string, other: string) =>
      dependsThroughParentsOrLinks(item, other, getItem, getKeyframes)
    // The search starts at the second layer and must reach the first: d gets to b through c, a by
    // its link, and e by way of c. From b nothing leads on to d.
    expect([depends('b', 'd'), depends('b', 'a'), depends('b', 'e'), depends('d', 'b')]).toEqual([
      true,
      true,
      true,
      false,
    ])
    expect([isParentedTo('d', 'b', getItem), isParentedTo('b', 'd', getItem)]).toEqual([true, false])
    expect(drivesTransformElsewhere('a', 'b', getItem, getKeyframes)).toBe(true)
    expect(drivesTransformElsewhere('b', 'a', getItem, getKeyframes)).toBe(false)
  })
})

it('diagnoses drivers that loop or lost what they read', () => {
  const looping = makeKeyframes('b', {}, { propertyLinks: [link('x', 'a', 'x'), link('y', 'gone', 'y')] })
  // Both ends of the loop are reported, each for its own property, while b/y only reads a layer
  // that is gone.
  const found = diagnoseAnimationGraph([keyframes[0]!, looping], (id) => id !== 'gone', items)
  expect(found.map(({ itemId, property, code }) => [itemId, property, code])).toEqual([
    ['a', 'x', 'dependency_cycle'],
    ['b', 'x', 'dependency_cycle'],
    ['b', 'y', 'missing_reference'],
  ])
})

it('names all that a layer needs to be drawn alone', () => {
  // e itself names c and a; b comes in behind them, as the parent of c and the source of a.
  // Nothing on the way reads d.
  expect(renderDependencyIds(items, keyframes, ['e'], 0).sort()).toEqual(['a', 'b', 'c'])
  const solid = { ...items[4]!, threeD: true } as TimelineItem
  // No driver names the camera; it is needed only because the chosen layer is three-dimensional.
  expect(renderDependencyIds([solid, items[5]!], [], ['e'], 0)).toEqual(['cam'])
})
