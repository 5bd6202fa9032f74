/*
 * Runs the tokenizer on two tiny models, one for each algorithm, and compares piece ids. An id is
 * a piece's place in its list, so inserting or moving a piece shifts the expected numbers.
 */
import { expect, it } from 'vitest'
import { loadSentencePiece } from './sentencepiece'
import { PieceType } from './sentencepiece-model'
import { encodeTokenizer } from './tiny-tokenizer-fixture'

const { unknown, control, userDefined, unused, byte } = PieceType

/**
 * The letters take ids 7 to 14, `fi` 15, `▁cat` 16 and `at` 17. The unused `th` scores best among
 * the ordinary pieces but must not appear in a result.
 */
const LIKELIEST = encodeTokenizer({
  pieces: [
    ...([
      ['<unk>', 0, unknown],
      ['<s>', 0, control],
      ['<sep>', 0, userDefined],
    ] as const),
    ...([
      ['▁the', -2],
      ['▁', -3.5],
      ['the', -5],
      ['th', -1, unused],
    ] as const),
    ...Array.from('theacfiA', (letter, index) => [letter, -6 - index / 4] as const),
    ['fi', -4],
    ['▁cat', -3],
    ['at', -2.5],
  ],
  rules: { ﬁ: 'fi', Ａ: 'A', '\t': ' ' },
})

/**
 * The bytes start at id 13, so `é`, which is C3 A9 in UTF-8, becomes 13 + 195 = 208 and 13 + 169 =
 * 182. The unused `ca` is a step towards `cat`; left alone it falls back to `c` and `a`.
 */
const MERGED = encodeTokenizer({
  pieces: [
    ['<unk>', 0, unknown],
    ['▁t', -1],
    ['he', -2],
    ['▁the', -3],
    ['ca', -4, unused],
    ['cat', -5],
    ['at', -6],
    ...Array.from('▁theca', (letter, index) => [letter, -7 - index] as const),
    ...Array.from({ length: 256 }, (_, value) => {
      const name = value.toString(16).toUpperCase().padStart(2, '0')
      return [`<0x${name}>`, 0, byte] as const
    }),
  ],
  algorithm: 2,
  hasByteFallback: true,
})

it.each([
  ['', []],
  ['  the  cat ', [3, 16]],
  ['Ａ\tﬁthe', [4, 14, 4, 15, 5]],
  ['the<sep>the', [3, 2, 5]],
  ['thé 你好 cat', [4, 7, 8, 0, 4, 0, 16]],
  ['<s>', [4, 0]],
])('finds the likeliest pieces of "%s"', (text, ids) => {
  expect(loadSentencePiece(LIKELIEST)(text)).toEqual(ids)
})

it.each([
  ['the cat', [3, 7, 5]],
  ['ca cat hehe', [7, 11, 12, 7, 5, 7, 2, 2]],
  ['é', [7, 208, 182]],
])('merges "%s" into pieces', (text, ids) => {
  expect(loadSentencePiece(MERGED)(text)).toEqual(ids)
})

it('refuses what is no tokenizer', () => {
  expect(() => loadSentencePiece(new TextEncoder().encode('<!doctype html>'))).toThrow(
    'Not a tokenizer model.',
  )
  // No bytes make a valid protobuf message without fields, so the complaint is about the missing
  // pieces.
  expect(() => loadSentencePiece(new Uint8Array())).toThrow('The tokenizer model has no vocabulary.')
})
