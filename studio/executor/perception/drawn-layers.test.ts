/*
 * Pins down how layers are found, placed, covered and timed, with small made-up views whose
 * expected numbers can be worked out by hand. The first group flattens a compound clip through
 * `drawnLayersAt`; the rest check opacity text, the cover of an ellipse, the outline of a path,
 * and motion read from keyframes.
 */
import { describe, expect, it } from 'vitest'
import type { ItemPatch } from '@/document/core/item-patch'
import type { ItemKeyframes } from '@/document/records'
import { makeComposition, makeLayer, makeView } from '../review-fixture'
import { coverShare } from './backdrops'
import { colourAlpha } from './css-colour'
import { drawnLayersAt } from './drawn-layers'
import { inspectLayers } from './inspected-layers'
import { isMovingAt, isRevealing, stillFrameOf } from './layer-motion'

const BOX = { x: 0, y: 0, width: 160, height: 90, rotation: 0 }

/**
 * The clip starts at frame 10 and shows a composition with one dot; the two opacities are set
 * apart so that their product can be checked.
 */
function nest(opacity: number, innerOpacity: number) {
  const dot = makeLayer('dot', 'shape', {
    transform: { x: -80, y: -45, width: 40, height: 20, rotation: 0, opacity: innerOpacity },
  })
  const clip = makeLayer('clip', 'composition', {
    compositionId: 'card',
    from: 10,
    transform: { ...BOX, opacity },
  })
  return makeView([clip, makeLayer('below', 'shape', { trackId: 'V2' })], {
    compositionById: new Map([['card', makeComposition('card', [dot])]]),
  })
}

describe('drawnLayersAt', () => {
  it('lays nested layers onto the canvas, as faint as their clip makes them', () => {
    const [below, dot, ...others] = drawnLayersAt(nest(0.5, 0.5), 20)
    expect(others).toEqual([])
    expect(below).toMatchObject({ item: { id: 'below' }, z: 1 })
    // The nested canvas lands on a box half its size, so 40 by 20 becomes 20 by 10. The opacity is
    // 0.5 × 0.5, and frame 20 is the dot's frame 10.
    expect(dot).toMatchObject({
      item: { id: 'dot', from: 10 },
      relativeFrame: 10,
      nested: { path: ['clip'], scope: 'card' },
      transform: { x: -40, y: -22.5, width: 20, height: 10, opacity: 0.25 },
    })
    // The clip's own z is 2, and its single layer gets 2 + 1/2 = 2.5.
    expect(dot!.z).toBeGreaterThan(2)
  })

  it('leaves out what can hardly be seen, and a composition inside itself', () => {
    // An opacity of exactly 0.01 is already dropped, which leaves only the layer below.
    expect(drawnLayersAt(nest(1, 0.01), 20)).toHaveLength(1)
    const again = makeLayer('again', 'composition', { compositionId: 'loop' })
    const loop = makeComposition('loop', [again, makeLayer('dot', 'shape')])
    const view = makeView([again], { compositionById: new Map([['loop', loop]]) })
    expect(drawnLayersAt(view, 0).map(({ item }) => item.id)).toEqual(['dot'])
  })
})

// In the four-digit form the last digit is doubled, so 8 is read as 88, which is 136.
it.each([
  ['#12345680', 128 / 255],
  ['#abc8', 136 / 255],
  ['rgba(1, 2, 3, 50%)', 0.5],
  ['rgb(1 2 3 / 0.25)', 0.25],
  ['rgb(1, 2, 3)', 1],
  ['Transparent', 0],
  ['', 1],
])('reads how opaque %j is', (colour, alpha) => {
  expect(colourAlpha(colour)).toBeCloseTo(alpha, 6)
})

it('counts the corners that an ellipse leaves free', () => {
  const bounds = { left: 0, top: 0, width: 100, height: 50 }
  expect(coverShare({ type: 'shape', shapeType: 'ellipse' }, bounds, bounds)).toBeCloseTo(Math.PI / 4, 6)
  const inner = { left: 40, top: 20, width: 20, height: 10 }
  expect(coverShare({ type: 'shape', shapeType: 'ellipse' }, bounds, inner)).toBe(1)
})

it('follows the line of a route, not its box', () => {
  const vertex = (x: number, y: number) => ({ position: [x, y], inHandle: [0, 0], outHandle: [0, 0] })
  const route = makeLayer('route', 'shape', {
    shapeType: 'path',
    pathClosed: false,
    pathVertices: [vertex(0, 0), vertex(1, 0), vertex(1, 1)],
  } as ItemPatch)
  const view = makeView([route])
  const [{ mark = [] } = {}] = inspectLayers(drawnLayersAt(view, 0), view, 0)
  // Allows one pixel of slack around each piece of the outline.
  const isNear = (x: number, y: number) =>
    mark.some(({ left, top, width, height }) => {
      return x >= left - 1 && x <= left + width + 1 && y >= top - 1 && y <= top + height + 1
    })
  // The line runs right along the top and then down the right side; (130, 100) lies inside the box
  // but off the line.
  expect([isNear(110, 65), isNear(160, 65), isNear(210, 110), isNear(130, 100)]).toEqual([
    true,
    true,
    true,
    false,
  ])
})

it('finds where a layer moves, rests and is still being revealed', () => {
  const lane = (property: string, values: [number, number][]) => ({
    property,
    keyframes: values.map(([frame, value]) => ({ id: `${frame}`, frame, value, easing: 'linear' as const })),
  })
  const x = lane('x', [
    [0, -500],
    [10, 0],
    [50, 0],
    [60, 500],
  ])
  const keyframes: ItemKeyframes = {
    itemId: 'a',
    properties: [
      x,
      lane('opacity', [
        [0, 0],
        [8, 1],
      ]),
    ],
  }
  expect([5, 30, 55].map((frame) => isMovingAt(keyframes, frame))).toEqual([true, false, true])
  // x rests from 10 to 50, and 30 is the middle of that rest.
  expect(stillFrameOf(keyframes, 60)).toBe(30)
  expect(
    stillFrameOf(
      {
        itemId: 'a',
        properties: [
          lane('x', [
            [0, 0],
            [60, 9],
          ]),
        ],
      },
      60,
    ),
  ).toBeUndefined()
  // The opacity reaches 1 at frame 8, so the reveal is over there.
  expect([4, 8].map((frame) => isRevealing(keyframes, frame, 30))).toEqual([true, false])
})
