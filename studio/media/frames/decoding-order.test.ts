/*
 * Checks in which order the times of a scrub are decoded, and which neighbours of a frame are
 * kept. The cases are written in frame numbers, which `orderOf` turns into seconds and back.
 */
import { expect, it } from 'vitest'
import { inDecodingOrder } from './decoding-order'
import { framesAround } from './frames-around'

/**
 * A power of two, so the divisions are exact and a stretch of 16 frames is exactly half a second,
 * with bounds at multiples of 16.
 */
const FPS = 32
const row = (first: number, last: number) =>
  Array.from({ length: Math.abs(last - first) + 1 }, (_, at) => first + Math.sign(last - first) * at)
const orderOf = (frames: readonly number[], goesOn = true) =>
  inDecodingOrder(
    frames.map((frame) => frame / FPS),
    goesOn,
  ).map((time) => time * FPS)

it('decodes backwards in stretches whose bounds stay while the playhead moves', () => {
  expect(orderOf(row(5, 20))).toEqual(row(5, 20))
  // The frames 37 to 47 belong to the stretch that starts at 32. It is held back, since 36 to 32
  // may still follow.
  expect(orderOf(row(70, 37))).toEqual([...row(64, 70), ...row(48, 63)])
  expect(orderOf(row(66, 33))).toEqual([...row(64, 66), ...row(48, 63)])
  expect(orderOf(row(47, 14))).toEqual([...row(32, 47), ...row(16, 31)])
  // All of them lie between 16 and 31, so the only stretch is also the last and nothing is due
  // yet.
  expect(orderOf(row(30, 20))).toEqual([])
  expect(orderOf(row(33, 0), false)).toEqual([32, 33, ...row(16, 31), ...row(0, 15)])
})

it.each([
  ['nowhere', [], [], []],
  ['forward', [11, 9], [9], [11]],
  ['forward, fast', [11, 16, 9], [9], [11, 12, 13]],
  ['backward', [9, 11], row(2, 9), []],
])('keeps what a decoder passes beside a frame when a scrub goes %s', (_, lookahead, before, after) => {
  const frames = framesAround(10, lookahead, 1280 * 720 * 4)
  expect(frames).toEqual({ before, after })
  const large = framesAround(10, lookahead, 7680 * 4320 * 4)
  expect(large.before).toEqual(before.slice(-1))
})

it.each([
  ['close to the key frame', 6, 1280, 8],
  ['far from it', 60, 1280, 30],
  ['of large frames', 60, 3840, 6],
])('keeps half of the way where a backward scrub goes on, %s', (_, passed, width, count) => {
  const { before } = framesAround(100, [99, 101], ((width * width * 9) / 16) * 4, passed)
  expect(before).toEqual(row(100 - count, 99))
})
