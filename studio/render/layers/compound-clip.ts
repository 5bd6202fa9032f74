/*
 * Draws a nested composition as a single layer of the frame around it. Both entry points open the
 * clip's stack, plan its steps and compose them, one into a pooled canvas that is then fitted into
 * the clip's box, the other into a texture for projects that blend in linear light. A clip that
 * opens to nothing is skipped, and reportEmptyClip decides whether this is logged, reported or
 * thrown. Whoever acquires a surface or a composition releases it, even after an error.
 */
import type { RenderSpan } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { newReason } from '@/base/text-error'
import type { CompositionItem, ItemTransform } from '@/document/records'
import { drawMediaFitted } from '@/media/frames/draw-media'
import { composeAsLight, composeFrameLayers } from '../frame/compose-frame'
import { type FrameStep, planFrameSteps } from '../frame/frame-steps'
import type { CompositionStack } from '../frame/layer-stack'
import { subCompositionRenderData } from '../frame/nested-compositions'
import { openNestedStack } from '../frame/nested-stack'
import type { LayerDrawRequest, RenderContext } from '../records'
import { withGroupLayers } from './group-layers'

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
  // As large as the composition inside, not as the target; the fitting into the box comes later.
  const surface = pool.acquire(clip.size)
  try {
    const steps = await planFrameSteps(clip.stack, collapsedLayers)
    const composition = await composeFrameLayers({ stack: clip.stack.stack, steps }, surface.ctx)
    // The layers have been composed into the surface by now, so the composition can go before the
    // surface is drawn on.
    composition?.release()
    reportDrawing(item, frame, clip.stack, steps)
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
}: LayerDrawRequest): Promise<GPUTexture | null> {
  // A request may hold any type of layer. Null says that there is no texture from here, be it for
  // the type, the colour blending or an empty clip.
  if (item.type !== 'composition' || rctx.canvasSettings.colorBlending !== 'linear') return null
  const clip = openClip(item, frame, rctx, renderSpan)
  if (!clip) return null
  const steps = await planFrameSteps(clip.stack, collapsedLayers)
  const composition = await composeAsLight({ stack: clip.stack.stack, steps })
  if (!composition) return null
  reportDrawing(item, frame, clip.stack, steps)
  try {
    // The texture is encoded before the finally block runs, so the composition is still held while
    // it is needed.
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
  const nested = openNestedStack(item, frame, rctx, renderSpan)
  if (nested) return { size: nested.size, stack: withGroupLayers(nested.composition) }
  reportEmptyClip(item, frame, rctx)
  return null
}

/**
 * Tells apart why nothing opened. A composition that is already on the stack would contain itself
 * and is passed over in silence. If its data exists, the frame lies outside of it; if not, the
 * composition is missing.
 */
function reportEmptyClip(item: CompositionItem, frame: number, rctx: RenderContext): void {
  const { compositionId } = item
  const data = subCompositionRenderData(item, rctx)
  if (rctx.compositionStack.has(compositionId)) return
  if (data) {
    // Warns for frames 0 to 4 of the surrounding composition only, or a long clip would fill the
    // log.
    if (frame >= FRAMES_WITH_RANGE_WARNING) return
    const { from: itemFrom, sourceStart: sourceOffset } = item
    const { durationInFrames } = data
    const details = { frame, itemFrom, sourceOffset, durationInFrames }
    log.warn('renderCompositionItem: localFrame out of range', details)
    return
  }
  // Comes before the report: strict rendering stops here instead of going on with the layer left
  // out.
  if (rctx.strictMedia) throw new Error('A composition source is missing for visual evidence.')
  rctx.reportLeftOut(item.id, newReason('errors.compositionMissing'))
  // The report above is made for each frame, the log line just for the first.
  if (frame !== 0) return
  const mapKeys = [...rctx.subCompRenderData.keys()].map((id) => id.slice(0, ID_LENGTH))
  const details = { compositionId: compositionId.slice(0, ID_LENGTH), mapSize: mapKeys.length, mapKeys }
  log.warn('renderCompositionItem: no subCompRenderData found', details)
}

/** Compositions are replaced when they change; a preview draws the same one again and again. */
const reported = new WeakSet<CompositionStack['plan']>()

function reportDrawing(
  { compositionId }: CompositionItem,
  frame: number,
  { plan, stack }: CompositionStack,
  steps: readonly FrameStep[],
): void {
  // Logs once for each plan, and only at frame 0. The plan is marked before the lines are written,
  // so drawing that frame again adds none.
  if (frame !== 0 || reported.has(plan)) return
  reported.add(plan)
  const { extractorReadyItems } = stack.rctx
  for (const step of steps) {
    if (step.type !== 'item') continue
    const { id, type, from: subItemFrom, durationInFrames: subItemDuration } = step.item
    // The frame checked above is that of the surrounding composition; the one logged here is the
    // frame inside the clip, to be read against the item's own start and duration.
    log.info('Rendering sub-comp item', {
      itemId: id.slice(0, ID_LENGTH),
      type,
      localFrame: stack.frame,
      subItemFrom,
      subItemDuration,
      hasExtractor: extractorReadyItems.has(id),
    })
  }
  log.info('Sub-comp render complete', {
    compositionId: compositionId.slice(0, ID_LENGTH),
    localFrame: stack.frame,
    renderedSubItems: steps.length,
    trackCount: plan.trackRenderState.visibleTrackIds.size,
  })
}
