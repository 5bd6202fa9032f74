/*
 * Works out which rectangle a text may cover, at rest or at one frame of its motion. Every
 * measurement feeds rectangles and points into a `BoundsBuilder` and reads the result with a
 * margin for outlines and blur. Resting lines are estimated generously from font size and line
 * width, without measuring single letters. Moving text goes through `addMovingLetters`, which adds
 * each visible letter under its own matrix and returns the margin to apply at the end. Shadows are
 * added last, since they depend on the finished rectangle.
 */
import { placePoint } from '@/animation/values/box-matrix'
import type { Matrix2D, Point, Rect } from '@/base/geometry'
import type { TextItem } from '@/document/records'
import { lineClusters } from '../layout/clusters'
import { placeColumnGlyphs } from '../layout/column-glyphs'
import { codePointIndex, isBlank } from '../layout/letters'
import { pathClusterCorners, pathTextBounds } from '../layout/path-lines'
import type { GlyphMotion, TextLayoutResult, TextLine } from '../records'
import type { AnimatedTextState } from './animated-text'
import { GLYPH_MIDDLE_EM, glyphMatrix } from './glyph-painting'

/** How far letters may reach from their baseline, in font sizes: accents and swashes included. */
const REACH_ABOVE_EM = 1.2
const REACH_BELOW_EM = 0.5

/** Grows to hold what is added to it. */
export class BoundsBuilder {
  /**
   * The infinities make the first point win each comparison. They also mark emptiness: until a
   * point arrives, the minimum lies above the maximum, which `result` tests.
   */
  private minX = Number.POSITIVE_INFINITY
  private minY = Number.POSITIVE_INFINITY
  private maxX = Number.NEGATIVE_INFINITY
  private maxY = Number.NEGATIVE_INFINITY

  addPoint({ x, y }: Point): void {
    this.minX = Math.min(this.minX, x)
    this.minY = Math.min(this.minY, y)
    this.maxX = Math.max(this.maxX, x)
    this.maxY = Math.max(this.maxY, y)
  }

  /**
   * Missing rectangles are ignored, so callers can pass optional ones directly. Under a matrix all
   * four corners are needed, because a turn can make any of them the outermost.
   */
  addRect(rect: Rect | null | undefined, matrix?: Matrix2D): void {
    if (!rect) return
    const { x, y, width, height } = rect
    const corners = [
      { x, y },
      { x: x + width, y },
      { x, y: y + height },
      { x: x + width, y: y + height },
    ]
    for (const corner of corners) this.addPoint(matrix ? placePoint(matrix, corner) : corner)
  }

  /** Null while empty. */
  result(margin = 0): Rect | null {
    if (this.minX > this.maxX) return null
    return {
      x: this.minX - margin,
      y: this.minY - margin,
      width: this.maxX - this.minX + 2 * margin,
      height: this.maxY - this.minY + 2 * margin,
    }
  }
}

/** What the letters and lines of a text at rest may cover, its outline included; null without any. */
export function textInkBounds(item: TextItem, layout: TextLayoutResult): Rect | null {
  const bounds = new BoundsBuilder()
  if (layout.path) bounds.addRect(pathTextBounds(layout))
  else for (const line of layout.lines) if (line.text) bounds.addRect(lineReach(line))
  // The margin applies to each side: a stroke of 4 gives 5, the extra pixel leaving room for soft
  // edges.
  return bounds.result((item.stroke?.width ?? 0) + 1)
}

/** The same with background and shadow. */
export function textContentBounds(item: TextItem, layout: TextLayoutResult): Rect | null {
  const bounds = new BoundsBuilder()
  // The shadow grows the ink alone. The background joins afterwards because it is painted without
  // one.
  bounds.addRect(growByShadow(textInkBounds(item, layout), item))
  if (item.backgroundColor) bounds.addRect(layout.background)
  return bounds.result()
}

/** What a moving text covers at its frame, its box included. */
export function measureAnimatedTextBounds(state: AnimatedTextState): Rect {
  const { item, layout } = state
  const bounds = new BoundsBuilder()
  bounds.addRect({ x: 0, y: 0, width: state.boxWidth, height: state.boxHeight })
  if (item.backgroundColor) bounds.addRect(layout.background)
  bounds.addRect(state.caret)
  const spread = addMovingLetters(bounds, state)
  // The box added above means the builder is never empty, which is what the non-null assertion
  // relies on. `addMovingLetters` must run before `result`, as the spread is known only after the
  // last letter.
  return growByShadow(bounds.result(spread + 1), item)!
}

/** The letters alone, for the raster that casts their shadow. */
export function animatedInkBounds(state: AnimatedTextState): Rect | null {
  // Null when there is neither a caret nor a visible letter.
  const bounds = new BoundsBuilder()
  bounds.addRect(state.caret)
  const spread = addMovingLetters(bounds, state)
  return bounds.result(spread + 1)
}

