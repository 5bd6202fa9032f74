/*
 * Turns the saved frame descriptions and the corrected transcript of an asset into one list of
 * observations ordered by time. Both sources are read together, outdated descriptions are dropped,
 * and entries with an impossible time or no text are left out. The list is then hashed into a
 * version, by which a reader of several pages can tell that something changed, and goes out with a
 * report of how much of the asset is covered.
 */
import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { AiOutput, MediaMetadata, SourceRange, Transcript, VisualCaptions } from '@/storage/records'
import { readAiOutput } from '@/storage/workspace/ai-outputs'
import { areCaptionsCurrent } from '@/storage/workspace/visual-captions'
import { getCorrectedTranscript } from '@/text/speech/corrections'

/** What is known of a moment of an asset without looking at it. */
export interface Observation {
  /**
   * Made of asset, kind and position in the saved list, as in "one:visual:0".
   */
  id: string
  assetId: string
  kind: 'visual' | 'speech' | 'filename'
  /** Of the source; null for a file name. */
  startSeconds: number | null
  /**
   * Equal to the start for a description, which is of a single frame.
   */
  endSeconds: number | null
  text: string
  model: string | null
  evidence: { kind: 'source-frame'; atSeconds: number } | { kind: 'transcript-segment'; index: number } | null
}

export interface ObservationIndex {
  /** By time. */
  entries: Observation[]
  /** Changes with everything that the entries come from. */
  version: string
  /** Undefined unless they are of this file as it is. */
  captions?: AiOutput<VisualCaptions>
  sourceHash: string | null
  coverage: ObservationCoverage
}

interface ObservationCoverage {
  /**
   * The count is of all saved descriptions, so it can exceed the entries, and is 0 when they are
   * outdated.
   */
  visual: { state: 'sampled' | 'outdated' | 'missing'; descriptions: number; sampleIntervalSeconds?: number }
  speech: {
    state: 'transcribed' | 'partial' | 'missing'
    segments: number
    language?: string
    heard?: SourceRange[]
  }
}

export const OBSERVATION_NOTE =
  'Descriptions were made on this device from sampled frames and can be wrong; speech comes from the saved transcript. Confirm a shot with read_source_frame.'

/**
 * In the units of cutText, for each entry; a longer text is cut, not dropped.
 */
const MAX_TEXT = 2000
/** Media that end a little later than their record says. */
const END_SLACK_SECONDS = 1

/** Reads what is saved; nothing is analysed or transcribed. */
export async function buildObservationIndex(
  asset: MediaMetadata,
  signal: AbortSignal,
): Promise<ObservationIndex> {
  signal.throwIfAborted()
  const [stored, transcript] = await Promise.all([
    readAiOutput<VisualCaptions>(asset.id, 'captions'),
    getCorrectedTranscript(asset.id, signal),
  ])
  signal.throwIfAborted()
  // Outdated descriptions give no entries, but the stored record is kept at hand for the version
  // and the coverage.
  const captions = stored && areCaptionsCurrent(stored.data, asset) ? stored : undefined
  // Ids break ties as text, so at the same second speech comes before visual, and "visual:10"
  // before "visual:2". The order is the same on each read, which paging by offset depends on.
  const entries = [
    ...(captions ? visualObservations(asset, captions) : []),
    ...(transcript ? speechObservations(asset, transcript) : []),
  ].sort((one, other) => one.startSeconds - other.startSeconds || one.id.localeCompare(other.id))
  const version = await observationVersion(asset, stored, transcript, entries)
  signal.throwIfAborted()
  return {
    entries,
    version,
    captions,
    sourceHash: asset.contentHash ?? null,
    coverage: coverageOf(stored, captions, transcript),
  }
}

/**
 * Takes the stored descriptions even when they are outdated, so replacing them changes the version
 * although neither set may add an entry. An asset without a hash is fine: JSON leaves undefined
 * fields out.
 */
