/*
 * Turns chosen words or detected fillers of one clip into frame ranges to cut, and refuses
 * wherever the cut would touch speech that was not chosen. `checkSpeechWindow` comes first and
 * yields the entries; the planners then go from entry places to source seconds and on to timeline
 * frames, testing for overlap at both stages. Their lookup tables are kept per entries array, so
 * the same array should be handed through the whole plan.
 */
import type { TranscriptCut, TranscriptEntry } from '@quobrix/agent-core/operations/transcripts'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { firstOf } from '@/base/known-entries'
import { mergeFrameIntervals } from '@/editing/clips/ripple'
import type { FrameRange } from '@/editing/records'
import type { SourceRange } from '@/storage/records'
import { subtractSourceRanges } from '@/storage/workspace/source-ranges'
import { fillerSettings, findFillerWordMatches } from '@/text/speech/fillers'
import { refuseInvalid } from '../../core/errors'
import { fact } from '../../core/facts'
import type { NamedRange } from '../structure/edit-impact'
import { transcriptEntries } from './read-transcript'
import { sourceRangeToClipFrames } from './source-timing'
import type { TranscriptProjection } from './transcript-projection'
import type { ClipTranscriptLease } from './transcript-source'

/** What one clip is to lose. */
export interface SpeechPlan {
  ranges: NamedRange[]
  matched: number
  /** Fillers that could not be cut by themselves. */
  skipped: number
  /** A line for each span, for the person who approves. */
  wording: Reason[]
}

interface WordSpan extends NamedRange {
  text: string
}

/** Entries by their places, both included. */
interface EntrySpan {
  first: number
  last: number
}

const MAX_ENTRIES = 20_000
/**
 * Limits the text quoted for approval; the frames that are cut do not depend on it.
 */
const MAX_SPAN_TEXT = 200

/** The words of the window; refuses where the text is no proof of what is said when. */
export function checkSpeechWindow(
  lease: ClipTranscriptLease,
  projection: TranscriptProjection,
): TranscriptEntry[] {
  const { transcript, coverage, selected } = projection
  // A gap must stop the plan, since words spoken there would be lost without anyone having seen
  // them.
  if (!transcript || coverage.missing.length > 0) {
    refuseInvalid(
      'This source window is not fully transcribed. Use transcribe_media separately, then read_transcript again; missing text is not silence.',
    )
  }
  if ((transcript?.outputMode ?? 'native') !== 'native') {
    refuseInvalid(
      'Speech cuts require native spoken words, not translated or romanized text. Transcribe native audio separately.',
    )
  }
  if (lease.clip?.clip.isReversed) {
    refuseInvalid('Speech cuts require forward playback. Reversed words are not verified speech.')
  }
  // One segment without word times within the window is enough to refuse, as its words cannot be
  // told apart in time.
  if (selected.some(({ kind }) => kind !== 'word')) {
    refuseInvalid(
      'Word timing is missing. Use transcribe_media to request word evidence; segment text cannot authorize word cuts.',
    )
  }
  if (selected.length > MAX_ENTRIES) {
    refuseInvalid('This speech window contains too many entries. Choose a smaller source range.')
  }
  return transcriptEntries(lease, projection)
}

export function cutSpansPlan(
  lease: ClipTranscriptLease,
  entries: readonly TranscriptEntry[],
  spans: TranscriptCut['spans'],
  mode: ToolArgs<'cut_transcript'>['mode'],
): SpeechPlan {
  // Keeping cuts everything else, so a word that the window's edge divides would lose just its
  // visible half. Deleting checks only the chosen words, in `resolveWordSpan`.
  if (mode === 'keep' && entries.some(({ partial }) => partial)) {
    refuseInvalid(
      'Keep-only cuts need a window whose word boundaries are not partial. Read a whole-word window first.',
    )
  }
  const resolved = spans.map((span) => resolveWordSpan(lease, entries, span))
  const named = mergeRanges(resolved)
  const window = sourceRangeToClipFrames(lease.clip, lease.range)
  // For a window of frames 90 to 180, keeping 90 to 105 and 120 to 135 cuts 105 to 120 and 135 to
  // 180. The merge before this makes overlapping choices count once.
  const ranges =
    mode === 'delete'
      ? named
      : subtractSourceRanges([{ start: window.fromFrame, end: window.toFrame }], named)
  return {
    ranges: ranges.map(toNamedRange),
    matched: spans.length,
    skipped: 0,
    wording: resolved.map((span) => describeSpan(mode === 'delete' ? 'Delete' : 'Keep', span)),
  }
}

