/** Whether two values hold the same data; a field that is undefined counts as absent. */
export function isSameData(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (typeof one !== 'object' || typeof other !== 'object' || one === null || other === null) return false
  if (Array.isArray(one) !== Array.isArray(other)) return false
  const fields = definedFields(one)
  const others = new Map(definedFields(other))
  return (
    fields.length === others.size &&
    fields.every(([name, value]) => others.has(name) && isSameData(value, others.get(name)))
  )
}

function definedFields(record: object): [string, unknown][] {
  return Object.entries(record).filter(([, value]) => value !== undefined)
}
