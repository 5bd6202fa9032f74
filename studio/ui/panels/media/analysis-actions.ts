import { isAbortError } from '@/base/failures'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { analyzeProjectMedia, MediaAnalysisStore, mediaAnalysisService } from '@/local-ai/media-analysis'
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
  const { suggested } = MediaAnalysisStore.getState()
  dismissSuggestion()
  return analyze(suggested?.assetIds)
}

/** Of a card, or of the selection that it belongs to. Rejects when its only file fails. */
export async function analyzeTargets(targets: readonly MediaMetadata[]): Promise<void> {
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

async function analyze(mediaIds?: readonly string[]): Promise<void> {
  const { currentProjectId } = MediaLibraryStore.getState()
  if (!currentProjectId) return
  try {
    const { entries } = await analyzeProjectMedia(currentProjectId, new AbortController(), mediaIds)
    const ready = entries.filter(({ status }) => status === 'ready')
    if (ready.length < entries.length) return
    notices.success(translate('media.analysis.result', { done: ready.length, total: entries.length }))
  } catch (error) {
    if (!isAbortError(error)) MediaAnalysisStore.setState({ error: (error as Error).message })
  }
}
