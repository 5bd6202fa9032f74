import { isRecord, isSameData } from '@quobrix/agent-core/plain-data'
import type { Fields } from '../values/stored-fields'

export interface MergedEdits<T> {
  value: T
  /** Both changed the same thing, and the own change was taken. */
  hasConflict: boolean
}

/** By the first of these fields an entry is known in its list. */
const KEY_FIELDS = ['id', 'itemId', 'assetId', 'property', 'targetProperty'] as const

/** What two writers made of the same data, in one. Whatever the other left alone stays the very same. */
export function mergeEdits<T>(base: T, own: T, other: T): MergedEdits<T> {
  let hasConflict = false

  const merge = (before: unknown, mine: unknown, theirs: unknown): unknown => {
    if (isSameData(mine, theirs)) return mine
    if (isRecord(mine) && isRecord(theirs)) return mergeFields(isRecord(before) ? before : {}, mine, theirs)
    const [old, ours, others] = [before, mine, theirs].map(entriesByKey)
    if (old && ours && others) return mergeEntries(old, ours, others)
    if (isSameData(mine, before)) return theirs
    if (!isSameData(theirs, before)) hasConflict = true
    return mine
  }

  const mergeFields = (before: Fields, mine: Fields, theirs: Fields): Fields => {
    const fields = new Set([...Object.keys(mine), ...Object.keys(theirs)])
    const merged = [...fields].map((field) => [field, merge(before[field], mine[field], theirs[field])])
    return Object.fromEntries(merged.filter(([, value]) => value !== undefined))
  }

  /** In the own order; what the other added follows the entry that it follows there. */
  const mergeEntries = (before: Entries, mine: Entries, theirs: Entries): unknown[] => {
    const addedAfter = new Map<string | undefined, string[]>()
    let added: string[] = []
    addedAfter.set(undefined, added)
    for (const key of theirs.keys()) {
      if (mine.has(key)) {
        added = []
        addedAfter.set(key, added)
      } else added.push(key)
    }
    const order = [undefined, ...mine.keys()].flatMap((key) => [key, ...(addedAfter.get(key) ?? [])])
    return order
      .filter((key) => key !== undefined)
      .map((key) => merge(before.get(key), mine.get(key), theirs.get(key)))
      .filter((entry) => entry !== undefined)
  }

  return { value: merge(base, own, other) as T, hasConflict }
}

type Entries = ReadonlyMap<string, unknown>

/** Nothing where entries cannot be told apart. A missing list is an empty one. */
function entriesByKey(list: unknown = []): Entries | undefined {
  if (!Array.isArray(list)) return undefined
  const entries = new Map<string, unknown>()
  for (const entry of list) {
    const key = isRecord(entry) ? KEY_FIELDS.map((field) => entry[field]).find(Boolean) : entry
    if (typeof key !== 'string' || entries.has(key)) return undefined
    entries.set(key, entry)
  }
  return entries
}
