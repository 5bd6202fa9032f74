/** A fresh random id, for every new record. */
export function newId(): string {
  return crypto.randomUUID()
}

/**
 * Gives each old id one new one, for records that name each other. They are counted on from the first, as thousands of
 * random ones take long.
 */
export function idRenewal(): (id: string) => string {
  const renewed = new Map<string, string>()
  return (id) => {
    const known = renewed.get(id)
    if (known !== undefined) return known
    const [first] = renewed.values()
    const next = first === undefined ? newId() : `${first}-${renewed.size}`
    renewed.set(id, next)
    return next
  }
}
