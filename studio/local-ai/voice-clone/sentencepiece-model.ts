import { type ProtobufField, readProtobuf } from '../models/protobuf'

export const PieceType = { normal: 1, unknown: 2, control: 3, userDefined: 4, unused: 5, byte: 6 }

interface Piece {
  text: string
  score: number
  type: number
}

/** What a SentencePiece file tells of its vocabulary; a piece's id is its place in the list. */
export interface SentencePieceModel {
  pieces: readonly Piece[]
  algorithm: 'unigram' | 'bpe'
  /** Spells characters that no piece has in bytes. */
  hasByteFallback: boolean
  spaceIsSuffix: boolean
  normalizer: {
    /** A trie and the texts that its leaves point at. */
    rules: Uint8Array<ArrayBuffer>
    addsSpace: boolean
    dropsExtraSpaces: boolean
    marksSpaces: boolean
  }
}

const KIND = 'a tokenizer model'
/** By the number that the trainer gives them; the first when it gives none. */
const ALGORITHMS = [undefined, 'unigram', 'bpe'] as const

export function readSentencePieceModel(file: Uint8Array<ArrayBuffer>): SentencePieceModel {
  const pieces = [...readProtobuf(file, KIND)]
    .filter(({ number }) => number === 1)
    .map(({ content }) => readPiece(content))
  if (pieces.length === 0) throw new Error('The tokenizer model has no vocabulary.')
  const model = lastFields(file)
  const trainer = lastFields(model.get(2)?.content)
  const normalizer = lastFields(model.get(3)?.content)
  const algorithm = ALGORITHMS[trainer.get(3)?.whole ?? 1]
  if (!algorithm) throw new Error('The tokenizer model is of a kind that cannot be used here.')
  return {
    pieces,
    algorithm,
    hasByteFallback: trainer.get(35)?.whole === 1,
    spaceIsSuffix: trainer.get(24)?.whole === 1,
    normalizer: {
      rules: normalizer.get(2)?.content ?? new Uint8Array(),
      addsSpace: normalizer.get(3)?.whole !== 0,
      dropsExtraSpaces: normalizer.get(4)?.whole !== 0,
      marksSpaces: normalizer.get(5)?.whole !== 0,
    },
  }
}

function lastFields(message: Uint8Array<ArrayBuffer> = new Uint8Array()): Map<number, ProtobufField> {
  return new Map(Array.from(readProtobuf(message, KIND), (field) => [field.number, field]))
}

function readPiece(message: Uint8Array<ArrayBuffer>): Piece {
  const piece: Piece = { text: '', score: 0, type: PieceType.normal }
  for (const { number, whole, content } of readProtobuf(message, KIND)) {
    if (number === 1) piece.text = new TextDecoder('utf-8', { ignoreBOM: true }).decode(content)
    else if (number === 2) piece.score = new DataView(content.slice().buffer).getFloat32(0, true)
    else if (number === 3) piece.type = whole
  }
  return piece
}
