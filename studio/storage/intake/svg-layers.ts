/*
 * Turns a shape read from SVG into drafts of one or two shape layers. convertShapeToLayers decides
 * whether fill and stroke fit one layer, have to be split, or whether the stroke has to become a
 * filled area of its own. Each draft carries a style function that is called later with the
 * layer's box, because gradients and masks are stated relative to that box. From there fills,
 * strokes and masks are converted independently and merged into one style.
 */
import { invert, placePoint } from '@/animation/values/box-matrix'
import { movePath } from '@/animation/values/shape-paths'
import { formatHexColor } from '@/base/color'
import type { Point, Rect } from '@/base/geometry'
import { newId } from '@/base/ids'
import type { GradientStop, Mask, ShapeDraft, ShapePath, ShapeStyle } from '@/document/records'
import { invertGradientTransform, radialGradientTransform } from '@/document/values/paint'
import { verticesInBox } from '@/document/values/shape-path'
import type { SvgShape } from './svg-document'
import { isSingleArea, type SvgMaskOperation } from './svg-masks'
import type { SvgGradient, SvgPaint, SvgStroke } from './svg-paint'

type LinearGradient = Extract<SvgGradient, { type: 'linear' }>
type RadialGradient = Extract<SvgGradient, { type: 'radial' }>

/**
 * Three pairs of dash and gap are all that fit; further entries of the list are not read.
 */
const DASH_FIELDS = [
  ['strokeDash', 'strokeGap'],
  ['strokeDash2', 'strokeGap2'],
  ['strokeDash3', 'strokeGap3'],
] as const
/** A focal point on the edge of its circle has no gradient. */
const FURTHEST_FOCUS = 0.999

/** The area that a line of this form covers. */
type OutlineStroke = (paths: readonly ShapePath[], form: ShapeStyle) => ShapePath[]

/**
 * One layer, or two: an open path of a shape layer has no fill, its stroke lies above the fill and is equally wide
 * all round, and only fills have gradients.
 */
export function convertShapeToLayers(
  shape: SvgShape,
  index: number,
  outlineStroke: OutlineStroke,
): ShapeDraft[] {
  const { label, paths, fill, stroke, isStrokeBelow, opacity, blendMode, groups } = shape
  const draft = (changes: Partial<SvgShape>): ShapeDraft => {
    const part = { ...shape, ...changes }
    const boxRatio = part.fill && ratioOf(part.fill)
    return {
      label,
      paths: part.paths,
      opacity,
      groups,
      ...(blendMode && { blendMode }),
      style: (box) => layerStyleOf(part, box),
      ...(boxRatio && { boxRatio }),
    }
  }
  // A fill covers an open path as if it were closed, so closing it changes nothing there; the
  // stroke goes, or it would run along the added side too.
  const area = { paths: paths.map((path) => ({ ...path, closed: true })), stroke: null }
  if (!stroke) return [draft(area)]
  const line = areaOfLine(paths, stroke, outlineStroke)
  // Without an outlined area the shape stays as it is, with its stroke and no fill.
  if (!fill) return [draft(line ?? {})]
  if (!line && !isStrokeBelow && paths.every(({ closed }) => closed)) return [draft({})]
  const parts = [draft(area), draft(line ?? { fill: null })]
  if (isStrokeBelow) parts.reverse()
  if (opacity === 1 && !blendMode) return parts
  // Fill and stroke overlap, so fading each would let the fill show through the stroke. A group
  // around both fades and blends them as one, and the index keeps its key apart from those of
  // other shapes.
  const whole = { key: `split ${index}`, label, opacity, ...(blendMode && { blendMode }) }
  return parts.map(({ blendMode: _, ...part }) => ({ ...part, opacity: 1, groups: [...groups, whole] }))
}

