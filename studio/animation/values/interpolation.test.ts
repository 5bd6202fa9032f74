/*
 * Checks how keyed lanes turn into values between their keys: numbers, points on a path, colours
 * and switches. Two small builders make linear keys whose ids come from their frames, and the
 * cases hand such lists straight to the evaluators with a fallback and a frame rate. The rate
 * matters once speeds come in, because handles and speed graphs count units a second; at a rate of
 * 10, ten frames make one second.
 */
import { describe, expect, it } from 'vitest'
import type { Keyframe, VectorKeyframe } from '@/document/records'
import { parseOklchColor, parseRgbColor, srgbToOklab } from './color-mix'
import {
  evaluateLane,
  interpolateColorKeyframes,
  interpolateLane,
  retimeRovingKeys,
  sampleLaneSpeed,
  valueAtFrame,
} from './interpolation'

const key = (frame: number, value: number | string, fields: Partial<Keyframe> = {}): Keyframe => ({
  id: `k${frame}`,
  frame,
  value,
  easing: 'linear',
  ...fields,
})
const place = (
  frame: number,
  x: number,
  y: number,
  fields: Partial<VectorKeyframe> = {},
): VectorKeyframe => ({
  id: `v${frame}`,
  frame,
  value: { x, y },
  easing: 'linear',
  ...fields,
})

describe('number lanes', () => {
  const keys = [key(10, 0), key(20, 100, { easing: 'hold' }), key(30, 50)]

  it.each([
    [0, 0],
    [15, 50],
    [20, 100],
    [29.9, 100],
    [30, 50],
    [99, 50],
  ])('is right at frame %d', (frame, value) => {
    // The fallback 7 shows in no row, as it counts for an empty lane alone: frame 0 takes the
    // value of the first key and frame 99 that of the last. At 29.9 the hold still gives 100.
    expect(evaluateLane(keys, frame, 7, 30)).toBeCloseTo(value)
  })

  it('takes speed and influence from the two keys', () => {
    const slow = { influence: 50, speed: 0 }
    const flat = [key(0, 0, { temporalEase: { out: slow } }), key(10, 10, { temporalEase: { in: slow } })]
    expect(evaluateLane(flat, 5, 0, 10)).toBeCloseTo(5)
    // Speed 0 at both keys flattens the curve there: after a fifth of the time about 0.65 of the
    // 10 units are done, where an even move would have done 2.
    expect(evaluateLane(flat, 2, 0, 10)).toBeLessThan(1)
    // 10 units in a second is the average: any influence keeps the move even.
    const even = [
      key(0, 0, { temporalEase: { out: { influence: 80, speed: 10 } } }),
      key(10, 10, { temporalEase: { in: { influence: 10, speed: 10 } } }),
    ]
    expect(evaluateLane(even, 3, 0, 10)).toBeCloseTo(3)
  })
})

