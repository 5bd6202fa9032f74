/*
 * Draws and measures the captions of an item at one frame. Drawing, bounds and word places all
 * start from the same list of pictures, so what is measured matches what is drawn. picturesOf
 * keeps the last list of each item; when time, size or fonts differ, picturesAt builds a new one,
 * as plain text, as a vertical text item for columns, or as words that are posed one by one. A
 * picture holds its geometry in px from the corner of the captions' box before the content scale,
 * and the callers add that scale and the picture's matrix themselves.
 */
import { IDENTITY, multiply } from '@/animation/values/box-matrix'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Matrix2D, Rect } from '@/base/geometry'
import { endsOf } from '@/base/known-entries'
import type { CaptionCue, CaptionItem, CaptionPresentation, TextItem } from '@/document/records'
import { cueSecondsAt } from '@/document/values/cue-times'
import { drawTextItem, measureTextContentBounds, textMeasurerOf } from '../drawing/draw-text'
import { paintGlyphs, prepareTextContext } from '../drawing/glyph-painting'
import { gradientFill } from '../drawing/gradient-fills'
import { fillTextBackground } from '../drawing/static-text'
import { BoundsBuilder } from '../drawing/text-bounds'
import { drawTextThroughRaster, drawWithShadow } from '../drawing/text-raster'
import { fontLoadGeneration } from '../fonts/load-notices'
import { decorationsOf } from '../layout/decorations'
import type {
  CaptionPageLayout,
  CaptionWordBox,
  TextBox,
  TextDrawContext,
  TextFrameInfo,
  TextMeasurer,
} from '../records'
import { type CaptionPose, captionPoseAt } from './caption-motion'
import { subtitleAsTextItem } from './markup'
import {
  captionInkBounds,
  captionPageAt,
  cuesAt,
  isCueShown,
  isPlainCue,
  layoutCaptionPage,
  type ShownCaptionPage,
} from './pages'
import { captionCanvasTransform, captionOffset } from './placement'
import { backgroundReach, captionSpans, captionWordMatrix, turnAbout, wordRect } from './word-boxes'

/** One cue as it is drawn, px from the corner of the captions' box. */
interface CuePicture {
  /**
   * Measured before `matrix` is applied, so a caller has to map it through the matrix to learn
   * what is covered.
   */
  bounds: Rect
  matrix: Matrix2D
  opacity: number
  /** Only of words that have their place each. */
  words?: readonly CaptionWordBox[]
  paint(context: Canvas2D): void
}

/** Draws what the captions say at a frame: words of a look, columns, or the plain text of a file. */
export function drawSubtitleItem(
  context: Canvas2D,
  item: CaptionItem,
  box: TextBox,
  render: TextDrawContext,
  frame: TextFrameInfo,
): void {
  const { width, height } = render.canvasSettings
  context.save()
  try {
    // The box is placed by its middle, relative to the middle of the canvas. On a canvas of 640 x
    // 360, a box of 600 x 100 at x 0, y 100 has its corner at (20, 230).
    context.translate(width / 2 + box.x - box.width / 2, height / 2 + box.y - box.height / 2)
    context.scale(box.contentScaleX ?? 1, box.contentScaleY ?? 1)
    for (const { bounds, matrix, opacity, paint } of picturesOf(item, box, render, frame)) {
      context.save()
      context.transform(matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f)
      // Multiplied, not set, so that an opacity the caller has put on the context still counts.
      context.globalAlpha *= opacity
      // A false result means that the raster did not take the drawing, so the picture is painted
      // straight onto the context.
      if (!drawTextThroughRaster(context, bounds, paint, render)) paint(context)
      context.restore()
    }
  } finally {
    context.restore()
  }
}

/** What the captions cover at a frame, px from the corner of their box; null when they say nothing. */
export function measureSubtitleBounds(
  item: CaptionItem,
  box: TextBox,
  render: TextDrawContext,
  frame: TextFrameInfo,
): Rect | null {
  const { contentScaleX: a = 1, contentScaleY: d = 1 } = box
  const bounds = new BoundsBuilder()
  for (const picture of picturesOf(item, box, render, frame)) {
    // The picture's matrix works first and the content scale after it, the same order that the
    // context in drawSubtitleItem applies.
    bounds.addRect(picture.bounds, multiply({ ...IDENTITY, a, d }, picture.matrix))
  }
  return bounds.result()
}

