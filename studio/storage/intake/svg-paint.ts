/*
 * Turns the `fill` and `stroke` values of a style into paints whose geometry is in pixels of the
 * document. Both go through `readPaint`, which follows `url(#id)` to a gradient; `readStroke` adds
 * width, dashes and caps, scaled by the same matrix. A gradient borrows attributes and stops along
 * its chain of references, is mapped through its units and transform, and is unrolled by
 * `spreadGradient` where it repeats. Null means that nothing is painted, while `sources.skip` is
 * told of what gets simplified on the way.
 */
import { invert, multiply, placePoint } from '@/animation/values/box-matrix'
import { formatHexColor, hexToRgbUnit, type RgbaUnit } from '@/base/color'
import type { Matrix2D, Point, Rect } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import { readSvgColor } from './svg-color'
import { type LengthResolver, lengthsIn, parseTransform, scaleOf } from './svg-geometry'
import { cornersOf, spreadGradient } from './svg-repeats'
import type { SvgStyle } from './svg-style'
import type { XmlElement } from './xml-document'

export interface SvgGradientStop {
  /** From 0 to 1, never below the one before. */
  offset: number
  /**
   * Hex without alpha; the alpha of `stop-color` is multiplied into `opacity` instead.
   */
  color: string
  opacity: number
}

/** In pixels of the document. */
export type SvgGradient = {
  /**
   * At least two, since `gradientPaint` turns a single stop into a plain colour.
   */
  stops: SvgGradientStop[]
} /** At (x, y) it stands at `intercept + slope[0] x + slope[1] y`. */ & (
  | { type: 'linear'; slope: [number, number]; intercept: number }
  /** The ellipse around `center` with these half axes, not always at right angles. */
  | { type: 'radial'; center: Point; axisX: Point; axisY: Point; focal: Point; focalSpecified: boolean }
)

export type SvgPaint = { type: 'color'; color: RgbaUnit } | { type: 'gradient'; gradient: SvgGradient }

export interface SvgStroke {
  paint: SvgPaint
  opacity: number
  width: number
  cap: 'butt' | 'round' | 'square'
  join: 'miter' | 'round' | 'bevel'
  miterLimit: number
  /**
   * Empty for a solid line, otherwise of even length.
   */
  dash: number[]
  dashOffset: number
  /** Where the line is wider in one direction: how it lies on the document, without its scale. */
  stretch?: Matrix2D
}

/** Where an element is painted. */
export interface PaintPlace {
  style: SvgStyle
  /** Of its outline in its own space, which gradients in box units count by. */
  bounds: Rect
  /** How far the paint may go beyond them. */
  reach?: number
  matrix: Matrix2D
  length: LengthResolver
  /** How long a unit of its dashes is. */
  dashUnit?: number
}

/** What paints refer to. */
export interface PaintSources {
  elementById: ReadonlyMap<string, XmlElement>
  /** Its parent's style goes on in it, unless another one is told. */
  styleOf(element: XmlElement, around?: SvgStyle): SvgStyle
  skip(what: string): void
}

const LINE_CAPS = ['butt', 'round', 'square'] as const
const LINE_JOINS = ['miter', 'round', 'bevel'] as const
/**
 * Bounds the stops that are read as well as those that a repeated gradient is unrolled into.
 */
const MAX_STOPS = 32
const LONGEST_CHAIN = 16
const MAX_DASHES = 32
/** Reached where one direction is a tenth longer than the other. */
const SMALLEST_STRETCH = 1.0045
const BLACK: RgbaUnit = [0, 0, 0, 1]
/**
 * Lengths in a box of 1 by 1, so that "50%" comes to 0.5; `gradientPaint` stretches the result to
 * the real box with a matrix.
 */
const BOX_UNITS = lengthsIn({ width: 1, height: 1 })

