/** No list, which is an object too. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The fields that have a value. */
export function withoutGaps<Fields extends object>(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields
}

/** Whether both would be stored alike: a field without a value is as good as none. */
export function isSameData(a: unknown, b: unknown): boolean {
  if (a === b || Object.is(a, b)) return true
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((entry, at) => isSameData(entry, b[at]))
  }
  if (!isRecord(a) || !isRecord(b)) return false
  return (
    Object.keys(a).every((field) => isSameData(a[field], b[field])) &&
    Object.keys(b).every((field) => Object.hasOwn(a, field) || b[field] === undefined)
  )
}
