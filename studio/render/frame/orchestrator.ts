import type { Reason } from '@quobrix/desktop-bridge/reason'
import { buildEvaluationContext } from '@/animation/values/evaluate-item'
import { liesInMemory } from '@/base/canvas-pool'
import { parseHexColor } from '@/base/color'
import { createLogger } from '@/base/logger'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type {
  CornerPin,
  EffectEntry,
  ItemKeyframes,
  ItemTransform,
  PathVertex,
  TimelineItem,
} from '@/document/records'
import { deviceLostError } from '@/gpu/shaders/custom-shader-error'
import type { RenderMode } from '@/gpu/shaders/records'
import { placedInTimeline } from '@/media/export/export-composition'
import { settledWithin } from '@/media/frames/video-readiness'
import type { ExportComposition, ExportRenderer, FilmTaker, LeftOutItem } from '@/media/records'
import type { CameraRecord } from '@/scene3d/records'
import { withGroupLayers } from '../layers/group-layers'
import type { CompositionRenderData, RenderContext, SlowTask } from '../records'
import { behindLayers, composeFrameLayers, type FrameToCompose } from './compose-frame'
import { LayerRasterCache, ScrubbingCache } from './frame-caches'
import { frameLook } from './frame-look'
import { planFrameSteps } from './frame-steps'
import type { LayerComposition } from './layer-composition'
import { openCompositionStack } from './layer-stack'
import { LinearComposition } from './linear-composition'
import { CanvasLossError, untilCanvasesHold } from './lost-canvas'
import { buildCompositionRenderData, NestedCompositions, renderPlanOf } from './nested-compositions'
import { passFilm } from './passed-film'
import { type PreloadOptions, preloadMedia } from './preload'
import { previewKeys } from './preview-context'
import { publishSamples, recordSample } from './preview-samples'
import { prewarmFrames, prewarmItems } from './prewarm'
import { createRenderContext } from './render-context'
import { RenderMedia } from './render-media'
import { upcomingVideoAssetSwitches } from './video-asset-switches'

export interface RenderOptions {
  /** `export` when left out: it waits for every picture. */
  mode?: RenderMode
  /** Small copies of heavy videos. */
  useProxyMedia?: boolean
  /** A picture that is missing fails the frame. */
  strictMedia?: boolean
  /** Draws 3D layers by the 3D engine, also where planes on a canvas would do. */
  force3dRoute?: boolean
  /** Looks at them through this camera, asked for with each frame. */
  getViewCamera?(): CameraRecord | undefined
  /** The frame that is drawn next shows the layers as they are now. */
  beginFrame?(): void
  /** What is newer than the composition. */
  getLiveItemSnapshot?(itemId: string): TimelineItem | undefined
  getLiveKeyframes?(itemId: string): ItemKeyframes | undefined
  /** Of previews alone: what is being dragged or tried out. */
  getPreviewTransformOverride?(itemId: string): Partial<ItemTransform> | undefined
  getPreview3DOverride?(itemId: string): Partial<ItemTransform> | undefined
  getPreviewEffectsOverride?(itemId: string): EffectEntry[] | undefined
  getPreviewCornerPinOverride?(itemId: string): CornerPin | null | undefined
  getPreviewPathVerticesOverride?(itemId: string): PathVertex[] | undefined
  /** The frame was drawn without a video that is still being decoded. */
  markActivePreviewFramePending?(): void
  /** It shows a stand-in for the picture of a video, a rough 3D scene, or layers that don't follow the sound yet. */
  markActivePreviewFallbackUsed?(): void
  /** The playhead is being dragged: a rough picture now is better than a fine one later. */
  isHurried?(): boolean
  /** Of the frame that is about to be drawn. */
  getFrameSignal?(): AbortSignal | undefined
  /** A layer is missing in the frame, or some of its look. */
  noteLeftOut?(itemId: string, reason: Reason): void
  /** Another number when layers may have been edited; without it they may be with each frame. */
  getRevision?(): number
}

/** Of a canvas that names none. */
const BACKGROUND_COLOR = '#000000'
/** Of the GPU, within one frame. */
const MAX_LOSSES = 3
const SWITCH_SECONDS = 1
const SOUND_WAIT_MS = 3000

const log = createLogger('RenderOrchestrator')

