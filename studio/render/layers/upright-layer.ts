import { IDENTITY, invert, multiply } from '@/animation/values/box-matrix'
import type { Matrix2D } from '@/base/geometry'
import { patchItem } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import type { LayerDrawRequest } from '../records'
import { drawsAsOne } from './group-box'
import { boxOnCanvas, layerTurn } from './layer-placement'

export interface UprightLayer {
  request: LayerDrawRequest
  /** Puts the corner of the upright box at the origin. */
  matrix: Matrix2D
}

/** The layer as if its box were the whole canvas, so that nothing of it is cut off at the frame. */
export function uprightLayer(request: LayerDrawRequest): UprightLayer {
  const { item, transform, rctx } = request
  const { canvasSettings: canvas } = rctx
  const box = boxOnCanvas(transform, canvas)
  const back = invert(layerTurn(item, transform, canvas)) ?? IDENTITY
  if (drawsAsOne(item)) {
    // The layers of a group stand on the canvas by themselves.
    return { request, matrix: multiply({ ...IDENTITY, e: -box.x, f: -box.y }, back) }
  }
  const { x, y } = outputScale(canvas)
  const { width, height } = transform
  return {
    matrix: IDENTITY,
    request: {
      ...request,
      item: withoutFlips(item),
      transform: { ...transform, x: 0, y: 0, rotation: 0, skew: 0 },
      turn: { ...back, e: 0, f: 0 },
      rctx: {
        ...rctx,
        canvasSettings: { ...canvas, width, height, logicalWidth: width / x, logicalHeight: height / y },
        textRasterCache: undefined,
        scene3dCapture: undefined,
        graphicBackgroundPlacement: rctx.graphicBackgroundPlacement ?? {
          item,
          transform,
          canvasSettings: canvas,
        },
      },
    },
  }
}

function withoutFlips(item: TimelineItem): TimelineItem {
  const { transform } = item
  if (!transform?.flipHorizontal && !transform?.flipVertical) return item
  return patchItem(item, { transform: { ...transform, flipHorizontal: false, flipVertical: false } })
}
