/*
 * Draws a video layer by trying its sources in turn: the engine's ready frames, bitmaps decoded
 * ahead, the item's decoder and at last a video element. A helper that answers null passes the
 * layer on, while true or false ends the attempt. Previews and exports part ways here: a preview
 * is marked pending where an export awaits its decoder. The sets and maps of the render context
 * hold the state of the decoders and are read again after waits, since they change meanwhile.
 * Apart from that, two helpers choose an address for a clip and load a fallback element.
 */
import type { RenderSpan } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'
import type { ItemTransform, VideoItem } from '@/document/records'
import type { VideoLayerContext } from '../records'
import { frameEnginePair, readyVideoFrameAt } from './engine-frames'
import { drawFromExtractor, drawKeptFrame } from './extractor-frame'
import {
  drawMixed,
  drawPicture,
  extractorOf,
  type LayerDraw,
  leavePending,
  openLayerDraw,
  traceLayer,
} from './layer-draw'
import * as predecoded from './predecoded-frames'
import { drawFromVideoElement } from './video-element-frame'
import {
  allowsPredecodedFrames,
  COLD_VIDEO_WAIT_MS,
  settledWithin,
  usesFallbackVideoElement,
  videoDecodePolicy,
  waitsOnlyForDecodedFrames,
} from './video-readiness'

/** For a frame that is being decoded elsewhere. */
const PREDECODE_WAIT_MS = 12
const PRELOAD_TIMEOUT_MS = 10_000
const HAVE_CURRENT_DATA = 2

const log = createLogger('VideoLayerFrame')

/**
 * Draws one frame of a video layer, from whichever source has it. A preview never waits long: it holds its picture or
 * takes a near one; an export waits. False: nothing was drawn.
 */
export async function renderVideoLayerFrame(
  context: Canvas2D,
  item: VideoItem,
  transform: ItemTransform,
  frame: number,
  render: VideoLayerContext,
  subFrame = 0,
  span?: RenderSpan,
): Promise<boolean> {
  const layer = await openLayerDraw(context, item, transform, frame, render, subFrame, span)
  const isPreview = render.renderMode === 'preview'
  const fromEngine = isPreview ? drawFromEngine(layer) : null
  if (fromEngine !== null) return fromEngine

  if (isSuperseded(layer)) return leavePending(layer)
  // A blend needs two pictures, so a single bitmap decoded ahead can't serve it.
  if (!layer.blend && allowsPredecodedFrames(render) && (await drawPredecoded(layer, layer.tolerance))) {
    // Lets a preview have its decoder by the time no bitmap is ready. For an export the policy is
    // 'none' and nothing opens.
    openDecoderInBackground(layer)
    return true
  }
  // A blended layer waits for its decoder even in a preview, because the `else` takes it along
  // with the exports.
  if (isPreview && !layer.blend) {
    const answer = await drawWithoutDecoding(layer)
    if (answer !== null) return answer
  } else await openDecoder(layer)

  const { colorSpace, hdrPeak } = render.canvasSettings
  // Set before each draw, so changed canvas settings hold from the next frame on. A peak of
  // exactly 1 doesn't count as HDR.
  extractorOf(layer)?.setWorkingColorSpace(colorSpace, hdrPeak > 1)
  const outcome = await drawFromExtractor(layer)
  if (outcome === 'drawn') return true
  // Asked again, as the preview may have moved on during the waits above.
  if (outcome === 'stopped' || isSuperseded(layer)) return leavePending(layer)
  // The state is read after the draw, since a failure may just have disabled the decoder.
  const mayUseElement = usesFallbackVideoElement({
    ...decoderStateOf(layer),
    extractorFailedThisFrame: outcome === 'failed',
  })
  // `mayUseElement` is false for every export, yet an export goes on to the element: only a
  // preview can be left pending here.
  return isPreview && !mayUseElement ? leavePending(layer) : drawFromVideoElement(layer)
}

/** The first address that has a frame ready, else the preview's target, else the first. */
export function chooseVideoSourceCandidate(request: {
  candidates: readonly (string | null | undefined)[]
  sourceTime?: number
  toleranceSeconds: number
  getCachedPredecodedBitmap(src: string, seconds: number, tolerance: number): ImageBitmap | null
  getCachedActivePreviewFallbackBitmap?(src: string, seconds: number, tolerance: number): ImageBitmap | null
  isActivePreviewSourceTarget(src: string, seconds: number, tolerance: number): boolean
}): string | null {
  const { sourceTime, toleranceSeconds: tolerance } = request
  const candidates = request.candidates.filter((src): src is string => Boolean(src))
  // Without a moment there is nothing to look up, so the first usable address stands.
  if (sourceTime === undefined) return candidates[0] ?? null
  const hasFrame = (src: string) =>
    request.getCachedPredecodedBitmap(src, sourceTime, tolerance) ??
    request.getCachedActivePreviewFallbackBitmap?.(src, sourceTime, tolerance)
  const isTarget = (src: string) => request.isActivePreviewSourceTarget(src, sourceTime, tolerance)
  // A ready frame outranks the order of the list: if only the second address has one, the second
  // is taken, even when the first is the preview's target.
  return candidates.find(hasFrame) ?? candidates.find(isTarget) ?? candidates[0] ?? null
}

