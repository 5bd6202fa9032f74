import { timingSafeEqual } from 'node:crypto'

/** Takes the same time for every wrong token of the right length. */
export function sameToken(given: unknown, expected: string): boolean {
  if (typeof given !== 'string') return false
  const [bytes, expectedBytes] = [Buffer.from(given), Buffer.from(expected)]
  return bytes.length === expectedBytes.length && timingSafeEqual(bytes, expectedBytes)
}
