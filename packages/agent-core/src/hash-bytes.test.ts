/*
 * Hashes a view of "abc" inside "-abc-", so a hash of the whole underlying buffer would fail.
 */
import { expect, it } from 'vitest'
import { hashBytes } from './hash-bytes'

it('hashes exactly the given bytes', async () => {
  const bytes = new TextEncoder().encode('-abc-').subarray(1, 4)
  expect(await hashBytes(bytes)).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad')
})
