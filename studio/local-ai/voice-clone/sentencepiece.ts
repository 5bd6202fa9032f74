/*
 * Turns text into piece ids with a model read from a SentencePiece file. The returned function
 * normalizes the text, splits it by one of two algorithms, then maps the parts to ids. Both
 * algorithms share one vocabulary and return parts in text order, with the unknown id for what no
 * piece covers. That leaves the treatment of unknown characters to a single place, the loop in
 * `loadSentencePiece`.
 */
import { PieceType, readSentencePieceModel, type SentencePieceModel } from './sentencepiece-model'
import { createNormalizer } from './sentencepiece-normalizer'

type Encode = (text: string) => number[]

/** What an unknown character costs beyond the least likely piece. */
const UNKNOWN_PENALTY = 10

interface Vocabulary {
  ids: ReadonlyMap<string, number>
  scoreOf(id: number): number
  typeOf(id: number): number
  unknownId: number
  longestPiece: number
}

const utf8 = new TextEncoder()

/** Turns texts into the ids of the pieces on which a SentencePiece model was trained. */
export function loadSentencePiece(file: Uint8Array<ArrayBuffer>): Encode {
  const model = readSentencePieceModel(file)
  const vocabulary = readVocabulary(model)
  const normalize = createNormalizer(model)
  const split = model.algorithm === 'bpe' ? mergePairs(vocabulary) : findLikeliestPieces(model, vocabulary)
  const byteIds = model.hasByteFallback ? bytePieces(model) : null
  const { unknownId } = vocabulary
  return (text) => {
    const ids: number[] = []
    let wasUnknown = false
    for (const { piece, id } of split(normalize(text))) {
      const isUnknown = id === unknownId
      // With byte pieces, an unknown character gives one id for each of its UTF-8 bytes, and runs
      // are not shortened.
      if (isUnknown && byteIds) ids.push(...Array.from(utf8.encode(piece), (byte) => byteIds[byte]!))
      else if (!isUnknown || !wasUnknown) ids.push(id) // a run of unknown characters is one piece
      wasUnknown = isUnknown
    }
    return ids
  }
}

interface Part {
  piece: string
  id: number
}

function readVocabulary({ pieces }: SentencePieceModel): Vocabulary {
  // Other types cannot be reached by writing their text: `<s>` typed by a user is not read as the
  // control piece. Unused pieces are kept because merging may pass through them.
  const found: readonly number[] = [PieceType.normal, PieceType.userDefined, PieceType.unused]
  const ids = new Map<string, number>()
  for (const [id, { text, type }] of pieces.entries()) if (found.includes(type)) ids.set(text, id)
  return {
    ids,
    scoreOf: (id) => pieces[id]!.score,
    typeOf: (id) => pieces[id]!.type,
    unknownId: pieces.findIndex(({ type }) => type === PieceType.unknown),
    longestPiece: pieces.reduce((longest, { text }) => Math.max(longest, text.length), 1),
  }
}

function bytePieces({ pieces }: SentencePieceModel): number[] {
  const ids = new Map(pieces.map(({ text }, id) => [text, id]))
  // Byte 195 is looked up as `<0xC3>`; the upper case and the two digits must match the spelling
  // in the file. A missing byte piece gives id 0.
  return Array.from({ length: 256 }, (_, byte) => {
    const name = byte.toString(16).toUpperCase().padStart(2, '0')
    return ids.get(`<0x${name}>`) ?? 0
  })
}

