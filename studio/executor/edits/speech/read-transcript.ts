/*
 * Answers reads of a cached source transcript, either as a page of timed entries or as lines for
 * the whole window. A lease fixes the source and window, and a projection selects the transcript
 * records inside it; the rest shapes these two into the result. A missing transcript still gives a
 * full answer with its availability marked. Results are measured before they leave and refused
 * when too large. The size check, the entry builder and the range format are exported for use
 * outside this read.
 */
import {
  type TranscriptEntry,
  type TranscriptRead,
  transcriptReadSchema,
} from '@quobrix/agent-core/operations/transcripts'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { clampUnit } from '@/base/clamp'
import type { SourceRange } from '@/storage/records'
import { refuseInvalid } from '../../core/errors'
import type { HandlerContext, ToolResult } from '../../records'
import { sourceRangeToClipFrames } from './source-timing'
import { buildTranscriptLines } from './transcript-lines'
import { projectTranscript, type SelectedRecord, type TranscriptProjection } from './transcript-projection'
import { openTranscriptSource, type TranscriptSourceLease } from './transcript-source'

const MOST_RESULT_BYTES = 384 * 1024
const LONGEST_TEXT = 500
/**
 * Applies to the covered and the missing ranges separately.
 */
const MOST_RANGES = 50

const MISSING = 'No cached source transcript is available. No transcription or upload was started.'

/** Never starts a transcription: a missing transcript is an answer. */
export async function readTranscript(
  { args, scope }: ToolCall<'read_transcript'>,
  { revision, signal }: HandlerContext,
): Promise<ToolResult> {
  const { target, sourceRange, offset, limit, expectedVersion, lines } = args
  // An offset only means something within one version, so a later page has to name the version its
  // first page came from.
  if (offset > 0 && expectedVersion === undefined) {
    refuseInvalid('Later transcript pages require expectedVersion from the first page.')
  }
  // Opened outside the `try`: if opening fails, there is no lease to dispose of.
  const lease = await openTranscriptSource(scope, target, sourceRange, signal)
  try {
    const projection = await projectTranscript(lease, expectedVersion)
    const isAvailable = projection.transcript !== null
    // Lines ignore `offset` and `limit` and always cover the whole window.
    if (lines) {
      const data = linesOf(lease, projection, revision)
      return { summary: isAvailable ? `${data.lines.length} transcript lines.` : MISSING, data }
    }
    const data = pageOf(lease, projection, { revision, offset, limit })
    const { entries, total } = data
    return {
      summary: isAvailable ? `Read ${entries.length} of ${total} source transcript entries.` : MISSING,
      data,
    }
  } catch (error) {
    // When the lease no longer holds, that error replaces the original one, which may only be a
    // consequence of it.
    lease.assertCurrent()
    throw error
  } finally {
    lease.dispose()
  }
}

/**
 * Measures the UTF-8 bytes of the JSON, not its characters, so accented letters count more than
 * once. Data is never shortened here: it passes unchanged or is refused.
 */
export function checkResultSize<Data>(data: Data, message: string): Data {
  const { length } = new TextEncoder().encode(JSON.stringify(data))
  return length > MOST_RESULT_BYTES ? refuseInvalid(message) : data
}

function pageOf(
  lease: TranscriptSourceLease,
  projection: TranscriptProjection,
  { revision, offset, limit }: { revision: number; offset: number; limit: number },
): TranscriptRead {
  const { target, media, range, clip, fps, jobStatus } = lease
  const { transcript, version, selected } = projection
  // Only the entries are paged. The total, timing and coverage below describe the whole window and
  // are the same on each page of a version.
  const entries = transcriptEntries(lease, projection, offset, limit)
  const total = selected.length
  // With 180 records and a limit of 50, offset 100 gives `nextOffset` 150; from 150 the next would
  // be 200, past the end, so it is null. A transcript that records no output mode counts as
  // native, while a missing transcript gives null.
  const page = {
    revision,
    target,
    assetId: media.id,
    version,
    availability: transcript ? 'available' : 'missing',
    sourceBytesVerified: false,
    jobStatus,
    language: transcript?.language ?? null,
    outputMode: transcript ? (transcript.outputMode ?? 'native') : null,
    model: transcript?.model ?? null,
    sourceRange: wireRange(range),
    timelineFps: fps,
    mapping: mappingOf(lease),
    playbackDirection: clip ? (clip.clip.isReversed ? 'reverse' : 'forward') : null,
    timing: timingOf(selected),
    coverage: wireCoverage(projection),
    entries,
    total,
    nextOffset: offset + limit < total ? offset + limit : null,
    warnings: warningsOf(lease, projection, entries),
  }
  // The size is taken after parsing, so it is that of the page really returned. A page that does
  // not fit the schema throws here.
  return checkResultSize(
    transcriptReadSchema.parse(page),
    'The transcript page exceeds the result limit. Request fewer entries.',
  )
}

function linesOf(
  { target, media, range }: TranscriptSourceLease,
  projection: TranscriptProjection,
  revision: number,
) {
  const { transcript, version, selected } = projection
  const data = {
    revision,
    target,
    assetId: media.id,
    version,
    availability: transcript ? 'available' : 'missing',
    language: transcript?.language ?? null,
    sourceRange: wireRange(range),
    coverage: wireCoverage(projection),
    lines: buildTranscriptLines(selected),
  }
  // There are no pages of lines, so a shorter source range is the only way to a smaller result.
  return checkResultSize(data, 'These lines exceed the result limit. Read a shorter sourceRange at a time.')
}