/** One for each composition and canvas; the context is the canvas's own. */
export async function createCompositionRenderer(
  composition: ExportComposition,
  canvas: OffscreenCanvas,
  context: OffscreenCanvasRenderingContext2D,
  options: RenderOptions = {},
): Promise<RenderOrchestrator> {
  return new RenderOrchestrator(composition, canvas, context, options)
}

export class RenderOrchestrator implements ExportRenderer {
  private readonly renderMode: RenderMode
  private readonly media: RenderMedia
  private readonly nested: NestedCompositions
  private data: CompositionRenderData
  private rctx: RenderContext
  private readonly scrubbingCache = new ScrubbingCache()
  /** By layer and reason. */
  private readonly leftOut = new Map<string, LeftOutItem>()
  private slowTasks: SlowTask[] = []
  private readonly ended = new AbortController()
  private previousFrame: number | null = null
  private readonly openedSwitches = new Set<string>()
  /** Of the frame on the canvas, which needn't be drawn again while it stays the same. */
  private shownLook: string | null = null
  private passedStill: { look: string; film: VideoFrame } | null = null
  /** Held for whoever asks for its light. */
  private lastFrame: LayerComposition | null = null
  /** An export has taken a frame, and the GPU may have gone while it was read. */
  private isUnconfirmed = false
  private hasLostCanvases = false
  private revision = 0

  private composition: ExportComposition

  constructor(
    film: ExportComposition,
    private readonly canvas: OffscreenCanvas,
    private readonly context: OffscreenCanvasRenderingContext2D,
    private readonly options: RenderOptions,
  ) {
    const composition = placedInTimeline(film)
    this.composition = composition
    const { mode = 'export', useProxyMedia = false, strictMedia = false } = options
    this.renderMode = mode
    this.media = new RenderMedia({
      renderMode: mode,
      useProxy: useProxyMedia,
      colorSpace: composition.colorSpace,
      keepsLight: (composition.hdrPeak ?? 1) > 1,
      frame: composition,
      vectorPictures: composition.vectorPictures,
      sceneAssets: composition.sceneAssets,
    })
    this.nested = new NestedCompositions(composition, mode)
    this.data = buildCompositionRenderData(composition, mode)
    const base = createRenderContext({
      composition,
      surface: { width: canvas.width, height: canvas.height },
      isInMemory: liesInMemory(context),
      renderMode: mode,
      strictMedia,
      signal: this.ended.signal,
      media: this.media,
      nested: this.nested.data,
      reportLeftOut: (itemId, reason) => {
        this.leftOut.set(`${itemId} ${reason.message}`, { itemId, reason })
        options.noteLeftOut?.(itemId, reason)
      },
    })
    this.rctx = {
      ...base,
      getCurrentItem: (item) => options.getLiveItemSnapshot?.(item.id) ?? item,
      forces3DPass: options.force3dRoute,
      ...(mode === 'preview' && previewKeys(base, options, this.scrubbingCache)),
    }
  }

  /**
   * Another state of the same timeline, which keeps its size, its rate, its colours and the files of its layers. All
   * that is open stays open.
   */
  replaceComposition(film: ExportComposition): void {
    const composition = placedInTimeline(film)
    this.composition = composition
    this.nested.replaceRoot(composition)
    this.data = buildCompositionRenderData(composition, this.renderMode)
    this.rctx = {
      ...this.rctx,
      canvasSettings: {
        ...this.rctx.canvasSettings,
        motionBlur: composition.motionBlur,
        textParentScale: composition.textParentScale,
        expressionCompositions: buildEvaluationContext(composition, () => composition.compositionById),
      },
    }
  }

  /** Always before the first frame of an export: it waits for media, expressions and transitions. */
  async preload(options: PreloadOptions = {}): Promise<void> {
    this.nested.refresh()
    await preloadMedia(this.composition, this.data, this.media, this.rctx, options)
  }

  /** When it settles, the canvas holds the frame, unless the taker does. One call at a time. */
  async renderFrame(frame: number, taker?: FilmTaker): Promise<void> {
    if (this.isUnconfirmed) await this.confirmFrame()
    this.nested.refresh()
    const start = performance.now()
    if (this.renderMode === 'preview') {
      this.openSwitchedVideos(frame)
      await this.followSound()
    }
    // A preview may have rested for hours, and all that it kept went with the device.
    if (this.renderMode === 'preview') await this.deviceLoss()
    for (let losses = 0; ; ) {
      if (this.hasLostCanvases) await this.replaceLostCanvases()
      const [drawn] = await Promise.allSettled([this.drawFrame(frame, taker)])
      if (drawn.status === 'fulfilled' && drawn.value === 'taken') return
      const loss = await this.deviceLoss()
      if (loss) {
        if (++losses === MAX_LOSSES) throw loss
        continue
      }
      if (drawn.status === 'rejected') throw drawn.reason
      if (!(await this.hasReplacedDecoders())) break
    }
    this.isUnconfirmed = this.renderMode === 'export'
    if (this.renderMode === 'preview') this.reportRender(frame, performance.now() - start)
  }