/** As a filled area; null for an even line of one colour, or one with gaps. */
function areaOfLine(
  lines: readonly ShapePath[],
  stroke: SvgStroke,
  outlineStroke: OutlineStroke,
): Partial<SvgShape> | null {
  const { paint, opacity, dash, stretch } = stroke
  if ((paint.type !== 'gradient' && !stretch) || dash.length > 0) return null
  const form = strokeFields(stroke)
  // The line is even before the stretch: the paths are taken back there, outlined, and stretched
  // together with their outline. Without an inverse they are outlined where they lie.
  const even = stretch && invert(stretch)
  const paths = even
    ? outlineStroke(
        lines.map((path) => movePath(path, even)),
        form,
      ).map((path) => movePath(path, stretch))
    : outlineStroke(lines, form)
  // An empty outline gives null, so the caller falls back to an ordinary stroke.
  return paths.length > 0
    ? { paths, fill: paint, fillOpacity: opacity, fillRule: 'nonzero', stroke: null }
    : null
}

/** Through the middle of the box, from where the gradient stands at 0 to where it stands at 1. */
function linearGradientFields({ slope: [a, b], intercept }: LinearGradient, box: Rect): ShapeStyle {
  const squared = a * a + b * b
  // The gradient stands at a * x + b * y + intercept; this is the way from 0 to 1 along its
  // steepest rise. A slope of 0.01 and 0 gives 100 and 0.
  const direction = { x: a / squared, y: b / squared }
  const length = Math.hypot(direction.x, direction.y)
  const middle = { x: box.width / 2, y: box.height / 2 }
  // How far the middle of the box is from the halfway point of the gradient. With that slope,
  // intercept 0 and a box of 200 by 100 at 0 0 it is 0.5 - 1 = -0.5, which puts the centre at x =
  // 50, or 25%.
  const missing = 0.5 - (intercept + a * (box.x + middle.x) + b * (box.y + middle.y))
  // The extent of the box along the gradient, which counts as 100%: here 200, so a gradient 100
  // long gets 50.
  const reach = (Math.abs(direction.x) * box.width + Math.abs(direction.y) * box.height) / length
  return {
    fillType: 'linear',
    gradientAngle: degreesOf(direction),
    gradientCenterX: ((middle.x + missing * direction.x) / box.width) * 100,
    gradientCenterY: ((middle.y + missing * direction.y) / box.height) * 100,
    gradientRadius: (length / reach) * 100,
  }
}

/** The ellipse has the proportions of the box, and as much area as the gradient's own. */
function radialGradientFields(gradient: RadialGradient, box: Rect): ShapeStyle {
  const { center, axisX, axisY, focal, focalSpecified } = gradient
  const { width, height } = box
  const share = ({ x, y }: Point) => ({ x: (x - box.x) / width, y: (y - box.y) / height })
  const { x: centerX, y: centerY } = share(center)
  const area = Math.abs(axisX.x * axisY.y - axisX.y * axisY.x)
  // A radius of 1 means half-axes of half the width and height: a circle of radius 25 in a box of
  // 100 by 100 gives the root of 625 / 2500, so 50%.
  const radius = Math.sqrt(area / ((width * height) / 4))
  const angle = degreesOf(axisX)
  const fields: ShapeStyle = {
    fillType: 'radial',
    gradientAngle: angle,
    gradientCenterX: centerX * 100,
    gradientCenterY: centerY * 100,
    gradientRadius: radius * 100,
  }
  if (!focalSpecified) return fields
  // The focus is limited in the space where the layer's ellipse is a unit circle; the focal values
  // passed here are just the centre.
  const matrix = radialGradientTransform(
    { angle, centerX, centerY, focalX: centerX, focalY: centerY, radius },
    width,
    height,
  )
  const inverse = invertGradientTransform(matrix)
  const inCircle = inverse ? placePoint(inverse, { x: focal.x - box.x, y: focal.y - box.y }) : { x: 0, y: 0 }
  // A focus at distance 2 is pulled by 0.4995 and ends at 0.999, while one inside stays. The lower
  // limit avoids a division by 0 when the focus is the centre.
  const pull = Math.min(1, FURTHEST_FOCUS / Math.max(1e-9, Math.hypot(inCircle.x, inCircle.y)))
  const focus = placePoint(matrix, { x: inCircle.x * pull, y: inCircle.y * pull })
  return {
    ...fields,
    gradientFocalX: (focus.x / width) * 100,
    gradientFocalY: (focus.y / height) * 100,
  }
}

