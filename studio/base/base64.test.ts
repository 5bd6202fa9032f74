/*
 * Checks that bytes survive encoding and decoding, and that data addresses are read with and
 * without base64.
 */
import { expect, test } from 'vitest'
import { decodeBase64, encodeBase64 } from './base64'

test('bytes survive a round trip, also more than one chunk of them', () => {
  // More than the 32,768 bytes of one chunk, so the seam between two is covered too.
  const bytes = Uint8Array.from({ length: 40_001 }, (_, index) => (index * 7) % 256)
  expect(decodeBase64(encodeBase64(bytes))).toEqual(bytes)
})

test('data addresses are read in both forms', () => {
  const text = (address: string) => new TextDecoder().decode(decodeBase64(address))
  expect(text('data:text/plain;base64,SMOpIQ%3D%3D')).toBe('Hé!')
  expect(text('data:image/svg+xml,%3Csvg%3E,h%C3%A9')).toBe('<svg>,hé')
  expect(() => decodeBase64('data:nothing')).toThrow('holds no data')
})
