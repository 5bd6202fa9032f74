/*
 * Pins down what telemetry may carry, by running sample texts and event fields through the two
 * scrubbers and the schema filter. The tables pair each input with its exact output, near misses
 * included, so a loosened or tightened pattern shows up as a changed string.
 */
import { describe, expect, test } from 'vitest'
import { filterEventFields, redactTelemetryMessage, scrubTelemetryText } from './diagnostics'

// The last two rows mark the edges of the long id rule: outer dashes stay outside the placeholder,
// and a long word without a digit is kept.
test.each([
  ['Mail ada@example.org about https://x.org/a?b=1 in 3.5 s', 'Mail <email> about <url> in <n> s'],
  ['Cannot read "holiday.mp4" of 9b2f0c1a-1111-4222-8333-444455556666', 'Cannot read <str> of <id>'],
  ['Run abcdefgh12345678ijkl failed', 'Run <id> failed'],
  ['--abcdefgh-12345678-- failed', '--<id>-- failed'],
  ['averyveryverylongword failed', 'averyveryverylongword failed'],
])('the message "%s" is reported as "%s"', (message, reported) => {
  expect(redactTelemetryMessage(message)).toBe(reported)
})

// Hex counts as a token from 32 digits on, so the row with 31 comes back unchanged.
describe('free texts lose what is personal and keep where it happened', () => {
  test.each([
    ['at file:///Users/ada/app/editor.js:10:3', 'at <path>/editor.js:10:3'],
    ['open /Users/ada/film.mov:12 failed', 'open <path>:12 failed'],
    ['open C:\\Users\\ada\\film.mov (busy)', 'open <path> (busy)'],
    ['GET https://x.org/a/b?token=1#c ok', 'GET https://x.org/a/b ok'],
    ['authorization: bearer abc.def~1', 'authorization: bearer <token>'],
    ['0123456789abcdef0123456789abcdef', '<hex>'],
    ['0123456789abcdef0123456789abcde', '0123456789abcdef0123456789abcde'],
    [`key ${'aB3/'.repeat(12)}==`, 'key <blob>'],
  ])('%s', (text, scrubbed) => {
    expect(scrubTelemetryText(text)).toBe(scrubbed)
  })
})

test('an event keeps only what its schema names, in the right type', () => {
  const fields = {
    fps: 30,
    codec: '',
    container: 'mp4',
    path: '/Users/ada',
    outcome: 'maybe',
    durationMs: '5',
  }
  // `codec` falls out as empty, `path` as unknown to the schema, `outcome` as not in its list, and
  // `durationMs` as a string where a number is due.
  expect(filterEventFields('export', fields)).toEqual({ fps: 30, container: 'mp4' })
  // False is a value to keep; only undefined drops a field.
  expect(filterEventFields('preview.smoothness', { proxies: false })).toEqual({ proxies: false })
  // An inherited name such as `constructor` must not pass for a schema, hence the own-property
  // lookup.
  expect(filterEventFields('constructor', { name: 'x' })).toEqual({})
})