describe('positions', () => {
  it('travels a bent path at an even pace', () => {
    const bent = [
      place(0, 0, 0, { spatial: { outTangent: { x: 0, y: -100 } } }),
      place(100, 100, 0, { spatial: { inTangent: { x: 0, y: -100 } } }),
    ]
    const steps = Array.from({ length: 101 }, (_, frame) =>
      interpolateLane('position', bent, frame, { x: 0, y: 0 }, 30),
    )
    const lengths = steps
      .slice(1)
      .map((point, at) => Math.hypot(point.x - steps[at]!.x, point.y - steps[at]!.y))
    expect(steps[50]!.y).toBeCloseTo(-75, 0)
    // Stepping by the curve's own parameter would run twice as fast at the ends as in the middle;
    // going by length keeps the steps nearly equal.
    expect(Math.max(...lengths) / Math.min(...lengths)).toBeLessThan(1.05)
  })

  it('moves a roving run as one', () => {
    const keys = [place(0, 0, 0), place(10, 30, 0, { roving: true }), place(40, 40, 0)]
    // The way is 30 + 10 units, so at frame 20 half of the 40 are done. The roving key has three
    // quarters behind it and moves from its stored frame 10 to 30.
    expect(interpolateLane('position', keys, 20, { x: 0, y: 0 }, 30).x).toBeCloseTo(20)
    expect(retimeRovingKeys('position', keys, 30).map(({ frame }) => Math.round(frame))).toEqual([0, 30, 40])
  })

  it('hold until the next key, whatever speed that one is reached with', () => {
    const arriving = { temporalEase: { in: { influence: 50, speed: 9 } } }
    const keys = [place(0, 0, 0, { easing: 'hold' }), place(10, 30, 0, arriving)]
    // Positions take the path branch and scales the plain mix, and in both the hold must win over
    // the incoming handle.
    for (const property of ['position', 'scale'] as const) {
      const at = (frame: number) => interpolateLane(property, keys, frame, { x: 0, y: 0 }, 30).x
      expect([at(5), at(9.9), at(10)]).toEqual([0, 0, 30])
    }
  })

  it('samples each shared key of the speed graph once', () => {
    const speeds = sampleLaneSpeed('position', [place(0, 0, 0), place(10, 10, 0), place(20, 40, 0)], 10)
    // Two segments of 24 steps: 25 samples for the first, 24 for the second, which skips the key
    // they share.
    expect(speeds).toHaveLength(49)
    expect(speeds[5]!.speed).toBeCloseTo(10)
    expect(speeds[40]!.speed).toBeCloseTo(30)
  })

  it('samples very many keys no more often than a graph can show, and those in view alone', () => {
    const keys = Array.from({ length: 9000 }, (_, at) => place(at * 10, at * 5, 0))
    const all = sampleLaneSpeed('position', keys, 10)
    // So many keys cut the steps to 2 a segment and the segments to one in 30: 3 + 299 * 2 = 601
    // samples.
    expect(all.length).toBeLessThan(1000)
    expect(all.at(-1)!.frame).toBeGreaterThan(89_000)
    const inView = sampleLaneSpeed('position', keys, 10, { from: 1005, to: 1025 })
    // The range widens to the keys around it, so the curve reaches both edges of the view.
    expect([inView[0]!.frame, inView.at(-1)!.frame]).toEqual([1000, 1030])
    for (const { speed } of [...all, ...inView]) expect(speed).toBeCloseTo(5)
  })
})

describe('colours', () => {
  const keys = [key(0, '#ff0000'), key(10, '#0000ff80')]

  it('mixes by hue unless asked for sRGB', () => {
    expect(interpolateColorKeyframes(keys, 5, '')).toBe('#ba00c2c0')
    expect(interpolateColorKeyframes(keys, 5, '', 'srgb')).toBe('#800080c0')
    // White has hardly any hue of its own, so near the end the mix must be a pale red, not a tint
    // from some hue in between.
    expect(interpolateColorKeyframes([key(0, '#ffffff'), key(10, '#ff0000')], 9, '')).toMatch(/^#ff[3-6]/)
    expect(interpolateColorKeyframes([key(0, '#000', { easing: 'hold' }), key(10, '#fff')], 9, '')).toBe(
      '#000000',
    )
  })

  it('reads the notations of CSS', () => {
    expect(parseRgbColor('rgba(10, 20, 30, 0.5)')).toEqual({ r: 10, g: 20, b: 30, a: 127.5, hasAlpha: true })
    expect(parseRgbColor('RGB(10 20 30)')).toMatchObject({ a: 255, hasAlpha: false })
    expect(parseRgbColor('rgb(10, 20)')).toBeNull()
    expect(parseRgbColor('hsl(10, 20%, 30%)')).toBeNull()
    expect(parseOklchColor('oklch(62.8% 0.2577 29.23)')?.r).toBeCloseTo(255, 0)
    expect(srgbToOklab({ r: 255, g: 255, b: 255 }).l).toBeCloseTo(1, 4)
  })
})

it('reads a lane of any kind', () => {
  expect(valueAtFrame('opacity', [key(0, 0), key(10, 1)], 5, 1, 30)).toBe(0.5)
  expect(valueAtFrame('fillColor', [key(0, '#000000'), key(10, '#ffffff')], 0, '#123456', 30)).toBe('#000000')
  expect(valueAtFrame('position', [place(0, 1, 2)], 5, { x: 0, y: 0 }, 30)).toEqual({ x: 1, y: 2 })
  // Before its first key a switch shows the base, unlike a number lane, which takes the first
  // key's value there.
  const switched = [{ id: 'a', frame: 5, value: true }]
  expect([0, 5, 9].map((frame) => valueAtFrame('underline', switched, frame, false, 30))).toEqual([
    false,
    true,
    true,
  ])
})
