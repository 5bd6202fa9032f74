/*
 * Encodes a small SentencePiece model as protobuf bytes: the pieces, the settings of the algorithm
 * and, if there are rules, a double-array trie that leads from a text to its replacement.
 */
import { lookUp } from '@/base/known-entries'
import { joinBytes, sizedField, textField, wholeField } from '../models/protobuf'
import { PieceType } from './sentencepiece-model'

interface TokenizerFile {
  /** In the order of their ids. */
  pieces: readonly (readonly [text: string, score: number, type?: number])[]
  algorithm?: 1 | 2
  hasByteFallback?: boolean
  /** What takes the place of a text before it is cut into pieces. */
  rules?: Readonly<Record<string, string>>
}

const HAS_LEAF = 0x100
const LEAF = 0x80000000

/** For tests: a SentencePiece file with a vocabulary of a few pieces. */
export function encodeTokenizer({ pieces, algorithm = 1, hasByteFallback = false, rules }: TokenizerFile) {
  return joinBytes([
    ...pieces.map(([text, score, type = PieceType.normal]) =>
      sizedField(1, joinBytes([textField(1, text), encodeFloat(2, score), wholeField(3, type)])),
    ),
    sizedField(2, joinBytes([wholeField(3, algorithm), wholeField(35, Number(hasByteFallback))])),
    sizedField(3, rules ? sizedField(2, encodeRules(rules)) : new Uint8Array()),
  ])
}

/** Every node of the trie has 256 places for itself. */
function encodeRules(rules: Readonly<Record<string, string>>): Uint8Array {
  // Unit 0 is the root. Its children stand in the block from 256 to 511, so the first block that
  // `addNode` appends starts at 512.
  const units: number[] = new Array(512).fill(0)
  const addNode = () => units.push(...new Array<number>(256).fill(0)) - 256
  const offsetUnit = (offset: number) => offset * 1024
  units[0] = offsetUnit(256)
  const bases = new Map([['', 256]])
  let texts = ''
  for (const [from, to] of Object.entries(rules)) {
    let prefix = ''
    for (const byte of new TextEncoder().encode(from)) {
      const place = lookUp(bases, prefix) ^ byte
      prefix += `${byte} `
      if (!bases.has(prefix)) {
        bases.set(prefix, addNode())
        // A child stands at the base of its parent xor its byte, and its unit holds the way to its
        // own block as another xor. For a first rule `a`, byte 97, the place is 256 ^ 97 = 353 and
        // the offset 353 ^ 512 = 865.
        units[place] = offsetUnit(place ^ lookUp(bases, prefix)) + byte
      }
      // `prefix` ends with a space, so n bytes split into n + 1 parts, and the flag is set at the
      // last byte of `from` alone.
      if (prefix.split(' ').length === new TextEncoder().encode(from).length + 1) units[place]! += HAS_LEAF
    }
    units[lookUp(bases, prefix)] = LEAF + texts.length
    texts += `${to}\0`
  }
  const trie = new Uint8Array(Uint32Array.from(units).buffer)
  const size = new Uint8Array(Uint32Array.of(trie.length).buffer)
  return joinBytes([size, trie, new TextEncoder().encode(texts)])
}

function encodeFloat(field: number, value: number): Uint8Array {
  // Wire type 5 marks a value of 32 bits, so field 2 gets the tag 2 * 8 + 5 = 21.
  return joinBytes(
    [[field * 8 + 5], new Uint8Array(Float32Array.of(value).buffer)].map((part) => Uint8Array.from(part)),
  )
}
