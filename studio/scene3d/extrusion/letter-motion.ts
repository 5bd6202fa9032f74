/*
 * Works out how an animated text moves, fades and tints each of its solid letters. The animation
 * state is prepared once, and the returned lookup uses it letter by letter: it finds the cluster
 * at a place on a line, asks the state for its motion and builds the result from that. Line
 * numbers must belong to the layout passed in, which the lookup reads too.
 */
import { degrees } from '@/animation/values/box-matrix'
import type { Point, Size } from '@/base/geometry'
import { type Matrix4, multiply4 } from '@/base/matrix4'
import type { TextItem } from '@/document/records'
import { type AnimatedTextState, prepareAnimatedText } from '@/text/drawing/animated-text'
import { blended, GLYPH_MIDDLE_EM, glyphMatrix } from '@/text/drawing/glyph-painting'
import { lineClusters } from '@/text/layout/clusters'
import { codePointIndex, isBlank } from '@/text/layout/letters'
import { sharedTextMeasurer } from '@/text/layout/text-layout'
import type { GlyphMotion, PlacedCluster, TextFrameInfo, TextLayoutResult, TextLine } from '@/text/records'
import { liftFlat, rotationMatrix, translation4 } from '../math/layer-model'
import type { SolidColors } from '../pass/records'

/** What an animation does to a solid letter, px of the text's box. */
export interface LetterMotion {
  matrix: Matrix4
  alpha: number
  tint(colors: SolidColors): SolidColors
}

/** By the line and the middle of a letter along it; null while nothing moves. Columns and paths stand still. */
export function letterMotions(
  item: TextItem,
  { width, height }: Size,
  layout: TextLayoutResult,
  frame: TextFrameInfo,
): ((line: number, middle: number) => LetterMotion | null) | null {
  const measurer = sharedTextMeasurer()
  const box = { width, height, canvasWidth: width }
  const state = measurer && prepareAnimatedText(item, box, measurer, frame, () => layout)
  if (!state) return null
  return (at, middle) => {
    const line = layout.lines[at]!
    if (line.onPath || line.columnX !== undefined) return null
    const clusters = lineClusters(line, state.measurer)
    const along = middle - line.startX
    // Both ends count, so a place where two letters meet goes to the earlier cluster. A place on a
    // blank or beside all letters gives null.
    const letter = clusters.find(
      ({ text, x, width: own }) => !isBlank(text) && along >= x && along <= x + own,
    )
    const motion = letter && motionOf(letter, clusters, line, at, state)
    if (!letter || !motion) return null
    const pivot = {
      x: line.startX + letter.x + letter.width / 2,
      y: line.baselineY - GLYPH_MIDDLE_EM * letter.run.fontSize,
    }
    return {
      matrix: letterMotionMatrix(item.perCharacter3D ? motion : { ...motion, ...FLAT }, pivot),
      alpha: Math.min(1, Math.max(0, motion.alpha)),
      tint: (colors) => tinted(colors, motion),
    }
  }
}

/**
 * Laid over the motion unless the text is per-character 3D: depth and the turns about x and y go,
 * movement in the plane stays.
 */
const FLAT = { dz: 0, rotationX: 0, rotationY: 0, anchorZ: 0 }

function motionOf(
  letter: PlacedCluster,
  clusters: readonly PlacedCluster[],
  line: TextLine,
  at: number,
  { motion }: AnimatedTextState,
): GlyphMotion | null {
  const codePointOf = codePointIndex(line.text)
  const units = motion.lineUnits(at)
  const unitOf = ({ index }: PlacedCluster) => units?.[codePointOf(index)] ?? null
  const unit = unitOf(letter)
  // The letter is among its own mates, since the lookup passes no blanks; an empty list would make
  // both ends infinite.
  const mates = clusters.filter((cluster) => !isBlank(cluster.text) && unitOf(cluster) === unit)
  const start = Math.min(...mates.map(({ x }) => x))
  const end = Math.max(...mates.map(({ x, width }) => x + width))
  // Signed way from the middle of the unit: for a unit from 10 to 50, a letter at 40 that is 10
  // wide gets 45 - 30 = 15.
  const distance = unit === null ? 0 : letter.x + letter.width / 2 - (start + end) / 2
  return motion.motionOf(at, codePointOf(letter.index), unit, letter.run.fontSize, 'x', distance)
}

/** The flat motion of the letter, then its turn in depth about the same point. */
function letterMotionMatrix(motion: GlyphMotion, pivot: Point): Matrix4 {
  const flat = liftFlat(glyphMatrix(motion, pivot, null)!, { x: 0, y: 0 })
  const { dx, dy, dz, anchorX, anchorY, anchorZ } = motion
  // Letters turn the other way than layers do.
  const turn = multiply4(
    rotationMatrix(0, -degrees(motion.rotationY), 0),
    rotationMatrix(-degrees(motion.rotationX), 0, 0),
  )
  // The turn follows the flat motion, so its centre has to include dx and dy.
  const [x, y] = [pivot.x + anchorX + dx, pivot.y + anchorY + dy]
  const turned = multiply4(turn, multiply4(translation4(-x, -y, -anchorZ), flat))
  // Without a turn both translations cancel out, except for dz.
  return multiply4(translation4(x, y, anchorZ + dz), turned)
}

/**
 * The front takes the fill colour first and its own colour over that; the back takes the fill
 * alone.
 */
function tinted(colors: SolidColors, motion: GlyphMotion): SolidColors {
  const { fillColor, fillAlpha, frontColor, frontAlpha, bevelColor, bevelAlpha, sideColor, sideAlpha } =
    motion
  return {
    front: blended(blended(colors.front, fillColor, fillAlpha), frontColor, frontAlpha),
    bevel: blended(colors.bevel, bevelColor, bevelAlpha),
    side: blended(colors.side, sideColor, sideAlpha),
    back: blended(colors.back, fillColor, fillAlpha),
  }
}