/** Resolves when the element has a picture, failed or took too long; rejects on abort only. */
export function preloadFallbackVideo(request: {
  video: HTMLVideoElement
  itemId: string
  signal: AbortSignal
  context: 'root' | 'nested'
}): Promise<void> {
  const { video, itemId, signal, context } = request
  const cancelled = () => signal.reason ?? new DOMException('Video preload aborted', 'AbortError')
  // Comes before the look at the element, so an aborted call rejects even if a picture is there.
  if (signal.aborted) return Promise.reject(cancelled())
  if (video.readyState >= HAVE_CURRENT_DATA) return Promise.resolve()
  return new Promise((resolve, reject) => {
    const listening = new AbortController()
    // Whichever end comes first clears the timer and removes all three listeners, so the later
    // ones change nothing. `timer` is declared below, but is read only when an end runs.
    const finish = (end: () => void) => () => {
      clearTimeout(timer)
      listening.abort()
      end()
    }
    const timer = setTimeout(
      finish(() => {
        log.warn('Fallback video load timeout', { context, itemId })
        resolve()
      }),
      PRELOAD_TIMEOUT_MS,
    )
    const fail = finish(() => {
      const { code: mediaErrorCode, message: mediaErrorMessage } = video.error ?? {}
      const details = { context, itemId, mediaErrorCode, mediaErrorMessage }
      log.warn('Fallback video preload failed (non-fatal)', details)
      resolve()
    })
    const abort = finish(() => {
      video.pause()
      reject(cancelled())
    })
    video.addEventListener('loadeddata', finish(resolve), { signal: listening.signal })
    video.addEventListener('error', fail, { signal: listening.signal })
    signal.addEventListener('abort', abort, { signal: listening.signal })
    // Last, when the listeners are in place; it starts the element's loading afresh.
    video.load()
  })
}

/** Null: the engine doesn't play this layer. */
function drawFromEngine(layer: LayerDraw): boolean | null {
  const { item, blend, render, seconds } = layer
  // A blend is drawn from the engine only if both of its frames are there; otherwise it goes on
  // below with a single one.
  const pair = blend && frameEnginePair(item.id, blend.earlierTime, blend.laterTime)
  if (pair) {
    const [earlier, later] = pair
    // Names the two frames and not the weight, so the key stays the same while the mix between
    // them moves.
    const key = `${earlier.timestamp}:${later.timestamp}`
    traceLayer(layer, 'engine')
    return drawMixed(layer, earlier.bitmap, later.bitmap, blend.weight, key)
  }
  const ready = readyVideoFrameAt(item, seconds)
  // What stands in for a frame that the preview waits for is better than none.
  if (ready === null || (typeof ready === 'string' && isCurrent(layer))) return null
  // Both words get this far only for a frame the preview isn't standing on: 'hold' marks it
  // pending, 'skip' leaves it undrawn without a mark.
  if (ready === 'hold') return leavePending(layer)
  if (ready === 'skip') return false
  const { bitmap, sourceWidth: width, sourceHeight: height, standIn } = ready
  // One picture in place of a mix counts as a fallback too.
  if (standIn || blend) render.markActivePreviewFallbackUsed?.()
  traceLayer(layer, 'engine')
  return drawPicture(layer, bitmap, { width, height })
}

