import { expect, test } from 'vitest'
import { ApiError } from '@/base/hosted-api'
import { buildErrorReport } from './error-report'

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

test('one fault on two files groups as one, and neither file is named', () => {
  const [first, second] = ['harbour', 'lake'].map((name) =>
    buildErrorReport(new Error(`Could not read "${name}.mp4"`), {
      subject: 'Media',
      handled: true,
      breadcrumbs: [],
    }),
  )
  expect(first!.fingerprint).toBe(second!.fingerprint)
  expect(JSON.stringify(first!.fields)).not.toContain('harbour')
})
