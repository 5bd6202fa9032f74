/*
 * Collects samples of what a preview did in lists shared by the whole module, and writes them out
 * together with decoder, canvas and counter figures. Both functions do nothing unless diagnostics
 * are being recorded.
 */
import type { CanvasPool } from '@/base/canvas-pool'
import {
  decoderWork,
  framePathTraces,
  isRecordingDiagnostics,
  writeRenderDiagnostics,
} from '@/media/frames/render-diagnostics'
import { readPreviewCounters } from './preview-counters'

type SampleList = 'requests' | 'renders' | 'presented' | 'fallbacks' | 'preseeks'

const RECORD_VERSION = 1
const MAX_SAMPLES = 500

const samples: Record<SampleList, object[]> = {
  requests: [],
  renders: [],
  presented: [],
  fallbacks: [],
  preseeks: [],
}

/** Keeps what a preview did, while tools that look into the page ask for it. */
export function recordSample(list: SampleList, sample: object): void {
  if (!isRecordingDiagnostics()) return
  samples[list].push(sample)
  // One sample comes in at a time, so dropping one is enough: the 501st pushes out the oldest.
  if (samples[list].length > MAX_SAMPLES) samples[list].shift()
}

export function publishSamples(pools: readonly CanvasPool[]): void {
  if (!isRecordingDiagnostics()) return
  writeRenderDiagnostics({
    version: RECORD_VERSION,
    ...samples,
    videoSources: [...framePathTraces()],
    canvasPools: pools.map((pool) => pool.getStats()),
    decoder: decoderWork(),
    counters: readPreviewCounters(),
  })
}