  /** Await it once the canvas has been read: it rejects when the GPU went away, and what was read may be blank. */
  async confirmFrame(): Promise<void> {
    this.isUnconfirmed = false
    const loss = await this.deviceLoss()
    if (loss) throw loss
  }

  getLeftOut(): LeftOutItem[] {
    return [...this.leftOut.values()]
  }

  /** The last frame before it was encoded; null where not all of it was composed in light on the GPU. */
  getLinearLight(): { device: GPUDevice; texture: GPUTexture } | null {
    const device = this.rctx.gpu.effects?.getDevice()
    const texture = this.lastFrame instanceof LinearComposition && this.lastFrame.light()
    return device && texture ? { device, texture } : null
  }

  getCanvas(): OffscreenCanvas {
    return this.canvas
  }

  getScrubbingCache(): ScrubbingCache {
    return this.scrubbingCache
  }

  /** These decode ahead and draw nothing. */
  prewarmFrame(frame: number): Promise<void> {
    return this.prewarmFrames([frame])
  }

  prewarmFrames(frames: readonly number[], signal?: AbortSignal): Promise<void> {
    return prewarmFrames(frames, this.data, this.media.videos, signal)
  }

  prewarmItems(itemIds: readonly string[], frame?: number): Promise<void> {
    return prewarmItems(itemIds, frame, this.data, this.media.videos)
  }

  /** Looks and passes still compile when they are first drawn. */
  async warmGpuPipeline(): Promise<void> {
    const { gpu } = this.rctx
    if (!(await this.rctx.effectsPipeline())) return
    gpu.ensureTransition()
    if (this.rctx.canvasSettings.colorBlending === 'linear') gpu.ensureLinear()
  }

  dispose(): void {
    this.ended.abort()
    this.lastFrame?.release()
    this.lastFrame = null
    this.passedStill?.film.close()
    this.media.dispose()
    this.rctx.reverseVideoFrameCache?.dispose()
    this.scrubbingCache.clear()
    this.rctx.textMeasureCache.clear()
    this.rctx.styledLayers?.clear()
    this.rctx.planeSurfaces?.clear()
    this.rctx.layerTextures.clear()
    this.rctx.layerMoments.clear()
    this.rctx.gpu.dispose()
    this.rctx.canvasPool.dispose()
    this.rctx.uploadPool.dispose()
    this.rctx.softPool.dispose()
  }

  private async drawFrame(filmFrame: number, taker?: FilmTaker): Promise<'drawn' | 'taken'> {
    this.media.makeRoom()
    this.options.beginFrame?.()
    const frame = filmFrame + (this.composition.firstFrame ?? 0)
    const { width, height } = this.canvas
    // Decoders compare it with the frame that the preview wants; layers inside compound clips have frames of their own.
    const viewCamera = this.options.getViewCamera?.()
    const isHurried = this.options.isHurried?.()
    this.slowTasks = []
    const reportSlowTask = (task: SlowTask) => this.slowTasks.push(task)
    const rctx = {
      ...this.rctx,
      viewCamera,
      // Planes on a canvas are seen through the film's own camera.
      forces3DPass: this.rctx.forces3DPass || viewCamera !== undefined,
      isHurried,
      frameSignal: this.options.getFrameSignal?.(),
      reportSlowTask,
      previewRootTimelineFrame: frame,
      ...(this.renderMode === 'preview' && { revision: this.options.getRevision?.() ?? ++this.revision }),
    }
    const composition = withGroupLayers(openCompositionStack(this.data, frame, { width, height }, rctx))
    const { backgroundColor = BACKGROUND_COLOR, matteColor = '' } = this.composition
    const layers = { stack: composition.stack, steps: await planFrameSteps(composition) }
    const behind = behindLayers(layers, parseHexColor(backgroundColor), parseHexColor(matteColor))
    const picture = { ...layers, ...behind }
    const look = await frameLook(picture)
    if (look !== null && look === this.shownLook) {
      taker?.repeat()
      return 'drawn'
    }
    if (taker && (await this.passPicture(picture, look, taker))) return 'taken'
    this.shownLook = null
    this.lastFrame?.release()
    this.lastFrame = null
    this.rctx.layerTextures.trim()
    this.lastFrame = await composeFrameLayers(picture, this.context)
    this.shownLook = look
    return 'drawn'
  }

