/*
 * Tests the keyframe assistants on small lanes built by the helpers below. `run` drives the
 * stepwise assistant to its end in one go and gives its result, refusals included, while `keysOf`
 * unwraps the keys and throws on a refusal. Some tests compare exact keys; others evaluate the new
 * lane frame by frame, since the curve matters there and not which keys draw it.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { expect, it } from 'vitest'
import type { Keyframe, VectorKeyframe } from '@/document/records'
import type { Lane } from '../records'
import { evaluateLane, interpolateLane } from '../values/interpolation'
import { assistLaneInSteps, type KeyframeAssistant } from './keyframe-assistant'

/**
 * Counts on through the whole file, so new ids differ between runs and the tests compare frames
 * and values instead.
 */
let ids = 0
const options = { fps: 30, newId: () => `new-${++ids}` }
/**
 * The id comes from the frame, so keys of one lane need different frames to stay distinct.
 */
const key = (frame: number, value: number | string, more: Partial<Keyframe> = {}): Keyframe => ({
  id: `k${frame}`,
  frame,
  value,
  easing: 'linear',
  ...more,
})
const point = (frame: number, x: number, y: number, more: Partial<VectorKeyframe> = {}): VectorKeyframe => ({
  id: `p${frame}`,
  frame,
  value: { x, y },
  easing: 'linear',
  ...more,
})
const scalar = (...keyframes: Keyframe[]): Lane => ({ kind: 'scalar', property: 'rotation', keyframes })
const position = (...keyframes: VectorKeyframe[]): Lane => ({
  kind: 'vector',
  property: 'position',
  keyframes,
})
/**
 * The default range ends at frame 1000; a key beyond it is not worked on.
 */
const run = (lane: Lane, assistant: KeyframeAssistant, from = 0, to = 1000, more = {}) =>
  runAtOnce(assistLaneInSteps(lane, { from, to }, assistant, { ...options, ...more }))
const keysOf = (lane: Lane, assistant: KeyframeAssistant, from?: number, to?: number) => {
  const result = run(lane, assistant, from, to)
  if (!result.ok) throw new Error(result.reason)
  return result.keyframes
}

it('turns the keys of a range round within its frames', () => {
  // Frames are mirrored within 10 to 40, so the key at 20 moves to 10 + 40 - 20 = 30. The stretch
  // that eased in from 10 to 20 now runs from 30 to 40 and eases out.
  const result = run(scalar(key(10, 1, { easing: 'ease-in' }), key(20, 2), key(40, 3)), {
    type: 'time-reverse',
  })
  expect(result).toMatchObject({
    added: 0,
    keyframes: [
      { frame: 10, value: 3, easing: 'linear' },
      { frame: 30, value: 2, easing: 'ease-out' },
      { frame: 40, value: 1 },
    ],
  })
  // Colours have no distance to measure, so they are only mirrored, without a check of the curve.
  const colors = {
    kind: 'scalar',
    property: 'fillColor',
    keyframes: [key(0, '#000000'), key(9, '#ffffff')],
  } as Lane
  expect(run(colors, { type: 'time-reverse' })).toMatchObject({
    added: 0,
    keyframes: [{ value: '#ffffff' }, { value: '#000000' }],
  })
})

const handle = { influence: 60, speed: 20 }

it.each<[string, Lane]>([
  [
    'curves of all kinds',
    scalar(key(5, 0, { easing: 'ease-in-back' }), key(20, 9, { easing: 'ease-out-bounce' }), key(40, 2)),
  ],
  ['held values', scalar(key(0, 0), key(10, 5, { easing: 'hold' }), key(20, 9), key(30, 1))],
  [
    'held places',
    position(point(0, 0, 0), point(10, 50, 0, { easing: 'hold' }), point(20, 90, 0), point(30, 10, 0)),
  ],
  ['springs', scalar(key(0, 0, { easing: 'spring' }), key(30, 9))],
  [
    'speeds',
    scalar(
      key(0, 0, { temporalEase: { out: handle } }),
      key(30, 9, { temporalEase: { in: handle } }),
      key(50, 0),
    ),
  ],
  [
    'curved paths with roving keys',
    position(
      point(0, 0, 0, { easing: 'ease-in', spatial: { outTangent: { x: 0, y: 40 } } }),
      point(8, 60, 60, { roving: true }),
      point(30, 100, 0, { spatial: { inTangent: { x: 0, y: 40 } } }),
      point(50, 0, 0),
    ),
  ],
])('plays %s backwards, frame for frame', (_name, lane) => {
  // A number becomes a point with y 0, so one distance serves both kinds of lane.
  const valueAt = (keys: Lane['keyframes'], frame: number) =>
    lane.kind === 'scalar'
      ? { x: evaluateLane(keys as Keyframe[], frame, 0, 30), y: 0 }
      : interpolateLane('position', keys as VectorKeyframe[], frame, { x: 0, y: 0 }, 30)
  const reversed = keysOf(lane, { type: 'time-reverse' })
  const start = lane.keyframes[0]!.frame
  const end = lane.keyframes.at(-1)!.frame
  for (let frame = start; frame <= end; frame++) {
    // With keys from 5 to 40, frame 5 of the reversed lane must show what frame 40 showed.
    const exact = valueAt(lane.keyframes, start + end - frame)
    const shown = valueAt(reversed, frame)
    // Looser than the 0.001 by which the assistant lets a curve miss before it puts keys on the
    // frames.
    expect(Math.hypot(shown.x - exact.x, shown.y - exact.y), `frame ${frame}`).toBeLessThan(0.002)
  }
})

