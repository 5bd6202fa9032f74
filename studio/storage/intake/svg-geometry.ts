/*
 * Turns the geometry of SVG elements into numbers, matrices and shape paths. A resolver from
 * lengthsIn carries the viewport and text sizes and is handed to whatever reads a length, so
 * percentages and relative units are settled in one place. outlinesOf rewrites basic shapes as
 * path data and sends them through the same parser as the data of a path element. The transform
 * functions only yield matrices, and outlines stay in the element's own space until a caller moves
 * them. Unreadable lengths take a fallback, and an unreadable transform step is left out.
 */
import { bezierAt } from '@/animation/values/bezier'
import { IDENTITY, multiply, radians } from '@/animation/values/box-matrix'
import type { Matrix2D, PathCurve, Rect, Size } from '@/base/geometry'
import { parseSvgPathData, rectanglePathData } from '@/base/svg-path-data'
import type { ShapePath } from '@/document/records'
import { shapePathOfCurves } from '@/document/values/shape-path'
import type { XmlElement } from './xml-document'

/** Percentages count against the width, the height or the normalised diagonal of the viewport. */
type LengthAxis = 'x' | 'y' | 'diagonal'
/** What the attributes of an element say, or its style sheet in their place. */
type ReadGeometry = (name: string) => string | undefined
type Style = Readonly<Record<string, string | undefined>>
export type LengthResolver = (value: string | undefined, axis: LengthAxis, fallback?: number) => number

const PX_BY_UNIT: Readonly<Record<string, number>> = {
  '': 1,
  px: 1,
  pt: 4 / 3,
  pc: 16,
  in: 96,
  cm: 96 / 2.54,
  mm: 96 / 25.4,
  q: 96 / 101.6,
}
export const USUAL_TEXT_SIZE = 16
/**
 * Characters that are read; a step cut in two here lacks its closing bracket, so it no longer
 * matches and drops out.
 */
const LONGEST_TRANSFORM = 10_000
const TRANSFORM = /([a-z]{4,10}(?:3d)?)\s*\(([^()]*)\)/gi
/** Of angles in degrees, and of shares. */
const NUMBER_BY_UNIT: Readonly<Record<string, number>> = {
  deg: 1,
  grad: 0.9,
  rad: 180 / Math.PI,
  turn: 360,
  '%': 0.01,
}
/**
 * Written as percentages so that keywords go through the same resolver as lengths and follow the
 * box in use.
 */
