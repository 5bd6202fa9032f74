import type { Canvas2D } from '@/base/canvas-pool'
import type { Point, Rect, Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import type { TextItem } from '@/document/records'
import { TEXT_STATE_KEYS } from '@/document/values/text-changes'
import { setCanvasFont } from '../fonts/css-font'
import { fontLoadGeneration } from '../fonts/load-notices'
import { isBlank } from '../layout/letters'
import { pathTextBounds } from '../layout/path-lines'
import { createCanvasTextMeasurer, layoutText } from '../layout/text-layout'
import type { TextBox, TextDrawContext, TextFrameInfo, TextLayoutResult, TextMeasurer } from '../records'
import { type AnimatedTextState, drawAnimatedText, prepareAnimatedText } from './animated-text'
import { prepareTextContext } from './glyph-painting'
import { drawStaticTextLayout } from './static-text'
import { BoundsBuilder, growByShadow, measureAnimatedTextBounds, textContentBounds } from './text-bounds'
import { drawTextThroughRaster } from './text-raster'

export { drawTextThroughRaster }

/** A text as its frame has it in the box that it is laid out in. */
interface PlacedText extends Size {
  scaleX: number
  scaleY: number
  measurer: TextMeasurer
  layOut(): TextLayoutResult
  animated: AnimatedTextState | null
}

/** Spill of a text at rest below this many px isn't worth a larger surface. */
const IGNORED_SPILL = 0.5

/** Draws an evaluated text item at its box; without a frame nothing moves. */
export function drawTextItem(
  context: Canvas2D,
  item: TextItem,
  box: TextBox,
  render: TextDrawContext,
  frame?: TextFrameInfo,
): void {
  const text = placeText(item, box, render, frame)
  if (!text) return
  const { width, height } = render.canvasSettings
  const corner = { x: width / 2 + box.x - box.width / 2, y: height / 2 + box.y - box.height / 2 }
  const draw = (target: Canvas2D, origin: Point) => {
    if (text.animated) drawAnimatedText(target, text.animated, origin)
    else drawStaticTextLayout(target, item, text.layOut(), text.measurer, origin)
  }
  if (text.scaleX !== 1 || text.scaleY !== 1) {
    context.save()
    try {
      context.translate(corner.x, corner.y)
      context.scale(text.scaleX, text.scaleY)
      draw(context, { x: 0, y: 0 })
    } finally {
      context.restore()
    }
    return
  }
  // A shadow brings a raster of its own, and its blur belongs on the target.
  const needsRaster = frame !== undefined && (!item.textShadow || render.textRasterAtlas?.handles(context))
  const bounds = needsRaster && drawnBounds(item, text)
  const isDrawn =
    bounds &&
    drawTextThroughRaster(
      context,
      { ...bounds, x: bounds.x + corner.x, y: bounds.y + corner.y },
      (target) => draw(target, corner),
      render,
    )
  if (!isDrawn) draw(context, corner)
}

function drawnBounds(item: TextItem, text: PlacedText): Rect | null {
  return text.animated ? measureAnimatedTextBounds(text.animated) : textContentBounds(item, text.layOut())
}

/** How far the drawing spills past its box, px on each side; null when it doesn't. */
export function measureTextOverflow(
  item: TextItem,
  box: TextBox,
  render: TextDrawContext,
  frame?: TextFrameInfo,
): [left: number, top: number, right: number, bottom: number] | null {
  const text = placeText(item, box, render, frame)
  if (!text) return null
  const bounds = text.animated
    ? measureAnimatedTextBounds(text.animated)
    : item.textPath
      ? growByShadow(pathTextBounds(text.layOut()), item)
      : measuredInk(item, text.layOut())
  if (!bounds) return null
  const spill: [number, number, number, number] = [
    Math.max(0, -bounds.x) * text.scaleX,
    Math.max(0, -bounds.y) * text.scaleY,
    Math.max(0, bounds.x + bounds.width - text.width) * text.scaleX,
    Math.max(0, bounds.y + bounds.height - text.height) * text.scaleY,
  ]
  const counts =
    frame !== undefined || item.textPath !== undefined || spill.some((side) => side > IGNORED_SPILL)
  return counts ? spill : null
}

/** Box, lines, background, path text and motion together, px from the box's corner. */
export function measureTextContentBounds(
  item: TextItem,
  box: TextBox,
  render: TextDrawContext,
  frame?: TextFrameInfo,
): Rect | null {
  const text = placeText(item, box, render, frame)
  if (!text) return null
  const bounds = new BoundsBuilder()
  bounds.addRect({ x: 0, y: 0, width: text.width, height: text.height })
  bounds.addRect(textContentBounds(item, text.layOut()))
  if (text.animated) bounds.addRect(measureAnimatedTextBounds(text.animated))
  const { x, y, width, height } = bounds.result()!
  return {
    x: x * text.scaleX,
    y: y * text.scaleY,
    width: width * text.scaleX,
    height: height * text.scaleY,
  }
}

/** Null for a content scale or box that is not positive, and where nothing can be measured. */
function placeText(
  item: TextItem,
  box: TextBox,
  render: TextDrawContext,
  frame: TextFrameInfo | undefined,
): PlacedText | null {
  const measurer = textMeasurerOf(render)
  const { contentScaleX: scaleX = 1, contentScaleY: scaleY = 1 } = box
  if (!measurer || scaleX <= 0 || scaleY <= 0) return null
  const width = box.width / scaleX
  const height = box.height / scaleY
  if (width <= 0 || height <= 0) return null
  const layOut = () => cachedLayout(item, width, height, measurer, render)
  const animated = frame
    ? prepareAnimatedText(
        item,
        { width, height, canvasWidth: render.canvasSettings.width },
        measurer,
        frame,
        layOut,
      )
    : null
  return { width, height, scaleX, scaleY, measurer, layOut, animated }
}

/** Measures each word once a render; null where nothing can be measured. */
export function textMeasurerOf({ textMeasureCache }: TextDrawContext): TextMeasurer | null {
  const context = measuringContext()
  return (
    context &&
    createCanvasTextMeasurer(context, (text, spacing) => textMeasureCache.measure(context, text, spacing))
  )
}

/** For renders that bring no cache of their own. */
const layouts = new LruCache<string, TextLayoutResult>({ maxEntries: 64 })

const LAYOUT_KEYS: readonly (keyof TextItem)[] = [...TEXT_STATE_KEYS, 'textPath', 'textPathOffset']

/** Moving letters don't change their layout, so a title is laid out once while its own style stands still. */
function cachedLayout(
  item: TextItem,
  width: number,
  height: number,
  measurer: TextMeasurer,
  { textLayoutCache = layouts }: TextDrawContext,
): TextLayoutResult {
  const key = JSON.stringify([fontLoadGeneration(), width, height, ...LAYOUT_KEYS.map((name) => item[name])])
  const known = textLayoutCache.get(key)
  if (known) return known
  const layout = layoutText(item, width, height, measurer)
  textLayoutCache.set(key, layout)
  return layout
}

/** The ink of straight lines as the fonts draw it; null for columns, whose letters keep within their cells. */
function measuredInk(item: TextItem, layout: TextLayoutResult): Rect | null {
  const context = inkContext()
  if (!context || layout.writingMode !== 'horizontal-tb') return null
  prepareTextContext(context)
  const bounds = new BoundsBuilder()
  for (const line of layout.lines) {
    for (const run of line.runs) {
      if (isBlank(run.text)) continue
      setCanvasFont(context, run.cssFont)
      context.letterSpacing = `${run.letterSpacing}px`
      const ink = context.measureText(run.text)
      const x = line.startX + run.offsetX - ink.actualBoundingBoxLeft
      const y = line.baselineY - ink.actualBoundingBoxAscent
      bounds.addRect({
        x,
        y,
        width: ink.actualBoundingBoxLeft + ink.actualBoundingBoxRight,
        height: ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent,
      })
    }
  }
  return growByShadow(bounds.result(item.stroke?.width ?? 0), item)
}

/** Measurers remember the font that they set, so each context has one use. */
const measuringContext = lazyContext()
const inkContext = lazyContext()

function lazyContext(): () => OffscreenCanvasRenderingContext2D | null {
  let context: OffscreenCanvasRenderingContext2D | null = null
  return () => {
    if (typeof OffscreenCanvas !== 'undefined') context ??= new OffscreenCanvas(1, 1).getContext('2d')
    return context
  }
}
