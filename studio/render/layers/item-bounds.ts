/*
 * Works out which canvas pixels a layer may touch without drawing it. The content is first
 * measured in stored px from the corner of the layer's box, by a route that depends on the kind of
 * item. Its corners are then placed on the canvas, and the result is widened for soft edges and
 * layer styles and rounded outwards. Null means that the extent isn't known, which differs from an
 * empty rectangle. Text at rest is measured once and remembered until its box size or the loaded
 * fonts change.
 */
import { multiply, placePoint } from '@/animation/values/box-matrix'
import { boundsOfPoints, type Rect, type Size } from '@/base/geometry'
import { layerAge } from '@/document/core/later-starts'
import { hasAny, pictureTraits } from '@/document/core/picture-traits'
import type { TextItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { measureSubtitleBounds } from '@/text/captions/draw-captions'
import { measureTextContentBounds } from '@/text/drawing/draw-text'
import { textContentBounds } from '@/text/drawing/text-bounds'
import { fontLoadGeneration } from '@/text/fonts/load-notices'
import { layoutText, sharedTextMeasurer } from '@/text/layout/text-layout'
import type { TextBox } from '@/text/records'
import type { LayerDrawRequest } from '../records'
import { shapeContentBounds, strokeOutset } from '../shapes/shape-bounds'
import { layerStyleExtent } from '../styles/style-extent'
import { clippingGroupsOf, drawsAsOne } from './group-box'
import { authoredBox, boxOnCanvas, layerTurn } from './layer-placement'
import { authoredCanvas } from './layer-values'

/**
 * The box size and the font generation are what the ink was measured with; a difference in any of
 * them makes the entry stale.
 */
interface MeasuredInk extends Size {
  fonts: number
  ink: Rect
}

/** Records are replaced when they change. */
const measured = new WeakMap<TextItem, MeasuredInk>()

/** Soft edges reach a little past the outline. */
const EDGE_PX = 2

/** The whole pixels of the canvas that the layer may touch; null when only drawing it can tell. */
export function itemScreenBounds(request: LayerDrawRequest): Rect | null {
  const { item, transform, rctx } = request
  const { canvasSettings: canvas } = rctx
  // Motion, smears and bends, being drawn as one and clipping groups all change the covered area
  // in ways that the content box can't tell, so these layers get null.
  const isPlain =
    !hasAny(pictureTraits(item, []), ['moves', 'smears', 'bends']) &&
    !drawsAsOne(item) &&
    clippingGroupsOf(item, canvas).length === 0
  const content = isPlain ? itemContentBounds(request) : null
  if (!content) return null
  const { x: scaleX, y: scaleY } = outputScale(canvas)
  const box = boxOnCanvas(transform, canvas)
  // This matrix scales stored px to the output and moves them to the box's corner; joined with the
  // layer's turn, it takes content straight to the canvas.
  const placement = multiply(layerTurn(item, transform, canvas), {
    a: scaleX,
    b: 0,
    c: 0,
    d: scaleY,
    e: box.x,
    f: box.y,
  })
  const { x, y, width, height } = content
  // All four corners are needed, as after a turn any of them may be the outermost.
  const corners = [x, x + width].flatMap((cornerX) =>
    [y, y + height].map((cornerY) => placePoint(placement, { x: cornerX, y: cornerY })),
  )
  const bounds = boundsOfPoints(corners)
  const reach = EDGE_PX + layerStyleExtent(item.layerStyles) * outputScale(canvas).uniform
  // The far edges are rounded by themselves, not the width. With x 10.4, width 20 and a reach of
  // 2, left is 8 and the right edge is ceil(32.4) = 33, so the width is 25; rounding 24 up would
  // stop at 32 and cut off a part.
  const left = Math.floor(bounds.x - reach)
  const top = Math.floor(bounds.y - reach)
  return {
    x: left,
    y: top,
    width: Math.ceil(bounds.x + bounds.width + reach) - left,
    height: Math.ceil(bounds.y + bounds.height + reach) - top,
  }
}

/** In the px that the layer is stored in, from the corner of its box; null for kinds that don't tell. */
export function itemContentBounds({ item, transform, frame, rctx }: LayerDrawRequest): Rect | null {
  const { canvasSettings: canvas } = rctx
  const box = authoredBox(transform, canvas)
  const { width, height } = box
  const { type } = item
  if (type === 'image' || type === 'video' || type === 'lottie' || type === 'composition') {
    // The whole box stands for the picture here, however it is fitted or cropped inside.
    return { x: 0, y: 0, width, height }
  }
  if (item.type === 'shape') {
    // A mask has no content of its own. The empty rectangle says that this is known, where null
    // would ask for a drawing.
    if (item.isMask) return { x: 0, y: 0, width: 0, height: 0 }
    const region = shapeContentBounds(item, box, layerAge(item, frame) / canvas.fps)
    // The outline grows by this on every side, hence twice in width and height.
    const outset = strokeOutset(item)
    return {
      x: region.x - outset,
      y: region.y - outset,
      width: region.width + 2 * outset,
      height: region.height + 2 * outset,
    }
  }
  // The box is spread last, so its stored px replace the output px of the transform.
  const textBox: TextBox = { ...transform, ...box }
  if (item.type === 'subtitle') {
    const shown = measureSubtitleBounds(
      item,
      textBox,
      { ...rctx, canvasSettings: authoredCanvas(canvas) },
      { relativeFrame: frame - item.from, fps: canvas.fps, durationInFrames: item.durationInFrames },
    )
    return shown ?? { x: 0, y: 0, width: 0, height: 0 }
  }
  if (item.type !== 'text') return null
  const { contentScaleX = 1, contentScaleY = 1 } = textBox
  // Motion, animators and a caret can change the covered area from frame to frame, so such text is
  // measured for the given frame and never taken from the cache.
  const isAtRest = !item.textMotion && !item.textAnimators?.length && !item.textCaret
  if (isAtRest && contentScaleX === 1 && contentScaleY === 1) return textInk(item, box)
  return measureTextContentBounds(
    item,
    textBox,
    { ...rctx, canvasSettings: authoredCanvas(canvas) },
    { relativeFrame: frame - item.from, fps: canvas.fps, durationInFrames: item.durationInFrames },
  )
}

/** What the letters of a text at rest cover, px from the corner of its box, which may be far larger. */
function textInk(item: TextItem, { width, height }: Size): Rect {
  // A font that loads later changes the width of letters while the item record stays the same, so
  // the generation has to be compared as well.
  const fonts = fontLoadGeneration()
  const known = measured.get(item)
  if (known && known.fonts === fonts && known.width === width && known.height === height) return known.ink
  const layout = layoutText(item, width, height, sharedTextMeasurer()!)
  const ink = textContentBounds(item, layout) ?? { x: 0, y: 0, width: 0, height: 0 }
  // One entry per record: measuring at another box size replaces the earlier one.
  measured.set(item, { width, height, fonts, ink })
  return ink
}
