/*
 * Builds the state that the frames of a render share: canvas pools, caches, the GPU manager and
 * the ways to reach opened media. The colour settings of the composition decide the canvas format;
 * in linear light, uploads get a pool of their own, otherwise they share the main one. Opening
 * media is passed on to the `media` object, whose collections of videos are handed over as they
 * are, so that what opens later is seen here too.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { buildEvaluationContext } from '@/animation/values/evaluate-item'
import { CanvasPool, type CanvasSettings2D, IN_MEMORY } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import { newReason } from '@/base/text-error'
import { EffectsPipeline } from '@/effects/pipeline'
import { GpuPipelineManager } from '@/gpu/pipeline-manager'
import type { RenderMode } from '@/gpu/shaders/records'
import { openReverseFrames } from '@/media/frames/reverse-frames'
import type { ExportComposition } from '@/media/records'
import { loadScene3DPass } from '@/scene3d/pass/load-pass'
import { TextMeasureCache } from '@/text/drawing/measure-cache'
import { renderItem } from '../layers/draw-item'
import { renderLayerOnGpu } from '../layers/gpu-layer'
import { createLayerMoments } from '../layers/layer-moments'
import { LayerTextureCache } from '../layers/layer-texture-cache'
import { sceneLayerDrawing } from '../layers/scene-drawing'
import { StyledLayerCache } from '../layers/styled-layer-cache'
import { ItemSurfaceCache } from '../layers/surface-cache'
import { drawTransitionOnCanvas } from '../layers/transition-drawing'
import type { CompositionRenderData, RenderContext } from '../records'
import { LayerRasterCache } from './frame-caches'
import type { RenderMedia } from './render-media'
import { SoundLevels } from './sound-levels'

/**
 * 67,108,864 bytes, measured by the `sizeOf` of `stillLayers`.
 */
const MAX_STILL_BYTES = 64 * 1024 ** 2
/**
 * Half of that, 33,554,432 bytes, for `stillCovers`, which are kept apart and so can't push out
 * still layers.
 */
const MAX_COVER_BYTES = 32 * 1024 ** 2

interface ContextParts {
  composition: ExportComposition
  /** As drawn; the composition may be larger. */
  surface: Size
  /** Where the surface lies; see `liesInMemory`. */
  isInMemory: boolean
  /**
   * Chooses the shaders, and for an export adds the cache of reversed video frames.
   */
  renderMode: RenderMode
  /**
   * Goes into the context twice, as itself and as `strictEffects`, so media and effects are
   * equally strict.
   */
  strictMedia: boolean
  /** Aborts with the render. */
  signal: AbortSignal
  media: RenderMedia
  /**
   * Handed on as it is, under the name `subCompRenderData`.
   */
  nested: ReadonlyMap<string, CompositionRenderData>
  reportLeftOut(itemId: string, reason: Reason): void
}

