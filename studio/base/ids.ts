/** A fresh random id, for every new record. */
export function newId(): string {
  return crypto.randomUUID()
}
