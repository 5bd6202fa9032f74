/*
 * Feeds `assembleMemory` a bank whose rows each hold one repeated value, so the first value of a
 * row tells which memory, age or pointer ended up there.
 */
import { expect, test } from 'vitest'
import { assembleMemory } from './memory-bank'

const rowOf = (value: number) => new Float32Array(64).fill(value)
/**
 * Positions stay at 0.1 or less, so rounding down the sum with the encoding leaves the age.
 */
const memoryOf = (value: number) => ({ tokens: rowOf(value), positions: rowOf(value / 1000) })
const bank = {
  prompt: memoryOf(100),
  temporal: Array.from({ length: 7 }, (_, age) => new Array<number>(64).fill(age)),
  tokensPerFrame: 1,
  pointers: [new Float32Array(256).fill(7), new Float32Array(256).fill(8)],
  slots: [0, 1, 5],
  slotPositions: [1, 2, 3].map((value) => new Array<number>(64).fill(value)),
}

test.each([
  [[], [100, 100, 100, 100, 100, 100, 100], [6, 6, 6, 6, 6, 6, 6]],
  [
    [1, 2],
    [100, 2, 1, 2, 2, 2, 2],
    [6, 0, 1, 0, 0, 0, 0],
  ],
  [
    [1, 2, 3, 4, 5, 6, 7],
    [100, 7, 6, 5, 4, 3, 2],
    [6, 0, 1, 2, 3, 4, 5],
  ],
])('after the frames %j the model reads %j', (recent, tokens, ages) => {
  const { memory, positions, rows } = assembleMemory({ ...bank, recent: recent.map(memoryOf) })
  const first = (values: Float32Array, row: number) => values[row * 64]!
  expect(rows).toBe(7 + 12)
  expect(tokens.map((_, row) => first(memory, row))).toEqual(tokens)
  expect(ages.map((_, row) => Math.floor(first(positions, row)))).toEqual(ages)
  // Pointers begin at rows 7, 11 and 15, four rows each; slot 5 is past the two pointers and reads
  // the last, 8.
  const slots = [7, 11, 15, 18].map((row) => [first(memory, row), first(positions, row)])
  expect(slots).toEqual([
    [7, 1],
    [8, 2],
    [8, 3],
    [8, 3],
  ])
})
