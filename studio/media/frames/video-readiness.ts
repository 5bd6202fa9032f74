import type { TimelineItem } from '@/document/records'
import type { VideoLayerContext } from '../records'

/** How long a preview's frame waits for a decoder that just starts. */
export const COLD_VIDEO_WAIT_MS = 250

interface DecoderState {
  renderMode: 'preview' | 'export'
  /** The item's decoder works. */
  hasExtractor: boolean
  hasFallbackVideoElement: boolean
  isExtractorDisabled: boolean
}

/** Whether a preview opens the decoder beside its drawing. */
export function videoDecodePolicy(
  state: Pick<DecoderState, 'renderMode' | 'hasExtractor' | 'isExtractorDisabled'> & {
    hasEnsureVideoItemReady: boolean
  },
): 'none' | 'warm-background-and-continue' {
  const isCold = !state.hasExtractor && !state.isExtractorDisabled && state.hasEnsureVideoItemReady
  return state.renderMode === 'preview' && isCold ? 'warm-background-and-continue' : 'none'
}

/** The preview can only show what is decoded already. */
export function waitsOnlyForDecodedFrames(
  state: Pick<DecoderState, 'renderMode' | 'hasExtractor' | 'hasFallbackVideoElement'>,
): boolean {
  return state.renderMode === 'preview' && !state.hasExtractor && !state.hasFallbackVideoElement
}

export function allowsPredecodedFrames(
  render: Pick<VideoLayerContext, 'renderMode' | 'allowPredecodedVideoFrames'>,
): boolean {
  return render.renderMode === 'preview' || render.allowPredecodedVideoFrames === true
}

export function usesFallbackVideoElement(
  state: DecoderState & { extractorFailedThisFrame: boolean },
): boolean {
  const hasNoDecoder = state.extractorFailedThisFrame || !state.hasExtractor || state.isExtractorDisabled
  return state.renderMode === 'preview' && state.hasFallbackVideoElement && hasNoDecoder
}

/** Before a video layer is drawn: an export waits for its decoder, a preview for a moment. */
export async function awaitVideoReadiness(item: TimelineItem, render: VideoLayerContext): Promise<void> {
  const { ensureVideoItemReady, signal } = render
  const itemId = item.sourceLaneId ?? item.id
  const hasDecoded = render.videoExtractors.get(itemId)?.getDecodedDimensions()
  if (item.type !== 'video' || !ensureVideoItemReady || signal?.aborted || hasDecoded) return
  const ready = ensureVideoItemReady(itemId, item).catch(() => false)
  if (render.renderMode !== 'preview') {
    await ready
    return
  }
  const policy = videoDecodePolicy({
    renderMode: 'preview',
    hasExtractor: render.extractorReadyItems.has(itemId),
    isExtractorDisabled: render.extractorDisabledItems.has(itemId),
    hasEnsureVideoItemReady: true,
  })
  if (policy === 'warm-background-and-continue') await settledWithin(ready, COLD_VIDEO_WAIT_MS, signal)
}

/** Resolves when the work has ended, the time is over or the signal aborts. */
export function settledWithin(work: Promise<unknown>, ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    signal?.addEventListener('abort', end)
    work.then(end, end)
  })
}

/** Rejects after that time: a decoder of the browser may hang, and a new one then goes on. */
export async function answeredWithin<Answer>(work: Promise<Answer>, ms: number): Promise<Answer> {
  await settledWithin(work, ms)
  return Promise.race([work, Promise.reject(new Error('The decoder does not answer'))])
}
