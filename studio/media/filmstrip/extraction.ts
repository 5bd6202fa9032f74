import type { Filmstrip, FilmstripFrame } from '../records'
import { type ExtractionRecord, startRecord } from './extraction-metrics'
import {
  backgroundStride,
  buildPriorityIndices,
  buildTargetIndices,
  countFrames,
  type FrameWish,
  sortedIndices,
} from './target-frames'

/** How the frames of a file are got at; each way stands in for the one before. */
export type ExtractionWay = 'workers' | 'one worker' | 'video element'

export interface StripRequest extends FrameWish {
  src: string
  /** Seconds. */
  duration: number
  sourceIsHdr?: boolean
  /** Only what is on screen. */
  isPriorityOnly?: boolean
  onProgress?(percent: number): void
}

/** The work for one medium at a time; more frames may be asked for while it runs. */
export interface Extraction {
  mediaId: string
  request: StripRequest
  /** Ascending. */
  targets: readonly number[]
  frames: Map<number, FilmstripFrame>
  /** The file has no picture there. */
  unavailable: Set<number>
  way: ExtractionWay
  ending: AbortController
  noticedAt: number
  record: ExtractionRecord
  /** Ends with the medium, as does what is stored of it. */
  life: AbortSignal
}

const DECODER_FAILURE = /decod|key ?frame|configure|flush/i

export function createExtraction(
  mediaId: string,
  request: StripRequest,
  present: Pick<Extraction, 'frames' | 'unavailable' | 'life'>,
  /** Of an extraction that this one takes over from. */
  earlierTargets: readonly number[] = [],
): Extraction {
  const total = countFrames(request.duration)
  const targets = sortedIndices([...targetsOf(request), ...earlierTargets])
  const plan = {
    mediaId,
    targetFrames: targets.length,
    framesToExtract: targets.filter((index) => !present.frames.has(index)).length,
    priorityFrames: buildPriorityIndices(total, request.priority).length,
    backgroundStride: backgroundStride(total),
  }
  return {
    ...present,
    mediaId,
    request,
    targets,
    way: 'workers',
    ending: new AbortController(),
    noticedAt: Number.NEGATIVE_INFINITY,
    record: startRecord(plan),
  }
}

export function targetsOf(request: StripRequest): readonly number[] {
  const total = countFrames(request.duration)
  const isOnScreenOnly = request.isPriorityOnly && !request.targetFrameIndices?.length
  return isOnScreenOnly ? buildPriorityIndices(total, request.priority) : buildTargetIndices(total, request)
}

/** Frames that are chosen by the studio, not by the caller. */
export function isDefaultRequest({ isPriorityOnly, targetFrameIndices }: StripRequest): boolean {
  return !isPriorityOnly && !targetFrameIndices?.length
}

/** What somebody looks at, or will in a moment. */
export function urgentFrames({
  duration,
  priority,
  targetFrameIndices,
}: Omit<StripRequest, 'src'>): number[] {
  const total = countFrames(duration)
  return targetFrameIndices?.length
    ? buildTargetIndices(total, { targetFrameIndices })
    : buildPriorityIndices(total, priority)
}

export function missingFrames({ targets, frames, unavailable }: Extraction): number[] {
  return targets.filter((index) => !frames.has(index) && !unavailable.has(index))
}

/** As it stands; `isExtracting` false ends it. */
export function stripOf(extraction: Extraction, isExtracting: boolean): Filmstrip {
  const { targets, frames } = extraction
  const missing = missingFrames(extraction).length
  const percent = Math.round((100 * (targets.length - missing)) / Math.max(1, targets.length))
  const isComplete = !isExtracting && missing === 0
  return {
    frames: [...frames.values()].sort((a, b) => a.index - b.index),
    isComplete,
    isExtracting,
    progress: isComplete ? 100 : Math.min(99, percent),
  }
}

/** Null when no other way is left. */
export function nextWay(way: ExtractionWay, failure: unknown): ExtractionWay | null {
  if (way === 'video element') return null
  const isDecoderFailure = DECODER_FAILURE.test(String(failure))
  return way === 'workers' && isDecoderFailure ? 'one worker' : 'video element'
}
