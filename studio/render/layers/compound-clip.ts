import type { RenderSpan } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import type { CompositionItem, ItemTransform } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { drawMediaFitted } from '@/media/frames/draw-media'
import { composeAsLight, composeFrameLayers } from '../frame/compose-frame'
import { type CompositionStack, openCompositionStack } from '../frame/layer-stack'
import { planLayerTasks } from '../frame/layer-tasks'
import { compositionFrameAt, subCompositionRenderData } from '../frame/nested-compositions'
import type { CompositionRenderData, ItemDrawRequest, RenderContext } from '../records'
import { withGroupLayers } from './group-layers'

export { subCompositionRenderData }

const MAX_NESTING = 64
/** In log lines. */
const ID_LENGTH = 8
const FRAMES_WITH_RANGE_WARNING = 5

const log = createLogger('Renderer')

/** Draws the composition inside the clip into the clip's upright box. */
export async function renderCompositionItem(
  target: Canvas2D,
  item: CompositionItem,
  transform: ItemTransform,
  frame: number,
  rctx: RenderContext,
  renderSpan?: RenderSpan,
  /** Only these of its layers. */
  collapsedLayers?: ReadonlySet<string>,
): Promise<void> {
  const { canvasPool: pool, canvasSettings: canvas } = rctx
  const clip = openClip(item, frame, rctx, renderSpan)
  if (!clip) return
  const surface = pool.acquire(clip.size)
  try {
    const tasks = await planLayerTasks(clip.stack, collapsedLayers)
    const composition = await composeFrameLayers({ stack: clip.stack.stack, tasks }, surface.ctx)
    composition.release()
    reportDrawing(item, frame, clip.stack, tasks.length)
    const { width, height } = surface.canvas
    drawMediaFitted(target, surface.canvas, width, height, transform, canvas, item.crop, {
      pool,
      fit: 'fill',
    })
  } finally {
    pool.release(surface.canvas)
  }
}

/** The same picture as a texture, where colours mix in light. */
export async function composeClipOnGpu({
  item,
  frame,
  rctx,
  renderSpan,
  options: { collapsedLayers },
}: ItemDrawRequest): Promise<GPUTexture | null> {
  if (item.type !== 'composition' || rctx.canvasSettings.colorBlending !== 'linear') return null
  const clip = openClip(item, frame, rctx, renderSpan)
  if (!clip) return null
  const tasks = await planLayerTasks(clip.stack, collapsedLayers)
  const composition = await composeAsLight({ stack: clip.stack.stack, tasks })
  if (!composition) return null
  reportDrawing(item, frame, clip.stack, tasks.length)
  try {
    return composition.encode()
  } finally {
    composition.release()
  }
}

/** Null where the clip shows nothing. */
function openClip(
  item: CompositionItem,
  frame: number,
  rctx: RenderContext,
  renderSpan: RenderSpan | undefined,
): { stack: CompositionStack; size: Size } | null {
  const { compositionStack, canvasSettings: canvas } = rctx
  const { compositionId } = item
  if (compositionStack.has(compositionId) || compositionStack.size >= MAX_NESTING) return null
  const data = subCompositionRenderData(item, rctx)
  if (!data) {
    if (rctx.strictMedia) throw new Error('A composition source is missing for visual evidence.')
    rctx.reportLeftOut(item.id, 'Its composition is missing.')
    if (frame === 0) {
      const mapKeys = [...rctx.subCompRenderData.keys()].map((id) => id.slice(0, ID_LENGTH))
      const details = { compositionId: compositionId.slice(0, ID_LENGTH), mapSize: mapKeys.length, mapKeys }
      log.warn('renderCompositionItem: no subCompRenderData found', details)
    }
    return null
  }
  const innerFrame = compositionFrameAt(item, frame, data, rctx, renderSpan)
  if (innerFrame === null) {
    if (frame < FRAMES_WITH_RANGE_WARNING) {
      const { from: itemFrom, sourceStart: sourceOffset } = item
      const { durationInFrames } = data
      const details = { frame, itemFrom, sourceOffset, durationInFrames }
      log.warn('renderCompositionItem: localFrame out of range', details)
    }
    return null
  }
  const scale = outputScale(canvas).uniform * Math.max(1, rctx.magnification ?? 1)
  const size = {
    width: Math.max(1, Math.round(data.width * scale)),
    height: Math.max(1, Math.round(data.height * scale)),
  }
  return { size, stack: openNestedStack(item, data, innerFrame, size, rctx) }
}

/** Compositions are replaced when they change; a preview draws the same one again and again. */
const reported = new WeakSet<CompositionStack['plan']>()

function reportDrawing(
  { compositionId }: CompositionItem,
  frame: number,
  { plan, stack }: CompositionStack,
  renderedSubItems: number,
): void {
  if (frame !== 0 || reported.has(plan)) return
  reported.add(plan)
  log.info('Sub-comp render complete', {
    compositionId: compositionId.slice(0, ID_LENGTH),
    localFrame: stack.frame,
    renderedSubItems,
    trackCount: plan.trackRenderState.visibleTrackIds.size,
  })
}

function openNestedStack(
  { compositionId }: CompositionItem,
  data: CompositionRenderData,
  frame: number,
  size: Size,
  rctx: RenderContext,
): CompositionStack {
  const inner = {
    ...rctx,
    compositionStack: new Set([...rctx.compositionStack, compositionId]),
    scene3dCapture: undefined,
    graphicBackground: undefined,
    magnification: undefined,
    reportSlowTask: undefined,
  }
  return withGroupLayers(openCompositionStack(data, frame, size, inner))
}
