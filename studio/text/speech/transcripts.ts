/*
 * Builds transcript records from recognized segments and regroups their words into phrases short
 * enough for one caption. Words from all segments are pooled, sorted and cut greedily by a single
 * rule, startsPhrase. A second pass then repairs words left alone and tests its changes against
 * that same rule. Segments without usable words bypass the grouping and are sorted back in by
 * time. A separate check tells whether the heard ranges cover what given clips play.
 */
import { endsOf, firstOf, lastOf } from '@/base/known-entries'
import type { TimelineItem } from '@/document/records'
import type { SourceRange, Transcript, TranscriptSegment, TranscriptWord } from '@/storage/records'
import { mergeSourceRanges } from '@/storage/workspace/source-ranges'
import { computeClipSourceRanges, normalizeTranscriptSegments } from '@/storage/workspace/transcripts'
import { joinSpokenWords } from '../captions/spoken-text'

/** What makes a phrase readable as one caption. */
const MAX_PHRASE_WORDS = 10
/**
 * Counted on the joined text, blanks included.
 */
const MAX_PHRASE_LETTERS = 42
/**
 * From the start of the first word to the end of the last.
 */
const MAX_PHRASE_SECONDS = 6
/**
 * Silence between the end of one word and the start of the next. A gap of exactly this length
 * already cuts.
 */
const PAUSE_SECONDS = 0.6

/**
 * Closing quotes and brackets may follow the mark, so a word such as end.") still ends its
 * sentence.
 */
