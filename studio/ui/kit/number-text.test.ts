/*
 * Checks that numbers can be typed in many ways, and written and read back in the interface
 * language. The installed translator decides which mark parts the decimals, so the test that
 * speaks German puts English back for the next one.
 */
import { expect, test } from 'vitest'
import { installTranslator } from '@/base/translate'
import { formatDecimals, formatNumber, parseNumber, roundForStep } from './number-text'

test.each([
  [' −12,5 ', '', -12.5],
  ['50 %', '%', 50],
  ['12px', 'px', 12],
  ['.5', '', 0.5],
  ['', '', null],
  ['%', '%', null],
  ['1 2', '', null],
  ['Infinity', '', null],
  ['８０．５', '', 80.5],
  ['ー３。５', '', -3.5],
  ['٣٫٥', '', 3.5],
  ['1,100', '', 1100],
  ['1\u202f100,5', '', 1100.5],
  ['0,125', '', 0.125],
  ['1.234,5', '', 1234.5],
  ['1,234,567.8', '', 1234567.8],
])('"%s" with the unit "%s" is %j', (text, unit, value) => {
  expect(parseNumber(text, unit)).toBe(value)
})

test('are written as the interface language writes them, and read back', () => {
  installTranslator({ translate: () => undefined, language: () => 'de', onChange: () => () => {} })
  expect([formatNumber(0.9, 0.1), formatNumber(-1234.5, 0.1), formatDecimals(2, 2)]).toEqual([
    '0,9',
    '−1234,5',
    '2,00',
  ])
  // In German the point groups: "1.100" is 1100, but "1.5" lacks three digits behind the mark and
  // "0.125" begins with zero, so both stay decimals.
  expect(['−1234,5', '1.100', '1.5', '1,125', '0.125'].map((text) => parseNumber(text))).toEqual([
    -1234.5, 1100, 1.5, 1.125, 0.125,
  ])
  installTranslator({ translate: () => undefined, language: () => 'en', onChange: () => () => {} })
})

test('numbers carry no binary noise and no negative zero', () => {
  expect(formatNumber(-412, 1)).toBe('−412')
  expect(formatNumber(0.1 + 0.2, 0.01)).toBe('0.3')
  expect(formatNumber(33.33333, 1)).toBe('33.33')
  // `toFixed(2)` makes "-0.00" of it, which reads as -0; `|| 0` turns that into 0.
  expect(Object.is(roundForStep(-0.0001, 1), 0)).toBe(true)
  // The step is written "1e-5", so it has five decimals and six are kept.
  expect(roundForStep(0.00012, 1e-5)).toBe(0.00012)
})
