/*
 * Checks the arithmetic of two canvas drags and the cache of part boxes, without drawing anything.
 * The drag functions get a start, two pointer places and options, and return the changed values.
 * The cache is one shared object, so its two tests build on each other and must run in order.
 */
import { afterAll, describe, expect, it } from 'vitest'
import { partBoxCache } from '@/render/layers/part-box-cache'
import { effectShapeDrag } from './effect-shape-drag'
import { graphicPartDrag } from './graphic-part-drag'

describe('a part of a graphic', () => {
  const bounds = { x: 0, y: 0, width: 20, height: 20 }
  // A point on a circle about the middle of the box, (10, 10), with the angle in degrees.
  const at = (angle: number, reach = 100) => ({
    x: 10 + reach * Math.cos((angle * Math.PI) / 180),
    y: 10 + reach * Math.sin((angle * Math.PI) / 180),
  })

  // Steps are 15 degrees, so 7.6 rounds up to 15 and 7.4 down to 0. From 170 to -170 is 20 degrees
  // the short way, not -340. A reach of 10 stretched to 10,000 would be 1000 times and stops at
  // 50, while a start in the very middle gives no ratio, so the scale stays 1.
  it.each([
    ['turns in steps', 'rotate', at(0), at(7.6), true, { rotation: 15 }],
    ['stays below half a step', 'rotate', at(0), at(7.4), true, { rotation: 0 }],
    ['turns over the left', 'rotate', at(170), at(-170), false, { rotation: 20 }],
    ['grows no further than 50 times', 'scale', at(0, 10), at(0, 10_000), false, { scale: 50 }],
    ['never vanishes', 'scale', at(0, 10), at(0, 0), false, { scale: 0.01 }],
    ['keeps its size when taken by the middle', 'scale', at(0, 0), at(0, 50), false, { scale: 1 }],
    ['moves by whole pixels', 'move', { x: 0, y: 0 }, { x: 1.6, y: -3.2 }, false, { x: 2, y: -3 }],
  ] as const)('%s', (_, mode, from, to, isStepped, change) => {
    expect(graphicPartDrag(mode, bounds, {}, from, to, isStepped)).toEqual(change)
  })

  it('turns about where it was moved to', () => {
    // The part was moved by 100, so its middle is (110, 10): the pointer goes from straight below
    // it to straight left of it, a quarter turn.
    const from = { x: 110, y: 20 }
    expect(graphicPartDrag('rotate', bounds, { x: 100 }, from, { x: 100, y: 10 })).toEqual({ rotation: 90 })
  })
})

describe('a window of an effect', () => {
  const start = { shape: 'ellipse', centerX: 0.5, centerY: 0.5, sizeX: 0.5, sizeY: 0.5, rotation: 90 }
  const from = { x: 0.5, y: 0.75 }

  // At 90 degrees the east handle points down. A reach of 0.4 of the height is 0.2 of the width on
  // a frame twice as wide, and both halves make 0.4. North works the other way: 0.1 of the width
  // is 0.2 of the height, doubled to 0.4. For the turn, 90 plus a quarter turn is 180, kept as
  // -180.
  it.each([
    ['stretched along its own axes', 'east', { x: 0.5, y: 0.9 }, { sizeX: 0.4 }],
    ['and across them', 'north', { x: 0.6, y: 0.5 }, { sizeY: 0.4 }],
    ['moved', 'center', { x: 0.6, y: 0.75 }, { centerX: 0.6, centerY: 0.5 }],
    ['turned on as far as a half turn', 'rotation', { x: 0.25, y: 0.5 }, { rotation: -180 }],
  ] as const)('is %s on a wide frame', (_, handle, to, change) => {
    const shape = effectShapeDrag(handle, start, from, to, { aspect: 2, isStepped: false })
    for (const [key, value] of Object.entries(change)) expect(shape[key as 'sizeX']).toBeCloseTo(value)
  })
})

describe('the boxes of parts', () => {
  const box = (x: number) => [{ id: 'title', x, y: 0, width: 1, height: 1 }]
  let told = 0
  const stop = partBoxCache.subscribe(() => told++)
  afterAll(stop)

  it('are told when they change', () => {
    // The second box equals the first in content though it is a new array, so three calls tell the
    // listener twice.
    for (const x of [1, 1, 2]) partBoxCache.set('film:a', '0', box(x))
    expect(told).toBe(2)
    expect(partBoxCache.get('film', 'a', '0')).toEqual(box(2))
  })

  it('stay for the last 16 frames of the last 16 graphics', () => {
    // Frame 0 is still there from the test before; sixteen more push out just that one. Sixteen
    // other graphics then push out the whole of the first.
    for (let frame = 1; frame <= 16; frame++) partBoxCache.set('film:a', `${frame}`, box(frame))
    expect(partBoxCache.get('film', 'a', '0')).toBeUndefined()
    expect(partBoxCache.get('film', 'a', '1')).toBeDefined()
    for (let graphic = 1; graphic <= 16; graphic++) partBoxCache.set(`film:${graphic}`, '0', box(0))
    expect(partBoxCache.get('film', 'a', '16')).toBeUndefined()
  })
})