/** Where each word of the captions stands at a frame, px from the corner of their box. */
export function measureCaptionWordRects(
  item: CaptionItem,
  box: TextBox,
  render: TextDrawContext,
  frame: TextFrameInfo,
): { text: string; rect: Rect }[] {
  const { contentScaleX: a = 1, contentScaleY: d = 1 } = box
  // Plain texts and columns carry no `words`, so they add nothing to the list.
  return picturesOf(item, box, render, frame).flatMap(({ words = [], matrix }) =>
    words.map((word) => {
      const bounds = new BoundsBuilder()
      // The word's own turn and scale come first, then those of its page.
      const placed = multiply(matrix, captionWordMatrix(word))
      bounds.addRect(wordRect(word), multiply({ ...IDENTITY, a, d }, placed))
      return { text: word.text, rect: bounds.result()! }
    }),
  )
}

/** Of each record what was asked for last: a frame measures its captions before it draws them. */
const lastPictures = new WeakMap<CaptionItem, { key: string; cache: object; pictures: CuePicture[] }>()

function picturesOf(
  item: CaptionItem,
  box: TextBox,
  render: TextDrawContext,
  frame: TextFrameInfo,
): CuePicture[] {
  const { width, height, contentScaleX, contentScaleY } = box
  const { canvasSettings: canvas, textMeasureCache: cache } = render
  // The item is not part of the key because the map is keyed by the record itself: an edit has to
  // make a new record, as one changed in place would get its old pictures back. The box's x and y
  // are left out since pictures count from its corner, while the font generation makes texts be
  // measured anew once fonts have loaded.
  const key = [
    ...[frame.relativeFrame / frame.fps, width, height, contentScaleX, contentScaleY],
    ...[canvas.width, canvas.height, fontLoadGeneration()],
  ].join()
  const last = lastPictures.get(item)
  if (last?.key === key && last.cache === cache) return last.pictures
  const pictures = picturesAt(item, box, render, frame)
  lastPictures.set(item, { key, cache, pictures })
  return pictures
}

function picturesAt(
  item: CaptionItem,
  { width, height, contentScaleX = 1, contentScaleY = 1 }: TextBox,
  render: TextDrawContext,
  { relativeFrame, fps }: TextFrameInfo,
): CuePicture[] {
  // Lines are laid out in the unscaled box, as the context scales them later: a box 600 px wide
  // with a content scale of 2 is laid out at 300 px.
  const box = { width: width / contentScaleX, height: height / contentScaleY }
  // Written as a negation so that NaN, as from 0 / 0, also ends here.
  if (!(box.width > 0 && box.height > 0)) return []
  if (item.cues.length === 0 && item.text) {
    return textPicture(subtitleAsTextItem(item, item.text), IDENTITY, box, render)
  }
  const seconds = cueSecondsAt(relativeFrame, fps)
  return cuesAt(item.cues, seconds)
    .filter(isCueShown)
    .flatMap((cue) => {
      if (isPlainCue(item, cue)) {
        // The end is exclusive: a cue that ends at 2 s is no longer drawn at 2 s.
        const isOver = seconds >= cue.endSeconds
        return isOver ? [] : textPicture(subtitleAsTextItem(item, cue.text), IDENTITY, box, render)
      }
      // A text that is measured in between leaves its font behind.
      const measurer = textMeasurerOf(render)
      const page = measurer && captionPageAt(item, cue, seconds, box, measurer)
      if (!page) return []
      return page.presentation.writingMode === 'vertical-rl'
        ? columnPicture(page, cue, box, render)
        : wordPicture(page, cue, seconds, box, render, measurer)
    })
}

