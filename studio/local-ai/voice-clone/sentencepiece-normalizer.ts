/*
 * Turns a text into the spelling that the vocabulary is matched against. It walks the UTF-8 bytes,
 * because the trie of rules is keyed by bytes, and at each place takes a user-defined piece, else
 * the longest rule, else one character unchanged. Spaces are trimmed, added and marked afterwards
 * as the model's flags ask.
 */
import { PieceType, type SentencePieceModel } from './sentencepiece-model'

const SPACE_MARK = '▁'

const encoder = new TextEncoder()
const decoder = new TextDecoder('utf-8', { ignoreBOM: true })

/** Brings a text into the form in which the vocabulary knows it. */
export function createNormalizer(model: SentencePieceModel): (text: string) => string {
  const { addsSpace, dropsExtraSpaces, marksSpaces, rules } = model.normalizer
  const space = marksSpaces ? SPACE_MARK : ' '
  const findRule = readRules(rules)
  // Longest first, since `find` takes the first match and a short word could hide a longer one
  // that starts alike.
  const ownWords = model.pieces
    .filter(({ type }) => type === PieceType.userDefined)
    .map(({ text }) => encoder.encode(text))
    .sort((one, other) => other.length - one.length)

  const normalizeAt = (bytes: Uint8Array, at: number): { text: string; length: number } => {
    const word = ownWords.find((own) => own.every((byte, index) => bytes[at + index] === byte))
    if (word) return { text: decoder.decode(word), length: word.length }
    const rule = findRule(bytes, at)
    if (rule) return rule
    const length = characterBytes(bytes[at]!)
    return { text: decoder.decode(bytes.subarray(at, at + length)), length }
  }

  return (text) => {
    const bytes = encoder.encode(text)
    let normalized = ''
    // Starting as if after a space drops leading spaces too. With all three flags set, `  the  cat
    // ` becomes `▁the▁cat`.
    let endsInSpace = dropsExtraSpaces
    for (let at = 0; at < bytes.length; ) {
      const part = normalizeAt(bytes, at)
      const kept = endsInSpace ? part.text.replace(/^ +/, '') : part.text
      normalized += kept
      if (kept !== '') endsInSpace = dropsExtraSpaces && kept.endsWith(' ')
      at += part.length
    }
    if (dropsExtraSpaces) normalized = normalized.replace(/ +$/, '')
    // Returned before a space is added, so that an empty text yields no pieces rather than a lone
    // space mark.
    if (normalized === '') return ''
    if (addsSpace) normalized = model.spaceIsSuffix ? `${normalized} ` : ` ${normalized}`
    return normalized.replaceAll(' ', space)
  }
}

/** The longest rule for the text at a place. The trie is a double array whose units hold a label and an offset. */
function readRules(rules: Uint8Array<ArrayBuffer>) {
  if (rules.length < 4) return () => null
  const view = new DataView(rules.buffer, rules.byteOffset, rules.length)
  const trieBytes = view.getUint32(0, true)
  const texts = rules.subarray(4 + trieBytes)
  const unitAt = (index: number) => (index * 4 < trieBytes ? view.getUint32(4 + index * 4, true) : 0)
  // The upper 22 bits are the offset; bit 9 asks for a further shift by 8, as 0x200 >>> 6 is 8.
  const offsetOf = (unit: number) => (unit >>> 10) << ((unit & 0x200) >>> 6)

  return (bytes: Uint8Array, start: number): { text: string; length: number } | null => {
    let found: { text: string; length: number } | null = null
    let node = offsetOf(unitAt(0))
    for (let at = start; at < bytes.length; at++) {
      node ^= bytes[at]!
      const unit = unitAt(node)
      // The mask keeps the top bit along with the label. A unit that holds a value has that bit
      // set, comes out negative and so equals no byte.
      if ((unit & 0x800000ff) !== bytes[at]!) break
      node ^= offsetOf(unit)
      // This bit says that a rule ends here. The walk goes on either way, so a longer match
      // replaces a shorter one.
      if ((unit & 0x100) === 0) continue
      // The value is a position among the replacement texts, each of which ends in a zero byte.
      const from = unitAt(node) & 0x7fffffff
      found = { text: decoder.decode(texts.subarray(from, texts.indexOf(0, from))), length: at + 1 - start }
    }
    return found
  }
}

/**
 * Length of a UTF-8 character by its first byte: `你` begins with 0xe4 and takes 3.
 */
function characterBytes(lead: number): number {
  if (lead < 0x80) return 1
  if (lead < 0xe0) return 2
  return lead < 0xf0 ? 3 : 4
}
