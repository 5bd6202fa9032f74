/*
 * Gets media, shaders and transitions ready before a render draws. preloadMedia first loads what
 * the priority frames show and tells the caller, and then the ways part: a preview prepares
 * shaders and the root's transitions around those frames and returns, while other modes load the
 * remaining items, compile the transitions of all timelines and measure sound levels. The items of
 * the root and of nested compositions go through one list. The helpers below work out which items
 * and transitions come first, and hand the GPU what it has to compile.
 */
import { expressionRuntimeNeeds, loadExpressionEngine } from '@/animation/drivers/expressions'
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { waitForShared } from '@/base/shared-work'
import { referencedItemIds } from '@/document/core/item-rules'
import type { ItemType, TimelineItem, Transition } from '@/document/records'
import { ensureCustomEffectsReady, usesCustomShaders } from '@/gpu/shaders/export-readiness'
import { gpuTransitionIdOf } from '@/gpu/transitions/draw-transition'
import { transitionRegistry } from '@/gpu/transitions/registry'
import type { ExportComposition } from '@/media/records'
import type { CompositionRenderData, RenderContext } from '../records'
import { renderPlanOf } from './nested-compositions'
import { countPreviewWork, previewCounters } from './preview-counters'
import { collectPriorityMediaForFrames, videosInWindow } from './priority-media'
import type { RenderMedia } from './render-media'

const PRIORITY_SECONDS = 4
/**
 * Keeps the window from shrinking to nothing when a caller asks for zero or one frame.
 */
const SHORTEST_WINDOW_FRAMES = 4

export interface PreloadOptions {
  signal?: AbortSignal
  priorityFrame?: number
  priorityFrames?: readonly number[]
  /** From the first of these frames; videos that show in it open early. */
  priorityWindowFrames?: number
  /** For a few frames out of many: films and pictures that the priority frames lack open when they are first drawn. */
  opensLate?: boolean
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
  // Stops before any scan or log when the caller has already given up.
  signal?.throwIfAborted()
  const timelines = [root, ...rctx.subCompRenderData.values()]
  const items = timelines.flatMap((timeline) => [...timeline.itemsById.values()])
  const isPreview = rctx.renderMode === 'preview'
  const scannedAt = performance.now()
  // Taken once and used throughout: it picks the first batch, and later keeps the same items out
  // of the second.
  const priority = priorityItemIds(composition, options)
  if (isPreview) {
    countPreviewWork('preloadScan', scannedAt)
    previewCounters.preloadCandidateIds = priority.size
  }
  const { videos: videoCount, images: imageCount } = mediaCounts(items)
  const films = items.filter(({ type }) => type === 'video')
  // Clips cut from one film share its address, so three clips of one file count as one source.
  const videoSourceCount = new Set(films.map(({ src, mediaId }) => src ?? mediaId)).size
  log.debug('Preloading media', { videoCount, videoSourceCount, imageCount })
  // An item whose id the root doesn't have must come from a nested composition.
  const nested = items.filter(({ id }) => !root.itemsById.has(id))
  const nestedMedia = nested.filter(({ type }) => type === 'video' || type === 'image' || type === 'lottie')
  if (nestedMedia.length > 0) {
    log.debug('Preloading sub-composition media', { count: nestedMedia.length })
  }
  reportMissingCompositions(items, composition)

