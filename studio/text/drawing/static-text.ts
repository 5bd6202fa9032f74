/*
 * Paints a finished text layout onto a canvas without any motion. The background goes first and
 * casts no shadow; letters and decoration bars then go through `drawWithShadow` as one drawing, so
 * that they share a single shadow. Each line is painted in one or two passes, outlines before
 * fills, and its shape picks the painter: along a path, down a column, or straight along a
 * baseline. The bar and background helpers only compute or paint rectangles in the text's own box,
 * so the caller has to set the transform first.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import type { Point, Size } from '@/base/geometry'
import type { TextItem, TextStroke } from '@/document/records'
import { placeColumnGlyphs } from '../layout/column-glyphs'
import { decorationsOf } from '../layout/decorations'
import { joinedStretch } from '../layout/letters'
import type { TextLayoutResult, TextLine, TextMeasurer, TextRun } from '../records'
import { paintGlyphs, prepareTextContext, setOutline } from './glyph-painting'
import { textInkBounds } from './text-bounds'
import { drawWithShadow } from './text-raster'

type Mode = 'fill' | 'stroke'

/** Draws a laid-out text at rest: its background, then its letters and lines with one shadow. */
export function drawStaticTextLayout(
  context: Canvas2D,
  item: TextItem,
  layout: TextLayoutResult,
  measurer: TextMeasurer,
  origin: Point,
): void {
  context.save()
  context.translate(origin.x, origin.y)
  fillTextBackground(context, item, layout)
  const bounds = textInkBounds(item, layout)
  if (bounds) {
    // The callback paints on `target`, which is either this context or a raster with its own
    // state. That is why `prepareTextContext` runs inside it and not once on `context`.
    drawWithShadow(context, item.textShadow, bounds, (target) => {
      prepareTextContext(target)
      for (const line of layout.lines) paintLine(target, line, item.stroke, measurer)
    })
  }
  context.restore()
}

export function fillTextBackground(
  context: Canvas2D,
  item: TextItem,
  { background }: Pick<TextLayoutResult, 'background'>,
): void {
  if (!background || !item.backgroundColor) return
  const { x, y, width, height } = background
  // Clamped between zero and half of the shorter side: a wish of 30 on a box of 100 x 20 gives 10.
  // A negative radius would make `roundRect` throw.
  const radius = Math.min(Math.max(0, item.backgroundRadius ?? 0), width / 2, height / 2)
  context.fillStyle = item.backgroundColor
  context.beginPath()
  context.roundRect(x, y, width, height, radius)
  context.fill()
}

/** All outlines of a line lie under all of its letters. */
function paintLine(
  context: Canvas2D,
  line: TextLine,
  stroke: TextStroke | undefined,
  measurer: TextMeasurer,
): void {
  // The whole line finishes one mode before the next begins. Going letter by letter instead would
  // let the outline of a letter cover the fill of the one before it.
  for (const mode of inkModes(stroke)) {
    paintLetters(context, line, stroke, mode, measurer)
    paintDecorations(context, line, stroke, mode)
  }
}

function inkModes(stroke: TextStroke | undefined): Mode[] {
  return stroke && stroke.width > 0 ? ['stroke', 'fill'] : ['fill']
}

function paintLetters(
  context: Canvas2D,
  line: TextLine,
  stroke: TextStroke | undefined,
  mode: Mode,
  measurer: TextMeasurer,
): void {
  if (line.onPath) paintOnPath(context, line, stroke, mode)
  else if (line.columnX !== undefined) paintInColumn(context, line, stroke, mode, measurer)
  else {
    for (const run of line.runs) {
      const text = joinedStretch(line.text, run.start, run.start + run.text.length)
      paintGlyphs(context, { text, run, stroke }, line.startX + run.offsetX, line.baselineY, mode)
    }
  }
  context.direction = 'inherit'
}

function paintDecorations(
  context: Canvas2D,
  line: TextLine,
  stroke: TextStroke | undefined,
  mode: Mode,
): void {
  if (line.onPath) {
    // Lines along a path are plain strokes in their own colour and get no outline, so the stroke
    // pass skips them. Painting them in both passes would draw them twice.
    if (mode === 'fill') paintPathDecorations(context, line.onPath)
    return
  }
  for (const run of line.runs) {
    for (const bar of runDecorations(line, run)) paintBar(context, bar, run.color, stroke, mode)
  }
}

