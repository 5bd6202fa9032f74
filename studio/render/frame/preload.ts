import { expressionRuntimeNeeds, loadExpressionEngine } from '@/animation/drivers/expressions'
import { createLogger } from '@/base/logger'
import type { ItemType, TimelineItem } from '@/document/records'
import { ensureCustomEffectsReady, usesCustomShaders } from '@/gpu/shaders/export-readiness'
import { gpuTransitionIdOf } from '@/gpu/transitions/draw-transition'
import { transitionRegistry } from '@/gpu/transitions/registry'
import type { ExportComposition } from '@/media/records'
import type { CompositionRenderData, RenderContext } from '../records'
import { collectPriorityMediaForFrames, videosInWindow } from './priority-media'
import type { RenderMedia } from './render-media'

const PRIORITY_SECONDS = 4
const SHORTEST_WINDOW_FRAMES = 4

export interface PreloadOptions {
  signal?: AbortSignal
  priorityFrame?: number
  priorityFrames?: readonly number[]
  /** From the first of these frames; videos that show in it open early. */
  priorityWindowFrames?: number
  /** Told once, when the priority frames can be drawn. */
  onPriorityMediaReady?(): void
}

const log = createLogger('RenderOrchestrator')

/** An export waits for all that it will draw, a preview only for its priority frames. */
export async function preloadMedia(
  composition: ExportComposition,
  root: CompositionRenderData,
  media: RenderMedia,
  rctx: RenderContext,
  options: PreloadOptions,
): Promise<void> {
  const { signal, onPriorityMediaReady } = options
  signal?.throwIfAborted()
  const timelines = [root, ...rctx.subCompRenderData.values()]
  const items = timelines.flatMap((timeline) => [...timeline.itemsById.values()])
  const priority = priorityItemIds(composition, options)
  log.debug('Preloading media', mediaCounts(items))
  const nested = items.filter(({ id }) => !root.itemsById.has(id))
  const nestedMedia = nested.filter(({ type }) => type === 'video' || type === 'image' || type === 'lottie')
  if (nestedMedia.length > 0) {
    log.debug('Preloading sub-composition media', { count: nestedMedia.length })
  }
  reportMissingCompositions(items, composition)

  await untilAborted(
    media.load(
      items.filter(({ id }) => priority.has(id)),
      priority,
    ),
    signal,
  )
  try {
    onPriorityMediaReady?.()
  } catch (error) {
    log.warn('onPriorityMediaReady callback threw', { error })
  }
  const needsExpressions = timelines.some(
    (timeline) => !expressionRuntimeNeeds([...timeline.keyframesMap.values()], timeline.expressionItems),
  )
  if (needsExpressions) await untilAborted(loadExpressionEngine(), signal)
  if (rctx.renderMode === 'preview') {
    const transitions = timelines.flatMap((timeline) => timeline.transitions)
    if (usesCustomShaders(items, transitions)) await untilAborted(admitShaders(timelines, rctx), signal)
    return
  }

  await untilAborted(
    Promise.all([
      media.load(
        items.filter(({ id }) => !priority.has(id)),
        priority,
      ),
      prepareLooks(timelines, rctx),
      rctx.soundLevels.measure(timelines, rctx.getCurrentKeyframes),
    ]),
    signal,
  )
  if (nestedMedia.length > 0) {
    const { videoCount: videos, imageCount: images, lottieCount: lotties } = mediaCounts(nestedMedia)
    log.debug('Sub-composition media loaded', { videos, images, lotties })
  }
  log.debug('All media loaded')
}

function mediaCounts(items: readonly TimelineItem[]): Record<string, number> {
  const ofType = (type: ItemType) => items.filter((item) => item.type === type)
  const videos = ofType('video')
  return {
    videoCount: videos.length,
    videoSourceCount: new Set(videos.map(({ src, mediaId }) => src ?? mediaId)).size,
    imageCount: ofType('image').length,
    lottieCount: ofType('lottie').length,
  }
}

function reportMissingCompositions(
  items: readonly TimelineItem[],
  { compositionById }: ExportComposition,
): void {
  for (const item of items) {
    if (item.type !== 'composition' || compositionById.has(item.compositionId)) continue
    const { compositionId } = item
    log.warn('Sub-composition not found in store!', {
      compositionId,
      storeCompositionCount: compositionById.size,
      storeCompositionIds: [...compositionById.keys()].map((id) => id.slice(0, 8)),
    })
  }
}

function priorityItemIds(
  { tracks, fps, compositionById }: ExportComposition,
  { priorityFrame, priorityFrames = [], priorityWindowFrames = PRIORITY_SECONDS * fps }: PreloadOptions,
): Set<string> {
  const wanted = [priorityFrame, ...priorityFrames].filter((frame) => Number.isFinite(frame)) as number[]
  const frames = [...new Set(wanted.map((frame) => Math.round(frame)))]
  const { video, image, lottie } = collectPriorityMediaForFrames({ tracks, frames, fps, compositionById })
  const window = Math.max(SHORTEST_WINDOW_FRAMES, Math.round(priorityWindowFrames))
  const soon = frames.length > 0 ? videosInWindow(tracks, frames[0]!, window) : []
  return new Set([...video, ...image, ...lottie, ...soon])
}

/**
 * Opens the GPU, which alone tells when canvases were lost too. Transitions compile when they are first drawn, and until
 * then look as they do without a GPU.
 */
async function prepareLooks(timelines: readonly CompositionRenderData[], rctx: RenderContext): Promise<void> {
  await admitShaders(timelines, rctx)
  const transitions = timelines.flatMap((timeline) => timeline.transitions)
  if (transitions.length === 0 || !rctx.gpu.ensureTransition()) return
  const ids = transitions.flatMap(
    (transition) =>
      gpuTransitionIdOf(transitionRegistry.getRenderer(transition.presentation), transition) ?? [],
  )
  await rctx.gpu.transition?.prepare(new Set(ids))
}

async function admitShaders(
  timelines: readonly CompositionRenderData[],
  { effectsPipeline, canvasSettings, renderMode }: RenderContext,
): Promise<void> {
  const transitions = timelines.flatMap((timeline) => timeline.transitions)
  const items = timelines.flatMap((timeline) => [...timeline.itemsById.values()])
  const device = (await effectsPipeline())?.getDevice() ?? null
  await ensureCustomEffectsReady(device, items, canvasSettings, renderMode, transitions)
}

/** The work goes on for others that wait for it; only this wait ends. */
async function untilAborted<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  if (!signal) return work
  signal.throwIfAborted()
  let stop = () => {}
  const aborted = new Promise<never>((_, reject) => {
    stop = () => reject(signal.reason)
    signal.addEventListener('abort', stop, { once: true })
  })
  try {
    return await Promise.race([work, aborted])
  } finally {
    signal.removeEventListener('abort', stop)
  }
}
