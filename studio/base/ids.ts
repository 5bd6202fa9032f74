/** A fresh random id, for every new record. */
export function newId(): string {
  return crypto.randomUUID()
}

/**
 * For thousands of records at once, as that many random ids take long. After the first they are that one behind a
 * number: reads tell layers apart by how their ids begin.
 */
export function idSeries(): () => string {
  const first = newId()
  let count = 0
  return () => {
    const id = count === 0 ? first : `${count}-${first}`
    count++
    return id
  }
}

/** Gives each old id one new one, for records that name each other. */
export function idRenewal(): (id: string) => string {
  const renewed = new Map<string, string>()
  const nextId = idSeries()
  return (id) => {
    const next = renewed.get(id) ?? nextId()
    renewed.set(id, next)
    return next
  }
}
