import { isRecord } from '@quobrix/agent-core/plain-data'

/** Whether both would be stored alike: a field without a value is as good as none. */
export function isSameData(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((entry, at) => isSameData(entry, b[at]))
  }
  if (!isRecord(a) || !isRecord(b)) return false
  return (
    Object.keys(a).every((field) => isSameData(a[field], b[field])) &&
    Object.keys(b).every((field) => field in a || b[field] === undefined)
  )
}
