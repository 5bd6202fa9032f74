import type { CSSProperties } from 'react'
import { linearPart } from '@/animation/values/box-matrix'
import type { ItemTransform } from '@/document/records'
import { type OverlayView, overlayBoxRect, overlayTransformOrigin } from './overlay-mapping'

/** Lays an element over a layer's box as it is drawn: turned and skewed about its pivot. */
export function boxStyle(transform: ItemTransform, view: OverlayView): CSSProperties {
  const { a, b, c, d } = linearPart(transform)
  return {
    ...overlayBoxRect(transform, view),
    transformOrigin: overlayTransformOrigin(transform, view),
    transform: `matrix(${a}, ${b}, ${c}, ${d}, 0, 0)`,
  }
}

/** The box with its stroke, half of which lies outside. */
export function strokedBox(transform: ItemTransform, strokeWidth: number): ItemTransform {
  if (!(strokeWidth > 0)) return transform
  const { width, height, anchorX = width / 2, anchorY = height / 2 } = transform
  return {
    ...transform,
    width: width + strokeWidth,
    height: height + strokeWidth,
    anchorX: anchorX + strokeWidth / 2,
    anchorY: anchorY + strokeWidth / 2,
  }
}
