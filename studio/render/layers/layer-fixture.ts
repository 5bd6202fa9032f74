import type { CanvasSettings } from '@/animation/records'
import { createEvaluationSession } from '@/animation/values/evaluate-item'
import { CanvasPool } from '@/base/canvas-pool'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { EffectsPipeline } from '@/effects/pipeline'
import { GpuPipelineManager } from '@/gpu/pipeline-manager'
import { TextMeasureCache } from '@/text/drawing/measure-cache'
import type { ItemPicture, LayerStack, RenderContext } from '../records'
import { renderItem } from './draw-item'

export const FRAME = { width: 320, height: 180 }

/** A context that draws these layers, for tests alone. `isAllGivenBack` tells whether a canvas is still borrowed. */
export function testRenderContext(
  items: readonly TimelineItem[],
  {
    pictures = {},
    keyframes = [],
    withGpu = false,
    canvas = {},
  }: {
    pictures?: Record<string, ItemPicture>
    keyframes?: readonly ItemKeyframes[]
    withGpu?: boolean
    canvas?: Partial<CanvasSettings>
  } = {},
): { rctx: RenderContext; isAllGivenBack(): boolean } {
  const itemById = new Map(items.map((item) => [item.id, item]))
  const keyframesMap = new Map(keyframes.map((entry) => [entry.itemId, entry]))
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
    getExpressionKeyframes: (id) => keyframesMap.get(id),
    evaluationSession: createEvaluationSession(),
    ...canvas,
  }
  const isLinear = canvasSettings.colorBlending === 'linear'
  const context = isLinear ? { colorType: 'float16' as const } : {}
  const canvasPool = new CanvasPool(canvasSettings.width, canvasSettings.height, { initial: 0, context })
  const gpu = new GpuPipelineManager({
    linearLight: isLinear,
    openEffects: () => (withGpu ? EffectsPipeline.create() : Promise.resolve(null)),
    openScene3DPass: () => Promise.resolve(null),
  })
  const rctx: RenderContext = {
    renderMode: 'export',
    fps: canvasSettings.fps,
    canvasSettings,
    canvasPool,
    strictMedia: false,
    reportLeftOut: () => {},
    keyframesMap,
    getCurrentKeyframes: (id) => keyframesMap.get(id),
    getCurrentItem: (item) => item,
    renderItem,
    textMeasureCache: new TextMeasureCache(),
    videoExtractors: new Map(),
    videoElements: new Map(),
    extractorReadyItems: new Set(),
    extractorDisabledItems: new Set(),
    extractorFailureCountByItem: new Map(),
    getResolvedVideoSource: () => '',
    videoFramePipeline: () => gpu.ensureVideoFrames(),
    opticalFlowPipeline: () => gpu.ensureOpticalFlow(),
    ensureImageItemReady: async ({ id }) => pictures[id] ?? null,
    ensureLottieItemReady: async () => {},
    gpu,
    effectsPipeline: async () => (await gpu.ensureEffects()) as EffectsPipeline | null,
    subCompRenderData: new Map(),
    instanceSubCompRenderDataCache: new Map(),
    compositionStack: new Set(),
  }
  return { rctx, isAllGivenBack: () => canvasPool.getStats().inUse === 0 }
}

/** The layers as one stack; the track of an item is its number, as in `V2`. */
export function testStack(
  rctx: RenderContext,
  items: readonly TimelineItem[],
  fields: Partial<LayerStack> = {},
): LayerStack {
  const orderOf = (id: string) => Number(items.find((item) => item.id === id)?.trackId.slice(1) ?? 0)
  return {
    frame: 0,
    rctx,
    activeMasks: [],
    adjustmentLayers: [],
    transitions: [],
    matteSources: new Set(),
    getTrackOrder: orderOf,
    getItems: () => items,
    ...fields,
  }
}
