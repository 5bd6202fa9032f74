/*
 * Checks that counters are written in each number style, read back from plain words, and fully
 * covered by the character list and the digit variants.
 */
import { expect, it } from 'vitest'
import type { TextCounter } from '@/document/records'
import { counterCharacters, counterFromText, counterText, counterTextVariants } from './counter'

// The last rows hold the edge cases: -0.004 rounds to zero and loses its minus, -999.6 rounds up
// into a new group with the minus after the prefix, NaN counts as 0, and 1e20 is held at 1e15.
it.each<[value: number, counter: TextCounter, text: string]>([
  [1234567.891, { decimals: 2 }, '1,234,567.89'],
  [1234567.891, { decimals: 2, numberStyle: 'de' }, '1.234.567,89'],
  [1234567.891, { decimals: 2, numberStyle: 'in' }, '12,34,567.89'],
  [1234567.891, { decimals: 2, grouping: false }, '1234567.89'],
  [1234.5, { decimals: 1, numberStyle: 'ch' }, '1’234.5'],
  [1234, { numberStyle: 'fa' }, '۱٬۲۳۴'],
  [-0.004, { decimals: 2 }, '0.00'],
  [-999.6, { prefix: '$', suffix: ' left' }, '$-1,000 left'],
  [Number.NaN, {}, '0'],
  [1e20, { grouping: false }, '1000000000000000'],
])('writes %d', (value, counter, text) => {
  expect(counterText(counter, value)).toBe(text)
})

// Defaults are left out of the result: no value for 0, and grouping only when a long number has no
// comma.
it.each<[text: string, counter: TextCounter]>([
  ['Only 1,299.50 dollars', { value: 1299.5, decimals: 2, prefix: 'Only ', suffix: ' dollars' }],
  ['25000', { value: 25000, grouping: false }],
  ['We sold 12, then more', { value: 12, prefix: 'We sold ', suffix: ', then more' }],
  ['-3%', { value: -3, suffix: '%' }],
  ['0 left', { suffix: ' left' }],
  ['no number', {}],
])('reads "%s"', (text, counter) => {
  expect(counterFromText(text)).toEqual(counter)
})

it('knows every letter that a counter can show', () => {
  const counter: TextCounter = { decimals: 1, numberStyle: 'ar', suffix: 'x' }
  const characters = counterCharacters(counter)
  // This number contains all ten digits, besides the minus, separators and decimal sign.
  for (const letter of counterText(counter, -9876543210.5)) expect(characters).toContain(letter)
  expect(counterTextVariants({ prefix: 'n ' }, 12)).toHaveLength(10)
  expect(counterTextVariants({ prefix: 'n ' }, 12)[8]).toBe('n 88')
})
