/*
 * Turns a leased transcript into what a paged read needs: the words within the window, what was
 * and was not heard, and a version that ties the pages together. The version is computed and
 * compared before any words are selected, so a changed source is refused instead of giving a page
 * that does not fit the earlier ones. Records, fingerprint and the last selection are kept for
 * each transcript object, which makes further pages cheap.
 */
import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import { lastOf } from '@/base/known-entries'
import { TIME_LANES } from '@/editing/clips/time-lanes'
import type { SourceRange, Transcript } from '@/storage/records'
import { subtractSourceRanges } from '@/storage/workspace/source-ranges'
import { refuseInvalid, ToolCallError } from '../../core/errors'
import type { SourceOnTimeline } from './source-timing'
import type { TranscriptSourceLease } from './transcript-source'

/** A timed unit of a transcript: a word, or a segment whose words are not known. */
interface TranscriptRecord extends SourceRange {
  kind: 'word' | 'segment'
  text: string
  confidence?: number
}

export interface SelectedRecord extends TranscriptRecord {
  /** What of it was listened to and lies in the window. */
  visible: SourceRange
}

interface TranscriptCoverage {
  basis: 'explicit-ranges' | 'legacy-whole-source' | 'none'
  covered: SourceRange[]
  missing: SourceRange[]
}

export interface TranscriptProjection {
  transcript: Transcript | null
  /** Changes with asset, transcript, window and the place of the clip. */
  version: string
  coverage: TranscriptCoverage
  /** In rising source time. */
  selected: SelectedRecord[]
}

/** What every page of a transcript needs of its words. */
interface ReadTranscriptWords {
  records: TranscriptRecord[]
  /** Of all that the version tells apart. */
  fingerprint: string
  /** Of the window that was read last. */
  selection?: { window: SourceRange; selected: SelectedRecord[] }
}

const MOST_RECORDS = 100_000

/**
 * Keyed by the object itself: a changed transcript has to arrive as a new object, since one
 * altered in place would keep its old records and fingerprint. Entries go when their transcript is
 * no longer held.
 */
const wordsByTranscript = new WeakMap<Transcript, ReadTranscriptWords>()

/** `expectedVersion` is that of an earlier read, which this one has to continue. */
export async function projectTranscript(
  lease: TranscriptSourceLease,
  expectedVersion?: string,
): Promise<TranscriptProjection> {
  lease.signal.throwIfAborted()
  const { transcript, range } = lease
  const words = transcript && (await readWords(transcript))
  const version = await computeProjectionVersion(lease, words?.fingerprint ?? null)
  // Without an expected version the read is a fresh start, and nothing can be stale.
  if (expectedVersion !== undefined && expectedVersion !== version) {
    throw new ToolCallError(
      'stale',
      'The source, transcript or clip mapping changed. Restart transcript pagination at offset 0.',
    )
  }
  const coverage = coverageOf(range, transcript)
  return { transcript, version, coverage, selected: words ? selectWords(words, range, coverage.covered) : [] }
}

async function readWords(transcript: Transcript): Promise<ReadTranscriptWords> {
  const known = wordsByTranscript.get(transcript)
  if (known) return known
  const records = recordsOf(transcript)
  const { language, outputMode, model, segments, sourceRanges } = transcript
  // Taken from the raw segments, so a change in a blank entry also changes the fingerprint, though
  // such entries never become records.
  const fingerprint = await hashJson({ language, outputMode, model, segments, sourceRanges })
  const words = { records, fingerprint }
  wordsByTranscript.set(transcript, words)
  return words
}

function selectWords(
  words: ReadTranscriptWords,
  window: SourceRange,
  covered: readonly SourceRange[],
): SelectedRecord[] {
  const { selection } = words
  // Comparing the window is enough, because coverage follows from the window and the transcript
  // that these words belong to. Only the last window is kept, so reading two in turn selects anew
  // each time.
  if (selection?.window.start === window.start && selection.window.end === window.end)
    return selection.selected
  const selected = selectRecords(words.records, covered)
  words.selection = { window, selected }
  return selected
}

