/*
 * Works out how many surface pixels a layer's picture spills over each side of its upright box, so
 * that a raster can be padded to hold it. A bent outline, pinned or posed, decides the spill when
 * there is one; otherwise text is measured and other content is compared with the box. Measures in
 * stored pixels are scaled to the surface before the extent of the layer styles is added and the
 * sides are rounded up.
 */
import { boundsOfPoints, type Point, type Rect } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { outputScale } from '@/document/values/output-scale'
import { measureTextOverflow } from '@/text/drawing/draw-text'
import type { LayerDrawRequest } from '../records'
import { layerStyleExtent } from '../styles/style-extent'
import { itemContentBounds } from './item-bounds'
import { authoredBox } from './layer-placement'
import { authoredCanvas } from './layer-values'
import { pinnedQuad } from './pinned-quad'
import { posedMeshAt } from './puppet-warp'

export type Sides = readonly [left: number, top: number, right: number, bottom: number]

/** How far the drawn layer reaches past its upright box, px of the surface. */
export function layerOverhang(request: LayerDrawRequest): Sides {
  const { item, transform, rctx } = request
  const { width, height } = transform
  const styles = layerStyleExtent(item.layerStyles) * outputScale(rctx.canvasSettings).uniform
  const quad = pinnedQuad(request, rctx.canvasSettings)
  // The posed mesh is asked for only when there is no pinned quad.
  const outline: readonly Point[] | undefined = quad ?? posedMeshAt(request)?.posed
  const drawn = outline
    ? sidesOf(boundsOfPoints(outline), width, height)
    : item.type === 'text'
      ? textOverhang(request)
      : contentOverhang(request)
  // Styles widen every side, even one without spill: 3.2 px of spill and 4 px of styles give 8.
  return mapTuple(drawn, (side) => Math.ceil(side + styles))
}

function contentOverhang(request: LayerDrawRequest): Sides {
  const spills = request.item.type === 'shape' || request.item.type === 'subtitle'
  // Is false for other item types, which then take the same zero exit as missing bounds.
  const content = spills && itemContentBounds(request)
  if (!content) return [0, 0, 0, 0]
  const { transform, rctx } = request
  const { x, y } = outputScale(rctx.canvasSettings)
  const onSurface = {
    x: content.x * x,
    y: content.y * y,
    width: content.width * x,
    height: content.height * y,
  }
  return sidesOf(onSurface, transform.width, transform.height)
}

function textOverhang({ item, transform, frame, rctx }: LayerDrawRequest): Sides {
  if (item.type !== 'text') return [0, 0, 0, 0]
  const { canvasSettings: canvas } = rctx
  const spill = measureTextOverflow(
    item,
    { ...transform, ...authoredBox(transform, canvas) },
    { ...rctx, canvasSettings: authoredCanvas(canvas) },
    { relativeFrame: frame - item.from, fps: canvas.fps, durationInFrames: item.durationInFrames },
  )
  const { x, y } = outputScale(canvas)
  const [left, top, right, bottom] = spill ?? [0, 0, 0, 0]
  return [left * x, top * y, right * x, bottom * y]
}

/**
 * A box 100 wide with content from -5 and 120 wide gives 5 on the left and 15 on the right;
 * content inside the box gives 0, never a negative side.
 */
function sidesOf(drawn: Rect, width: number, height: number): Sides {
  return [
    Math.max(0, -drawn.x),
    Math.max(0, -drawn.y),
    Math.max(0, drawn.x + drawn.width - width),
    Math.max(0, drawn.y + drawn.height - height),
  ]
}
