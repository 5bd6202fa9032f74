/*
 * Checks the wording of the remaining time on both sides of its limits.
 */
import { expect, it } from 'vitest'
import { describeRemainingTime } from './progress-texts'

/**
 * Gives the key's last part and the count, as in `secondsLeft 15`.
 */
const translate = (key: string, { count }: { count?: number } = {}) =>
  [key.split('.').at(-1), count].filter((part) => part !== undefined).join(' ')

it.each([
  [null, 'estimatingTime'],
  [11.9, 'fewSecondsLeft'],
  [12, 'secondsLeft 15'],
  [59, 'secondsLeft 60'],
  [60, 'minutesLeft 1'],
  [3540, 'minutesLeft 59'],
  [3541, 'hoursLeft 1'],
  [7201, 'hoursLeft 3'],
])('tells %s seconds as %s', (seconds, text) => {
  expect(describeRemainingTime(seconds, translate)).toBe(text)
})
