/*
 * Checks the three promises of an error report: a fitting class, no file names in the message or
 * stack, and one fingerprint for one fault.
 */
import { expect, test } from 'vitest'
import { ApiError } from '@/base/hosted-api'
import { buildErrorReport } from './error-report'

// The two errors that say 'odd' match no name or message rule, so their subject decides. A thrown
// string works like an error without a name.
test.each([
  [new ApiError(0, {}), 'Panel', 'network'],
  [new ApiError(403, {}), 'Panel', 'auth'],
  [new ApiError(422, {}), 'Panel', 'validation'],
  [new ApiError(503, {}), 'Panel', 'provider'],
  [new TypeError('Failed to fetch'), 'Panel', 'network'],
  [new Error('The request timed out'), 'Panel', 'timeout'],
  [new DOMException('No room left', 'QuotaExceededError'), 'Panel', 'storage'],
  [new Error('Could not decode the frame'), 'Panel', 'decode'],
  [new Error('odd'), 'ExportWorker', 'export'],
  [new Error('odd'), 'ErrorBoundary', 'crash'],
  ['odd', 'Panel', 'bug'],
])('%s of %s counts as %s', (error, subject, errorClass) => {
  const report = buildErrorReport(error, { subject, handled: true, breadcrumbs: [] })
  expect(report.fields.errorClass).toBe(errorClass)
})

// In the second row the path ends at the space, and the rest is caught as a file name. In the
// third the name opens the message before a colon, so it goes with its spaces. The last row is
// code, as 'keys' is no known file ending.
test.each([
  ['Could not open /home/ann/wedding.mov', 'Could not open <path>'],
  ['Could not open /home/ann/our wedding.mov', 'Could not open <path> <file>'],
  ['Our wedding.mov: Documents may be at most 128 MiB.', '<file>: Documents may be at most <n> MiB.'],
  ['No wedding.mov here', 'No <file> here'],
  ['clip.keys is not iterable', 'clip.keys is not iterable'],
])('"%s" is reported as "%s", also in its stack', (text, reported) => {
  const { fields } = buildErrorReport(new Error(text), { subject: 'Media', handled: true, breadcrumbs: [] })
  expect(fields.message).toBe(reported)
  expect(fields.stack).toContain(reported)
  expect(fields.stack).not.toContain('wedding')
})

test('one fault on two files groups as one, and neither file is named', () => {
  const [first, second] = ['harbour', 'lake'].map((name) =>
    buildErrorReport(new Error(`Could not read "${name}.mp4"`), {
      subject: 'Media',
      handled: true,
      breadcrumbs: [],
    }),
  )
  // The names are replaced before the message is hashed, so both hashes get the same text.
  expect(first!.fingerprint).toBe(second!.fingerprint)
  expect(JSON.stringify(first!.fields)).not.toContain('harbour')
})