/** The pieces with the best sum of scores; sums are 32-bit floats, as in training. */
function findLikeliestPieces(model: SentencePieceModel, vocabulary: Vocabulary) {
  const { ids, scoreOf, typeOf, unknownId, longestPiece } = vocabulary
  const scores = model.pieces.filter(({ type }) => type === PieceType.normal).map(({ score }) => score)
  // Only normal pieces set the range. If the lowest of them is -7.75, an unknown character scores
  // -17.75.
  const lowest = scores.reduce((least, score) => Math.min(least, score), Number.MAX_VALUE)
  const highest = scores.reduce((most, score) => Math.max(most, score), 0)

  return (text: string): Part[] => {
    // `best[end]` holds the best way to cover the text up to `end`, and where its last piece
    // starts. Pieces only lead forwards, so an entry is final by the time the loop reaches it as a
    // start.
    const best = new Array<{ start: number; id: number; score: number } | undefined>(text.length + 1)
    const offer = (start: number, end: number, id: number, score: number) => {
      const sum = Math.fround(score + (best[start]?.score ?? 0))
      // Among equal sums the first offer stays, which is the one with the earlier start and so the
      // longer last piece.
      if (sum > (best[end]?.score ?? Number.NEGATIVE_INFINITY)) best[end] = { start, id, score: sum }
    }
    for (let start = 0; start < text.length; ) {
      const next = start + characterLength(text, start)
      let isKnown = false
      for (let end = next; end <= Math.min(text.length, start + longestPiece); end++) {
        const piece = text.slice(start, end)
        const id = ids.get(piece)
        if (id === undefined || typeOf(id) === PieceType.unused) continue
        // The person's own words always win.
        const isOwn = typeOf(id) === PieceType.userDefined
        // `highest` is never below 0. Where all scores are negative it is 0, and an own word gets
        // -0.1 whatever its length.
        offer(start, end, id, isOwn ? utf8.encode(piece).length * highest - 0.1 : scoreOf(id))
        // Only a piece of exactly one character counts. A longer match would leave the next
        // character's start without a path.
        isKnown ||= end === next
      }
      // This keeps each character boundary reachable, on which the walk back below relies.
      if (!isKnown) offer(start, next, unknownId, Math.fround(lowest - UNKNOWN_PENALTY))
      start = next
    }
    const parts: Part[] = []
    // From the end, each entry names the start of its piece; the parts come out backwards and are
    // reversed.
    for (let end = text.length; end > 0; ) {
      const { start, id } = best[end]!
      parts.push({ piece: text.slice(start, end), id })
      end = start
    }
    return parts.reverse()
  }
}

/** Joins the best pair of neighbours, the first among equals, until no pair is a piece. */
function mergePairs({ ids, scoreOf, typeOf, unknownId, longestPiece }: Vocabulary) {
  return (text: string): Part[] => {
    const symbols = splitSymbols(text, ids, typeOf, longestPiece)
    /** How an unused piece came about, to take it apart again. */
    const joined = new Map<string, [string, string]>()
    // Rates the pair that begins at `index`. Minus infinity means it cannot be joined: there is no
    // right neighbour, one side is an own word, or the joined text is no piece.
    const pairScore = (index: number): number => {
      const [left, right] = [symbols[index], symbols[index + 1]]
      if (!left || !right || left.isOwn || right.isOwn) return Number.NEGATIVE_INFINITY
      const id = ids.get(left.piece + right.piece)
      if (id === undefined) return Number.NEGATIVE_INFINITY
      // Unused pieces may still be joined, as a longer usable piece can depend on them. The halves
      // are noted for `takeApart`.
      if (typeOf(id) === PieceType.unused) joined.set(left.piece + right.piece, [left.piece, right.piece])
      return scoreOf(id)
    }
    const scores = symbols.map((_, index) => pairScore(index))
    while (true) {
      let best = 0
      for (let index = 1; index < scores.length; index++) if (scores[index]! > scores[best]!) best = index
      // The negated form also ends the loop for an empty text, where `scores[0]` is undefined.
      if (!(scores[best]! > Number.NEGATIVE_INFINITY)) break
      symbols[best]!.piece += symbols[best + 1]!.piece
      symbols.splice(best + 1, 1)
      // `scores` must stay in step with `symbols`. Only the pairs on either side of the joined
      // symbol have changed, so only those two are rated again.
      scores.splice(best + 1, 1)
      scores[best] = pairScore(best)
      if (best > 0) scores[best - 1] = pairScore(best - 1)
    }
    const takeApart = (piece: string): Part[] => {
      const id = ids.get(piece) ?? unknownId
      const halves = typeOf(id) === PieceType.unused ? joined.get(piece) : undefined
      // A half may itself be unused, hence the recursion; it ends because halves are shorter than
      // their whole.
      return halves ? halves.flatMap(takeApart) : [{ piece, id }]
    }
    return symbols.flatMap(({ piece }) => takeApart(piece))
  }
}

/** Characters, and the person's own words as they are. */
function splitSymbols(
  text: string,
  ids: Vocabulary['ids'],
  typeOf: Vocabulary['typeOf'],
  longestPiece: number,
): { piece: string; isOwn: boolean }[] {
  const symbols: { piece: string; isOwn: boolean }[] = []
  for (let at = 0; at < text.length; ) {
    const character = characterLength(text, at)
    let length = Math.min(longestPiece, text.length - at)
    // Reads `length` at the time of each call, so the loop below tries the longest stretch first
    // and shrinks it down to one character.
    const isOwn = () => typeOf(ids.get(text.slice(at, at + length)) ?? 0) === PieceType.userDefined
    while (length > character && !isOwn()) length--
    symbols.push({ piece: text.slice(at, at + length), isOwn: isOwn() })
    at += length
  }
  return symbols
}

/**
 * Counts UTF-16 units: a code point above 0xffff takes a surrogate pair.
 */
function characterLength(text: string, at: number): number {
  return text.codePointAt(at)! > 0xffff ? 2 : 1
}