/** What stays the same over the frames of a render; each stack of layers then has its own settings. */
export function createRenderContext({
  composition,
  surface,
  isInMemory,
  renderMode,
  strictMedia,
  signal,
  media,
  nested,
  reportLeftOut,
}: ContextParts): RenderContext {
  // A composition that names no colours is drawn in sRGB, blended in linear light, with a peak of
  // 1.
  const { fps, width, height, colorSpace = 'srgb', colorBlending = 'linear', hdrPeak = 1 } = composition
  const isLinear = colorBlending === 'linear'
  // Without linear light the spread adds nothing, and the canvas keeps its default colour type
  // instead of float16.
  const canvas: CanvasSettings2D = { colorSpace, ...(isLinear && { colorType: 'float16' }) }
  const gpu = new GpuPipelineManager({
    shaderMode: renderMode,
    linearLight: isLinear,
    // Passed as a function, so it is up to the manager when the effects are created.
    openEffects: () => EffectsPipeline.create(),
    openScene3DPass: loadScene3DPass,
  })
  // Set before the context is handed out, so that no layer is drawn with another peak.
  gpu.setHdrPeak(hdrPeak)
  // Canvases have the size of the surface; the composition's own size travels separately, as
  // `logicalWidth` and `logicalHeight`.
  const canvasPool = new CanvasPool(surface.width, surface.height, { context: canvas })
  return {
    renderMode,
    fps,
    strictMedia,
    signal,
    reportLeftOut,
    renderItem,
    renderTransition: drawTransitionOnCanvas,
    renderOnGpu: renderLayerOnGpu,
    openLayerDrawing: sceneLayerDrawing,
    canvasSettings: {
      ...surface,
      fps,
      logicalWidth: width,
      logicalHeight: height,
      colorSpace,
      colorBlending,
      hdrPeak,
      strictEffects: strictMedia,
      motionBlur: composition.motionBlur,
      textParentScale: composition.textParentScale,
      expressionCompositions: buildEvaluationContext(composition, () => composition.compositionById),
    },
    canvasPool,
    uploadPool: isLinear
      ? new CanvasPool(surface.width, surface.height, {
          initial: 0,
          context: { colorSpace, willReadFrequently: isInMemory },
        })
      : canvasPool,
    softPool: new CanvasPool(surface.width, surface.height, {
      initial: 0,
      context: { colorSpace, colorType: 'float16', ...IN_MEMORY },
    }),
    keyframesMap: new Map(),
    // Neutral answers to start from: no current keyframes, and each item just as it was given.
    getCurrentKeyframes: () => undefined,
    getCurrentItem: (item) => item,

    textMeasureCache: new TextMeasureCache(),
    textRasterCache: new LayerRasterCache(),

    videoExtractors: media.videos.extractors,
    videoElements: media.videos.elements,
    extractorReadyItems: media.videos.readyItems,
    extractorDisabledItems: media.videos.disabledItems,
    extractorFailureCountByItem: media.videos.failureCounts,
    // The id may be that of a keyed source instead of the item's own. False means that no decoder
    // works, and on a page the video then plays by element.
    ensureVideoItemReady: (itemId, item) => media.openVideo(itemId, item),
    // The address held for the open video comes before the item's own, and the chain ends in a
    // string, so callers needn't handle undefined.
    getResolvedVideoSource: (item) => media.videos.sourceOf(item.id) ?? item.src ?? '',
    // Both pipelines are asked for by a call, so building the context doesn't wait for them.
    videoFramePipeline: () => gpu.ensureVideoFrames(),
    opticalFlowPipeline: () => gpu.ensureOpticalFlow(),
    ...(renderMode === 'export' && { reverseVideoFrameCache: openReverseFrames() }),

    // Comes to null when no address is found for the item.
    ensureImageItemReady: (item) => media.openPicture(item),
    ensureLottieItemReady: (item, noteStandIn) => media.openLottie(item, noteStandIn),
    // Does nothing in a worker, which has to be given the addresses beforehand.
    openSceneAssets: (mediaIds) => media.openSceneAssets(mediaIds),
    sceneAssets: media.sceneAssets,

    gpu,
    // The manager knows less of it than what it was opened with.
    effectsPipeline: () => gpu.ensureEffects() as Promise<EffectsPipeline | null>,

    soundLevels: new SoundLevels((itemId) => reportLeftOut(itemId, newReason('errors.itsSoundUndecoded'))),
    styledLayers: new StyledLayerCache(),
    layerTextures: new LayerTextureCache(),
    layerMoments: createLayerMoments(),
    planeSurfaces: new ItemSurfaceCache(),
    stillLayers: new LruCache({
      maxBytes: MAX_STILL_BYTES,
      // The light is optional but counts when present, or the cache would hold more than its
      // limit.
      sizeOf: ({ words, light }) => words.byteLength + (light?.byteLength ?? 0),
    }),
    stillCovers: new LruCache({ maxBytes: MAX_COVER_BYTES, sizeOf: ({ byteLength }) => byteLength }),
    subCompRenderData: nested,
    instanceSubCompRenderDataCache: new Map(),
    compositionStack: new Set(),
  }
}
