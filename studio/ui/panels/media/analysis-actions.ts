/*
 * Starts, resumes and stops the analysis of media for the cards and the bar. The ways of starting
 * it differ in the ids they pass to analyze, which splits them into batches, runs these in turn
 * and reports one result for all. A lone file skips that path and goes straight to the service, so
 * its failure reaches the caller instead of the store.
 */
import { isAbortError } from '@/base/failures'
import { notices } from '@/base/notices'
import { reasonOf } from '@/base/text-error'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import {
  analyzeProjectMedia,
  MediaAnalysisStore,
  MOST_FILES,
  mediaAnalysisService,
} from '@/local-ai/media-analysis'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'

const isVisual = ({ mimeType }: MediaMetadata) => /^(video|image)\//.test(mimeType)

export function useHasVisualMedia(): boolean {
  return useStore(MediaLibraryStore, ({ mediaItems }) => mediaItems.some(isVisual))
}

/** All footage and pictures of the project. */
export function analyzeLibrary(): Promise<void> {
  const { mediaItems } = MediaLibraryStore.getState()
  return analyze(mediaItems.filter(isVisual).map(({ id }) => id))
}

export function analyzeSuggested(): Promise<void> {
  // Read before the dismissal, which sets it to null.
  const { suggested } = MediaAnalysisStore.getState()
  dismissSuggestion()
  return analyze(suggested?.assetIds)
}

/** Of a card, or of the selection that it belongs to. Rejects when its only file fails. */
export async function analyzeTargets(targets: readonly MediaMetadata[]): Promise<void> {
  // Sound and other files in a selection are dropped silently; with no visual file left nothing
  // happens.
  const visual = targets.filter(isVisual)
  if (visual.length > 1) await analyze(visual.map(({ id }) => id))
  else if (visual[0] && (await mediaAnalysisService.analyzeMedia(visual[0]))) {
    notices.success(translate('media.analysis.done', { name: visual[0].fileName }))
  }
}

/** What was stopped or failed. */
export function resumeAnalysis(): Promise<void> {
  return analyze()
}

export function stopAnalysis(): void {
  mediaAnalysisService.requestCancel()
}

export function dismissSuggestion(): void {
  MediaAnalysisStore.setState({ suggested: null })
}

/** In as many batches as it takes. */
async function analyze(mediaIds?: readonly string[]): Promise<void> {
  const { currentProjectId } = MediaLibraryStore.getState()
  if (!currentProjectId) return
  // Without ids there is one call with undefined, which leaves the choice of files to
  // analyzeProjectMedia. An empty list is different: it gives one empty batch.
  const batches = mediaIds ? inBatches(mediaIds) : [undefined]
  const counts = { done: 0, total: 0 }
  try {
    // One batch after another; a batch that throws ends the loop, and no result is announced for
    // those before it.
    for (const batch of batches) {
      const { entries } = await analyzeProjectMedia(currentProjectId, new AbortController(), batch)
      counts.done += entries.filter(({ status }) => status === 'ready').length
      counts.total += entries.length
    }
    const result = translate('media.analysis.result', counts)
    if (counts.done === counts.total) notices.success(result)
    else if (batches.length > 1) notices.warning(result) // the bar tells of the last batch alone
  } catch (error) {
    // An abort is the user's own doing and is not shown as an error.
    if (!isAbortError(error)) MediaAnalysisStore.setState({ error: reasonOf(error) })
  }
}

function inBatches(ids: readonly string[]): string[][] {
  // If MOST_FILES were 10, 21 ids would give 3 batches of 10, 10 and 1, as slice stops at the end
  // of the list.
  const count = Math.max(1, Math.ceil(ids.length / MOST_FILES))
  return Array.from({ length: count }, (_, at) => ids.slice(at * MOST_FILES, (at + 1) * MOST_FILES))
}