/**
 * A null transcript is hashed as well, so a read that found none becomes stale once there is one.
 * The position in the result is not part of the hash, which gives all pages of one read the same
 * version.
 */
async function computeProjectionVersion(
  { media, range, target, clip, signal }: TranscriptSourceLease,
  transcript: string | null,
): Promise<string> {
  const { id, contentHash, fileSize, fileLastModified, duration, fps } = media
  const projected = {
    projectionVersion: 1,
    source: { id, contentHash, fileSize, fileLastModified, duration, fps },
    transcript,
    range: { start: range.start, end: range.end },
    target,
    mapping: clip ? mappingFacts(clip) : null,
  }
  const version = await hashJson(projected)
  signal.throwIfAborted()
  return version
}

/**
 * Holds what decides where a source second lands on the timeline. Moving a clip from frame 90 to
 * 95 changes the version, while keyframes outside the time lanes do not.
 */
function mappingFacts({ clip, sourceFps, speed, fps, keyframes }: SourceOnTimeline) {
  return {
    trackId: clip.trackId,
    from: clip.from,
    duration: clip.durationInFrames,
    sourceStart: clip.sourceStart,
    sourceEnd: clip.sourceEnd,
    sourceFps,
    speed,
    reversed: clip.isReversed === true,
    fps,
    keys: keyframes?.properties.filter(({ property }) => TIME_LANES.has(property)),
  }
}

function hashJson(value: unknown): Promise<string> {
  return hashBytes(new TextEncoder().encode(JSON.stringify(value)))
}

function coverageOf(window: SourceRange, transcript: Transcript | null): TranscriptCoverage {
  if (!transcript) return { basis: 'none', covered: [], missing: [window] }
  const { sourceRanges } = transcript
  if (!sourceRanges) return { basis: 'legacy-whole-source', covered: [window], missing: [] }
  // Subtracting twice gives the heard parts clipped to the window. For a window of 0 to 60 with 3
  // to 4.25 heard, the gaps are 0 to 3 and 4.25 to 60, and taking those away leaves 3 to 4.25.
  const missing = subtractSourceRanges([window], sourceRanges)
  return { basis: 'explicit-ranges', covered: subtractSourceRanges([window], missing), missing }
}

function recordsOf({ segments }: Transcript): TranscriptRecord[] {
  // An empty word list counts as one, because the segment itself then becomes the record. Counting
  // first refuses a huge transcript before its records are built.
  const count = segments.reduce((sum, { words }) => sum + (words?.length || 1), 0)
  if (count > MOST_RECORDS) {
    refuseInvalid(
      'This transcript exceeds the supported entry count. Split the source into smaller assets for inspection.',
    )
  }
  return segments
    .flatMap((segment): TranscriptRecord[] =>
      segment.words?.length
        ? segment.words.map((word) => ({ ...word, kind: 'word' }))
        : [{ text: segment.text, start: segment.start, end: segment.end, kind: 'segment' }],
    )
    .filter(({ text }) => text.trim() !== '')
    .sort((a, b) => a.start - b.start || a.end - b.end)
}

/**
 * Clips each record to what was heard: a word from 4 to 4.5 with coverage up to 4.25 is visible
 * from 4 to 4.25. Records that merely touch a covered range, or have no length, drop out.
 */
function selectRecords(
  records: readonly TranscriptRecord[],
  covered: readonly SourceRange[],
): SelectedRecord[] {
  return records.flatMap((record) => {
    const parts = covered
      .map(({ start, end }) => ({ start: Math.max(start, record.start), end: Math.min(end, record.end) }))
      .filter(({ start, end }) => end > start)
    const [first] = parts
    // Spans from the first heard part to the last, so a gap inside a single record is not shown
    // here.
    return first ? [{ ...record, visible: { start: first.start, end: lastOf(parts).end } }] : []
  })
}
