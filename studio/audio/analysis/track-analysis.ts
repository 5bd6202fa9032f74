import { waitForShared } from '@/base/shared-work'
import { resolveMediaSource } from '@/storage/library/media-urls'
import { RequestWorker } from '@/storage/workers/request-worker'
import { keptMeasures } from '@/storage/workspace/kept-measures'
import { runMusicWorkerRequest } from '../music/music'
import type { TrackAnalysisSummary } from '../records'

const NEVER = new AbortController().signal

const worker = new RequestWorker<Blob | string, TrackAnalysisSummary>(
  () => new Worker(new URL('./sound-analysis.worker.ts', import.meta.url), { type: 'module' }),
)
const kept = keptMeasures<TrackAnalysisSummary>('track-analysis.json', 1)
const running = new Map<string, Promise<TrackAnalysisSummary>>()

/** What is heard in a medium, measured once a file and kept; rejects when its sound cannot be opened. */
export async function readAudioAnalysis(
  mediaId: string,
  signal?: AbortSignal,
): Promise<TrackAnalysisSummary> {
  signal?.throwIfAborted()
  let analysis = running.get(mediaId)
  if (!analysis) {
    analysis = analyseMedium(mediaId).finally(() => running.delete(mediaId))
    running.set(mediaId, analysis)
  }
  return waitForShared(analysis, signal)
}

/** Any samples, such as a rendered mix. The arrays go to the worker: hand in copies. */
export function analyzeTrack(
  channels: Float32Array[],
  sampleRate: number,
  signal?: AbortSignal,
): Promise<TrackAnalysisSummary> {
  return runMusicWorkerRequest({ type: 'analyse', channels, sampleRate }, signal)
}

async function analyseMedium(mediaId: string): Promise<TrackAnalysisSummary> {
  const stored = await kept.get(mediaId)
  if (stored) return stored
  const source = await resolveMediaSource(mediaId)
  const analysis = await worker.request(source, NEVER, (answer) => answer)
  await kept.put(mediaId, analysis)
  return analysis
}
