/*
 * Prepares and paints one frame of a text whose letters move, are changed by animators or carry a
 * caret. Preparation comes first and may return null, which tells the caller that this frame needs
 * no such painting; otherwise its state holds the layout, motion, camera and caret that painting
 * reads. Painting works in the coordinates of the text's box: background first, then the letters
 * line by line, then the caret, the last two within one shadow. A line goes along a baseline, down
 * a column or along a path, and these three share the same lookup of motion per letter cluster.
 * Positions in a line come as string indices from the layout but as code points in the motion, so
 * they are converted on the way.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import type { Point } from '@/base/geometry'
import type { TextItem } from '@/document/records'
import { lineClusters } from '../layout/clusters'
import { placeColumnGlyphs } from '../layout/column-glyphs'
import { codePointIndex, isBlank, joinedStretch } from '../layout/letters'
import type {
  GlyphMotion,
  PlacedCluster,
  TextFrameInfo,
  TextLayoutResult,
  TextLine,
  TextMeasurer,
} from '../records'
import type { LetterOrder } from './animators'
import { type CaretRect, isCaretShown, placeTextCaret, shownLinesOf } from './caret'
import { createTextMotionState, type LineAxis, type TextMotionState } from './glyph-motion'
import {
  applyGlyphMotion,
  GLYPH_MIDDLE_EM,
  paintGlyphs,
  prepareTextContext,
  strokeOf,
  type TextCamera,
} from './glyph-painting'
import { isTextMotionActiveAt } from './motion-slots'
import { fillTextBackground, paintBar, paintPathDecorations, runDecorations } from './static-text'
import { animatedInkBounds } from './text-bounds'
import { drawWithShadow } from './text-raster'

/** A text whose letters move, at one frame. */
export interface AnimatedTextState {
  item: TextItem
  layout: TextLayoutResult
  measurer: TextMeasurer
  motion: TextMotionState
  boxWidth: number
  boxHeight: number
  camera: TextCamera
  caret: CaretRect | null
}

/** The viewer's distance from an untilted text, in widths of the canvas. */
const CAMERA_DISTANCE = 1.4

export function defaultTextPerspective(canvasWidth: number): number {
  return canvasWidth * CAMERA_DISTANCE
}

/** Null when nothing moves at the frame; `layOut` is asked only when something may. */
export function prepareAnimatedText(
  item: TextItem,
  box: { width: number; height: number; canvasWidth: number },
  measurer: TextMeasurer,
  frame: TextFrameInfo,
  layOut: () => TextLayoutResult,
): AnimatedTextState | null {
  const { textMotion, textAnimators, textCaret } = item
  // A cheap test that needs no layout. It lets a text at rest, without animators or caret, leave
  // before the costly step.
  const mayMove = isTextMotionActiveAt(textMotion, frame.relativeFrame, frame.durationInFrames)
  if (!mayMove && !textAnimators?.length && !textCaret) return null
  const layout = layOut()
  const lineTexts = layout.lines.map((line) => line.text)
  const motion = createTextMotionState(item, lineTexts, frame, (line) =>
    letterOrderOf(layout.lines[line]!, measurer),
  )
  // Asked again now that the motion is known: animators may be present but all switched off. A
  // caret keeps the state alive even while it is hidden, as in the off phase of a blink.
  if (!motion.active && !motion.animatorEvaluator && !textCaret) return null
  // Passed on to the caret's placing, so that it can follow letters that have been spread apart.
  const tracking = motion.animatorEvaluator?.trackingOffset ?? (() => 0)
  return {
    item,
    layout,
    measurer,
    motion,
    boxWidth: box.width,
    boxHeight: box.height,
    camera: {
      x: box.width / 2,
      y: box.height / 2,
      distance: item.textPerspective ?? defaultTextPerspective(box.canvasWidth),
    },
    caret:
      textCaret && isCaretShown(item, textCaret, lineTexts, frame)
        ? placeTextCaret(shownLinesOf(layout.lines, motion, measurer), tracking, textCaret)
        : null,
  }
}

export function drawAnimatedText(context: Canvas2D, state: AnimatedTextState, origin: Point): void {
  const { item, layout, caret } = state
  context.save()
  context.translate(origin.x, origin.y)
  // The background fades in a save of its own, so its alpha does not reach the letters, which fade
  // one by one.
  const presence = backgroundPresence(state)
  if (presence > 0) {
    context.save()
    context.globalAlpha *= presence
    fillTextBackground(context, item, layout)
    context.restore()
  }
  const bounds = animatedInkBounds(state)
  if (bounds) {
    // Painting goes to the target handed in, not to the outer context, so the text settings are
    // made on it here.
    drawWithShadow(context, item.textShadow, bounds, (target) => {
      prepareTextContext(target)
      for (const at of layout.lines.keys()) paintMovingLine(target, state, at)
      if (caret) paintBar(target, caret, caret.color, undefined, 'fill')
      target.direction = 'inherit'
    })
  }
  context.restore()
}