export function fillerCandidatesPlan(
  lease: ClipTranscriptLease,
  entries: readonly TranscriptEntry[],
  preset: ToolArgs<'remove_fillers'>['preset'],
): SpeechPlan {
  // Only the part before the hyphen counts, so "en-US" passes; a transcript with no known language
  // is refused.
  if (lease.transcript?.language?.split('-')[0] !== 'en') {
    refuseInvalid(
      'The filler vocabulary is English-only. Request language=en when transcribing English speech, or use explicit word selections for other languages.',
    )
  }
  const settings = fillerSettings(preset)
  const words = entries.map(({ text, sourceRange }) => ({
    text,
    start: sourceRange.startSeconds,
    end: sourceRange.endSeconds,
  }))
  const matches = findFillerWordMatches(words, settings).map(({ firstIndex, lastIndex }) => ({
    first: firstIndex,
    last: lastIndex,
  }))
  // Matches with a partial, truncated or frameless word are left out and counted as skipped,
  // unlike explicit spans, where such a word refuses the call.
  const candidates = matches
    .filter(({ first, last }) => entries.slice(first, last + 1).every(isWholeWord))
    .map((span) => {
      const spoken = spokenRange(entries, span)
      // Padding is applied in seconds, before the conversion to frames, and the widened range then
      // goes through the frame overlap test as well.
      const padded = padRange(lease, entries, span, spoken, settings.paddingMs / 1000)
      return framesOfSpan(lease, entries, span, padded)
    })
  // Of three matches with one unusable, `matched` is 2 and `skipped` is 1. Merging can leave fewer
  // ranges than candidates, while the wording still has a line for each.
  return {
    ranges: mergeRanges(candidates).map(toNamedRange),
    matched: candidates.length,
    skipped: matches.length - candidates.length,
    wording: candidates.map((span) => describeSpan('Candidate', span)),
  }
}

/** Refuses a span that could not be cut without taking more or less than its words. */
export function resolveWordSpan(
  lease: ClipTranscriptLease,
  entries: readonly TranscriptEntry[],
  { firstEntryId, lastEntryId }: TranscriptCut['spans'][number],
): WordSpan {
  const { placeOf } = placesOf(entries)
  // An unknown id becomes -1 and is refused below, as is a last word that lies before the first.
  // The same id twice selects a single word.
  const span = { first: placeOf.get(firstEntryId) ?? -1, last: placeOf.get(lastEntryId) ?? -1 }
  if (span.first < 0 || span.last < span.first) {
    refuseInvalid('Use whole word entry IDs in source order from this exact clip transcript read and window.')
  }
  if (entries.slice(span.first, span.last + 1).some((entry) => entry.partial || entry.textTruncated)) {
    refuseInvalid(
      'A selected word is partial or truncated. Do not infer a full cut from clipped transcript text.',
    )
  }
  return framesOfSpan(lease, entries, span, spokenRange(entries, span))
}

function spokenRange(entries: readonly TranscriptEntry[], span: EntrySpan): SourceRange {
  const said = entries.slice(span.first, span.last + 1)
  const start = firstOf(said).sourceRange.startSeconds
  // Entries are ordered by start, so an earlier word may end later than the last one; the latest
  // end is what covers them all.
  const end = said.reduce((latest, { sourceRange }) => Math.max(latest, sourceRange.endSeconds), start)
  // Tested in seconds first, because words that already overlap in the recording cannot be
  // separated by any choice of frames.
  if (overlapsOthers(placesOf(entries).seconds, span, { start, end })) {
    refuseInvalid(
      'Recorded word timings overlap unselected speech. Choose a wider explicit word span or use the manual editor.',
    )
  }
  return { start, end }
}

function framesOfSpan(
  { clip }: ClipTranscriptLease,
  entries: readonly TranscriptEntry[],
  span: EntrySpan,
  range: SourceRange,
): WordSpan {
  const { fromFrame, toFrame } = sourceRangeToClipFrames(clip, range)
  // A very short word can round to the same frame at both ends. It is refused instead of being
  // widened, which would take sound that nobody chose.
  if (toFrame <= fromFrame) {
    refuseInvalid('This word selection collapses below one timeline frame. No wider cut was inferred.')
  }
  // Two words apart in seconds can still share a frame after rounding, hence this second test on
  // frames.
  if (overlapsOthers(placesOf(entries).frames, span, { start: fromFrame, end: toFrame })) {
    refuseInvalid(
      'Frame rounding would overlap an unselected word. Choose a different boundary or use the manual editor.',
    )
  }
  const words = entries.slice(span.first, span.last + 1).map(({ text }) => text.trim())
  return { fromFrame, toFrame, text: cutText(words.join(' '), MAX_SPAN_TEXT) }
}