export function readPaint(value: string, place: PaintPlace, sources: PaintSources): SvgPaint | null {
  const { id, fallback } = parseReference(value)
  if (id === undefined) return colorPaint(value, place.style)
  const source = sources.elementById.get(id)
  if (source?.name === 'linearGradient' || source?.name === 'radialGradient') {
    return gradientPaint(source, place, sources)
  }
  if (source) sources.skip('pattern fills')
  // The fallback counts where the id leads to nothing or to something other than a gradient. A
  // gradient without stops has returned null above and doesn't get here.
  return fallback ? colorPaint(fallback, place.style) : null
}

/** `url(#id)`, with what stands behind it. */
export function parseReference(value = ''): { id?: string; fallback: string } {
  // `url("#a") red` gives the address `"#a"`, which loses its quotes and splits into the mark `#`
  // and the id `a`, with `red` as the fallback. Text that isn't a `url(...)` leaves the mark
  // undefined, and so no id.
  const [, address = '', fallback = ''] = /^url\(([^)]*)\)(.*)$/s.exec(value) ?? []
  const [mark, ...id] = address.replaceAll(/['"]/g, '').trim()
  return { ...(mark === '#' && { id: id.join('') }), fallback: fallback.trim() }
}

export function readStroke(place: PaintPlace, sources: PaintSources): SvgStroke | null {
  const { style, length, matrix, dashUnit = 1 } = place
  // Handed to `readPaint` before scaling, because `cornersOf` adds it to bounds in the element's
  // own space and applies the matrix afterwards.
  const reach = length(style['stroke-width'], 'diagonal', 1)
  const paint = style.stroke ? readPaint(style.stroke, { ...place, reach }, sources) : null
  const isScaled = style['vector-effect'] !== 'non-scaling-stroke'
  const scale = isScaled ? scaleOf(matrix) : 1
  const width = reach * scale
  // Written as a negation so that a width of NaN ends here too, not just 0 and below.
  if (!paint || !(width > 0)) return null
  // "4, 2" at a scale of 2 and a dash unit of 1 becomes [8, 4]. "none" and a missing value leave
  // an empty list, which counts as solid.
  const dash = (style['stroke-dasharray'] ?? '')
    .split(/[\s,]+/)
    .filter((entry) => entry && entry !== 'none')
    .slice(0, MAX_DASHES)
    .map((entry) => length(entry, 'diagonal') * scale * dashUnit)
  // One below 0 makes the whole line solid.
  const isDashed = dash.some((entry) => entry > 0) && dash.every((entry) => entry >= 0)
  if (isDashed && paint.type === 'gradient') sources.skip('gradients of dashed strokes')
  const stretch = isScaled && stretchOf(matrix)
  // Dashes win over the stretch, which is then left out of the result.
  if (isDashed && stretch) sources.skip('dashes of stretched strokes')
  return {
    paint,
    width,
    opacity: opacityOf(style['stroke-opacity']),
    cap: LINE_CAPS.find((cap) => cap === style['stroke-linecap']) ?? 'butt',
    join: LINE_JOINS.find((join) => join === style['stroke-linejoin']) ?? 'miter',
    miterLimit: Math.max(1, length(style['stroke-miterlimit'], 'x', 4)),
    // A list of odd length is gone through twice.
    dash: isDashed ? (dash.length % 2 === 0 ? dash : [...dash, ...dash]) : [],
    dashOffset: length(style['stroke-dashoffset'], 'diagonal') * scale * dashUnit,
    ...(stretch && !isDashed && { stretch }),
  }
}

/** Null where lines are as good as equally wide all round. */
function stretchOf(matrix: Matrix2D): Matrix2D | null {
  // Taking the scale as the root of the determinant, the squares sum to r + 1/r, where r is the
  // longest direction over the shortest: 2 when even, 1.1 + 1/1.1 = 2.0091 at a tenth more, just
  // over the limit of 2.009. A scale of 0 doesn't get here, as `readStroke` returns for a width of
  // 0.
  const scale = scaleOf(matrix)
  const [a, b, c, d] = [matrix.a / scale, matrix.b / scale, matrix.c / scale, matrix.d / scale]
  const isUneven = a * a + b * b + c * c + d * d > 2 * SMALLEST_STRETCH
  return isUneven ? { a, b, c, d, e: 0, f: 0 } : null
}

/** 1 for what is no number. */
export function opacityOf(value: string | undefined): number {
  // "50%" gives 0.5 and "1.7" is cut to 1; an empty string parses to NaN and so counts as opaque.
  const number = Number.parseFloat(value ?? '') / (value?.trim().endsWith('%') ? 100 : 1)
  return Number.isFinite(number) ? Math.min(1, Math.max(0, number)) : 1
}

function colorPaint(value: string, style: SvgStyle): SvgPaint | null {
  if (value === 'none') return null
  const color = readSvgColor(value, style.color)
  return color && { type: 'color', color }
}

function gradientPaint(element: XmlElement, place: PaintPlace, sources: PaintSources): SvgPaint | null {
  const chain = gradientChain(element, sources.elementById)
  // Stops come from the nearest gradient in the chain that has any and are not mixed with those of
  // others. Attributes are looked up one by one, so each may come from a different gradient.
  const holder = chain.find(({ children }) => children.some(({ name }) => name === 'stop'))
  const stops = holder ? readStops(holder, sources) : []
  const [first] = stops
  if (!first) return null
  if (stops.length === 1) return stopPaint(first)
  const attribute = (name: string) =>
    chain.find(({ attributes }) => attributes.has(name))?.attributes.get(name)

  const isInBox = attribute('gradientUnits') !== 'userSpaceOnUse'
  const length = isInBox ? BOX_UNITS : place.length
  const { x, y, width, height } = place.bounds
  // Stretches the unit box over the bounds: with x = 10 and width = 200, 0.5 lands on 110 before
  // the element's matrix applies. A box without width or height gives a matrix that can't be
  // inverted, so the geometry below is null.
  const units = isInBox
    ? multiply(place.matrix, { a: width, b: 0, c: 0, d: height, e: x, f: y })
    : place.matrix
  // The gradient's own transform applies first, inside its units, and then the box and the
  // element's matrix.
  const matrix = multiply(units, parseTransform(attribute('gradientTransform')))
  const geometry =
    element.name === 'linearGradient'
      ? linearGeometry(attribute, length, matrix)
      : radialGeometry(attribute, length, matrix)
  // Without an extent only the last colour shows.
  if (!geometry) return stopPaint(lastOf(stops))
  const gradient = { ...geometry, stops }
  const spread = attribute('spreadMethod')
  if (spread !== 'reflect' && spread !== 'repeat') return { type: 'gradient', gradient }
  const area = cornersOf(place.bounds, place.reach ?? 0, place.matrix)
  const whole = spreadGradient(gradient, spread, area, MAX_STOPS)
  if (!whole) sources.skip('repeated gradients')
  // Without room for the repeats, the gradient is kept with a single turn.
  return { type: 'gradient', gradient: whole ?? gradient }
}

function stopPaint({ color, opacity }: SvgGradientStop): SvgPaint {
  const [red, green, blue] = hexToRgbUnit(color, [0, 0, 0])
  return { type: 'color', color: [red, green, blue, opacity] }
}

type ReadAttribute = (name: string) => string | undefined

function linearGeometry(attribute: ReadAttribute, length: LengthResolver, matrix: Matrix2D) {
  const from = { x: length(attribute('x1'), 'x', 0), y: length(attribute('y1'), 'y', 0) }
  const to = { x: length(attribute('x2') ?? '100%', 'x', 0), y: length(attribute('y2'), 'y', 0) }
  const inverse = invert(matrix)
  const along = { x: to.x - from.x, y: to.y - from.y }
  const squared = along.x ** 2 + along.y ** 2
  if (!inverse || !(squared > 0)) return null
  // The share of the way from start to end: 0 at `from`, 1 at `to`. The point goes back into
  // gradient space first, because under a skew the lines of equal colour are no longer at right
  // angles to the mapped direction.
  const stands = (point: Point) => {
    const own = placePoint(inverse, point)
    return ((own.x - from.x) * along.x + (own.y - from.y) * along.y) / squared
  }
  // The share is linear in x and y, so three samples describe it everywhere. From (0, 0) to (100,
  // 0) at a scale of 2, they give an intercept of 0 and a slope of [0.005, 0], which reaches 1 at
  // x = 200.
  const intercept = stands({ x: 0, y: 0 })
  const slope: [number, number] = [stands({ x: 1, y: 0 }) - intercept, stands({ x: 0, y: 1 }) - intercept]
  return { type: 'linear', slope, intercept } as const
}

function radialGeometry(attribute: ReadAttribute, length: LengthResolver, matrix: Matrix2D) {
  const center = { x: length(attribute('cx') ?? '50%', 'x'), y: length(attribute('cy') ?? '50%', 'y') }
  const radius = length(attribute('r') ?? '50%', 'diagonal')
  if (!(radius > 0) || !invert(matrix)) return null
  const [focalX, focalY] = [attribute('fx'), attribute('fy')]
  // Each focal coordinate falls back to that of the centre by itself, so `fx` may be given without
  // `fy`.
  const focal = { x: length(focalX, 'x', center.x), y: length(focalY, 'y', center.y) }
  // The axes are directions, so they take the matrix without its translation, while both points
  // are placed with it.
  return {
    type: 'radial',
    center: placePoint(matrix, center),
    axisX: { x: matrix.a * radius, y: matrix.b * radius },
    axisY: { x: matrix.c * radius, y: matrix.d * radius },
    focal: placePoint(matrix, focal),
    focalSpecified: focalX !== undefined || focalY !== undefined,
  } as const
}

/** The gradient, and those that lend it what it lacks. */
function gradientChain(element: XmlElement, byId: ReadonlyMap<string, XmlElement>): XmlElement[] {
  const chain: XmlElement[] = []
  let next: XmlElement | undefined = element
  // Ends at an element that is no gradient, at one already in the chain, as when two refer to each
  // other, or at the limit.
  while (next?.name.endsWith('Gradient') && !chain.includes(next) && chain.length < LONGEST_CHAIN) {
    chain.push(next)
    next = referenceOf(next, byId)
  }
  return chain
}

/** Only elements of the document itself. */
export function referenceOf(
  { attributes }: XmlElement,
  byId: ReadonlyMap<string, XmlElement>,
): XmlElement | undefined {
  const href = (attributes.get('href') ?? attributes.get('xlink:href') ?? '').trim()
  return href.startsWith('#') ? byId.get(href.slice(1)) : undefined
}

function readStops({ children }: XmlElement, sources: PaintSources): SvgGradientStop[] {
  // Carries the highest offset so far, which makes the order of the `map` matter: 0.5, 0.2 and 80%
  // become 0.5, 0.5 and 0.8. An unreadable offset counts as 0 before that.
  let last = 0
  return children
    .filter(({ name }) => name === 'stop')
    .slice(0, MAX_STOPS)
    .map((stop) => {
      const style = sources.styleOf(stop)
      const offset = stop.attributes.get('offset') ?? ''
      const share = Number.parseFloat(offset) / (offset.trim().endsWith('%') ? 100 : 1)
      last = Math.max(last, Math.min(1, Math.max(0, share || 0)))
      const paint = colorPaint(style['stop-color'] ?? 'black', style)
      // A `stop-color` of "none" or one that can't be read becomes opaque black, so the stop keeps
      // its place and its `stop-opacity` still applies.
      const [red, green, blue, alpha] = paint?.type === 'color' ? paint.color : BLACK
      return {
        offset: last,
        color: formatHexColor([red, green, blue]),
        opacity: alpha * opacityOf(style['stop-opacity']),
      }
    })
}