function letterOrderOf(line: TextLine, measurer: TextMeasurer): LetterOrder {
  const codePointOf = codePointIndex(line.text)
  // A string index counts UTF-16 units, so an emoji may take two where it is one code point.
  const codePoints = lineClusters(line, measurer).map(({ index }) => codePointOf(index))
  // The clusters run from left to right, while a right-to-left line begins at its right end. The
  // array was just made by map, so reversing it in place touches nothing else.
  return { codePoints: line.rtl ? codePoints.reverse() : codePoints, rtl: line.rtl }
}

/** A background comes and goes with the letters that show most. */
function backgroundPresence({ motion, layout }: AnimatedTextState): number {
  // Animators and the caret alone leave the background fully shown; it fades with the text motion.
  if (!motion.active) return 1
  let presence = 0
  for (const [at, line] of layout.lines.entries()) {
    for (const [codePoint, unit] of (motion.lineUnits(at) ?? []).entries()) {
      if (unit === null) continue
      // The greatest alpha counts: letters at 0.2 and 0.7 give 0.7. A letter without motion is
      // fully shown, so the search can stop there.
      presence = Math.max(presence, motion.motionOf(at, codePoint, unit, line.fontSize)?.alpha ?? 1)
      if (presence >= 1) return 1
    }
  }
  return presence
}

function paintMovingLine(context: Canvas2D, state: AnimatedTextState, at: number): void {
  const line = state.layout.lines[at]!
  if (!line.text) return
  const letters = movingLetters(state, line, at)
  if (line.onPath) paintOnPath(context, state, line.onPath, letters)
  else if (line.columnX === undefined) paintOnLine(context, state, line, letters)
  else paintInColumn(context, state, line, letters)
}

interface MovingLetters {
  motionOf(cluster: PlacedCluster, axis: LineAxis): GlyphMotion | null
  /** Lines with text move as its first letter does. */
  decorationMotion: GlyphMotion | null
  textOf(cluster: PlacedCluster): string
}

function movingLetters(state: AnimatedTextState, line: TextLine, at: number): MovingLetters {
  const { motion, measurer } = state
  const units = motion.lineUnits(at)
  const codePointOf = codePointIndex(line.text)
  const unitOf = (cluster: PlacedCluster) => units?.[codePointOf(cluster.index)] ?? null
  // Middles are taken from the layout at rest, so they do not drift while the letters move.
  const middles = units ? unitMiddles(lineClusters(line, measurer), unitOf) : new Map<number, number>()
  const axis = line.columnX === undefined ? 'x' : 'y'
  // The line may begin with code points that belong to no unit, so the first real one is looked
  // for.
  const firstUnit = units?.find((unit) => unit !== null) ?? null
  return {
    motionOf(cluster, lineAxis) {
      const unit = unitOf(cluster)
      const middle = cluster.x + cluster.width / 2
      // Signed distance of the letter from the middle of its unit. In a unit from 10 to 50 the
      // middle is 30, so a cluster at 10 with width 8 has its middle at 14 and lies at -16. A unit
      // of blanks has no middle and gives 0.
      const distance = unit === null ? 0 : middle - (middles.get(unit) ?? middle)
      return motion.motionOf(at, codePointOf(cluster.index), unit, cluster.run.fontSize, lineAxis, distance)
    },
    decorationMotion: motion.motionOf(at, 0, firstUnit, line.fontSize, axis),
    // Clusters are painted one at a time, yet in a joined script a letter's shape depends on its
    // neighbours. Joined ones therefore take their text from the whole line.
    textOf: ({ text, index, joined }) =>
      joined ? joinedStretch(line.text, index, index + text.length) : text,
  }
}

function unitMiddles(
  clusters: readonly PlacedCluster[],
  unitOf: (cluster: PlacedCluster) => number | null,
): Map<number, number> {
  const spans = new Map<number, { start: number; end: number }>()
  for (const cluster of clusters) {
    const unit = unitOf(cluster)
    // Blanks would widen the span and pull the middle away from the visible letters.
    if (unit === null || isBlank(cluster.text)) continue
    const span = spans.get(unit) ?? { start: Infinity, end: -Infinity }
    span.start = Math.min(span.start, cluster.x)
    span.end = Math.max(span.end, cluster.x + cluster.width)
    spans.set(unit, span)
  }
  return new Map([...spans].map(([unit, { start, end }]) => [unit, (start + end) / 2]))
}