/** Upright letters one by one, the other runs whole and turned. */
function paintInColumn(
  context: Canvas2D,
  line: TextLine,
  stroke: TextStroke | undefined,
  mode: Mode,
  measurer: TextMeasurer,
): void {
  for (const { cluster, upright, x, y, scaleX = 1 } of placeColumnGlyphs(line, measurer)) {
    // The two loops share the work by `upright`: this one leaves turned clusters to the run loop
    // below, which in turn skips upright runs. A change to one condition needs the same change in
    // the other, or letters vanish or appear twice.
    if (!upright) continue
    // Each cluster is painted alone at a place already worked out, so spacing is set to zero on a
    // copy of the run.
    const run = { ...cluster.run, letterSpacing: 0 }
    context.save()
    context.translate(x, y)
    context.scale(scaleX, 1)
    paintGlyphs(context, { text: cluster.text, run, stroke }, 0, 0, mode)
    context.restore()
  }
  for (const run of line.runs) {
    if (run.vertical?.upright) continue
    context.save()
    // After the quarter turn the local x axis points down the column and the local y axis points
    // left. The run's offset along the line therefore becomes a vertical distance here, while
    // `baselineX` shifts it sideways.
    context.translate(line.columnX! + (run.vertical?.baselineX ?? 0), line.startX + run.offsetX)
    context.rotate(Math.PI / 2)
    const text = joinedStretch(line.text, run.start, run.start + run.text.length)
    paintGlyphs(context, { text, run, stroke }, 0, 0, mode)
    context.restore()
  }
}

function paintOnPath(context: Canvas2D, line: TextLine, stroke: TextStroke | undefined, mode: Mode): void {
  // `point` is the middle of the cluster on its baseline: after moving and turning there, painting
  // starts half a width back.
  for (const { point, angle, width, run, text, index, joined } of line.onPath!.clusters) {
    context.save()
    context.translate(point.x, point.y)
    context.rotate(angle)
    const shown = joined ? joinedStretch(line.text, index, index + text.length) : text
    paintGlyphs(context, { text: shown, run, stroke }, -width / 2, 0, mode)
    context.restore()
  }
}

export function paintPathDecorations(
  context: Canvas2D,
  { decorations }: NonNullable<TextLine['onPath']>,
): void {
  for (const { color, thickness, points } of decorations) {
    context.strokeStyle = color
    context.lineWidth = thickness
    context.beginPath()
    // The first `lineTo` on an empty path acts as a `moveTo`, so no separate start is needed.
    for (const { x, y } of points) context.lineTo(x, y)
    context.stroke()
  }
}

export interface TextBar extends Size {
  x: number
  y: number
}

/** Underlines and strikethroughs of a run, px of the text's box; beside the letters in columns. */
export function runDecorations(line: TextLine, run: TextRun): TextBar[] {
  // Leaves out one letter spacing, so the bar ends with the last letter: a width of 50 with a
  // spacing of 4 gives 46.
  const length = run.width - run.letterSpacing
  const start = line.startX + run.offsetX
  // `middle` is measured downwards from the baseline. In a column, below turns into left, hence
  // the minus: with `columnX` 100, no `baselineX`, middle 3 and thickness 2, the bar runs from x
  // 96 to 98.
  return decorationsOf(run).map(({ middle, thickness }) =>
    line.columnX === undefined
      ? { x: start, y: line.baselineY + middle - thickness / 2, width: length, height: thickness }
      : {
          x: line.columnX + (run.vertical?.baselineX ?? 0) - middle - thickness / 2,
          y: start,
          width: thickness,
          height: length,
        },
  )
}

export function paintBar(
  context: Canvas2D,
  { x, y, width, height }: TextBar,
  color: string,
  stroke: TextStroke | undefined,
  mode: Mode,
): void {
  if (mode === 'fill') {
    context.fillStyle = color
    context.fillRect(x, y, width, height)
  } else if (stroke) {
    setOutline(context, stroke)
    context.strokeRect(x, y, width, height)
  }
}
