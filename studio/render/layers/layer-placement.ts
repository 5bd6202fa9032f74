import type { CanvasSettings } from '@/animation/records'
import { IDENTITY, linearPart } from '@/animation/values/box-matrix'
import { layerMatrix } from '@/animation/values/parents'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Matrix2D, Rect, Size } from '@/base/geometry'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'

type PlacedItem = Pick<TimelineItem, 'transform'>

/** The upright box on the canvas, before the layer is turned. */
export function boxOnCanvas({ x, y, width, height }: ItemTransform, canvas: Size): Rect {
  return { x: canvas.width / 2 + x - width / 2, y: canvas.height / 2 + y - height / 2, width, height }
}

/** The transform that lays an upright layer on that box of the canvas. */
export function transformOfBox({ x, y, width, height }: Rect, canvas: Size): ItemTransform {
  return {
    x: x + width / 2 - canvas.width / 2,
    y: y + height / 2 - canvas.height / 2,
    width,
    height,
    rotation: 0,
    opacity: 1,
  }
}

/** Rotation, skew and flips about the layer's pivot; it moves points of the canvas. */
export function layerTurn(item: PlacedItem, transform: ItemTransform, canvas: Size): Matrix2D {
  const { flipHorizontal, flipVertical } = item.transform ?? {}
  const { rotation, skew = 0, width, height, anchorX = width / 2, anchorY = height / 2 } = transform
  if (rotation === 0 && skew === 0 && !flipHorizontal && !flipVertical) return IDENTITY
  const { a, b, c, d } = linearPart(transform)
  const [across, down] = [flipHorizontal ? -1 : 1, flipVertical ? -1 : 1]
  const geometry = { m11: a * across, m21: b * across, m12: c * down, m22: d * down, anchorX, anchorY }
  const box = boxOnCanvas(transform, canvas)
  return layerMatrix(geometry, box.x, box.y)!
}

export function applyLayerTransform(
  context: Canvas2D,
  item: PlacedItem,
  transform: ItemTransform,
  canvas: Size,
): void {
  applyMatrix(context, layerTurn(item, transform, canvas))
}

export function applyMatrix(context: Canvas2D, { a, b, c, d, e, f }: Matrix2D): void {
  context.transform(a, b, c, d, e, f)
}

/** The box in the px that the layer is stored in, where its strokes and letters have their sizes. */
export function authoredBox<Transform extends ItemTransform>(
  transform: Transform,
  canvas: CanvasSettings,
): Pick<Transform, 'x' | 'y' | 'width' | 'height'> {
  const { x, y } = outputScale(canvas)
  return {
    x: transform.x / x,
    y: transform.y / y,
    width: transform.width / x,
    height: transform.height / y,
  }
}

/** Draws in those px; the canvas keeps its centre. */
export function drawInAuthoredPixels(context: Canvas2D, canvas: CanvasSettings, draw: () => void): void {
  const { x, y } = outputScale(canvas)
  context.save()
  try {
    context.scale(x, y)
    draw()
  } finally {
    context.restore()
  }
}
