const MAX_BYTES = 64 * 1024 ** 2

/** Last given back last. */
const spare: Uint8Array<ArrayBuffer>[] = []

/**
 * Memory for a picture, which the one before it may have filled: a new array of this size takes longer to come than a
 * frame takes to copy. Whoever is done with it gives it back.
 */
export function takeBytes(length: number): Uint8Array<ArrayBuffer> {
  const found = spare.findLastIndex((bytes) => bytes.length === length)
  return found < 0 ? new Uint8Array(length) : spare.splice(found, 1)[0]!
}

/** Nobody may use it afterwards. */
export function giveBackBytes(bytes: Uint8Array<ArrayBuffer>): void {
  spare.push(bytes)
  let held = spare.reduce((sum, { length }) => sum + length, 0)
  while (held > MAX_BYTES) held -= spare.shift()!.length
}
