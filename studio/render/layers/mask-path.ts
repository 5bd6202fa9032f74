import type { Matrix2D, Size } from '@/base/geometry'
import type { Mask, PathVertex } from '@/document/records'
import { pathFromVertices } from '../shapes/path-sampling'
import { applyMatrix } from './layer-placement'

export interface MaskStep {
  vertices: readonly PathVertex[]
  mode: Exclude<Mask['mode'], 'none'>
  /** 0 to 1. */
  alpha: number
  /** Sizes are px of the layer. */
  feather: number
  /** One a vertex, where vertices have their own. */
  pointFeathers?: readonly number[]
  expansion: number
  inverted: boolean
}

/** Where the layer's box lies on the target. */
export interface MaskGeometry extends Size {
  /** From px of the box to the target. */
  matrix: Matrix2D
  /** Target px for a px that the layer is stored in. */
  pixelScale: number
}

/** On an empty canvas, in white; `erosion` px of the target are taken off its edge. */
export function fillMaskPath(
  context: OffscreenCanvasRenderingContext2D,
  { vertices, expansion }: Pick<MaskStep, 'vertices' | 'expansion'>,
  { width, height, matrix, pixelScale }: MaskGeometry,
  erosion = 0,
): void {
  const path = new Path2D(pathFromVertices(vertices, width, height, true))
  const growth = expansion * pixelScale - erosion
  context.save()
  applyMatrix(context, matrix)
  context.fillStyle = '#ffffff'
  context.fill(path)
  if (growth !== 0) {
    const scale = Math.sqrt(Math.abs(matrix.a * matrix.d - matrix.b * matrix.c)) || 1
    context.strokeStyle = '#ffffff'
    context.lineJoin = 'round'
    context.lineWidth = (2 * Math.abs(growth)) / scale
    if (growth < 0) context.globalCompositeOperation = 'destination-out'
    context.stroke(path)
  }
  context.restore()
}
