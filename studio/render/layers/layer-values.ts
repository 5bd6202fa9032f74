/*
 * Turns an item's stored and animated values into a transform on the surface being drawn. Values
 * are resolved against the canvas in stored pixels, then scaled to the output, and the fade factor
 * is multiplied into the opacity last. The fade is measured over the span in which the layer is
 * shown, which a render span can change.
 */
import type { CanvasSettings, FittedCanvas, RenderSpan, ResolvedTransform } from '@/animation/records'
import { resolveItemTransform } from '@/animation/values/item-transform'
import type { ItemKeyframes, ItemTransform, TimelineItem } from '@/document/records'
import { fadeCurve, fadeItemTypes } from '@/document/values/fades'
import { outputScale } from '@/document/values/output-scale'
import { shownSpan } from './shown-span'

/** Where the layer stands on the surface being drawn, with its fades in the opacity. */
export function resolveRenderTransform(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  canvas: CanvasSettings,
  renderSpan?: RenderSpan,
  /** Posterize Time holds a layer's values, not its fades. */
  fadeFrame = frame,
): ResolvedTransform {
  // Previews, expressions and keyframes are resolved in stored pixels; passing the surface size
  // here would scale them twice.
  const transform = resolveItemTransform(item, {
    canvas: authoredCanvas(canvas),
    frame,
    keyframes,
    previewTransform: canvas.getPreviewTransform?.(item.id),
    getItem: canvas.getExpressionItem,
    getItems: canvas.getExpressionItems,
    activeCameraAt: canvas.expressionCameraAt,
    getKeyframes: canvas.getExpressionKeyframes,
    getPreviewTransform: canvas.getPreviewTransform,
    markers: canvas.expressionMarkers,
    compositions: canvas.expressionCompositions,
    evaluationSession: canvas.evaluationSession,
    springs: canvas.springs,
  })
  const placed = scaleTransform(transform, outputScale(canvas))
  const fade = fadeFactor(shownSpan(item, canvas, renderSpan), fadeFrame, canvas.fps)
  return fade < 1 ? { ...placed, opacity: placed.opacity * fade } : placed
}

/** The canvas in the px that layers are stored in. */
export function authoredCanvas(canvas: CanvasSettings): FittedCanvas {
  return {
    width: canvas.logicalWidth,
    height: canvas.logicalHeight,
    fps: canvas.fps,
    textParentScale: canvas.textParentScale,
    startFrame: canvas.startFrame,
    textFitHeights: canvas.textFitHeights,
  }
}

/** Fades that overlap meet in the middle of the clip. */
export function fadeFactor(
  item: Pick<TimelineItem, 'type' | 'from' | 'durationInFrames' | 'fadeIn' | 'fadeOut'>,
  frame: number,
  fps: number,
): number {
  const { durationInFrames: duration } = item
  // Comes before the range check, so types without fades get 1 even outside their span.
  if (!fadeItemTypes.has(item.type) || duration <= 0) return 1
  const position = frame - item.from
  if (position < 0 || position >= duration) return 0
  // A fade can't outlast the clip: 5 s at 30 fps in a clip of 60 frames counts as 60.
  const fadeIn = Math.min((item.fadeIn ?? 0) * fps, duration)
  const fadeOut = Math.min((item.fadeOut ?? 0) * fps, duration)
  const outStart = duration - fadeOut
  // The fades touch or overlap. With 30 frames and both fades at 20, the fade-out would start at
  // 10, so the factor rises to 15/20 = 0.75 at the middle and falls to 0 from there.
  if (fadeIn > 0 && fadeOut > 0 && fadeIn >= outStart) {
    const middle = duration / 2
    const peak = Math.min(1, middle / Math.max(fadeIn, 1))
    if (position <= middle) return fadeCurve(0, peak, position / Math.max(middle, 1))
    return fadeCurve(peak, 0, (position - middle) / Math.max(duration - middle, 1))
  }
  if (position < fadeIn) return fadeCurve(0, 1, position / Math.max(fadeIn, 1))
  if (fadeOut > 0 && position >= outStart)
    return fadeCurve(1, 0, (position - outStart) / Math.max(fadeOut, 1))
  return 1
}

export function scaleTransform<Transform extends ItemTransform>(
  transform: Transform,
  { x, y, uniform }: { x: number; y: number; uniform: number },
): Transform {
  // Returns the same object, not a copy, when there is nothing to scale.
  if (x === 1 && y === 1) return transform
  const { anchorX, anchorY, cornerRadius, z } = transform
  // Optional fields are scaled only if defined, so an anchor of 0 is kept and a missing one stays
  // missing. Depth and corner radius belong to neither axis and take the uniform factor.
  return {
    ...transform,
    x: transform.x * x,
    y: transform.y * y,
    width: transform.width * x,
    height: transform.height * y,
    ...(anchorX !== undefined && { anchorX: anchorX * x }),
    ...(anchorY !== undefined && { anchorY: anchorY * y }),
    ...(z !== undefined && { z: z * uniform }),
    ...(cornerRadius !== undefined && { cornerRadius: cornerRadius * uniform }),
  }
}