/** The answer is how far blur and outlines reach beyond the letters. */
function addMovingLetters(bounds: BoundsBuilder, state: AnimatedTextState): number {
  const { item, layout, measurer, motion, camera } = state
  const strokeWidth = item.stroke?.width ?? 0
  let spread = strokeWidth
  // A null `moved` means the letter rests and its rectangle counts as it is. Letters that are
  // fully transparent, or whose motion yields no matrix, add neither area nor spread.
  const addLetter = (rect: Rect, pivot: Point, moved: GlyphMotion | null, frame?: Matrix2D) => {
    if (moved && moved.alpha <= 0) return
    const matrix = moved && glyphMatrix(moved, pivot, camera)
    if (moved && !matrix) return
    if (moved) {
      // Blur is taken to reach three times its radius, and the larger of the two blurs counts.
      // With blur 4, soften 2 and a stroke of 1 the spread is 13, unless another letter needs
      // more.
      const blur = 3 * Math.max(moved.soften, moved.blur)
      spread = Math.max(spread, blur + Math.max(strokeWidth, moved.strokeWidth ?? 0))
    }
    if (!frame) bounds.addRect(rect, matrix ?? undefined)
    else {
      // On a path the letter moves within its own frame first, and the frame then turns and places
      // it. Boxing it twice may give a larger rectangle than needed, never a smaller one.
      const inner = new BoundsBuilder()
      inner.addRect(rect, matrix ?? undefined)
      bounds.addRect(inner.result(), frame)
    }
  }
  for (const [at, line] of layout.lines.entries()) {
    const units = motion.lineUnits(at)
    const codePointOf = codePointIndex(line.text)
    // Clusters carry an index into the string, but motion is looked up by code point, so both the
    // index and the unit pass through `codePointOf`.
    const motionOf = (index: number, fontSize: number, axis: 'x' | 'y') =>
      motion.motionOf(at, codePointOf(index), units?.[codePointOf(index)] ?? null, fontSize, axis)
    if (line.onPath) {
      for (const cluster of line.onPath.clusters) {
        if (isBlank(cluster.text)) continue
        const moved = motionOf(cluster.index, cluster.run.fontSize, 'x')
        const { point, angle, width, run } = cluster
        const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
        // A turn by `angle` followed by a move to the cluster's point; an angle of 90 degrees
        // gives a 0, b 1, c -1, d 0.
        const frame = { a: cos, b: sin, c: -sin, d: cos, e: point.x, f: point.y }
        const rect = letterRect(-width / 2, 0, width, run.fontSize)
        addLetter(rect, { x: 0, y: -GLYPH_MIDDLE_EM * run.fontSize }, moved, frame)
        // These corners depend on the cluster alone and know nothing of motion, so they count only
        // for a letter at rest.
        if (!moved) for (const corner of pathClusterCorners(cluster)) bounds.addPoint(corner)
      }
    } else if (line.columnX !== undefined) {
      for (const { cluster, pivotX, pivotY } of placeColumnGlyphs(line, measurer)) {
        if (isBlank(cluster.text)) continue
        // A square around the pivot serves upright and turned letters alike: font size 20 and
        // width 10 give a half side of 25.
        const half = cluster.run.fontSize + cluster.width / 2
        const rect = { x: pivotX - half, y: pivotY - half, width: 2 * half, height: 2 * half }
        const moved = motionOf(cluster.index, cluster.run.fontSize, 'y')
        addLetter(rect, { x: pivotX, y: pivotY }, moved)
      }
    } else {
      for (const { text, index, x, width, run } of lineClusters(line, measurer)) {
        if (isBlank(text)) continue
        const left = line.startX + x
        const pivot = { x: left + width / 2, y: line.baselineY - GLYPH_MIDDLE_EM * run.fontSize }
        addLetter(
          letterRect(left, line.baselineY, width, run.fontSize),
          pivot,
          motionOf(index, run.fontSize, 'x'),
        )
      }
    }
  }
  return spread
}

/**
 * Grows each side only as far as the shadow passes it. With blur 5 and offsetX 4 the left gains 6
 * and the right 14; with offsetX 15 the left gains nothing and the right 25.
 */
export function growByShadow(bounds: Rect | null, { textShadow }: Pick<TextItem, 'textShadow'>): Rect | null {
  if (!bounds || !textShadow) return bounds
  const { offsetX, offsetY, blur } = textShadow
  // A canvas's blur fades out within twice its radius.
  const left = Math.max(0, 2 * blur - offsetX)
  const top = Math.max(0, 2 * blur - offsetY)
  return {
    x: bounds.x - left,
    y: bounds.y - top,
    width: bounds.width + left + Math.max(0, 2 * blur + offsetX),
    height: bounds.height + top + Math.max(0, 2 * blur + offsetY),
  }
}

/**
 * Leaves a fifth of the font size on both sides for slanted or overhanging letters: x 0, width 6
 * and size 10 give x -2 and width 10.
 */
function letterRect(x: number, baseline: number, width: number, fontSize: number): Rect {
  return {
    x: x - 0.2 * fontSize,
    y: baseline - REACH_ABOVE_EM * fontSize,
    width: width + 0.4 * fontSize,
    height: (REACH_ABOVE_EM + REACH_BELOW_EM) * fontSize,
  }
}

function lineReach(line: TextLine): Rect {
  // The largest size in the line decides, so one big run widens the reach of the whole line.
  const size = Math.max(line.fontSize, ...line.runs.map((run) => run.fontSize))
  const along = { start: line.startX - 0.5 * size, length: line.width + size }
  if (line.columnX !== undefined) {
    // In a column `startX` is a vertical position, so the stretch along the line becomes y and
    // height.
    return { x: line.columnX - size, y: along.start, width: 2 * size, height: along.length }
  }
  return {
    x: along.start,
    y: line.baselineY - REACH_ABOVE_EM * size,
    width: along.length,
    height: (REACH_ABOVE_EM + REACH_BELOW_EM) * size,
  }
}
