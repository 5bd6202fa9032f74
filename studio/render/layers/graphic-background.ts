/*
 * Works out how pixels of the frame map to those of a graphic's scene, and draws a picture of the
 * frame through that map. The map is the inverse of the graphic's own placement, with its corner
 * pin or crop and its turn, so the drawn part lines up with what the graphic covers. Placements
 * without an inverse throw.
 */
import { invert, multiply, placePoint } from '@/animation/values/box-matrix'
import type { Quad } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { GraphicItem } from '@/document/records'
import { mediaDrawRects } from '@/media/frames/draw-media'
import type { LayerPlacement, RenderContext } from '../records'
import { boxOnCanvas, layerTurn } from './layer-placement'
import { pinnedQuad } from './pinned-quad'
import { cornerPinHomography, drawIntoQuad, mapThrough, type QuadMap } from './quad-warp'

const SINGULAR = 'The graphic background transform is singular.'

/** Gives every pixel of the scene that of the frame which lies under it. */
export async function drawGraphicBackground(
  context: OffscreenCanvasRenderingContext2D,
  picture: OffscreenCanvas,
  item: GraphicItem,
  placement: LayerPlacement,
  rctx: RenderContext,
): Promise<void> {
  const { width, height } = context.canvas
  const fromFrame = sceneFromFrame(item, placement)
  const { width: right, height: bottom } = picture
  // Clockwise from the top left; the order has to match that of the picture's corners.
  const corners: Quad = [
    mapThrough(fromFrame, 0, 0),
    mapThrough(fromFrame, right, 0),
    mapThrough(fromFrame, right, bottom),
    mapThrough(fromFrame, 0, bottom),
  ]
  context.save()
  context.beginPath()
  // The frame usually reaches beyond the graphic, so the warped picture is cut to the scene.
  context.rect(0, 0, width, height)
  context.clip()
  try {
    await drawIntoQuad(context, picture, corners, 1, rctx)
  } finally {
    context.restore()
  }
}

/** From pixels of the frame to those of the scene. */
export function sceneFromFrame(item: GraphicItem, placement: LayerPlacement): QuadMap {
  const { transform, canvasSettings: canvas } = placement
  const { scene, crop } = item
  const turn = layerTurn(placement.item, transform, canvas)
  const { x: left, y: top } = boxOnCanvas(transform, canvas)
  const pinned = pinnedQuad({ item, transform }, canvas)
  if (pinned) {
    // Pinned corners are relative to the box, so they move to its place before the turn.
    const corners = mapTuple(pinned, ({ x, y }) => placePoint(turn, { x: x + left, y: y + top }))
    return invertMap(cornerPinHomography(scene, corners))
  }
  const { mediaRect } = mediaDrawRects(scene.width, scene.height, transform, canvas, crop)
  const scaling = {
    a: mediaRect.width / scene.width,
    b: 0,
    c: 0,
    d: mediaRect.height / scene.height,
    e: mediaRect.x,
    f: mediaRect.y,
  }
  // Scaling comes first, then the turn. With a scene shown at half size from x = 100 and no turn,
  // scene pixel 400 lands at 300, and the inverse leads from 300 back to 400.
  const back = invert(multiply(turn, scaling))
  if (!back) throw new Error(SINGULAR)
  // Rows of a 3 by 3 matrix; the last row says that there is no perspective.
  return [back.a, back.c, back.e, back.b, back.d, back.f, 0, 0, 1]
}

/**
 * A homography means the same at any scale, so the cofactors are divided by the last of them, not
 * by the determinant, which leaves 1 at the end.
 */
function invertMap([a, b, c, d, e, f, g, h, i]: QuadMap): QuadMap {
  const scale = a * e - b * d
  if (Math.abs(scale) < 1e-12) throw new Error(SINGULAR)
  return [
    (e * i - f * h) / scale,
    (c * h - b * i) / scale,
    (b * f - c * e) / scale,
    (f * g - d * i) / scale,
    (a * i - c * g) / scale,
    (c * d - a * f) / scale,
    (d * h - e * g) / scale,
    (b * g - a * h) / scale,
    1,
  ]
}
