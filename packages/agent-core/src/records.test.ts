/*
 * Runs the record schemas on samples that differ from a valid base in a field or two, so a wrong
 * result points at what was changed. The samples are spread copies with the change last, where it
 * overrides the base. In the tables of calls and receipts the `{}` row proves that the base itself
 * passes; without it a rejected row could fail for an unrelated reason. Schema results are
 * compared by their `success` flag, not by their messages.
 */
import { describe, expect, it } from 'vitest'
import { capabilityCallSchema, evidenceImageSchema, receiptSchema, sameEditorScope } from './records'

const scope = { accountKey: 'a', workspaceId: 'w', projectId: 'p', compositionId: null, epoch: 'quobrix:0' }
const image = {
  id: 'a'.repeat(64),
  mimeType: 'image/png',
  width: 1536,
  height: 1,
  data: 'iVBORw0KGgo=',
  alt: 'Frame 12',
}
const receipt = {
  version: 1,
  runId: 'run',
  callId: 'call',
  tool: 'read_timeline_frame',
  status: 'success',
  summary: '',
  revision: 0,
  changedItemIds: [],
}

it('takes scopes on two timelines of one project for the same editor', () => {
  expect(sameEditorScope(scope, { ...scope, compositionId: 'c' })).toBe(true)
  expect(sameEditorScope(scope, { ...scope, projectId: 'P' })).toBe(false)
})

// `JSON.parse` makes `__proto__` an own key; in an object literal it would set the prototype, and
// `args` would look empty to the schema.
it.each([
  [{}, true],
  [{ sequence: '' }, false],
  [{ version: 2 }, false],
  [{ tool: 'constructor' }, false],
  [{ scope: { ...scope, compositionId: undefined } }, false],
  [{ args: JSON.parse('{"__proto__":{}}') }, false],
])('a call with %j passes: %s', (change, passes) => {
  const call = { version: 1, runId: 'run', callId: 'call', scope, tool: 'edit_timeline', args: {}, ...change }
  expect(capabilityCallSchema.safeParse(call).success).toBe(passes)
})

it.each([
  [{}, true],
  [{ images: [image] }, true],
  [{ images: [] }, false],
  [{ images: [image], status: 'no-op' }, false],
  [{ images: [image], tool: 'read_project' }, false],
  [{ summary: 'x'.repeat(2001) }, false],
  [{ revision: 2.5 }, false],
])('a receipt with %j passes: %s', (change, passes) => {
  expect(receiptSchema.safeParse({ ...receipt, ...change }).success).toBe(passes)
})

describe('evidenceImageSchema', () => {
  // 349,528 characters are 87,382 groups of four, or 262,146 bytes, two above the 262,144 allowed;
  // ending in `==` takes off just those two.
  const longest = `iVBORw0KGgo${'A'.repeat(349_528 - 11)}`

  it.each([
    ['the shortest JPEG', { mimeType: 'image/jpeg', data: '/9j/' }, true],
    ['exactly the most bytes', { data: `${longest.slice(0, -2)}==` }, true],
    ['two bytes too many', { data: longest }, false],
    ['a PNG called a JPEG', { mimeType: 'image/jpeg' }, false],
    ['half a group of characters', { data: 'iVBORw0KGgo' }, false],
    ['megabytes of text', { data: 'A'.repeat(30_000_000) }, false],
    ['a side too long', { width: 1537 }, false],
  ])('%s', (_, change, passes) => {
    expect(evidenceImageSchema.safeParse({ ...image, ...change }).success).toBe(passes)
  })
})
