import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import { TIME_LANES } from '@/editing/clips/time-lanes'
import type { SourceRange, Transcript } from '@/storage/records'
import { subtractSourceRanges } from '@/storage/workspace/source-ranges'
import { refuseInvalid, ToolCallError } from '../../core/errors'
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

/** The fields of a transcript that a change of what it says or covers changes too. */
type ProjectedTranscript = Pick<Transcript, 'language' | 'outputMode' | 'model' | 'segments' | 'sourceRanges'>

export interface TranscriptProjection {
  transcript: ProjectedTranscript | null
  /** Changes with asset, transcript, window and the place of the clip. */
  version: string
  coverage: TranscriptCoverage
  /** In rising source time. */
  selected: SelectedRecord[]
}

const MOST_RECORDS = 100_000

/** `expectedVersion` is that of an earlier read, which this one has to continue. */
export async function projectTranscript(
  lease: TranscriptSourceLease,
  expectedVersion?: string,
): Promise<TranscriptProjection> {
  lease.signal.throwIfAborted()
  const transcript = projectedTranscript(lease.transcript)
  const version = await computeProjectionVersion(lease, transcript)
  if (expectedVersion !== undefined && expectedVersion !== version) {
    throw new ToolCallError(
      'stale',
      'The source, transcript or clip mapping changed. Restart transcript pagination at offset 0.',
    )
  }
  const coverage = coverageOf(lease.range, transcript)
  const records = transcript ? recordsOf(transcript) : []
  return { transcript, version, coverage, selected: selectRecords(records, coverage.covered) }
}

async function computeProjectionVersion(
  { media, range, target, clip, signal }: TranscriptSourceLease,
  transcript: ProjectedTranscript | null,
): Promise<string> {
  const { id, contentHash, fileSize, fileLastModified, duration, fps } = media
  const item = clip?.clip
  const projected = {
    projectionVersion: 1,
    source: { id, contentHash, fileSize, fileLastModified, duration, fps },
    transcript,
    range: { start: range.start, end: range.end },
    target,
    mapping: clip
      ? {
          ...{ trackId: item!.trackId, from: item!.from, duration: item!.durationInFrames },
          ...{ sourceStart: item!.sourceStart, sourceEnd: item!.sourceEnd, sourceFps: clip.sourceFps },
          ...{ speed: clip.speed, reversed: item!.isReversed === true, fps: clip.fps },
          keys: clip.keyframes?.properties.filter(({ property }) => TIME_LANES.has(property)),
        }
      : null,
  }
  const bytes = new TextEncoder().encode(JSON.stringify(projected))
  const version = await hashBytes(bytes)
  signal.throwIfAborted()
  return version
}

function projectedTranscript(transcript: Transcript | null): ProjectedTranscript | null {
  if (!transcript) return null
  const { language, outputMode, model, segments, sourceRanges } = transcript
  return { language, outputMode, model, segments, sourceRanges }
}

function coverageOf(window: SourceRange, transcript: ProjectedTranscript | null): TranscriptCoverage {
  if (!transcript) return { basis: 'none', covered: [], missing: [window] }
  const { sourceRanges } = transcript
  if (!sourceRanges) return { basis: 'legacy-whole-source', covered: [window], missing: [] }
  const missing = subtractSourceRanges([window], sourceRanges)
  return { basis: 'explicit-ranges', covered: subtractSourceRanges([window], missing), missing }
}

function recordsOf({ segments }: ProjectedTranscript): TranscriptRecord[] {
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

function selectRecords(
  records: readonly TranscriptRecord[],
  covered: readonly SourceRange[],
): SelectedRecord[] {
  return records.flatMap((record) => {
    const parts = covered
      .map(({ start, end }) => ({ start: Math.max(start, record.start), end: Math.min(end, record.end) }))
      .filter(({ start, end }) => end > start)
    const [first] = parts
    return first ? [{ ...record, visible: { start: first.start, end: parts.at(-1)!.end } }] : []
  })
}
