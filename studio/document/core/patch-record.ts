/** The record with the patch applied; a field set to undefined goes. The same record when nothing changes. */
export function patchRecord<T extends object>(record: T, patch: Partial<T>): T {
  const fields = Object.keys(patch) as (keyof T)[]
  const changes = fields.filter((field) =>
    patch[field] === undefined ? field in record : !Object.is(record[field], patch[field]),
  )
  if (changes.length === 0) return record
  const next = { ...record }
  for (const field of changes) {
    if (patch[field] === undefined) delete next[field]
    else next[field] = patch[field] as T[keyof T]
  }
  return next
}
