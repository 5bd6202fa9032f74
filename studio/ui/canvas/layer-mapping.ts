/*
 * Builds the matrix that takes a point in a layer's box to the overlay, and its inverse for the
 * way back from the pointer. Fractions run from 0, 0 at the top left corner to 1, 1 at the bottom
 * right, before flips and turns.
 */
import {
  invert,
  linearPart,
  multiply,
  pivotOf,
  placePoint,
  SMALLEST_SIZE,
} from '@/animation/values/box-matrix'
import type { Matrix2D, Point } from '@/base/geometry'
import type { FractionPair, ItemTransform } from '@/document/records'
import { type OverlayView, overlayViewScale } from './overlay-mapping'

/** Between a layer's box, in fractions of it, and the overlay, in px. */
export interface LayerMapping {
  toScreen(place: FractionPair): Point
  toLayer(point: Point): FractionPair
}

/** As the layer is drawn: flipped, skewed and turned about its pivot. */
export function layerBoxMapping(transform: ItemTransform, view: OverlayView): LayerMapping {
  const matrix = overlayMatrix(transform, view)
  // Without an inverse, toLayer answers with 0, 0 for any point instead of failing.
  const back = invert(matrix)
  return {
    toScreen: ([x, y]) => placePoint(matrix, { x, y }),
    toLayer(point) {
      const { x, y } = back ? placePoint(back, point) : { x: 0, y: 0 }
      return [x, y]
    },
  }
}

/** Skew and turn with the flips, which act first. */
export function flippedLinearPart(transform: ItemTransform): Matrix2D {
  const { flipHorizontal, flipVertical } = transform
  const flips = { a: flipHorizontal ? -1 : 1, b: 0, c: 0, d: flipVertical ? -1 : 1, e: 0, f: 0 }
  return multiply({ ...linearPart(transform), e: 0, f: 0 }, flips)
}

function overlayMatrix(transform: ItemTransform, view: OverlayView): Matrix2D {
  const scale = overlayViewScale(view)
  // A side of zero would flatten the matrix and leave nothing to invert.
  const width = Math.max(SMALLEST_SIZE, transform.width)
  const height = Math.max(SMALLEST_SIZE, transform.height)
  const pivot = pivotOf(transform)
  const { anchorX = transform.width / 2, anchorY = transform.height / 2 } = transform
  const { projectSize } = view
  const onCanvas = { a: scale, b: 0, c: 0, d: scale, e: 0, f: 0 }
  const turned = {
    ...flippedLinearPart(transform),
    e: projectSize.width / 2 + pivot.x,
    f: projectSize.height / 2 + pivot.y,
  }
  // Puts the anchor at the origin, so that turning happens about it: a width of 200 with its
  // anchor at 100 runs from -100 to 100.
  const box = { a: width, b: 0, c: 0, d: height, e: -anchorX, f: -anchorY }
  // Read from right to left: size the box, turn it and set it on the canvas, then scale to the
  // screen.
  return multiply(onCanvas, multiply(turned, box))
}