it('leaves out keys that a smooth curve does not need', () => {
  // The values 0, 5, 10, 15 and 20 lie on one straight line, so the two ends are enough.
  const line = [0, 10, 20, 30, 40].map((frame) => key(frame, frame / 2))
  expect(run(scalar(...line), { type: 'smooth', tolerance: 0.01 })).toMatchObject({
    removed: 3,
    keyframes: [{ frame: 0 }, { frame: 40 }],
  })
  const wave = Array.from({ length: 61 }, (_, frame) => key(frame, 50 * Math.sin(frame / 10)))
  const smooth = keysOf(scalar(...wave), { type: 'smooth', tolerance: 1 }) as Keyframe[]
  expect(smooth.length).toBeLessThan(15)
  for (const { frame, value } of wave) {
    // The tolerance of 1 with a little room for rounding.
    expect(Math.abs(evaluateLane(smooth, frame, 0, 30) - Number(value))).toBeLessThanOrEqual(1.001)
  }
  // Here the tolerance is a distance in the plane, not a difference of one number.
  const circle = Array.from({ length: 61 }, (_, frame) =>
    point(frame, 100 * Math.cos(frame / 10), 100 * Math.sin(frame / 10)),
  )
  expect(keysOf(position(...circle), { type: 'smooth', tolerance: 2 }).length).toBeLessThan(20)
})

it('adds keys that wander about the curve, the same for the same seed', () => {
  const wiggle = { type: 'wiggle', frequency: 2, magnitude: 10, seed: 5 } as const
  const lane = scalar(key(0, 95), key(60, 95))
  const keys = keysOf(lane, wiggle)
  // Two keys a second at 30 frames a second are 15 frames apart. The keys at 0 and 60 stay.
  expect(keys.map(({ frame }) => frame)).toEqual([0, 15, 30, 45, 60])
  expect(keysOf(lane, wiggle).map(({ value }) => value)).toEqual(keys.map(({ value }) => value))
  // Frame 30 is already taken, so only 15 and 45 are added to the three keys.
  expect(keysOf(scalar(key(0, 0), key(30, 1), key(60, 0)), wiggle)).toHaveLength(5)
  // Offsets of up to 1000 around 95 would leave the limits if they were not clamped.
  const held = run(lane, { ...wiggle, magnitude: 1000 }, 0, 60, { limits: [0, 100] })
  for (const { value } of held.ok ? held.keyframes : []) {
    expect(value).toBeGreaterThanOrEqual(0)
    expect(value).toBeLessThanOrEqual(100)
  }
  // Both axes start at 0 and get the same offset, so they stay equal.
  const together = keysOf(position(point(0, 0, 0), point(60, 0, 0)), { ...wiggle, dimensions: 'same' })
  for (const { value } of together as VectorKeyframe[]) expect(value.x).toBe(value.y)
})

it('scales by the same factor on every frame', () => {
  const scale = (...keyframes: VectorKeyframe[]): Lane => ({ kind: 'vector', property: 'scale', keyframes })
  const assistant = { type: 'exponential-scale' } as const
  // From 50 to 200 is a factor of 4 over two frames, so the middle is 50 * 4 ** 0.5 = 100, where a
  // straight line would give 125. The height does not change and keeps its 80.
  expect(run(scale(point(0, 50, 80), point(2, 200, 80)), assistant)).toMatchObject({
    added: 1,
    removed: 0,
    keyframes: [{}, { frame: 1, value: { x: 100, y: 80 } }, {}],
  })
  // No steady factor leads from 100 to -100.
  expect(run(scale(point(0, 100, 100), point(9, -100, 100)), assistant)).toEqual({
    ok: false,
    reason: 'scale-crosses-zero',
  })
})

// Refusals are checked in a fixed order, so each lane has to pass the checks before its own. The
// key at 2000 lies outside the default range and leaves one key, and a lane of two keys has none
// between its ends to drop.
it.each<[string, Lane, KeyframeAssistant]>([
  ['too-few-keys', scalar(key(0, 0), key(2000, 0)), { type: 'time-reverse' }],
  ['splits-roving', position(point(0, 0, 0, { roving: true }), point(9, 1, 0)), { type: 'time-reverse' }],
  ['not-numeric', scalar(key(0, '#000000'), key(9, '#ffffff')), { type: 'smooth', tolerance: 1 }],
  ['nothing-to-change', scalar(key(0, 0), key(9, 1)), { type: 'smooth', tolerance: 1 }],
  ['scale-only', scalar(key(0, 1), key(9, 2)), { type: 'exponential-scale' }],
])('refuses with %s', (reason, lane, assistant) => {
  expect(run(lane, assistant)).toEqual({ ok: false, reason })
})