function observationVersion(
  { contentHash }: MediaMetadata,
  captions: AiOutput<VisualCaptions> | null,
  transcript: Transcript | null,
  entries: readonly Observation[],
): Promise<string> {
  const content = {
    sourceHash: contentHash,
    revision: captions?.data.analysisRevision,
    captionsUpdatedAt: captions?.updatedAt,
    transcriptUpdatedAt: transcript?.updatedAt,
    entries,
  }
  return hashBytes(new TextEncoder().encode(JSON.stringify(content)))
}

type TimedObservation = Observation & { startSeconds: number }

function visualObservations(
  asset: MediaMetadata,
  { data, model }: AiOutput<VisualCaptions>,
): TimedObservation[] {
  // The index is the position in the saved list, counted before anything is skipped. The search by
  // meaning pairs vectors with entries through this same number, so filtering first would shift
  // them.
  return data.captions.flatMap(({ timeSec, text }, index): TimedObservation[] => {
    if (!isSourceTime(asset, timeSec) || !text.trim()) return []
    return [
      {
        id: `${asset.id}:visual:${index}`,
        assetId: asset.id,
        kind: 'visual',
        startSeconds: timeSec,
        endSeconds: timeSec,
        text: cutText(text, MAX_TEXT),
        model,
        evidence: { kind: 'source-frame', atSeconds: timeSec },
      },
    ]
  })
}

function speechObservations(asset: MediaMetadata, { segments, model }: Transcript): TimedObservation[] {
  return segments.flatMap(({ start, end, text }, index): TimedObservation[] => {
    // Both ends have to lie within the source, and a segment that ends before it starts is
    // dropped.
    const isHeard = isSourceTime(asset, start) && isSourceTime(asset, end) && end >= start
    if (!isHeard || !text.trim()) return []
    return [
      {
        id: `${asset.id}:speech:${index}`,
        assetId: asset.id,
        kind: 'speech',
        startSeconds: start,
        endSeconds: end,
        text: cutText(text, MAX_TEXT),
        model,
        evidence: { kind: 'transcript-segment', index },
      },
    ]
  })
}

/** Stills have no duration, and one moment. */
function isSourceTime({ duration }: MediaMetadata, seconds: number): boolean {
  // With the slack, a file of 9 seconds takes times from 0 up to and including 10. NaN and
  // infinite times are refused, as they would upset the sort.
  return Number.isFinite(seconds) && seconds >= 0 && seconds <= duration + END_SLACK_SECONDS
}

/**
 * A transcript with source ranges covers just those, hence "partial" with the ranges as what was
 * heard; without them it counts as complete.
 */
function coverageOf(
  stored: AiOutput<VisualCaptions> | null,
  current: AiOutput<VisualCaptions> | undefined,
  transcript: Transcript | null,
): ObservationCoverage {
  const { sampleIntervalSec } = current?.data ?? {}
  const { sourceRanges, language, segments = [] } = transcript ?? {}
  return {
    visual: {
      state: current ? 'sampled' : stored ? 'outdated' : 'missing',
      descriptions: current?.data.captions.length ?? 0,
      ...(sampleIntervalSec !== undefined && { sampleIntervalSeconds: sampleIntervalSec }),
    },
    speech: {
      state: !transcript ? 'missing' : sourceRanges ? 'partial' : 'transcribed',
      segments: segments.length,
      ...(language && { language }),
      ...(sourceRanges && { heard: sourceRanges }),
    },
  }
}

/** As short as a summary needs it. */
export function compactObservation({ id, startSeconds, endSeconds, text }: Observation, maxText: number) {
  // A description has one time, so it is given once as atSeconds instead of twice.
  const isMoment = startSeconds === endSeconds
  return {
    id,
    ...(isMoment ? { atSeconds: startSeconds } : { startSeconds, endSeconds }),
    text: cutText(text, maxText),
  }
}