function textPicture(
  text: TextItem,
  matrix: Matrix2D,
  { width, height }: { width: number; height: number },
  render: TextDrawContext,
): CuePicture[] {
  // Text items are placed from the middle of the canvas, and this offset cancels that. A box 300
  // px wide on a canvas of 640 gets x = -170, and 320 - 170 - 150 = 0.
  const { canvasSettings: canvas } = render
  // The corner of the box is where the drawing starts.
  const box = { x: (width - canvas.width) / 2, y: (height - canvas.height) / 2, width, height }
  const bounds = text.text && measureTextContentBounds(text, box, render)
  if (!bounds) return []
  return [{ bounds, matrix, opacity: 1, paint: (context) => drawTextItem(context, text, box, render) }]
}

function columnPicture(
  page: ShownCaptionPage,
  cue: CaptionCue,
  box: { width: number; height: number },
  render: TextDrawContext,
): CuePicture[] {
  // Columns are scaled and turned about the middle of the whole box, while wordPicture uses the
  // middle of the ink.
  const placement = placementOf({ x: 0, y: 0, ...box }, page.presentation, cue, render)
  return textPicture(verticalCaptionTextItem(page), placement, box, render)
}

/** Words in columns from the right, as a text item that shrinks to its box. */
function verticalCaptionTextItem({ textItem, words }: ShownCaptionPage): TextItem {
  const spans = captionSpans(textItem, words)
  return {
    ...textItem,
    text: spans.map((span) => span.text).join(''),
    textSpans: spans,
    spanLayout: 'inline',
    writingMode: 'vertical-rl',
    textOrientation: 'mixed',
    textFit: 'shrink',
    textAlign: 'left',
    verticalAlign: 'top',
    backgroundColor: undefined,
  }
}

function wordPicture(
  { textItem, words, presentation }: ShownCaptionPage,
  cue: CaptionCue,
  seconds: number,
  box: { width: number; height: number },
  render: TextDrawContext,
  measurer: TextMeasurer,
): CuePicture[] {
  const layout = layoutCaptionPage(textItem, words, box.width, box.height, measurer)
  // Measured without motion and shadow, so that the point the page turns about does not wander
  // while words move.
  const atRest = captionInkBounds(layout, { ...textItem, textShadow: undefined })
  if (!atRest) return []
  const { motion = {} } = presentation
  const [first, last] = endsOf(words)
  // The motion of the page runs from the start of its first word to the end of its last, not over
  // the times of the cue.
  const pageSeconds = last.endSeconds - first.startSeconds
  const page = captionPoseAt(motion.caption, seconds - first.startSeconds, pageSeconds, motion)
  const moved = {
    ...layout,
    words: layout.words.map((word) => {
      const { id, startSeconds, endSeconds, motion: own } = word.word
      // An emoji follows the look's emoji motion even if it has a motion of its own; for other
      // words their own motion goes before that of the look.
      const preset = id.endsWith(':emoji') ? motion.emoji : (own ?? motion.word)
      return moveWord(word, captionPoseAt(preset, seconds - startSeconds, endSeconds - startSeconds, motion))
    }),
  }
  const size = textItem.fontSize!
  const middle = { x: atRest.x + atRest.width / 2, y: atRest.y + atRest.height / 2 }
  // Shifts of a pose are in font sizes: y = 0.5 at a font size of 40 px moves the page by 20 px.
  const posed = turnAbout(middle, page.rotation, page.scale, { x: page.x * size, y: page.y * size })
  // Unlike `atRest`, this takes in the moved words and the shadow, since the raster and the shadow
  // are given these bounds to draw within.
  const bounds = captionInkBounds(moved, textItem)!
  return [
    {
      bounds,
      matrix: multiply(placementOf(atRest, presentation, cue, render), posed),
      opacity: page.opacity,
      words: moved.words,
      paint: (context) => drawCaptionPage(context, textItem, moved, bounds),
    },
  ]
}

