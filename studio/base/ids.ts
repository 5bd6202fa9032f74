/** A fresh random id, for every new record. */
export function newId(): string {
  return crypto.randomUUID()
}

/** Gives each old id one new one, for records that name each other. */
export function idRenewal(): (id: string) => string {
  const renewed = new Map<string, string>()
  return (id) => {
    const next = renewed.get(id) ?? newId()
    renewed.set(id, next)
    return next
  }
}