/** Wider on both sides, within the window and up to the words beside. */
function padRange(
  { range: window }: ClipTranscriptLease,
  entries: readonly TranscriptEntry[],
  span: EntrySpan,
  { start, end }: SourceRange,
  padding: number,
): SourceRange {
  const { latestEnds, earliestStarts } = placesOf(entries).seconds
  // For a word from 4 to 4.5 with neighbours ending at 3.9 and starting at 5, a padding of 0.2
  // gives 3.9 to 4.7: the left side stops at the neighbour, the right side has room. The
  // `Math.min` here and `Math.max` below make sure that a neighbour never shrinks the range
  // itself.
  const before = Math.min(start, latestEnds[span.first - 1] ?? 0)
  const after = Math.max(end, earliestStarts[span.last + 1] ?? Number.POSITIVE_INFINITY)
  return {
    start: Math.max(window.start, start - padding, before),
    end: Math.min(window.end, end + padding, after),
  }
}

/** Ranges with what lies before and behind each of them, so that a look at the others needs no walk over all. */
interface RangeList {
  ranges: readonly SourceRange[]
  latestEnds: readonly number[]
  earliestStarts: readonly number[]
}

interface EntryPlaces {
  placeOf: ReadonlyMap<string, number>
  seconds: RangeList
  frames: RangeList
}

/**
 * The tables belong to one array object, so entries must not be altered after their first use. A
 * copy or slice would have tables of its own.
 */
const knownPlaces = new WeakMap<readonly TranscriptEntry[], EntryPlaces>()

/**
 * Seconds come from the visible part of each entry, since only that was heard within the window.
 * An entry without a timeline range is listed as 0 to 0, which cannot overlap a range that starts
 * at frame 0 or later.
 */
function placesOf(entries: readonly TranscriptEntry[]): EntryPlaces {
  let places = knownPlaces.get(entries)
  if (!places) {
    places = {
      placeOf: new Map(entries.map(({ id }, at) => [id, at])),
      seconds: listRanges(
        entries.map(({ visibleSourceRange: range }) => ({
          start: range.startSeconds,
          end: range.endSeconds,
        })),
      ),
      frames: listRanges(
        entries.map(({ timelineRange: range }) => ({
          start: range?.fromFrame ?? 0,
          end: range?.toFrame ?? 0,
        })),
      ),
    }
    knownPlaces.set(entries, places)
  }
  return places
}

/**
 * Builds a running maximum of ends from the front and a running minimum of starts from the back.
 * Ranges 0 to 5, 1 to 2 and 3 to 4 give latest ends 5, 5, 5 and earliest starts 0, 1, 3.
 */
function listRanges(ranges: readonly SourceRange[]): RangeList {
  const latestEnds: number[] = []
  const earliestStarts: number[] = []
  for (const [at, { end }] of ranges.entries()) latestEnds.push(Math.max(end, latestEnds[at - 1] ?? end))
  // Goes backwards because each value builds on the one behind it; the last has none and falls
  // back to infinity.
  for (let at = ranges.length - 1; at >= 0; at--) {
    earliestStarts[at] = Math.min(ranges[at]!.start, earliestStarts[at + 1] ?? Number.POSITIVE_INFINITY)
  }
  return { ranges, latestEnds, earliestStarts }
}

function overlapsOthers(
  { ranges, latestEnds, earliestStarts }: RangeList,
  { first, last }: EntrySpan,
  { start, end }: SourceRange,
): boolean {
  // Ends are exclusive: 3 to 3.5 and 3.5 to 4 touch but do not overlap.
  const overlaps = (other: SourceRange) => other.start < end && other.end > start
  // The tables rule out most walks: if no earlier entry ends after `start`, none can overlap. If
  // one does, the entries are still checked singly, as the table does not tell which one it is or
  // where it starts.
  return (
    (first > 0 && latestEnds[first - 1]! > start && ranges.slice(0, first).some(overlaps)) ||
    (last + 1 < ranges.length && earliestStarts[last + 1]! < end && ranges.slice(last + 1).some(overlaps))
  )
}

function isWholeWord({ partial, textTruncated, timelineRange }: TranscriptEntry): boolean {
  // Without a timeline range both sides are undefined and therefore equal, so such an entry fails
  // just like one that rounds to no frames.
  return !partial && !textTruncated && timelineRange?.fromFrame !== timelineRange?.toFrame
}

function describeSpan(verb: 'Delete' | 'Keep' | 'Candidate', { text, fromFrame, toFrame }: WordSpan): Reason {
  const sentence = `${verb} ${quoteOutside(text)} · frames ${fromFrame}–${toFrame}`
  // Kept words are marked apart from the others; a filler candidate counts as words that go out,
  // like a deletion.
  return fact(verb === 'Keep' ? 'wordsStay' : 'wordsOut', sentence, { words: text })
}

/**
 * Converts to the `start` and `end` form that the interval helpers work on; `toNamedRange` turns
 * the result back.
 */
function mergeRanges(ranges: readonly NamedRange[]): FrameRange[] {
  return mergeFrameIntervals(ranges.map(({ fromFrame, toFrame }) => ({ start: fromFrame, end: toFrame })))
}

function toNamedRange({ start, end }: FrameRange): NamedRange {
  return { fromFrame: start, toFrame: end }
}
