import { describe, expect, test } from 'vitest'
import {
  fitGraphValueRange,
  type GraphPoint,
  graphCurveProgress,
  propertyValueRange,
  snapToTargets,
  temporalEaseHandlePosition,
  temporalHandleAt,
} from './graph-rules'

const point = (frame: number, value: number, x: number, y: number, more = {}): GraphPoint => ({
  x,
  y,
  keyframe: { id: `${frame}`, frame, value, easing: 'linear', ...more },
})

/** 100 units in one second: to the right and up by 100 px. */
const from = point(0, 0, 0, 100)
const to = point(30, 100, 100, 0)

describe('a speed handle', () => {
  test.each([
    ['at the average speed lies on the way to the neighbour', 50, 100, { x: 50, y: 50 }],
    ['at no speed lies level', 50, 0, { x: 50, y: 100 }],
    ['reaches no further than the neighbour', 200, 100, { x: 100, y: 0 }],
    ['keeps a little influence', 0, 100, { x: 0.1, y: 99.9 }],
  ])('%s', (_, influence, speed, expected) => {
    const place = temporalEaseHandlePosition(from, to, 'out', { influence, speed }, 30)
    expect(place.x).toBeCloseTo(expected.x)
    expect(place.y).toBeCloseTo(expected.y)
  })

  test('has the setting of the place that it is dragged to, on both sides', () => {
    for (const [side, own, other] of [
      ['out', from, to],
      ['in', to, from],
    ] as const) {
      const handle = { influence: 40, speed: 60 }
      const place = temporalEaseHandlePosition(own, other, side, handle, 30)
      const back = temporalHandleAt(place, own, other, 30)
      expect(back.influence).toBeCloseTo(40)
      expect(back.speed).toBeCloseTo(60)
    }
  })
})

test('a held value stays until the next key; a speed at either key shapes the way', () => {
  const held = point(0, 0, 0, 100, { easing: 'hold' })
  expect(graphCurveProgress(0.9, held, to, { type: 'hold' }, 30)).toBe(0)
  expect(graphCurveProgress(0.25, from, to, undefined, 30)).toBe(0.25)
  const resting = point(30, 100, 100, 0, { temporalEase: { in: { influence: 50, speed: 0 } } })
  expect(graphCurveProgress(0.75, from, resting, undefined, 30)).toBeGreaterThan(0.85)
})

test('snaps to the nearest target within reach, of two equal ones to the first', () => {
  expect(snapToTargets(10, [13, 8, 12], 4)).toEqual({ snapped: 8, didSnap: true })
  expect(snapToTargets(10, [20], 4)).toEqual({ snapped: 10, didSnap: false })
})

describe('the range of values', () => {
  const endless = { min: Number.NEGATIVE_INFINITY, max: Number.POSITIVE_INFINITY }

  test('comes from the property, and from what it shows where that has no end', () => {
    expect(propertyValueRange({ min: 0, max: 5 }, [50], { min: 0, max: 1 })).toEqual({ min: 0, max: 5 })
    expect(propertyValueRange(endless, [0, 100], { min: 0, max: 1 })).toEqual({ min: -12, max: 112 })
  })

  test('fits the keys with some room inside the bounds; equal keys get a twentieth around them', () => {
    const range = { min: 0, max: 100 }
    expect(fitGraphValueRange(range, [20, 70])).toEqual({ min: 14, max: 76 })
    expect(fitGraphValueRange(range, [0, 100])).toEqual(range)
    expect(fitGraphValueRange(range, [40, 40])).toEqual({ min: 35, max: 45 })
  })
})