/** Their ids hold for the version, window and clip of the read. */
export function transcriptEntries(
  lease: TranscriptSourceLease,
  { version, selected }: TranscriptProjection,
  offset = 0,
  limit = selected.length,
): TranscriptEntry[] {
  // The number in an ID is the position in the window, not on the page: the third entry at offset
  // 50 ends in -52. Reading the same entry through another page size therefore gives the same ID.
  return selected
    .slice(offset, offset + limit)
    .map((record, at) => entryOf(record, `${version.slice(0, 12)}-${offset + at}`, lease))
}

function entryOf(
  { text, kind, start, end, visible, confidence }: SelectedRecord,
  id: string,
  { clip }: TranscriptSourceLease,
): TranscriptEntry {
  // A text of exactly 500 characters stays whole. A longer one is cut to one less, which leaves
  // room for the ellipsis.
  const isLong = text.length > LONGEST_TEXT
  // A record from 10 to 14 s in a window that starts at 12 s is visible from 12 to 14 s and marked
  // partial. Its text stays that of the full record, but only the visible part is mapped to the
  // timeline.
  return {
    id,
    kind,
    text: isLong ? `${cutText(text, LONGEST_TEXT - 1)}…` : text,
    textTruncated: isLong,
    sourceRange: wireRange({ start, end }),
    visibleSourceRange: wireRange(visible),
    partial: visible.start > start || visible.end < end,
    timelineRange: clip ? sourceRangeToClipFrames(clip, visible) : null,
    ...(confidence !== undefined && { confidence: clampUnit(confidence) }),
  }
}

function mappingOf({ clip }: TranscriptSourceLease): TranscriptRead['mapping'] {
  // Without a clip there is no timeline position to map to, so entries carry a null
  // `timelineRange` as well.
  if (!clip) return null
  const { clip: item, sourceFps, sourceFpsBasis, speed } = clip
  return {
    itemId: item.id,
    trackId: item.trackId,
    fromFrame: item.from,
    durationFrames: item.durationInFrames,
    sourceFps,
    sourceFpsBasis,
    speed,
  }
}

function timingOf(selected: readonly SelectedRecord[]): TranscriptRead['timing'] {
  const kinds = new Set(selected.map(({ kind }) => kind))
  // An empty selection gives 'none', a single kind gives its own name, and more than one gives
  // 'mixed'.
  const [kind = 'none'] = kinds
  return kinds.size > 1 ? 'mixed' : kind
}

function wireCoverage({ coverage }: TranscriptProjection): TranscriptRead['coverage'] {
  const { basis, covered, missing } = coverage
  // `complete` and the counts come from the full lists, so they stay right when more than 50
  // ranges are cut off; `truncated` tells that this happened.
  return {
    basis,
    complete: missing.length === 0,
    covered: covered.slice(0, MOST_RANGES).map(wireRange),
    missing: missing.slice(0, MOST_RANGES).map(wireRange),
    coveredCount: covered.length,
    missingCount: missing.length,
    truncated: Math.max(covered.length, missing.length) > MOST_RANGES,
  }
}

function warningsOf(
  { clip }: TranscriptSourceLease,
  { transcript, coverage }: TranscriptProjection,
  entries: readonly TranscriptEntry[],
): string[] {
  // A missing transcript counts as native here, which keeps the warning about translated text from
  // showing without any text.
  const { outputMode = 'native' } = transcript ?? {}
  // Each pair holds a condition and its warning, given in this order. Some conditions look at the
  // entries of this page, others at the whole window or the clip, so two pages of one transcript
  // can carry different warnings.
  const warnings: [boolean, string][] = [
    [
      true,
      'Cached source transcript; source file bytes have not been rechecked. Words that were corrected in the captions are read as corrected.',
    ],
    [
      entries.length === 0,
      'This page has no timed entries. That alone does not establish silence or source audibility.',
    ],
    [
      entries.some(({ kind }) => kind === 'segment'),
      'Segment timing is not word timing. Partial segment text may include speech outside the requested window; do not infer word boundaries.',
    ],
    [
      entries.some(({ textTruncated }) => textTruncated),
      'Long entry text was truncated and marked; the read is not a complete verbatim transcript.',
    ],
    [
      entries.some(({ timelineRange }) => timelineRange && timelineRange.fromFrame === timelineRange.toFrame),
      'Some mapped ranges collapse to zero frames at this frame rate. Do not invent a wider cut or infer silence from that rounding.',
    ],
    [
      coverage.missing.length > 0,
      'Some requested source time is not covered by a cached transcript. Missing text is not evidence of silence.',
    ],
    [
      clip?.clip.isReversed === true,
      'The clip plays in reverse. Entries remain in ascending source-time order; mapped ranges do not prove intelligible speech.',
    ],
    [
      outputMode !== 'native',
      'This cache contains translated or romanized text, not necessarily the exact spoken words.',
    ],
  ]
  return warnings.flatMap(([holds, warning]) => (holds ? [warning] : []))
}

export function wireRange({ start, end }: SourceRange): { startSeconds: number; endSeconds: number } {
  return { startSeconds: start, endSeconds: end }
}