  /** A photo that stands still is handed over again as it is. */
  private async passPicture(
    picture: FrameToCompose,
    look: string | null,
    taker: FilmTaker,
  ): Promise<boolean> {
    if (look === null || look !== this.passedStill?.look) {
      this.passedStill?.film.close()
      this.passedStill = null
      if (look === null) return passFilm(picture, taker)
      const keep = (film: VideoFrame) => {
        this.passedStill = { look, film }
      }
      if (!(await passFilm(picture, { ...taker, take: keep }))) return false
    }
    taker.take(this.passedStill!.film.clone())
    return true
  }

  private reportRender(frame: number, ms: number): void {
    recordSample('renders', { frame, ms, slowTasks: this.slowTasks })
    const { canvasPool, uploadPool } = this.rctx
    publishSamples([canvasPool, uploadPool])
  }

  /** One frame waits for new levels. Of a film that takes longer to measure, the next are drawn as in silence. */
  private async followSound(): Promise<void> {
    const { soundLevels, getCurrentKeyframes } = this.rctx
    const measuring = soundLevels.measure([this.data, ...this.nested.data.values()], getCurrentKeyframes)
    if (measuring) await settledWithin(measuring, SOUND_WAIT_MS, this.ended.signal)
    if (!soundLevels.isMeasured) this.options.markActivePreviewFallbackUsed?.()
  }

  /** Clips that switch to another file start without a gap while the playhead runs. */
  private openSwitchedVideos(frame: number): void {
    const { fps } = this.data
    const switches = upcomingVideoAssetSwitches({
      previousFrame: this.previousFrame,
      frame,
      windowFrames: secondsToFrames(SWITCH_SECONDS, fps),
      fps,
      candidates: renderPlanOf(this.data).videoItems,
      keyframesOf: (itemId) => this.rctx.getCurrentKeyframes(itemId) ?? this.data.keyframesMap.get(itemId),
      opened: this.openedSwitches,
    })
    this.previousFrame = frame
    for (const { lane, key, keyFrame } of switches) {
      this.openedSwitches.add(key)
      recordSample('preseeks', { itemId: lane.id, frame: keyFrame })
      this.media
        .openVideo(lane.id, lane)
        .catch((error) => log.warn('A video could not be opened ahead', error))
    }
  }

  /** What a lost device has drawn is blank. An export makes sure of each frame; a preview doesn't wait for the GPU. */
  private async deviceLoss(): Promise<Error | null> {
    const { gpu } = this.rctx
    if (this.renderMode === 'export') {
      const [confirmed] = await Promise.allSettled([gpu.confirmFrames()])
      if (confirmed.status === 'rejected') {
        this.hasLostCanvases = true
        return confirmed.reason
      }
    } else if (gpu.takeReset() && gpu.lostDevice) {
      this.hasLostCanvases = true
      return deviceLostError(gpu.lostDevice.reason, gpu.lostDevice.hashes)
    }
    if (!this.context.isContextLost()) return null
    this.hasLostCanvases = true
    return new CanvasLossError()
  }

  /** 2D canvases lie on the GPU too: all that was kept on them is blank. */
  private async replaceLostCanvases(): Promise<void> {
    this.shownLook = null
    this.rctx = { ...this.rctx, textRasterCache: new LayerRasterCache() }
    const { canvasPool, uploadPool, styledLayers, planeSurfaces, layerTextures, layerMoments } = this.rctx
    for (const kept of [this.scrubbingCache, styledLayers, planeSurfaces, layerTextures, layerMoments]) {
      kept?.clear()
    }
    this.media.forgetPictures()
    uploadPool.dispose()
    await untilCanvasesHold(this.context, canvasPool)
    await this.rctx.effectsPipeline()
    this.hasLostCanvases = false
  }

  /** A preview shows another frame soon; an export can't go on without a video. */
  private async hasReplacedDecoders(): Promise<boolean> {
    return this.renderMode === 'export' && this.media.replaceFailedDecoders()
  }
}
