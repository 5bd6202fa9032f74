/*
 * Pins down which easings the keyframe schema takes and what a caller is told about the others.
 * Accepted values must come back as they were sent; refused ones are run through
 * `tellSchemaIssues`, and the wording is compared in order.
 */
import { expect, it } from 'vitest'
import { tellSchemaIssues } from '../wording/issues'
import { easing } from './keyframes'

it.each([
  'ease-out-back',
  'none',
  'strong.in',
  'back.out(1.7)',
  { cubicBezier: [0.5, -0.8, 0.5, 1.8] },
  { easing: 'ease-out-back', overshoot: 3, period: undefined },
  { easing: 'steps', count: 101, jump: 'none' },
  { easing: 'custom', points: [{ x: 0.5, y: -3, in: { x: -0.1, y: 0 } }] },
  { easing: 'cubic-bezier' },
])('takes the easing %j', (value) => {
  // `toEqual` ignores keys that are undefined, so the row with `period: undefined` passes whether
  // or not parsing keeps that key.
  expect(easing.parse(value)).toEqual(value)
})

it.each([
  ['power1.InOut', ['Unknown easing; did you mean "power1.inOut"?']],
  ['bounce', ['Unknown easing.']],
  [{ cubicBezier: [1.2, 0, 0.5, 1] }, ['cubicBezier x control points must be between 0 and 1.']],
  [
    { cubicBezier: [0.2, 0] },
    ['takes at least 4 items; got 2 items.', 'cubicBezier x control points must be between 0 and 1.'],
  ],
  [{ cubicBezier: [0.2, 0, 0.5] }, ['takes at least 4 items; got 3 items.']],
  [
    { easing: 'ease-out-back', overshoot: 1, count: 3, mass: 1 },
    ['count is not a parameter for ease-out-back.', 'mass is not a parameter for ease-out-back.'],
  ],
  [{ easing: 'spring', mass: 0 }, ['takes at least 0.1; got 0.']],
])('tells what is wrong with the easing %j', (input, messages) => {
  // A value that parses gives an empty list, which then fails against the expected messages. The
  // field name in backticks at the head of a message is cut off before comparing.
  const issues = easing.safeParse(input).error?.issues ?? []
  const told = tellSchemaIssues(issues, { schema: easing, input })
  expect(told.map(({ message }) => message.replace(/^`\w+`:? /, ''))).toEqual(messages)
})
