/*
 * Replaces references in an operation by ids that earlier operations answered. A recursive walk
 * rebuilds lists and objects and carries the name of the field it is in, since that name decides
 * whether a reference is allowed. Each reference is then parsed, matched to a successful record
 * and followed by its pointer, and a failure at any step throws a plain `Error` with a sentence
 * for the caller.
 */
import { REFERENCE_FIELDS } from '../lib/contract'
import type { EditAnswer } from '../records'

export type EditRecord = EditAnswer['results'][number]

/** The answers so far, by the `callerId` of their operations. */
type EditRecords = ReadonlyMap<string, EditRecord>

/**
 * The caller's id has 1 to 64 characters and can't contain `#`, so the first `#` is the divider.
 * The pointer must start with a slash.
 */
const REFERENCE = /^([A-Za-z][\w-]{0,63})#(\/.*)$/s

/** A copy of an operation with the id in the place of each `{ $ref: "<callerId>#<pointer>" }`. */
export function resolveResultReferences<T>(operation: T, records: EditRecords): T {
  return resolveValue(operation, '$', records) as T
}

/** `/trackId` reaches the answer of an operation as `/detail/trackId` does. */
function readResultPointer(record: EditRecord, callerId: string, pointer: string): unknown {
  // Splitting comes before unescaping, so `/a~1b` stays one key, `a/b`. `~1` is replaced before
  // `~0`: the other way round, `~01` would end as a slash instead of `~1`.
  const path = pointer
    .slice(1)
    .split('/')
    .map((part) => part.replaceAll('~1', '/').replaceAll('~0', '~'))
  // The record itself is tried first, so a key that it shares with its detail is read from the
  // record. `/trackId` misses there and is found in the detail.
  const value = valueAt(record, path) ?? valueAt(record.detail, path)
  if (value !== undefined) return value
  const { detail } = record
  const offered = isObject(detail) ? Object.keys(detail).map((key) => `${callerId}#/detail/${key}`) : []
  const hint = isObject(detail) ? `; that op answered ${offered.join(', ')}` : ''
  throw new Error(`Result reference pointer not found: ${callerId}#${pointer}${hint}`)
}

function resolveValue(value: unknown, field: string, records: EditRecords): unknown {
  if (Array.isArray(value)) {
    // Entries are judged by the name of their list, with `ids` treated as `id`. Without the name
    // passed on, a reference in a list would have no field to be checked against.
    const entryField = field === 'ids' ? 'id' : field
    return value.map((entry) => resolveValue(entry, entryField, records))
  }
  if (!isObject(value)) return value
  if ('$ref' in value) return resolveReference(value.$ref, field, records)
  return Object.fromEntries(
    Object.entries(value).map(([key, entry]) => [key, resolveValue(entry, key, records)]),
  )
}

function resolveReference(reference: unknown, field: string, records: EditRecords): string {
  if (!REFERENCE_FIELDS.has(field)) throw new Error(`$ref is not allowed in field "${field}"`)
  if (typeof reference !== 'string') throw new Error('$ref must be a string')
  // No match gives null, and the empty list then leaves both parts undefined for the next check.
  const [, callerId, pointer] = REFERENCE.exec(reference) ?? []
  if (!callerId || !pointer) throw new Error(`Invalid result reference: ${reference}`)
  const record = records.get(callerId)
  if (!record?.ok) throw new Error(`Result reference is not a prior successful operation: ${callerId}`)
  const id = readResultPointer(record, callerId, pointer)
  if (typeof id !== 'string') {
    throw new Error(`Result reference must resolve to an id string: ${reference}`)
  }
  return id
}

function valueAt(value: unknown, path: readonly string[]): unknown {
  // Own keys only, so a pointer such as `/constructor` finds nothing. Once a step fails, the rest
  // of the path stays undefined instead of throwing.
  return path.reduce<unknown>(
    (part, key) => (isObject(part) && Object.hasOwn(part, key) ? part[key] : undefined),
    value,
  )
}

/** Lists too: a pointer may name an entry by its index. */
function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}
