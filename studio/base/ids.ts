/** A fresh random id, for every new record. */
export function newId(): string {
  return crypto.randomUUID()
}

/**
 * Gives each old id one new one, for records that name each other. After the first they are that one behind a number:
 * thousands of random ones take long, and reads tell layers apart by how their ids begin.
 */
export function idRenewal(): (id: string) => string {
  const renewed = new Map<string, string>()
  return (id) => {
    const known = renewed.get(id)
    if (known !== undefined) return known
    const [first] = renewed.values()
    const next = first === undefined ? newId() : `${renewed.size}-${first}`
    renewed.set(id, next)
    return next
  }
}