/** The lines keep their middle when the captions are scaled and turned. */
function placementOf(
  { x, y, width, height }: Rect,
  presentation: CaptionPresentation,
  { presentation: own }: CaptionCue,
  { canvasSettings: canvas }: TextDrawContext,
): Matrix2D {
  const { scale, rotation } = captionCanvasTransform(presentation, own)
  const offset = captionOffset(presentation, own, canvas.width, canvas.height)
  return turnAbout({ x: x + width / 2, y: y + height / 2 }, rotation, scale, offset)
}

function moveWord(word: CaptionWordBox, pose: CaptionPose): CaptionWordBox {
  // The pose goes on top of what the layout gave: opacity and scale multiply, rotation and shifts
  // add up. A new box is returned, so the layout at rest stays as it was.
  return {
    ...word,
    opacity: word.opacity * pose.opacity,
    rotation: word.rotation + pose.rotation,
    scale: word.scale * pose.scale,
    translateX: word.translateX + pose.x * word.fontSize,
    translateY: word.translateY + pose.y * word.fontSize,
  }
}

/** All backgrounds lie under all letters. */
function drawCaptionPage(context: Canvas2D, item: TextItem, layout: CaptionPageLayout, bounds: Rect): void {
  fillTextBackground(context, item, layout)
  const words = layout.words.filter((word) => word.opacity > 0)
  for (const word of words) {
    const { backgroundColor, backgroundRadius } = word
    if (!backgroundColor || backgroundColor === 'transparent') continue
    const { x, y, width, height } = wordRect(word, backgroundReach(word))
    placed(context, word, () => {
      context.fillStyle = backgroundColor
      context.beginPath()
      // The radius is held to half the shorter side, so 999 on a box of 80 x 30 becomes 15 and
      // gives round ends.
      context.roundRect(x, y, width, height, Math.min(backgroundRadius, width / 2, height / 2))
      context.fill()
    })
  }
  // The letters share one shadow pass, and `target` need not be the outer context, so the text
  // settings are made on it. The backgrounds are painted before and stay out of this shadow.
  drawWithShadow(context, item.textShadow, bounds, (target) => {
    prepareTextContext(target)
    for (const word of words) placed(target, word, () => drawCaptionWord(target, item, word))
    target.direction = 'inherit'
  })
}

function placed(context: Canvas2D, word: CaptionWordBox, paint: () => void): void {
  const { a, b, c, d, e, f } = captionWordMatrix(word)
  context.save()
  context.transform(a, b, c, d, e, f)
  context.globalAlpha *= word.opacity
  paint()
  context.restore()
}

function drawCaptionWord(context: Canvas2D, item: TextItem, word: CaptionWordBox): void {
  const { text, x, baselineY, width, underline, fontSize } = word
  // The stroke goes first, so that the fill covers the half of it that lies inside the letters.
  paintGlyphs(context, { text, run: word, stroke: item.stroke }, x, baselineY, 'stroke')
  context.fillStyle = word.fill ? gradientAcross(context, word, word.fill) : word.color
  context.fillText(text, x, baselineY)
  // The underline is filled with the style set for the letters, so a gradient runs through both.
  for (const { middle, thickness } of decorationsOf({ fontSize, ...(underline && { underline }) })) {
    context.fillRect(x, baselineY + middle - thickness / 2, width, thickness)
  }
}

/** From edge to edge of the word at any angle. */
function gradientAcross(
  context: Canvas2D,
  { x, top, width, height }: CaptionWordBox,
  { from, to, angleDegrees = 0 }: NonNullable<CaptionWordBox['fill']>,
): CanvasGradient {
  const angle = (angleDegrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  // Half the length of the word's box as seen along the angle. A box of 100 x 40 gives 50 at 0
  // degrees, 20 at 90 and about 49.5 at 45, so the end colours fall on its edges or corners.
  const half = (Math.abs(width * cos) + Math.abs(height * sin)) / 2
  const middle = { x: x + width / 2, y: top + height / 2 }
  return gradientFill(
    context,
    { x: middle.x - cos * half, y: middle.y - sin * half },
    { x: middle.x + cos * half, y: middle.y + sin * half },
    [
      { offset: 0, color: from },
      { offset: 1, color: to },
    ],
  )
}
