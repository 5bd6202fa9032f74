/*
 * Builds a render context for tests in which the effects engine and the 3D pass open as null, so
 * layers are drawn on canvases. The drawing functions, the canvas pool and the caches are the ones
 * the program uses, while lookups of items, keyframes and media answer from the arguments or with
 * nothing.
 */
import type { CanvasSettings } from '@/animation/records'
import { createEvaluationSession } from '@/animation/values/evaluate-item'
import { CanvasPool } from '@/base/canvas-pool'
import type { TimelineItem } from '@/document/records'
import { GpuPipelineManager } from '@/gpu/pipeline-manager'
import type { Scene3DPass } from '@/scene3d/pass/load-pass'
import { TextMeasureCache } from '@/text/drawing/measure-cache'
import { SoundLevels } from '../frame/sound-levels'
import type { ItemPicture, RenderContext } from '../records'
import { renderItem } from './draw-item'
import { renderLayerOnGpu } from './gpu-layer'
import { createLayerMoments } from './layer-moments'
import { LayerTextureCache } from './layer-texture-cache'
import { sceneLayerDrawing } from './scene-drawing'
import { drawTransitionOnCanvas } from './transition-drawing'

const FRAME = { width: 320, height: 180 }

/** A context that draws these layers without a GPU, for tests alone. */
export function testRenderContext(
  items: readonly TimelineItem[],
  { pictures = {} }: { pictures?: Record<string, ItemPicture> } = {},
): { rctx: RenderContext } {
  // Of two items with the same id the later one is found here, though `getExpressionItems` still
  // lists both.
  const itemById = new Map(items.map((item) => [item.id, item]))
  // The logical size equals the pixel size, so positions in a test can be read as pixels. At 30
  // fps, frame 15 is half a second.
  const canvasSettings: CanvasSettings = {
    ...FRAME,
    fps: 30,
    logicalWidth: FRAME.width,
    logicalHeight: FRAME.height,
    colorSpace: 'srgb',
    colorBlending: 'srgb',
    hdrPeak: 1,
    strictEffects: false,
    getExpressionItem: (id) => itemById.get(id),
    getExpressionItems: () => items,
    getExpressionKeyframes: () => undefined,
    evaluationSession: createEvaluationSession(),
  }
  const gpu = new GpuPipelineManager<Scene3DPass>({
    openEffects: () => Promise.resolve(null),
    openScene3DPass: () => Promise.resolve(null),
  })
  // One pool serves as `canvasPool`, `uploadPool` and `softPool`, so a canvas taken through one
  // may be released through another.
  const canvasPool = new CanvasPool(FRAME.width, FRAME.height, { initial: 0 })
  const rctx: RenderContext = {
    renderMode: 'export',
    fps: canvasSettings.fps,
    canvasSettings,
    canvasPool,
    uploadPool: canvasPool,
    softPool: canvasPool,
    layerTextures: new LayerTextureCache(),
    layerMoments: createLayerMoments(),
    soundLevels: new SoundLevels(() => {}),
    strictMedia: false,
    // Reports are dropped; a test that wants to see them has to put its own function on the
    // returned context.
    reportLeftOut: () => {},
    keyframesMap: new Map(),
    // Without keyframes here, items are drawn with their plain values.
    getCurrentKeyframes: () => undefined,
    getCurrentItem: (item) => item,
    renderItem,
    renderTransition: drawTransitionOnCanvas,
    renderOnGpu: renderLayerOnGpu,
    openLayerDrawing: sceneLayerDrawing,
    textMeasureCache: new TextMeasureCache(),
    videoExtractors: new Map(),
    videoElements: new Map(),
    extractorReadyItems: new Set(),
    extractorDisabledItems: new Set(),
    extractorFailureCountByItem: new Map(),
    getResolvedVideoSource: () => '',
    videoFramePipeline: () => gpu.ensureVideoFrames(),
    opticalFlowPipeline: () => gpu.ensureOpticalFlow(),
    // Looked up by item id; an image item without an entry gets null.
    ensureImageItemReady: async ({ id }) => pictures[id] ?? null,
    ensureLottieItemReady: async () => null,
    openSceneAssets: async () => {},
    sceneAssets: new Map(),
    gpu,
    // With null and `strictEffects` off, `applyMasksAndEffects` keeps the layer's look and sets
    // `lacksEffects`.
    effectsPipeline: () => Promise.resolve(null),
    subCompRenderData: new Map(),
    instanceSubCompRenderDataCache: new Map(),
    compositionStack: new Set(),
  }
  return { rctx }
}