function paintOnLine(
  context: Canvas2D,
  { item, measurer, camera }: AnimatedTextState,
  line: TextLine,
  { motionOf, decorationMotion, textOf }: MovingLetters,
): void {
  for (const cluster of lineClusters(line, measurer)) {
    if (isBlank(cluster.text)) continue
    const { run, width } = cluster
    const x = line.startX + cluster.x
    // Letters turn and grow about their own middle, which lies above the baseline, hence the
    // minus.
    const pivot = { x: x + width / 2, y: line.baselineY - GLYPH_MIDDLE_EM * run.fontSize }
    const motion = motionOf(cluster, 'x')
    paintMoved(context, motion, pivot, camera, () =>
      paintGlyphs(context, { text: textOf(cluster), run, stroke: item.stroke, motion }, x, line.baselineY),
    )
  }
  paintMovingDecorations(context, line, item, decorationMotion, camera)
}

function paintInColumn(
  context: Canvas2D,
  { item, measurer, camera }: AnimatedTextState,
  line: TextLine,
  { motionOf, decorationMotion, textOf }: MovingLetters,
): void {
  for (const { cluster, upright, x, y, pivotX, pivotY, scaleX = 1 } of placeColumnGlyphs(line, measurer)) {
    if (isBlank(cluster.text)) continue
    const motion = motionOf(cluster, 'y')
    // The motion is applied before the glyph is placed and turned, so it acts in the axes of the
    // box and the pivot is given in box coordinates.
    paintMoved(context, motion, { x: pivotX, y: pivotY }, camera, () => {
      context.translate(x, y)
      if (upright) context.scale(scaleX, 1)
      else context.rotate(Math.PI / 2)
      // Canvas letter spacing acts across an upright glyph, while the column runs downwards.
      const run = upright ? { ...cluster.run, letterSpacing: 0 } : cluster.run
      paintGlyphs(context, { text: textOf(cluster), run, stroke: item.stroke, motion }, 0, 0)
    })
  }
  paintMovingDecorations(context, line, item, decorationMotion, camera)
}

function paintOnPath(
  context: Canvas2D,
  { item, camera }: AnimatedTextState,
  path: NonNullable<TextLine['onPath']>,
  { motionOf, decorationMotion, textOf }: MovingLetters,
): void {
  for (const cluster of path.clusters) {
    if (isBlank(cluster.text)) continue
    const { point, angle, width, run } = cluster
    const motion = motionOf(cluster, 'x')
    context.save()
    context.translate(point.x, point.y)
    context.rotate(angle)
    // The origin now lies at the cluster's point on the path, so the camera moves by the same
    // amount: 200 seen from a point at 150 becomes 50.
    const viewer = { ...camera, x: camera.x - point.x, y: camera.y - point.y }
    // Here the turn along the path comes before the motion, so letters move along and across the
    // path. Starting at -width / 2 centres the cluster on its point.
    paintMoved(context, motion, { x: 0, y: -GLYPH_MIDDLE_EM * run.fontSize }, viewer, () =>
      paintGlyphs(context, { text: textOf(cluster), run, stroke: item.stroke, motion }, -width / 2, 0),
    )
    context.restore()
  }
  // Decorations on a path take over the alpha of the motion but not its shifts or turns.
  const presence = Math.min(1, decorationMotion?.alpha ?? 1)
  if (presence <= 0) return
  context.save()
  context.globalAlpha *= presence
  paintPathDecorations(context, path)
  context.restore()
}

function paintMovingDecorations(
  context: Canvas2D,
  line: TextLine,
  item: TextItem,
  motion: GlyphMotion | null,
  camera: TextCamera,
): void {
  for (const run of line.runs) {
    for (const bar of runDecorations(line, run)) {
      const pivot = { x: bar.x + bar.width / 2, y: bar.y + bar.height / 2 }
      paintMoved(context, motion, pivot, camera, () => {
        // The stroke goes first, so that the fill covers its inner half.
        const stroke = strokeOf({ stroke: item.stroke, motion })
        if (stroke.width > 0) paintBar(context, bar, run.color, stroke, 'stroke')
        paintBar(context, bar, run.color, stroke, 'fill')
      })
    }
  }
}

/** Paints nothing for what is hidden or lies behind the viewer. */
function paintMoved(
  context: Canvas2D,
  motion: GlyphMotion | null,
  pivot: Point,
  camera: TextCamera,
  paint: () => void,
): void {
  // A null motion is not a hidden letter: it is painted where it stands, without a transform.
  if (motion && motion.alpha <= 0) return
  context.save()
  if (!motion || applyGlyphMotion(context, motion, pivot, camera)) paint()
  context.restore()
}
