/*
 * Times three operations on lanes with very many keys: reading one value, reversing springs and
 * smoothing a noisy curve. The lanes are built once and shared by all rounds, and runAtOnce drives
 * the stepwise edits to their end within a round.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { bench } from 'vitest'
import { assistLaneInSteps } from '@/animation/drivers/keyframe-assistant'
import { interpolateLane } from '@/animation/values/interpolation'
import type { Keyframe, VectorKeyframe } from '@/document/records'

/** What a face followed for ten minutes writes. */
const track = Array.from({ length: 18_000 }, (_, frame): VectorKeyframe => {
  return { id: `k${frame}`, frame, value: { x: frame % 90, y: 0 }, easing: 'linear' }
})
/**
 * Values alternate between 0 and 1, so each spring has a way to go. The last key is at 399 * 30 =
 * 11,970, inside the reversed range of 12,000 frames.
 */
const springs = Array.from({ length: 400 }, (_, at): Keyframe => {
  return { id: `k${at}`, frame: at * 30, value: at % 2, easing: 'spring' }
})

let frame = 0

bench('read a position at a frame among 18,000 keys: aim 0.001 ms', () => {
  frame = (frame + 1) % 18_000
  interpolateLane('position', track, frame, { x: 0, y: 0 }, 30)
})

bench('play 400 springs backwards: aim 100 ms', () => {
  let count = 0
  const lane = { kind: 'scalar', property: 'rotation', keyframes: springs } as const
  const options = { fps: 30, newId: () => `new${count++}` }
  runAtOnce(assistLaneInSteps(lane, { from: 0, to: 12_000 }, { type: 'time-reverse' }, options))
})

/**
 * A slow wave of 100 up and down with a jitter of 0 to 2 on top; 9,000 keys six frames apart fill
 * 54,000 frames.
 */
const shaky = Array.from({ length: 9000 }, (_, at): Keyframe => {
  return { id: `k${at}`, frame: at * 6, value: 100 * Math.sin(at / 9) + (at % 3), easing: 'linear' }
})

bench('smooth 9,000 keys of half an hour: aim 1 s', () => {
  const lane = { kind: 'scalar', property: 'rotation', keyframes: shaky } as const
  const options = { fps: 30, newId: () => '' }
  runAtOnce(assistLaneInSteps(lane, { from: 0, to: 54_000 }, { type: 'smooth', tolerance: 1 }, options))
})
