/** How far the preview has come since the page was opened; times of `performance.now()`, null until then. */
export interface PreviewReadiness {
  rendererInitStartedMs: number | null
  rendererReadyMs: number | null
  rendererPreloadStartedMs: number | null
  rendererPreloadFinishedMs: number | null
  rendererPriorityMediaReadyMs: number | null
  gpuWarmAvailable: boolean
  gpuWarmStartedMs: number | null
  gpuWarmFinishedMs: number | null
  /** The frame that is drawn ahead of a standing one. */
  lookaheadFrame: number | null
  lookaheadReadyMs: number | null
}

export const previewReadiness: PreviewReadiness = {
  rendererInitStartedMs: null,
  rendererReadyMs: null,
  rendererPreloadStartedMs: null,
  rendererPreloadFinishedMs: null,
  rendererPriorityMediaReadyMs: null,
  gpuWarmAvailable: false,
  gpuWarmStartedMs: null,
  gpuWarmFinishedMs: null,
  lookaheadFrame: null,
  lookaheadReadyMs: null,
}

export function notePreviewReadiness(progress: Partial<PreviewReadiness>): void {
  Object.assign(previewReadiness, progress)
}
