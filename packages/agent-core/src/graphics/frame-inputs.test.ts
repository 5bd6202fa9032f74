/*
 * Checks the limits on what a scene is given from outside: a background picture, timeline inputs,
 * changed parts and retimed beats. Each test starts from input that passes and then alters one
 * thing, so a refusal can be traced to a single rule.
 */
import { expect, it } from 'vitest'
import { graphicBackgroundFrameSchema, graphicFrameInputsSchema } from './frame-inputs'
import { graphicPartOverridesSchema, graphicRetimeSchema } from './parts'

it('takes a background of exactly one frame', () => {
  const check = (bytes: number) =>
    graphicBackgroundFrameSchema.safeParse({ width: 2, height: 2, data: new ArrayBuffer(bytes) }).error
      ?.issues
  // 2 × 2 pixels at 4 bytes each make 16; one byte fewer or more is refused.
  expect(check(16)).toBeUndefined()
  for (const bytes of [15, 17]) {
    expect(check(bytes)).toMatchObject([
      { path: [], message: 'A composition background must contain exactly one sRGB RGBA frame.' },
    ])
  }
})

it('bounds what a scene reads from the timeline', () => {
  const takes = (input: object) => graphicFrameInputsSchema.safeParse(input).success
  const track = { x: 0, y: 0, width: 1, height: 1, rotation: 0, opacity: 1 }
  const beats = { bpm: 120, beats: [0, 0.5], downbeats: [0] }
  const word = { id: 'w', text: 'Hi', start: 0, end: 1 }
  expect(takes({})).toBe(true)
  expect(takes({ track, beats, words: [word] })).toBe(true)
  // What remains after the filter was wrongly accepted. A tracked box needs its opacity, a tempo
  // must be above zero, and 20,001 words are one too many.
  expect(
    [
      { track: { ...track, opacity: 1.2 } },
      { track: { ...track, opacity: undefined } },
      { beats: { ...beats, bpm: 0 } },
      { words: Array(20_001).fill(word) },
    ].filter(takes),
  ).toEqual([])
})

it('bounds the changed parts', () => {
  const messages = (input: unknown) =>
    graphicPartOverridesSchema.safeParse(input).error?.issues.map(({ message }) => message)
  const parts = (count: number) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`part.${index}`, {}]))
  // Two named parts and 62 numbered ones reach the limit of 64 exactly.
  expect(messages({ _logo: { scale: 50, rotation: -3600 }, 'a:b-c.d': {}, ...parts(62) })).toBeUndefined()
  expect(messages(parts(65))).toEqual(['Override at most 64 parts.'])
  for (const input of [{ '1a': {} }, { a: { scale: 0 } }, { a: { color: '#fff' } }]) {
    // The input is passed along as text so that a failure in the loop tells which one it was.
    expect(messages(input), JSON.stringify(input)).toHaveLength(1)
  }
})

it('keeps retimed beats in their order', () => {
  const messages = (...moves: [number, number][]) =>
    graphicRetimeSchema
      .safeParse(moves.map(([from, to], index) => ({ id: `b${index}`, from, to })))
      .error?.issues.map(({ message }) => message)
  expect(messages([10, 20], [30, 40])).toBeUndefined()
  // Here the targets are equal, and in the next case the starting points are. Both must rise
  // strictly, so a tie in either is refused.
  expect(messages([10, 20], [30, 20])).toEqual(['Keep retimed beats in their order.'])
  expect(messages([10, 20], [10, 30])).toEqual(['Keep retimed beats in their order.'])
})
