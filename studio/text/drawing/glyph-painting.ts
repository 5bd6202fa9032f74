/*
 * Paints letters with their outline and turns a letter's motion into a canvas transform, opacity
 * and blur. `prepareTextContext` comes first, as `paintGlyphs` counts on its baseline and
 * alignment. For a moving letter `applyGlyphMotion` then changes the context, and `paintGlyphs`
 * takes only colours and outline from the same motion. Nothing here saves or restores the context,
 * so callers have to do that around each moving letter.
 */
import { placePoint } from '@/animation/values/box-matrix'
import { mixColors } from '@/animation/values/color-mix'
import type { Canvas2D } from '@/base/canvas-pool'
import { clampUnit } from '@/base/clamp'
import type { Matrix2D, Point } from '@/base/geometry'
import type { TextStroke } from '@/document/records'
import { setCanvasFont } from '../fonts/css-font'
import { setTextMetricsMode } from '../layout/text-layout'
import type { GlyphMotion, TextRun } from '../records'

/** Where the viewer of tilted letters stands: before the middle of the text's box. */
export interface TextCamera extends Point {
  /**
   * Letters at this depth keep their size; one twice as far away is drawn at half.
   */
  distance: number
}

/** What one letter, or one run, is drawn with. */
export interface GlyphInk {
  text: string
  run: Pick<TextRun, 'cssFont' | 'letterSpacing' | 'color' | 'rtl'>
  stroke?: TextStroke
  motion?: GlyphMotion | null
}

/** The middle of a letter lies this share of its size above its baseline. */
export const GLYPH_MIDDLE_EM = 0.3

/**
 * Gives a motion something to start from: a text without an outline can still grow one.
 */
const NO_STROKE: TextStroke = { width: 0, color: '#00000000' }

export function prepareTextContext(context: Canvas2D): void {
  setTextMetricsMode(context)
  context.textBaseline = 'alphabetic'
  // Not `start`, which would make x the right edge once a run sets the direction to `rtl`.
  context.textAlign = 'left'
}

/** Letters in their colour over their outline, from this point of the baseline on. */
export function paintGlyphs(
  context: Canvas2D,
  ink: GlyphInk,
  x: number,
  y: number,
  mode: 'both' | 'fill' | 'stroke' = 'both',
): void {
  const { text, run, motion } = ink
  setCanvasFont(context, run.cssFont)
  context.letterSpacing = `${run.letterSpacing}px`
  context.direction = run.rtl ? 'rtl' : 'ltr'
  const stroke = strokeOf(ink)
  // The outline goes first so that the fill covers its inner half. Separate modes let a caller
  // paint all outlines before any fill.
  if (mode !== 'fill' && stroke.width > 0) {
    setOutline(context, stroke)
    context.strokeText(text, x, y)
  }
  if (mode !== 'stroke') {
    context.fillStyle = blended(run.color, motion?.fillColor, motion?.fillAlpha)
    context.fillText(text, x, y)
  }
}

export function setOutline(context: Canvas2D, stroke: TextStroke): void {
  context.strokeStyle = stroke.color
  // Half of the line lies under the letter.
  context.lineWidth = 2 * stroke.width
  // Mitred joins would stick out as spikes at the sharp corners of letters.
  context.lineJoin = 'round'
}

/**
 * A width of 4 with a motion towards 10 at strength 0.5 gives 4 + 6 * 0.5 = 7. Without a strength
 * the text's own width stays.
 */
export function strokeOf({ stroke = NO_STROKE, motion }: Pick<GlyphInk, 'stroke' | 'motion'>): TextStroke {
  if (!motion) return stroke
  const { strokeWidth, strokeWidthAlpha = 0, strokeColor, strokeAlpha } = motion
  return {
    width:
      strokeWidth === undefined
        ? stroke.width
        : stroke.width + (strokeWidth - stroke.width) * strokeWidthAlpha,
    color: blended(stroke.color, strokeColor, strokeAlpha),
  }
}

/** Moves the context as the letter moves; false for one that lies behind the viewer. */
export function applyGlyphMotion(
  context: Canvas2D,
  motion: GlyphMotion,
  pivot: Point,
  camera: TextCamera | null,
): boolean {
  const matrix = glyphMatrix(motion, pivot, camera)
  // Returns before the context is touched, so the caller just skips the letter.
  if (!matrix) return false
  const { a, b, c, d, e, f } = matrix
  context.transform(a, b, c, d, e, f)
  // Multiplied to keep the opacity already set. The clamp matters there: at 0.5, a letter with
  // alpha 2 would otherwise become fully opaque.
  context.globalAlpha *= clampUnit(motion.alpha)
  // The stronger of the two wins; they don't add up.
  const blur = Math.max(motion.soften, motion.blur)
  if (blur > 0) {
    // Read after the letter's own transform, so its scale counts as well. The root of the
    // determinant is the mean scale: 4 by 1 gives 2, and a blur of 3 becomes 6 px.
    const scale = context.getTransform()
    // Filters know nothing of the context's scale.
    context.filter = `blur(${blur * Math.sqrt(Math.abs(scale.a * scale.d - scale.b * scale.c))}px)`
  }
  return true
}

