/**
 * How much the preview has done since the page was opened, for tools that look into it. What it has no work for stays 0:
 * its preloading has no budget to divide, and what is open is bounded by the pool of decoders.
 */
export const previewCounters = {
  /** Files of the timeline that were given an address. */
  resolveSamples: 0,
  resolveTotalMs: 0,
  resolveTotalIds: 0,
  resolveLastMs: 0,
  resolveLastIds: 0,
  /** The search for what the next seconds show, and its opening. */
  preloadScanSamples: 0,
  preloadScanTotalMs: 0,
  preloadScanLastMs: 0,
  preloadBatchSamples: 0,
  preloadBatchTotalMs: 0,
  preloadBatchLastMs: 0,
  preloadBatchLastIds: 0,
  preloadCandidateIds: 0,
  preloadBudgetBase: 0,
  preloadBudgetAdjusted: 0,
  preloadWindowMaxCost: 0,
  preloadScanBudgetYields: 0,
  preloadContinuations: 0,
  /** Where the last step of the playhead went: −1, 0 or 1. */
  preloadScrubDirection: 0,
  preloadDirectionPenaltyCount: 0,
  sourceWarmTarget: 0,
  /** Of the pool of decoders, as it was last published. */
  sourceWarmKeep: 0,
  sourceWarmEvictions: 0,
  sourcePoolSources: 0,
  sourcePoolElements: 0,
  sourcePoolActiveClips: 0,
  /** Videos that were decoded ahead where a scrub was heading. */
  fastScrubPrewarmedSources: 0,
  fastScrubPrewarmSourceEvictions: 0,
  /** Frames that a scrub has passed without a look at them. */
  scrubDroppedFrames: 0,
  scrubUpdates: 0,
}

/** One run of a work that is timed. */
export function countPreviewWork(work: 'resolve' | 'preloadScan' | 'preloadBatch', startedAt: number): void {
  const ms = performance.now() - startedAt
  previewCounters[`${work}Samples`]++
  previewCounters[`${work}TotalMs`] += ms
  previewCounters[`${work}LastMs`] = ms
}

/** The record itself, so that what is counted until it is written counts too. */
export function readPreviewCounters(): typeof previewCounters {
  const pool = globalThis.__PREVIEW_VIDEO_EXTRACTOR_STATS__
  previewCounters.sourceWarmKeep = pool?.initializedSources ?? 0
  previewCounters.sourceWarmEvictions = pool?.sourceEvictions ?? 0
  previewCounters.sourcePoolSources = pool?.sourceStates ?? 0
  previewCounters.sourcePoolElements = pool?.lanes ?? 0
  previewCounters.sourcePoolActiveClips = pool?.registeredBindings ?? 0
  return previewCounters
}
