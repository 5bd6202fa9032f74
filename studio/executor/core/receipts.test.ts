/*
 * Feeds error messages to the redaction and compares the whole result, including the full stop
 * added where the message has none.
 */
import { expect, it } from 'vitest'
import { redactErrorMessage } from './receipts'

// The last case shows the cut: 60 words of five characters, space included, make 300, of which 240
// or 48 words remain; trimming and the full stop follow.
it.each([
  ['', 'An unexpected error, with no message.'],
  ['Disk full\nat line 3', 'Disk full.'],
  ['GET https://example.com/a?b=c failed', 'GET [link] failed.'],
  ['Fetch of blob:null/123 failed!', 'Fetch of [link] failed!'],
  ['Authorization: Bearer abc.def', 'Authorization: Bearer [hidden].'],
  ['api_key=12345 refused', 'api_key=[hidden] refused.'],
  ['{"token":"abc123"} refused', '{"token":[hidden]} refused.'],
  ['{"password": "two words", "user": "me"}', '{"password": [hidden], "user": "me"}.'],
  ["apiKey='abc' refused", 'apiKey=[hidden] refused.'],
  ['{"Authorization":"Bearer abc.def","a":1}', '{"Authorization":"Bearer [hidden].'],
  ['No such file ~/My Films/cut 1.mp4', 'No such file [path].'],
  ['Cannot open C:\\Users\\me\\film.mp4', 'Cannot open [path].'],
  [`Bad id ${'a1'.repeat(20)}`, 'Bad id [hidden].'],
  ['word '.repeat(60), `${'word '.repeat(48).trim()}.`],
])('tells %j without secrets', (message, told) => {
  expect(redactErrorMessage(new Error(message))).toBe(told)
})