/** Null behind the viewer. */
export function glyphMatrix(motion: GlyphMotion, pivot: Point, camera: TextCamera | null): Matrix2D | null {
  const flat = flatMatrix(motion, pivot)
  const hasDepth = motion.dz !== 0 || motion.rotationX !== 0 || motion.rotationY !== 0 || motion.anchorZ !== 0
  // Without a camera, depth and tilt are ignored.
  return camera && hasDepth ? projectMatrix(flat, motion, pivot, camera) : flat
}

/**
 * Scales first, then skews, then turns, all about the anchor, and moves last.
 */
function flatMatrix(motion: GlyphMotion, { x, y }: Point): Matrix2D {
  const centre = { x: x + motion.anchorX, y: y + motion.anchorY }
  const cos = Math.cos(motion.rotation)
  const sin = Math.sin(motion.rotation)
  const shear = motion.skew === 0 ? 0 : Math.tan(motion.skew)
  const axisCos = Math.cos(motion.skewAxis)
  const axisSin = Math.sin(motion.skewAxis)
  // Turned to the axis, sheared along it and turned back.
  const skewA = 1 - shear * axisCos * axisSin
  const skewB = -shear * axisSin * axisSin
  const skewC = shear * axisCos * axisCos
  const skewD = 1 + shear * axisCos * axisSin
  const scaleX = motion.scale * motion.scaleX
  const scaleY = motion.scale * motion.scaleY
  const a = (cos * skewA - sin * skewB) * scaleX
  const b = (sin * skewA + cos * skewB) * scaleX
  const c = (cos * skewC - sin * skewD) * scaleY
  const d = (sin * skewC + cos * skewD) * scaleY
  // The offsets hold the anchor still: at x = 10 with scale 2, e is 10 - 20 = -10, so 10 lands on
  // 10 again before `dx` is added.
  return {
    a,
    b,
    c,
    d,
    e: motion.dx + centre.x - a * centre.x - c * centre.y,
    f: motion.dy + centre.y - b * centre.x - d * centre.y,
  }
}

/** px around the letter's middle within which the perspective counts as even. */
const PROJECTION_STEP = 1

/**
 * A canvas transform can't hold perspective, so this projects the anchor and two points beside it
 * and builds the even transform that fits those three. Far from the anchor the result is only
 * approximate.
 */
function projectMatrix(
  flat: Matrix2D,
  motion: GlyphMotion,
  pivot: Point,
  camera: TextCamera,
): Matrix2D | null {
  const centre = placePoint(flat, { x: pivot.x + motion.anchorX, y: pivot.y + motion.anchorY })
  const cosX = Math.cos(motion.rotationX)
  const sinX = Math.sin(motion.rotationX)
  const cosY = Math.cos(motion.rotationY)
  const sinY = Math.sin(motion.rotationY)
  const project = (point: Point): Point | null => {
    const x = point.x - centre.x
    const y = point.y - centre.y
    // The tilt turns about an axis `anchorZ` away from the letter. Adding `anchorZ` again in the
    // depth cancels this for an untilted letter.
    const z = -motion.anchorZ
    const tiltedY = y * cosX - z * sinX
    const tiltedZ = y * sinX + z * cosX
    const turnedX = x * cosY + tiltedZ * sinY
    const turnedZ = tiltedZ * cosY - x * sinY
    // A positive `dz` leads away from the viewer: with distance 1000, a `dz` of 1000 gives scale
    // 0.5.
    const depth = camera.distance + motion.dz + motion.anchorZ + turnedZ
    if (depth <= 0) return null
    const scale = camera.distance / depth
    return {
      x: camera.x + (centre.x + turnedX - camera.x) * scale,
      y: camera.y + (centre.y + tiltedY - camera.y) * scale,
    }
  }
  const origin = project(centre)
  const right = project({ x: centre.x + PROJECTION_STEP, y: centre.y })
  const down = project({ x: centre.x, y: centre.y + PROJECTION_STEP })
  // One point behind the viewer is enough to drop the letter, as no transform can be built from
  // the rest.
  if (!origin || !right || !down) return null
  const a = (right.x - origin.x) / PROJECTION_STEP
  const b = (right.y - origin.y) / PROJECTION_STEP
  const c = (down.x - origin.x) / PROJECTION_STEP
  const d = (down.y - origin.y) / PROJECTION_STEP
  const e = origin.x - a * centre.x - c * centre.y
  const f = origin.y - b * centre.x - d * centre.y
  // The flat motion applies first and the projection to its result; swapping the factors would
  // tilt the letter before it is moved.
  return {
    a: a * flat.a + c * flat.b,
    b: b * flat.a + d * flat.b,
    c: a * flat.c + c * flat.d,
    d: b * flat.c + d * flat.d,
    e: a * flat.e + c * flat.f + e,
    f: b * flat.e + d * flat.f + f,
  }
}

/**
 * A missing colour or strength leaves the base colour as it is, and a strength above 1 counts as
 * 1.
 */
export function blended(color: string, over: string | undefined, alpha = 0): string {
  return over && alpha > 0 ? mixColors(color, over, Math.min(1, alpha), 'srgb') : color
}