/** What a preview shows while it must not wait for a decoder; null: the decoder may draw. */
async function drawWithoutDecoding(layer: LayerDraw): Promise<boolean | null> {
  const { render, itemId, seconds } = layer
  // Once this is set the function doesn't answer null: it draws something near or leaves the frame
  // pending, and the decoder isn't asked to draw.
  const nearby = render.nonBlockingVideoFrameToleranceSeconds
  if (nearby !== undefined) {
    if (await drawPredecoded(layer, nearby, true)) {
      render.markActivePreviewFallbackUsed?.()
      return true
    }
    if (drawKeptFrame(layer, seconds, nearby)) return true
  }
  const opening = openDecoderInBackground(layer)
  if (waitsOnlyForDecodedFrames(decoderStateOf(layer))) {
    if (extractorOf(layer) && drawKeptFrame(layer)) return true
    // The opening goes on if the time runs out first. A disabled decoder gives null here and costs
    // no wait.
    if (opening) await settledWithin(opening, COLD_VIDEO_WAIT_MS, render.signal)
    // The wait also ends on timeout or abort, so the set tells whether the decoder is ready, not
    // the end of the wait.
    if (!render.extractorReadyItems.has(itemId)) return leavePending(layer)
  }
  // Even with a working decoder, the frame that the preview stands on is held until its bitmap
  // arrives, and one it has left isn't worth decoding. Other frames may use the decoder.
  const isTarget = isCurrent(layer) || isSuperseded(layer) || isSourceSuperseded(layer)
  return nearby !== undefined || isTarget ? leavePending(layer) : null
}

/** `isNearby`: also a picture that stands in. */
async function drawPredecoded(layer: LayerDraw, tolerance: number, isNearby = false): Promise<boolean> {
  const { render, seconds } = layer
  const src = sourceOf(layer)
  if (!src) return false
  const { colorSpace } = render.canvasSettings
  // The render's own lookup goes before the shared store, and the same holds for the wait below.
  const getBitmap = render.getCachedPredecodedBitmap ?? predecoded.getCachedPredecodedBitmap
  const cached = getBitmap(src, seconds, tolerance, colorSpace)
  if (cached) return drawPicture(layer, cached)
  const isShown = isCurrent(layer)
  const standIn =
    isNearby || isShown ? render.getCachedActivePreviewFallbackBitmap?.(src, seconds, tolerance) : null
  if (standIn) {
    render.markActivePreviewFallbackUsed?.()
    traceLayer(layer, 'proxy-fallback')
    return drawPicture(layer, standIn)
  }
  const wait = render.waitForInflightPredecodedBitmap ?? predecoded.waitForInflightPredecodedBitmap
  // The frame on show waits 12 ms at most; a render may set another limit for the rest.
  const waitMs = isShown ? PREDECODE_WAIT_MS : (render.workerPredecodeWaitMs ?? PREDECODE_WAIT_MS)
  const decoded = await wait(src, seconds, tolerance, waitMs, colorSpace)
  if (!decoded) return false
  traceLayer(layer, 'worker-bitmap')
  return drawPicture(layer, decoded)
}

function openDecoderInBackground(layer: LayerDraw): Promise<boolean> | null {
  const { render, item, itemId } = layer
  const hasEnsureVideoItemReady = render.ensureVideoItemReady !== undefined
  const policy = videoDecodePolicy({ ...decoderStateOf(layer), hasEnsureVideoItemReady })
  if (policy === 'none') return null
  // Any policy but 'none' implies that the function exists. A rejection becomes false, as callers
  // may drop this promise and it would otherwise go unhandled.
  return render.ensureVideoItemReady!(itemId, item).catch(() => false)
}

async function openDecoder(layer: LayerDraw): Promise<void> {
  const { render, item, itemId } = layer
  if (render.extractorReadyItems.has(itemId) || render.extractorDisabledItems.has(itemId)) return
  // A failure isn't reported here: the decoder is then missing from the ready items, and the draw
  // goes on without it.
  await render.ensureVideoItemReady?.(itemId, item).catch(() => false)
}

function decoderStateOf({ render, itemId }: LayerDraw) {
  return {
    renderMode: render.renderMode,
    hasExtractor: render.extractorReadyItems.has(itemId),
    hasFallbackVideoElement: render.videoElements.has(itemId),
    isExtractorDisabled: render.extractorDisabledItems.has(itemId),
  }
}

function sourceOf({ render, item, seconds, tolerance }: LayerDraw): string | undefined {
  return render.getResolvedVideoSource(item, seconds, tolerance) || item.src
}

function isCurrent({ render, frame }: LayerDraw): boolean {
  if (render.renderMode !== 'preview') return false
  // The preview counts in frames of the root timeline, so a layer inside a nested one is compared
  // by that frame if it is given. Without the hook no frame is current.
  return render.isActivePreviewFrameCurrent?.(render.previewRootTimelineFrame ?? frame) ?? false
}

function isSuperseded({ render, frame }: LayerDraw): boolean {
  if (render.renderMode !== 'preview') return false
  return render.isActivePreviewFrameSuperseded?.(render.previewRootTimelineFrame ?? frame) ?? false
}

function isSourceSuperseded(layer: LayerDraw): boolean {
  const { render, seconds, tolerance } = layer
  const src = sourceOf(layer)
  return src ? (render.isActivePreviewTargetSuperseded?.(src, seconds, tolerance) ?? false) : false
}
