/*
 * Joins timed words or segments into readable lines with start and end seconds. Records must come
 * in rising time, since each is compared only with the line before it.
 */
import { lastOf } from '@/base/known-entries'
import { toHundredths } from '@/base/rounding'
import type { SourceRange } from '@/storage/records'

/** Seconds, and what is said then. */
export type TranscriptLine = [startSeconds: number, endSeconds: number, text: string]

const PAUSE_SECONDS = 0.7
const FEWEST_WORDS = 4
const MOST_WORDS = 24
const LONGEST_SECONDS = 12

/**
 * Closing quotes or brackets may follow the mark, as in "now.”".
 */
const SENTENCE_END = /[.?!…]["'”’»)\]]*$/

/** Sentences, broken at pauses and where they grow too long. */
export function buildTranscriptLines(
  records: readonly { text: string; visible: SourceRange }[],
): TranscriptLine[] {
  const lines: { start: number; end: number; words: string[] }[] = []
  // Starts as true so that the first record opens a line before `lastOf` is asked for one.
  let isClosed = true
  for (const { text, visible } of records) {
    const said = text.trim()
    if (said === '') continue
    if (isClosed || visible.start - lastOf(lines).end >= PAUSE_SECONDS) lines.push({ ...visible, words: [] })
    const line = lastOf(lines)
    // Records may overlap, so a shorter one must not pull the end back.
    line.end = Math.max(line.end, visible.end)
    line.words.push(...said.split(/\s+/))
    const { length } = line.words
    // The limits are tested after adding, so a long segment can exceed them but is never split.
    isClosed =
      (SENTENCE_END.test(said) && length >= FEWEST_WORDS) ||
      length >= MOST_WORDS ||
      line.end - line.start >= LONGEST_SECONDS
  }
  return lines.map(({ start, end, words }) => [toHundredths(start), toHundredths(end), words.join(' ')])
}