function strokeFields(stroke: SvgStroke | null): ShapeStyle {
  if (!stroke) return { strokeEnabled: false, strokeWidth: 0 }
  const { paint, opacity, width, cap, join, miterLimit, dash, dashOffset } = stroke
  const dashes = DASH_FIELDS.flatMap(([dashField, gapField], pair) => {
    // The list has to hold whole pairs, as the gap is taken to exist wherever its dash does.
    const [length, gap] = [dash[2 * pair], dash[2 * pair + 1]]
    return length === undefined ? [] : [[dashField, length] as const, [gapField, gap!] as const]
  })
  return {
    strokeEnabled: true,
    strokeColor: colorOf(paint, opacity),
    strokeWidth: width,
    strokeLineCap: cap,
    strokeLineJoin: join,
    strokeMiterLimit: miterLimit,
    ...Object.fromEntries(dashes),
    ...(dashOffset !== 0 && dash.length > 0 && { strokeDashOffset: dashOffset }),
  }
}

function layerStyleOf(shape: SvgShape, box: Rect): ReturnType<ShapeDraft['style']> {
  const { fill, fillOpacity, fillRule, stroke } = shape
  const masks = layerMasks(shape.masks, box)
  return {
    fillRule,
    ...(fill ? fillFields(fill, fillOpacity, box) : { fillEnabled: false }),
    ...strokeFields(stroke),
    ...(masks.length > 0 && { masks }),
  }
}

function fillFields(paint: SvgPaint, opacity: number, box: Rect): ShapeStyle {
  const fillColor = colorOf(paint, opacity)
  if (paint.type === 'color') return { fillEnabled: true, fillColor }
  const { gradient } = paint
  const gradientStops = gradient.stops.map((stop): GradientStop => {
    // The layer's fill opacity goes into each stop, as 0.5 on a stop of 0.5 gives 0.25; full
    // opacity is left out.
    const sheer = stop.opacity * opacity
    return { position: stop.offset * 100, color: stop.color, ...(sheer < 1 && { opacity: sheer }) }
  })
  const geometry =
    gradient.type === 'linear' ? linearGradientFields(gradient, box) : radialGradientFields(gradient, box)
  return { fillEnabled: true, fillColor, ...geometry, gradientStops }
}

/** One colour for a gradient where a layer takes no other: that of the stop in the middle. */
function colorOf(paint: SvgPaint, opacity: number): string {
  if (paint.type === 'color') {
    const [red, green, blue, alpha] = paint.color
    return formatHexColor([red, green, blue, alpha * opacity])
  }
  const { stops } = paint.gradient
  // Of four stops this is the second, of five the third; there has to be at least one.
  return stops[Math.floor((stops.length - 1) / 2)]!.color
}

/** The first list adds its areas; the others cut what is left. */
function layerMasks(lists: readonly SvgMaskOperation[][], box: Rect): Mask[] {
  return lists
    .toSorted((a, b) => Number(isSingleArea(a)) - Number(isSingleArea(b)))
    .flatMap((list, at) =>
      list.map(
        ({ path, mode, opacity }, step): Mask => ({
          id: newId(),
          path: verticesInBox(path.vertices, box),
          mode: at > 0 && step === 0 ? 'intersect' : mode,
          ...(opacity < 1 && { opacity: opacity * 100 }),
        }),
      ),
    )
}

/** A layer's radial gradient has the proportions of its box. */
function ratioOf(paint: SvgPaint): number | null {
  if (paint.type !== 'gradient' || paint.gradient.type !== 'radial') return null
  // Only the lengths of the axes count, not their directions: 30 and 10 give 3.
  const { axisX, axisY } = paint.gradient
  return Math.hypot(axisX.x, axisX.y) / Math.hypot(axisY.x, axisY.y)
}

function degreesOf({ x, y }: Point): number {
  return (Math.atan2(y, x) * 180) / Math.PI
}