const SIDES: Readonly<Record<string, string>> = {
  left: '0%',
  top: '0%',
  center: '50%',
  right: '100%',
  bottom: '100%',
}
const LENGTH_STEPS = 16
const DOT_LENGTH = 0.01
const CSS_PATH = /^path\(\s*(['"])(.*)\1\s*\)$/s
const OUTLINED = new Set(['path', 'rect', 'circle', 'ellipse', 'line', 'polyline', 'polygon'])

/** `em` is the size of the text around, `rem` that of the document, in px. */
export function lengthsIn(
  { width, height }: Size,
  { em = USUAL_TEXT_SIZE, rem = USUAL_TEXT_SIZE } = {},
): LengthResolver {
  const textUnits: Readonly<Record<string, number>> = { em, rem, ex: em / 2, ch: em / 2 }
  // The diagonal is divided by the root of 2: a viewport of 300 by 400 gives 500 / 1.414, about
  // 353.6, so 10% of it is about 35.4.
  const full = { x: width, y: height, diagonal: Math.hypot(width, height) / Math.SQRT2 }
  return (value, axis, fallback = 0) => {
    // A missing value, a keyword or a list does not match; the number is then undefined, turns
    // into NaN below and ends as the fallback.
    const [, number, unit = ''] = /^\s*([+-]?[\d.]+(?:e[+-]?\d+)?)([a-z]*|%)\s*$/i.exec(value ?? '') ?? []
    const name = unit.toLowerCase()
    // An unknown unit gives NaN, and so the fallback, instead of passing for px.
    const scale = name === '%' ? full[axis] / 100 : (PX_BY_UNIT[name] ?? textUnits[name] ?? NaN)
    const length = Number(number) * scale
    return Number.isFinite(length) ? length : fallback
  }
}

/** From the element's own space into that of its parent. */
export function parseTransform(
  value = '',
  length: LengthResolver = lengthsIn({ width: 0, height: 0 }),
): Matrix2D {
  // Without a usable step this very object is returned, and elementMatrix compares by reference to
  // see that there is nothing to turn.
  let matrix: Matrix2D = IDENTITY
  // Steps multiply in the order of the text, so the last one acts on the points first:
  // translate(10px) scale(2) takes x = 3 to 16.
  for (const [, name = '', list = ''] of value.slice(0, LONGEST_TRANSFORM).matchAll(TRANSFORM)) {
    const form = name.toLowerCase()
    const numbers = list
      .split(/[\s,]+/)
      .filter(Boolean)
      .map((entry, index) =>
        transformNumber(form, entry, index === 0 && !form.endsWith('y') ? 'x' : 'y', length),
      )
    // One unreadable entry drops its whole step, while the steps before and after it still count.
    if (numbers.every(Number.isFinite)) matrix = multiply(matrix, transformOf(form, numbers))
  }
  return matrix
}

function transformNumber(form: string, entry: string, axis: LengthAxis, length: LengthResolver): number {
  // NaN as the fallback lets an unreadable length drop the step, where 0 would pass for a real
  // shift.
  if (form.startsWith('translate')) return length(entry, axis, Number.NaN)
  // Numbers without a unit, or with one not in the table, stay as they are; 0.25turn becomes 90
  // and 50% becomes 0.5.
  const [, unit = ''] = /^[-+\d.e]+(%|[a-z]+)$/i.exec(entry) ?? []
  return Number.parseFloat(entry) * (NUMBER_BY_UNIT[unit.toLowerCase()] ?? 1)
}

/** The transform of an element, around its turning point; in units of its box where the bounds are given. */
export function elementMatrix(style: Style, length: LengthResolver, bounds?: Rect | null): Matrix2D {
  // With bounds, percentages count against the box instead of the viewport, and em and rem take
  // the usual text size.
  const resolve = bounds ? lengthsIn(bounds) : length
  const matrix = parseTransform(transformText(style), resolve)
  // Without an origin or bounds the turning point is 0 0, where the shifts below would cancel out.
  if (matrix === IDENTITY || (!style['transform-origin'] && !bounds)) return matrix
  let [x = '0', y = 'center'] = (style['transform-origin'] ?? '0 0').trim().split(/\s+/)
  // Keywords may come in either order: "top left" is swapped, and a lone "top" becomes "center
  // top".
  if (/^(top|bottom)$/.test(x) || /^(left|right)$/.test(y)) [x, y] = [y, x]
  const e = (bounds?.x ?? 0) + resolve(SIDES[x] ?? x, 'x')
  const f = (bounds?.y ?? 0) + resolve(SIDES[y] ?? y, 'y')
  // Moves the turning point to 0, transforms, and moves back: scale(2) around x = 10 leaves 10 in
  // place and takes 12 to 14.
  return multiply(multiply({ ...IDENTITY, e, f }, matrix), { ...IDENTITY, e: -e, f: -f })
}

/** With the steps that style sheets may set one by one, which come first. */
export function transformText(style: Style): string {
  const steps = ['translate', 'rotate', 'scale'].map((step) => {
    const value = style[step] ?? 'none'
    return value === 'none' ? '' : `${step}(${value})`
  })
  return [...steps, style.transform].join(' ').trim()
}

/** Maps the view box onto the viewport, whole unless it is to be filled. */
export function viewBoxMatrix(viewport: Rect, viewBox: Rect, preserveAspectRatio = ''): Matrix2D {
  const scaleX = viewport.width / viewBox.width
  const scaleY = viewport.height / viewBox.height
  // The filter makes an empty text an empty list, so that the default alignment applies.
  const [align = 'xMidYMid', meetOrSlice] = preserveAspectRatio.trim().split(/\s+/).filter(Boolean)
  const uniform = (meetOrSlice === 'slice' ? Math.max : Math.min)(scaleX, scaleY)
  const [a, d] = align === 'none' ? [scaleX, scaleY] : [uniform, uniform]
  // The case of the letters matters, as in xMidYMid: x is small and Y is capital. The share is the
  // part of the spare room that goes before the drawing: a 100 by 100 view box in a 200 by 100
  // viewport keeps scale 1 and moves 50 to the right.
  const share = (axis: string) => (align.includes(`${axis}Min`) ? 0 : align.includes(`${axis}Max`) ? 1 : 0.5)
  return {
    a,
    b: 0,
    c: 0,
    d,
    e: viewport.x - viewBox.x * a + (viewport.width - viewBox.width * a) * share('x'),
    f: viewport.y - viewBox.y * d + (viewport.height - viewBox.height * d) * share('Y'),
  }
}

export function parseViewBox(value = ''): Rect | null {
  const [x = Number.NaN, y = Number.NaN, width = Number.NaN, height = Number.NaN] = value
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  // Missing numbers are NaN and fail here; sides of 0 are refused because viewBoxMatrix divides by
  // them.
  const isUsable = [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0
  return isUsable ? { x, y, width, height } : null
}

export function hasOutlines({ name }: XmlElement): boolean {
  return OUTLINED.has(name)
}

/** The outlines of a drawn element in its own space; none for an element of another kind. */
export function outlinesOf(element: XmlElement, style: Style, length: LengthResolver): ShapePath[] {
  const data = pathDataOf(element.name, (name) => style[name] ?? element.attributes.get(name), length)
  const paths = data ? parseSvgPathData(data) : []
  // Only round and square caps show on a line without length.
  const hasDots = (style['stroke-linecap'] ?? 'butt') !== 'butt'
  return paths.map(({ curves, closed }) =>
    shapePathOfCurves(hasDots && curves.length === 1 ? curves.map(dotOf) : curves, closed),
  )
}

/** A line without length shows its ends, which takes some length here. */
function dotOf(curve: PathCurve): PathCurve {
  const { from, control1, control2, to } = curve
  // Handles that leave the start and return to it draw something, so they have to coincide with it
  // as well.
  const isDot = [control1, control2, to].every(({ x, y }) => x === from.x && y === from.y)
  return isDot ? { ...curve, to: { x: to.x + DOT_LENGTH, y: to.y } } : curve
}

/**
 * Adds up 16 chords for each segment, so a curve comes out slightly short, while a straight side
 * is exact but for rounding.
 */
export function lengthOfPaths(paths: readonly ShapePath[]): number {
  let sum = 0
  for (const { vertices, closed } of paths) {
    for (const [at, { position, outHandle }] of vertices.entries()) {
      // The last vertex leads back to the first only in a closed path; in an open one it starts no
      // segment.
      const next = vertices[at + 1] ?? (closed ? vertices[0] : undefined)
      if (!next) continue
      const place = (axis: 0 | 1, t: number) => {
        const [start, end] = [position[axis], next.position[axis]]
        return bezierAt(t, start, start + outHandle[axis], end + next.inHandle[axis], end)
      }
      for (let step = 1; step <= LENGTH_STEPS; step++) {
        const [from, to] = [(step - 1) / LENGTH_STEPS, step / LENGTH_STEPS]
        sum += Math.hypot(place(0, to) - place(0, from), place(1, to) - place(1, from))
      }
    }
  }
  return sum
}

function rectToPathData(geometry: ReadGeometry, length: LengthResolver): string | null {
  const read = (name: string, axis: LengthAxis, fallback?: number) => length(geometry(name), axis, fallback)
  const width = read('width', 'x')
  const height = read('height', 'y')
  if (!(width > 0 && height > 0)) return null
  // A radius left out is as long as the other one.
  const radiusX = read('rx', 'x', read('ry', 'y', 0))
  const radiusY = read('ry', 'y', read('rx', 'x', 0))
  const rect = { x: read('x', 'x'), y: read('y', 'y'), width, height }
  // Radii stop at half the side: rx 8 on a width of 10 becomes 5.
  return rectanglePathData(rect, Math.min(radiusX, width / 2), Math.min(radiusY, height / 2))
}

/** What a length becomes on average. */
export function scaleOf({ a, b, c, d }: Matrix2D): number {
  // The root of the factor by which areas grow: scales of 2 and 8 give 4. Mirroring makes the
  // determinant negative, hence the absolute value.
  return Math.sqrt(Math.abs(a * d - b * c))
}

function pathDataOf(name: string, geometry: ReadGeometry, length: LengthResolver): string | null {
  const x = (key: string) => length(geometry(key), 'x')
  const y = (key: string) => length(geometry(key), 'y')
  switch (name) {
    case 'path':
      // A style sheet wraps the data in path("…"), which is peeled off; the plain data of an
      // attribute does not match and passes unchanged.
      return geometry('d')?.replace(CSS_PATH, '$2') ?? null
    case 'rect':
      return rectToPathData(geometry, length)
    case 'circle': {
      const radius = length(geometry('r'), 'diagonal')
      return ellipseData(x('cx'), y('cy'), radius, radius)
    }
    case 'ellipse': {
      const radiusX = length(geometry('rx'), 'x', y('ry'))
      return ellipseData(x('cx'), y('cy'), radiusX, length(geometry('ry'), 'y', radiusX))
    }
    case 'line':
      return `M ${x('x1')} ${y('y1')} L ${x('x2')} ${y('y2')}`
    case 'polyline':
    case 'polygon':
      // In path data, further pairs after M mean lines, so the list of points needs no commands in
      // between.
      return `M ${geometry('points') ?? ''}${name === 'polygon' ? ' Z' : ''}`
    default:
      return null
  }
}

function ellipseData(x: number, y: number, radiusX: number, radiusY: number): string | null {
  if (!(radiusX > 0 && radiusY > 0)) return null
  // Two half turns, because an arc that ends where it starts draws nothing.
  const arc = `A ${radiusX} ${radiusY} 0 0 1`
  return `M ${x + radiusX} ${y} ${arc} ${x - radiusX} ${y} ${arc} ${x + radiusX} ${y} Z`
}

function transformOf(name: string, [first = 0, second, third = 0, ...others]: number[]): Matrix2D {
  switch (name) {
    case 'matrix': {
      const [d = 1, e = 0, f = 0] = others
      return { a: first, b: second ?? 0, c: third, d, e, f }
    }
    case 'translate':
    case 'translate3d':
      return { ...IDENTITY, e: first, f: second ?? 0 }
    case 'translatex':
      return { ...IDENTITY, e: first }
    case 'translatey':
      return { ...IDENTITY, f: first }
    case 'scalex':
      return { ...IDENTITY, a: first }
    case 'scaley':
      return { ...IDENTITY, d: first }
    case 'scale':
    case 'scale3d':
      return { ...IDENTITY, a: first, d: second ?? first }
    case 'rotate':
    case 'rotatez': {
      const [cos, sin] = [Math.cos(radians(first)), Math.sin(radians(first))]
      const [x, y] = [second ?? 0, third]
      // The second and third numbers are the point that stays in place: rotate(90 10 0) gives e =
      // 10 and f = -10, which takes (10, 0) to itself.
      return { a: cos, b: sin, c: -sin, d: cos, e: x - cos * x + sin * y, f: y - sin * x - cos * y }
    }
    case 'skewx':
      return { ...IDENTITY, c: Math.tan(radians(first)) }
    case 'skewy':
      return { ...IDENTITY, b: Math.tan(radians(first)) }
    default:
      return IDENTITY
  }
}
