/*
 * Keeps the timing of extractions in module state, for as long as the page lives. `startRecord`
 * hands out a record that the caller passes to `countFrame` for each frame and to `endRecord` when
 * the work is over; not until then does it enter the history. `extractionMetrics` averages the
 * completed ones.
 */
import { newId } from '@/base/ids'

export type ExtractionOutcome = 'completed' | 'failed' | 'aborted'

export interface ExtractionRecord {
  id: string
  mediaId: string
  startedAtMs: number
  durationMs: number
  timeToFirstFrameMs: number | null
  targetFrames: number
  existingTargetFrames: number
  framesToExtract: number
  priorityFrames: number
  /** Seconds between the frames that are spread over the whole. */
  backgroundStride: number
  workerCount: number
  usedVideoFallback: boolean
  extractedFrames: number
  outcome: ExtractionOutcome | null
}

const MAX_HISTORY = 120
/** Shorter ones tell nothing of the speed. */
const TELLING_MS = 250

/**
 * These go on counting past the history's limit; `started` is ahead of the other three by the
 * extractions still open.
 */
const totals = { started: 0, completed: 0, failed: 0, aborted: 0 }
const history: ExtractionRecord[] = []

export function startRecord(
  plan: Pick<
    ExtractionRecord,
    'mediaId' | 'targetFrames' | 'framesToExtract' | 'priorityFrames' | 'backgroundStride'
  >,
): ExtractionRecord {
  totals.started++
  // With 50 targets and 20 to extract, 30 are there already, so the first frame counts as shown
  // after 0 ms and `countFrame` leaves that 0 alone.
  const existingTargetFrames = plan.targetFrames - plan.framesToExtract
  return {
    ...plan,
    id: newId(),
    startedAtMs: performance.now(),
    durationMs: 0,
    timeToFirstFrameMs: existingTargetFrames > 0 ? 0 : null,
    existingTargetFrames,
    workerCount: 0,
    usedVideoFallback: false,
    extractedFrames: 0,
    outcome: null,
  }
}

export function countFrame(record: ExtractionRecord): void {
  record.extractedFrames++
  record.timeToFirstFrameMs ??= performance.now() - record.startedAtMs
}

export function endRecord(record: ExtractionRecord, outcome: ExtractionOutcome): void {
  // The first outcome stands; a second call would count the record twice and push it again.
  if (record.outcome) return
  record.outcome = outcome
  record.durationMs = performance.now() - record.startedAtMs
  totals[outcome]++
  history.push(record)
  if (history.length > MAX_HISTORY) history.shift()
}

/** What the extractions of this page took, for diagnostics. */
export function extractionMetrics() {
  const completed = history.filter(({ outcome }) => outcome === 'completed')
  const telling = completed.filter(
    ({ framesToExtract, durationMs }) => framesToExtract > 1 && durationMs >= TELLING_MS,
  )
  // When no completed run is long enough, the short ones still give averages.
  const measured = telling.length > 0 ? telling : completed
  // The empty array drops a null from the mean, while a 0 stays in.
  const firstFrames = measured.flatMap(({ timeToFirstFrameMs }) => timeToFirstFrameMs ?? [])
  const speeds = measured.map(
    ({ framesToExtract, durationMs }) => framesToExtract / Math.max(0.001, durationMs / 1000),
  )
  return {
    totals: { ...totals },
    history: [...history],
    averages: {
      durationMs: Math.round(mean(measured.map(({ durationMs }) => durationMs))),
      timeToFirstFrameMs: Math.round(mean(firstFrames)),
      framesPerSecond: Math.round(mean(speeds) * 100) / 100,
    },
  }
}

function mean(values: readonly number[]): number {
  return values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : 0
}
