/*
 * Checks how references in an operation turn into ids from earlier answers, and which message each
 * bad reference gets. The tests share one successful and one failed record, and most wrap their
 * reference in a `trackId` field, where references are allowed.
 */
import { expect, it } from 'vitest'
import { resolveResultReferences } from './result-references'

/**
 * The key `a/b` can be reached only by an escaped pointer. `lost` is present but not ok, so it
 * tells a failed operation from an unknown one.
 */
const records = new Map([
  ['bg', { ok: true, detail: { trackId: 'track-1', names: ['first', 'second'], 'a/b': 'slashed' } }],
  ['lost', { ok: false, detail: {} }],
])

const refer = (reference: unknown) => resolveResultReferences({ trackId: { $ref: reference } }, records)

it.each([
  ['bg#/trackId', 'track-1'],
  ['bg#/detail/trackId', 'track-1'],
  ['bg#/names/1', 'second'],
  ['bg#/a~1b', 'slashed'],
])('puts an earlier answer in the place of %s', (reference, id) => {
  expect(refer(reference)).toEqual({ trackId: id })
})

it('finds references in lists and nested fields, and leaves the operation as it was', () => {
  const operation = {
    ids: [{ $ref: 'bg#/trackId' }, 'b'],
    item: { trackId: { $ref: 'bg#/trackId' }, from: 3 },
  }
  const resolved = resolveResultReferences(operation, records)
  expect(resolved).toEqual({ ids: ['track-1', 'b'], item: { trackId: 'track-1', from: 3 } })
  // An in-place replacement would have left a plain string in the first entry, so the original
  // list is inspected after resolving.
  expect(operation.ids[1]).toBe('b')
  expect(operation.ids[0]).toEqual({ $ref: 'bg#/trackId' })
})

// The cases follow the order of the checks: type, form, unknown operation, failed operation,
// missing pointer, and a value that is no string.
it.each([
  [7, '$ref must be a string'],
  ['bg/trackId', 'Invalid result reference: bg/trackId'],
  ['later#/trackId', 'Result reference is not a prior successful operation: later'],
  ['lost#/trackId', 'Result reference is not a prior successful operation: lost'],
  [
    'bg#/id',
    'Result reference pointer not found: bg#/id; that op answered bg#/detail/trackId, bg#/detail/names, bg#/detail/a/b',
  ],
  ['bg#/names', 'Result reference must resolve to an id string: bg#/names'],
])('refuses %s', (reference, message) => {
  expect(() => refer(reference)).toThrow(message)
})

it('allows references only where an id belongs', () => {
  const operation = { text: { $ref: 'bg#/trackId' } }
  expect(() => resolveResultReferences(operation, records)).toThrow('$ref is not allowed in field "text"')
  // A reference in place of the whole operation has no field around it, so the message names the
  // root, `$`.
  expect(() => resolveResultReferences({ $ref: 'bg#/trackId' }, records)).toThrow('field "$"')
})
