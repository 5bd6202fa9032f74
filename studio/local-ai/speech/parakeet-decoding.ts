import type { ParakeetVocabulary } from './parakeet-vocabulary'
import type { WordChunk } from './word-times'

/** A piece of a word and the sound frames that it lasts. */
export interface SpokenToken {
  id: number
  frame: number
  frames: number
}

/** How likely each token and each length is, after the tokens so far. */
export interface TokenScores {
  scores: Float32Array
  /** Takes the token as said: the next scores build on it. */
  accept(): void
}

/** The sound frames that one step may go on by. */
const STEP_FRAMES = [0, 1, 2, 3, 4]
/** Keeps a model that never goes on from writing without end. */
const MOST_TOKENS_A_FRAME = 10
const FRAME_SECONDS = 0.08

const MARKER = /^<.*>$/
const JOINED = /^[\p{P}\p{S}]+$/u

/** Takes the likeliest token at each step; the model also tells how far to go on in the sound. */
export async function decodeTokens(
  frameCount: number,
  { vocabSize, blankIdx }: ParakeetVocabulary,
  scoresAt: (frame: number, lastToken: number) => Promise<TokenScores>,
): Promise<SpokenToken[]> {
  const tokens: SpokenToken[] = []
  let lastToken = blankIdx
  let tokensHere = 0
  for (let frame = 0; frame < frameCount; ) {
    const { scores, accept } = await scoresAt(frame, lastToken)
    const id = indexOfLargest(scores.subarray(0, vocabSize))
    let step = STEP_FRAMES[indexOfLargest(scores.subarray(vocabSize))] ?? 1
    if (id !== blankIdx) {
      accept()
      tokens.push({ id, frame, frames: step })
      lastToken = id
      tokensHere++
    }
    if (step === 0 && (id === blankIdx || tokensHere >= MOST_TOKENS_A_FRAME)) step = 1
    if (step > 0) tokensHere = 0
    frame += step
  }
  return tokens
}

/** Tokens that begin with a space begin a word; punctuation belongs to the word before it and takes no time. */
export function wordsOfTokens(
  tokens: readonly SpokenToken[],
  { idToToken }: ParakeetVocabulary,
): WordChunk[] {
  const words: { text: string; timestamp: [number, number] }[] = []
  for (const { id, frame, frames } of tokens) {
    const text = idToToken.get(id) ?? ''
    if (text === '' || MARKER.test(text)) continue
    const start = frame * FRAME_SECONDS
    const end = (frame + Math.max(1, frames)) * FRAME_SECONDS
    const word = words.at(-1)
    const isMark = JOINED.test(text.trim())
    if (!word || (text.startsWith(' ') && !isMark)) words.push({ text, timestamp: [start, end] })
    else {
      word.text += isMark ? text.trim() : text
      if (!isMark) word.timestamp[1] = end
    }
  }
  return words
}

function indexOfLargest(values: Float32Array): number {
  let largest = 0
  for (let at = 1; at < values.length; at++) if (values[at]! > values[largest]!) largest = at
  return largest
}