const SENTENCE_END = /[.?!…。？！]["'”’»)\]]*$/
/** Words like "e.g." and "3." end no sentence. */
const ABBREVIATION = /^(?:\p{L}\.)+$|^\d+\.$|^(?:mr|mrs|ms|dr|st|vs)\.$/iu

/** From what a recogniser heard, with the words grouped into caption phrases. */
export function createTranscript(
  settings: Pick<
    Transcript,
    'mediaId' | 'model' | 'language' | 'quantization' | 'outputMode' | 'sourceRanges'
  >,
  segments: readonly TranscriptSegment[],
  syncTimeline = true,
): Transcript {
  const { mediaId, model, language, quantization, outputMode, sourceRanges } = settings
  // Both the full text and the phrases are made from this normalized list, so they rest on the
  // same segments.
  const heard = normalizeTranscriptSegments(segments)
  const now = Date.now()
  // The medium's id is also the transcript's id. Optional fields are left out when they have no
  // value, and captionSyncPolicy appears only when syncing is off.
  return {
    id: mediaId,
    mediaId,
    model,
    ...(language && { language }),
    quantization,
    ...(outputMode && { outputMode }),
    ...(sourceRanges && { sourceRanges }),
    ...(!syncTimeline && { captionSyncPolicy: 'manual' }),
    text: heard
      .map((segment) => segment.text)
      .filter(Boolean)
      .join(' '),
    segments: segmentTranscriptPhrases(heard),
    createdAt: now,
    updatedAt: now,
  }
}

/** Regroups the words of all segments; those without words stay as they are. */
export function segmentTranscriptPhrases(segments: readonly TranscriptSegment[]): TranscriptSegment[] {
  const heard = segments.map((segment) => ({ segment, words: usableWords(segment) }))
  // Pooled before cutting, so the border between two segments does not split a phrase. Sorting is
  // needed because gaps are measured from one word to the next.
  const words = heard.flatMap((entry) => entry.words).sort(byStart)
  const wordless = heard
    .filter((entry) => entry.words.length === 0 && entry.segment.end > entry.segment.start)
    .map(({ segment: { text, start, end } }) => ({ text: text.trim(), start, end }))
  if (words.length === 0) return wordless

  const phrases: TranscriptWord[][] = []
  for (const word of words) {
    const phrase = phrases.at(-1)
    // Greedy: a word joins the latest phrase unless a limit, a pause or a sentence end stands
    // between them.
    if (phrase && !startsPhrase(phrase, word)) phrase.push(word)
    else phrases.push([word])
  }
  return [...joinLoneWords(phrases).map(segmentOf), ...wordless.filter(({ text }) => text !== '')].sort(
    byStart,
  )
}

/** Whether all that the clips play was listened to. */
export function transcriptCoversClips(
  { sourceRanges }: Pick<Transcript, 'sourceRanges'>,
  clips: readonly TimelineItem[],
  timelineFps: number,
  sourceFps: number,
): boolean {
  if (!sourceRanges) return true
  // Merged first, because isHeard wants one range that holds the clip's whole range. A clip of 1
  // to 4 lies in neither 0 to 3 nor 2 to 5, but in both together.
  const heard = mergeSourceRanges(sourceRanges)
  // One source frame of tolerance at either end: at 30 frames a second, sound heard up to 3.98
  // still covers a clip that ends at 4.
  const frame = 1 / sourceFps
  const isHeard = ({ start, end }: SourceRange) =>
    heard.some((range) => range.start <= start + frame && range.end >= end - frame)
  return computeClipSourceRanges(clips, timelineFps, sourceFps).every(isHeard)
}

function usableWords({ words = [] }: TranscriptSegment): TranscriptWord[] {
  // Works on trimmed copies. Words that are blank or have no length are dropped, since they would
  // distort the gaps and the word count.
  return words
    .map((word) => ({ ...word, text: word.text.trim() }))
    .filter(({ text, start, end }) => text !== '' && end > start)
}

/**
 * Expects a phrase with at least one word. The sentence test looks at the phrase's last word, not
 * the new one: after "ends." a new phrase starts, while "Dr." matches the abbreviations and lets
 * "Who" follow.
 */
function startsPhrase(phrase: readonly TranscriptWord[], word: TranscriptWord): boolean {
  const [first, last] = endsOf(phrase)
  return (
    phrase.length >= MAX_PHRASE_WORDS ||
    word.start - last.end >= PAUSE_SECONDS ||
    word.end - first.start > MAX_PHRASE_SECONDS ||
    isTooWide([...phrase, word]) ||
    (SENTENCE_END.test(last.text) && !ABBREVIATION.test(last.text))
  )
}

/**
 * The sum starts at -1 because n words have n - 1 blanks between them: "one two" gives -1 + 4 + 4
 * = 7.
 */
function isTooWide(words: readonly TranscriptWord[]): boolean {
  // Most phrases are short enough with a blank between any two words, and need not be written out.
  const most = words.reduce((letters, { text }) => letters + text.length + 1, -1)
  return (
    most > MAX_PHRASE_LETTERS && joinSpokenWords(words.map(({ text }) => text)).length > MAX_PHRASE_LETTERS
  )
}

/**
 * Replays the cutting rule word by word, so a phrase put together by hand obeys the same limits as
 * a greedy one.
 */
function isPhrase(words: readonly TranscriptWord[]): boolean {
  return words.every((word, at) => at === 0 || !startsPhrase(words.slice(0, at), word))
}

/** A word alone, as the last of a sentence, takes one over from the phrase before it, or joins a short one. */
function joinLoneWords(phrases: readonly TranscriptWord[][]): TranscriptWord[][] {
  const joined: TranscriptWord[][] = []
  for (const phrase of phrases) {
    const before = joined.at(-1)
    // From three words up, the phrase before gives its last word away and still keeps two. A
    // shorter one would be left with a lone word itself, so it is joined whole.
    const candidates =
      before === undefined || phrase.length > 1
        ? []
        : before.length >= 3
          ? [before.slice(0, -1), [...before.slice(-1), ...phrase]]
          : [[...before, ...phrase]]
    // Each new phrase must pass the rule, or the lone word stays alone, as after a long pause. The
    // splice replaces the last phrase with one or two others.
    if (candidates.length > 0 && candidates.every(isPhrase)) joined.splice(-1, 1, ...candidates)
    else joined.push(phrase)
  }
  return joined
}

function segmentOf(words: TranscriptWord[]): TranscriptSegment {
  const text = joinSpokenWords(words.map((word) => word.text))
  // Needs at least one word, in time order. The words stay with the segment, so it can be
  // regrouped later.
  return { text, start: firstOf(words).start, end: lastOf(words).end, words }
}

function byStart(one: { start: number }, other: { start: number }): number {
  return one.start - other.start
}
