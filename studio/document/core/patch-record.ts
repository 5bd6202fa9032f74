/** The record with the patch applied; a field set to undefined goes. The same record when nothing changes. */
export function patchRecord<T extends object>(record: T, patch: Partial<T>): T {
  const changes: (keyof T)[] = []
  for (const field in patch) {
    const isNews = patch[field] === undefined ? field in record : !Object.is(record[field], patch[field])
    if (isNews) changes.push(field)
  }
  if (changes.length === 0) return record
  const gone = changes.filter((field) => patch[field] === undefined)
  const next = gone.length > 0 ? withoutFields(record, gone) : { ...record }
  for (const field of changes) {
    if (patch[field] !== undefined) next[field] = patch[field] as T[keyof T]
  }
  return next
}

/** Several times as fast as `delete`, after which an object is slow to read and to copy. */
function withoutFields<T extends object>(record: T, gone: readonly (keyof T)[]): T {
  const rest = {} as T
  for (const field of Object.keys(record) as (keyof T)[]) {
    if (!gone.includes(field)) rest[field] = record[field]
  }
  return rest
}