  const openedAt = performance.now()
  // The priority items pass through getCurrentItem first, whereas the later batch is loaded as the
  // timelines hold it.
  await waitForShared(
    media.load(items.filter(({ id }) => priority.has(id)).map(rctx.getCurrentItem), priority),
    signal,
  )
  if (isPreview) {
    countPreviewWork('preloadBatch', openedAt)
    previewCounters.preloadBatchLastIds = priority.size
  }
  // Reached only once the batch has loaded, so a failed or abandoned load never reports readiness.
  // An error in the callback is logged and doesn't end the preload.
  try {
    onPriorityMediaReady?.()
  } catch (error) {
    log.warn('onPriorityMediaReady callback threw', { error })
  }
  const needsExpressions = timelines.some(
    (timeline) => !expressionRuntimeNeeds([...timeline.keyframesMap.values()], timeline.expressionItems),
  )
  if (needsExpressions) await waitForShared(loadExpressionEngine(), signal)
  if (isPreview) {
    const transitions = timelines.flatMap((timeline) => timeline.transitions)
    // Both steps come after the callback, so a preview can begin to draw before its shaders are
    // compiled.
    if (usesCustomShaders(items, transitions)) await waitForShared(admitShaders(timelines, rctx), signal)
    await waitForShared(compileTransitions(transitionsAmong(priorityFramesOf(options), root), rctx), signal)
    // A preview ends here: the other items, the sound levels and the remaining transitions are
    // left out.
    return
  }

  // Leaves out what the first batch has loaded and, with opensLate, all other videos and pictures.
  // Lottie items still load, as nothing defers them.
  const isLeftOut = ({ id, type }: TimelineItem) =>
    priority.has(id) || (options.opensLate && (type === 'video' || type === 'image'))
  const others = items.filter((item) => !isLeftOut(item))
  await waitForShared(
    Promise.all([
      media.load(others, priority),
      prepareLooks(timelines, rctx),
      rctx.soundLevels.measure(timelines, rctx.getCurrentKeyframes),
    ]),
    signal,
  )
  // With opensLate this would open the very pictures that were to wait. The returned pictures
  // serve only to count the animated ones for the log.
  if (nestedMedia.length > 0 && !options.opensLate) {
    const nestedPictures = nestedMedia.filter(({ type }) => type === 'image')
    const pictures = await media.openPictures(nestedPictures)
    const animatedImages = pictures.filter(({ animation }) => animation).length
    log.debug('Sub-composition media loaded', { ...mediaCounts(nestedMedia), animatedImages })
  }
  log.debug('All media loaded')
}

function mediaCounts(items: readonly TimelineItem[]): Record<'videos' | 'images' | 'lotties', number> {
  const countOf = (type: ItemType) => items.filter((item) => item.type === type).length
  return { videos: countOf('video'), images: countOf('image'), lotties: countOf('lottie') }
}

function reportMissingCompositions(
  items: readonly TimelineItem[],
  { compositionById }: ExportComposition,
): void {
  for (const item of items) {
    if (item.type !== 'composition') continue
    const { compositionId } = item
    // Clips beside an exported range name none.
    if (!compositionId || compositionById.has(compositionId)) continue
    log.warn('Sub-composition not found in store!', {
      compositionId,
      storeCompositionCount: compositionById.size,
      storeCompositionIds: [...compositionById.keys()].map((id) => id.slice(0, 8)),
    })
  }
}

function priorityFramesOf({ priorityFrame, priorityFrames = [] }: PreloadOptions): number[] {
  // Number.isFinite is false for undefined, NaN and infinities, so a missing priorityFrame drops
  // out.
  const wanted = [priorityFrame, ...priorityFrames].filter((frame) => Number.isFinite(frame)) as number[]
  // Rounding comes before the Set, so near frames merge: 12.4 with [12, 30] gives [12, 30]. The
  // order stays, and a valid priorityFrame comes first, which decides where the window of
  // priorityItemIds begins.
  return [...new Set(wanted.map((frame) => Math.round(frame)))]
}

function priorityItemIds(
  { tracks, fps, compositionById }: ExportComposition,
  options: PreloadOptions,
): Set<string> {
  // At 30 frames a second the default window is 120 frames.
  const { priorityWindowFrames = PRIORITY_SECONDS * fps } = options
  const frames = priorityFramesOf(options)
  const { video, image, lottie } = collectPriorityMediaForFrames({ tracks, frames, fps, compositionById })
  const window = Math.max(SHORTEST_WINDOW_FRAMES, Math.round(priorityWindowFrames))
  // Without priority frames there is no place to start from, so no video is taken ahead.
  const soon = frames.length > 0 ? videosInWindow(tracks, firstOf(frames), window) : []
  return new Set([...video, ...image, ...lottie, ...soon])
}

