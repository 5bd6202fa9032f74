/*
 * Pins the text hash to fixed results and tries it on many similar texts.
 */
import { expect, test } from 'vitest'
import { shortTextHash } from './text-hash'

test('stored results stay found: the hash of a text never changes', () => {
  // When this fails, the formula has to go back; a new snapshot would only hide it.
  expect(['', 'a', 'matte-subject [1,{"op":"matte"}]', 'é🎬'].map(shortTextHash)).toMatchInlineSnapshot(`
    [
      "488bdcb81aee8d83",
      "501c2ba782c97901",
      "19e8548c47b32534",
      "97e6dc8933587b99",
    ]
  `)
})

test('near texts differ', () => {
  const hashes = Array.from({ length: 20_000 }, (_, index) => shortTextHash(`frame-${index}`))
  expect(new Set(hashes).size).toBe(hashes.length)
})
