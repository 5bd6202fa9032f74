/*
 * Computes where a layer stands at one frame from its own data, in a fixed order: fitted base,
 * keys and drivers, motion layers, modifiers, preview, text fit, marker zoom. The layer's scale is
 * carried as a separate number through these steps and goes into the size at the very end.
 * `foldLayerScale` undoes that last step, for which the scale stays in the result.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { hasLetters } from '@/document/core/item-rules'
import type { ItemKeyframes, ItemTransform, TimelineItem } from '@/document/records'
import { isCornerPinActive } from '@/document/values/corner-pin'
import { animationPorts } from '../ports'
import type { FittedCanvas, ResolvedTransform, SessionContext } from '../records'
import { fittedTransform } from './fitted-transform'
import { applyMotionModifiers, applyMotionOffsets, motionLayerOffsets } from './motion-layers'
import { animateTransform } from './transform-values'

export interface LayerMoment {
  canvas: FittedCanvas
  /** Of the clip. */
  relativeFrame: number
  keyframes?: ItemKeyframes
  previewTransform?: Partial<ItemTransform>
  /** The factor by which markers enlarge the layer. */
  markerZoom?: number
}

/** The layer by itself: fitted base, then everything that moves it, one after the other. */
export function layerTransformAt(
  item: TimelineItem,
  { canvas, relativeFrame, keyframes, previewTransform, markerZoom = 1 }: LayerMoment,
  context?: SessionContext,
): ResolvedTransform {
  const { fps, width, height } = canvas
  const base: ResolvedTransform = fittedTransform(item, canvas)
  let transform = animateTransform(base, keyframes, relativeFrame, fps, context)
  if (item.motionLayers?.length) {
    transform = applyMotionOffsets(transform, motionLayerOffsets(item.motionLayers, relativeFrame, fps))
  }
  // Modifiers run on the layer's age, not on the clip's frame. A piece with `ageAtStart` 40 starts
  // them at 40, while its keys and motion layers start at 0.
  transform = applyMotionModifiers(transform, item.motionModifiers, {
    frame: relativeFrame + (item.ageAtStart ?? 0),
    fps,
    frameWidth: width,
    frameHeight: height,
  })
  // Comes after all motion, so a dragged value is the final one and isn't offset again.
  if (previewTransform) transform = mergePreviewTransform(transform, previewTransform)
  // The fit comes after the preview, so it works on the box as it is being dragged.
  if (item.type === 'text' && !isCornerPinActive(item.cornerPin)) {
    const { textFitHeights } = canvas
    const at = { keyframes, relativeFrame, canvas, textFitHeights }
    const fitted = animationPorts.fitTextItemBox(item, transform, at)
    // The same object back means that nothing was fitted; a new one may lack an anchor.
    if (fitted !== transform) transform = withAnchor(fitted)
  }
  // The zoom multiplies the layer's scale, so it also enlarges about the anchor: 1.5 at zoom 2
  // becomes 3.
  if (markerZoom !== 1) transform = { ...transform, layerScale: (transform.layerScale ?? 1) * markerZoom }
  return finishResolvedTransform(transform, hasLetters(item))
}

/** The layer's scale goes into its size; a text is laid out in the unscaled box and drawn larger. */
function finishResolvedTransform(transform: ResolvedTransform, isType: boolean): ResolvedTransform {
  // `layerScale` remains in the result although the size now contains it, so a second pass would
  // scale the layer twice.
  const scale = transform.layerScale ?? 1
  if (scale === 1) return transform
  return {
    ...scaleAboutAnchor(transform, scale),
    ...(isType && {
      contentScaleX: (transform.contentScaleX ?? 1) * scale,
      contentScaleY: (transform.contentScaleY ?? 1) * scale,
    }),
  }
}

/** Takes the layer's scale out of its size again. */
export function foldLayerScale(transform: ResolvedTransform): ResolvedTransform {
  const scale = transform.layerScale ?? 1
  // A scale of 0 has no inverse, so such a transform is returned as it is.
  if (scale === 1 || scale === 0) return transform
  const { contentScaleX, contentScaleY } = transform
  return {
    ...scaleAboutAnchor(transform, 1 / scale),
    ...(contentScaleX !== undefined && { contentScaleX: contentScaleX / scale }),
    ...(contentScaleY !== undefined && { contentScaleY: contentScaleY / scale }),
  }
}

/** What is being dragged wins; an anchor that it names without a value goes to the centre. */
function mergePreviewTransform(base: ResolvedTransform, override: Partial<ItemTransform>): ResolvedTransform {
  const merged: ResolvedTransform = { ...base, ...withoutGaps(override) }
  // Uses the merged width: a preview of width 300 with `anchorX` undefined gives 150. A preview
  // that doesn't name the anchor keeps the old one.
  if ('anchorX' in override) merged.anchorX = override.anchorX ?? merged.width / 2
  if ('anchorY' in override) merged.anchorY = override.anchorY ?? merged.height / 2
  return merged
}

/**
 * The shift of x and y keeps the anchor point still, as they place the centre of the box. Width
 * 100, `anchorX` 0 and scale 2 move x from 0 to 50, and the left edge stays at −50. A centred
 * anchor needs no shift.
 */
function scaleAboutAnchor(transform: ResolvedTransform, scale: number): ResolvedTransform {
  const { x, y, width, height, anchorX, anchorY, cornerRadius } = transform
  return {
    ...transform,
    x: x + (scale - 1) * (width / 2 - anchorX),
    y: y + (scale - 1) * (height / 2 - anchorY),
    width: width * scale,
    height: height * scale,
    anchorX: anchorX * scale,
    anchorY: anchorY * scale,
    ...(cornerRadius !== undefined && { cornerRadius: cornerRadius * scale }),
  }
}

export function withAnchor(transform: ItemTransform): ResolvedTransform {
  const { width, height, anchorX = width / 2, anchorY = height / 2 } = transform
  return { ...transform, anchorX, anchorY }
}