/** Opens the GPU, which alone tells when canvases were lost too. */
async function prepareLooks(timelines: readonly CompositionRenderData[], rctx: RenderContext): Promise<void> {
  // Runs before the transitions compile, and opens the effects pipeline even where no timeline has
  // custom shaders.
  await admitShaders(timelines, rctx)
  await compileTransitions(
    timelines.flatMap((timeline) => timeline.transitions),
    rctx,
  )
}

/** Those that run somewhere between the first and the last of these frames. */
function transitionsAmong(frames: readonly number[], root: CompositionRenderData): Transition[] {
  // An empty list gives Infinity and -Infinity, which no window can meet, so nothing is returned.
  const [first, last] = [Math.min(...frames), Math.max(...frames)]
  // The end frame is exclusive: for frames 10 to 20, a window from 20 to 30 counts and one from 0
  // to 10 doesn't.
  return renderPlanOf(root)
    .transitionWindows.filter(({ startFrame, endFrame }) => startFrame <= last && endFrame > first)
    .map(({ transition }) => transition)
}

/** Else they compile when they are first drawn, which that frame waits for. */
async function compileTransitions(transitions: readonly Transition[], rctx: RenderContext): Promise<void> {
  // The cheap test stands first, so that a timeline without transitions doesn't open the pipeline
  // here. Without a GPU there is nothing to compile.
  if (transitions.length === 0 || !(await rctx.effectsPipeline()) || !rctx.gpu.ensureTransition()) return
  // The empty array makes flatMap drop transitions that have no GPU id.
  const ids = transitions.flatMap(
    (transition) =>
      gpuTransitionIdOf(transitionRegistry.getRenderer(transition.presentation), transition) ?? [],
  )
  // A Set, because many transitions may share one id and it need be prepared just once.
  await rctx.gpu.transition?.prepare(new Set(ids))
}

async function admitShaders(
  timelines: readonly CompositionRenderData[],
  { effectsPipeline, canvasSettings, renderMode }: RenderContext,
): Promise<void> {
  const hasShaders = timelines.some((timeline) =>
    usesCustomShaders([...timeline.itemsById.values()], timeline.transitions),
  )
  // Working out the drawn layers is skipped where no timeline uses custom shaders; the check below
  // then gets empty lists.
  const drawn = hasShaders ? timelines.map(drawnLayers) : []
  const transitions = drawn.flatMap((timeline) => timeline.transitions)
  const items = drawn.flatMap((timeline) => timeline.items)
  // Null stands for a pipeline that couldn't be had, and the check is still called with it.
  const device = (await effectsPipeline())?.getDevice() ?? null
  await ensureCustomEffectsReady(device, items, canvasSettings, renderMode, transitions)
}

/** Hidden layers count where another one takes their picture. */
function drawnLayers(timeline: CompositionRenderData): { items: TimelineItem[]; transitions: Transition[] } {
  const { trackRenderState, matteSources, transitionWindows } = renderPlanOf(timeline)
  const items = [...timeline.itemsById.values()]
  const isLayer = (item: TimelineItem) => !item.hidden && trackRenderState.visibleTrackIds.has(item.trackId)
  // Gathered from all items, hidden ones included, so a hidden item that another one refers to
  // keeps its shaders.
  const named = new Set(items.flatMap((item) => [...referencedItemIds(item)]))
  return {
    items: items.filter((item) => isLayer(item) || matteSources.has(item.id) || named.has(item.id)),
    transitions: transitionWindows.map(({ transition }) => transition),
  }
}
