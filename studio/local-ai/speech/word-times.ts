import type { SpeechSegment } from '@/text/speech/ports'

export type SpeechWord = SpeechSegment['words'][number]

/** A word as a model tells it: seconds of the chunk, which may be missing. */
export interface WordChunk {
  text: string
  timestamp?: readonly [start: number | null, end: number | null]
  confidence?: number
}

const DEFAULT_WORD_SECONDS = 0.3
const MIN_WORD_SECONDS = 0.06
/** A word does not last on through the pause before the next one. */
const LONGEST_WORD_SECONDS = 1.5
const RECENT_SECONDS = 8
/** A word that is cut by the end of a chunk is heard once more at the start of the next. */
const TOUCHING_SECONDS = 0.05

/** In seconds of the medium. Each word that stays has a length and lies inside its chunk. */
export function normaliseWordTimes(
  chunks: readonly WordChunk[],
  offset: number,
  duration: number,
): SpeechWord[] {
  const words: SpeechWord[] = []
  let runningEnd = 0
  for (const [at, { text, timestamp, confidence }] of chunks.entries()) {
    if (text.trim() === '') continue
    const [givenStart, givenEnd] = [finite(timestamp?.[0]), finite(timestamp?.[1])]
    const wanted =
      givenStart ??
      (givenEnd === undefined ? runningEnd : Math.max(runningEnd, givenEnd - DEFAULT_WORD_SECONDS))
    let start = Math.min(duration, Math.max(0, wanted))
    let end =
      givenEnd !== undefined && givenEnd > start
        ? Math.min(duration, givenEnd)
        : (startOfNext(chunks[at + 1], start) ?? Math.min(duration, start + DEFAULT_WORD_SECONDS))
    if (end <= start) {
      if (start === duration) start = Math.max(0, duration - MIN_WORD_SECONDS)
      end = Math.min(duration, start + MIN_WORD_SECONDS)
    }
    if (end <= start) continue
    runningEnd = end
    words.push({
      text,
      start: start + offset,
      end: end + offset,
      ...(Number.isFinite(confidence) && { confidence }),
    })
  }
  return words
}

/** The last seconds of what was heard, across chunks. */
export class RecentWords {
  private words: SpeechWord[] = []

  /** Answers those that were not heard before. */
  add(heard: readonly SpeechWord[]): SpeechWord[] {
    const fresh = heard.filter((word) => !this.words.some((recent) => isSameWord(recent, word)))
    const words = [...this.words, ...fresh]
    const from = (words.at(-1)?.end ?? 0) - RECENT_SECONDS
    this.words = words.slice(words.findIndex(({ end }) => end >= from))
    return fresh
  }

  clear(): void {
    this.words = []
  }
}

function isSameWord(recent: SpeechWord, word: SpeechWord): boolean {
  return word.start - recent.end < TOUCHING_SECONDS && lettersOf(recent) === lettersOf(word)
}

function lettersOf({ text }: SpeechWord): string {
  return text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
}

function startOfNext(next: WordChunk | undefined, start: number): number | undefined {
  const nextStart = finite(next?.timestamp?.[0])
  const isNear = nextStart !== undefined && nextStart > start && nextStart - start <= LONGEST_WORD_SECONDS
  return isNear ? nextStart : undefined
}

function finite(value: number | null | undefined): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}
