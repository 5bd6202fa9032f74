/*
 * Turns SVG text into a flat list of painted shapes whose paths are already in document pixels.
 * The text becomes an element tree, the size and viewBox are settled, and a reader walks the tree
 * from the root down, handing children a record of their surroundings with style, matrix,
 * viewport, groups and masks. Ids and style rules are gathered before the walk, because references
 * and rules may point forwards. The reader's shapes, notes and remaining budgets are shared by the
 * whole walk, so it serves one reading of one document. Features it cannot express are mostly
 * noted in `skipped`, while exceeding the limits on visits, shapes or points throws.
 */
import { IDENTITY, multiply } from '@/animation/values/box-matrix'
import { movePath } from '@/animation/values/shape-paths'
import { throwReaderError } from '@/assets/bounded-reading'
import { parseCssColor } from '@/base/css-color'
import type { Matrix2D, Rect, Size } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import { parseSvgPathData, rectanglePathData } from '@/base/svg-path-data'
import { newReason, TextError } from '@/base/text-error'
import type { BlendMode, ShapePath } from '@/document/records'
import { readPaintBlendMode } from '@/document/records/styles'
import { boundsOfPaths, MAX_SHAPE_VERTICES, shapePathOfCurves } from '@/document/values/shape-path'
import {
  elementMatrix,
  hasOutlines,
  type LengthResolver,
  lengthOfPaths,
  lengthsIn,
  outlinesOf,
  parseViewBox,
  transformText,
  viewBoxMatrix,
} from './svg-geometry'
import { flattenGroups, type SvgGroup } from './svg-groups'
import { type MaskSources, readClipPath, readSvgMask } from './svg-mask-elements'
import { isSingleArea, leavesWhole, type SvgMaskOperation } from './svg-masks'
import {
  opacityOf,
  parseReference,
  readPaint,
  readStroke,
  referenceOf,
  type SvgPaint,
  type SvgStroke,
} from './svg-paint'
import { type CssRule, computeStyle, parseCssRules, type SvgStyle } from './svg-style'
import { parseXmlDocument, type XmlElement } from './xml-document'

/** One drawn element, in pixels of the document. */
export interface SvgShape {
  label: string
  paths: ShapePath[]
  fill: SvgPaint | null
  fillOpacity: number
  fillRule: CanvasFillRule
  stroke: SvgStroke | null
  /**
   * Present only when `paint-order` names the stroke before the fill.
   */
  isStrokeBelow?: boolean
  opacity: number
  blendMode?: BlendMode
  /** From the root down. */
  groups: SvgGroup[]
  /** Outermost first. */
  masks: SvgMaskOperation[][]
}

export interface SvgDocument extends Size {
  /** In the order in which they are painted. */
  shapes: SvgShape[]
  /** What was left out, each once. */
  skipped: string[]
}

/** Where an element stands. */
interface Surroundings {
  style: SvgStyle
  /**
   * From the units of the element to pixels of the document.
   */
  matrix: Matrix2D
  /**
   * In the units of the nearest viewBox; percentages are taken of it.
   */
  viewport: Size
  length: LengthResolver
  groups: readonly SvgGroup[]
  masks: readonly SvgMaskOperation[][]
  /** Of the `use` that draws the element, which may take its paints from there. */
  userStyle?: SvgStyle
}

const MAX_SHAPES = 1000
/**
 * Once this many rules are held, further style elements are ignored, whereas too many shapes or
 * points throw.
 */
const MAX_RULES = 2000
/** References may lead to the same elements again and again. */
const MAX_VISITS = 100_000
/**
 * For the whole document; `MAX_SHAPE_VERTICES` limits a single element as well.
 */
const MAX_VERTICES = 500_000
const DEEPEST_USE = 20
const MAX_LABEL = 80
const USUAL_SIZE: Size = { width: 300, height: 150 }

const OWN_BOX = /^(fill|stroke|content|border)-box$/
/**
 * `symbol` is absent, so the ordinary walk passes it by and only a referrer opens it.
 */
const CONTAINERS = new Set(['g', 'a', 'switch', 'svg', 'use'])
const LEFT_OUT: Readonly<Record<string, string>> = {
  text: 'text',
  image: 'embedded images',
  foreignObject: 'embedded pages',
}

/** Reads nothing but the text itself: no address in it is followed, and no script runs. Only groups that fade or blend as one are told, unless all are wanted. */
export function parseSvgDocument(
  text: string,
  size?: Size,
  { allGroups = false }: { allGroups?: boolean } = {},
): SvgDocument {
  const root = parseXmlDocument(text, 'svg')
  if (root?.name !== 'svg') throw new TextError(newReason('errors.notSvg'))
  const viewBox = parseViewBox(root.attributes.get('viewBox'))
  const own = ownSizeOf(root, viewBox)
  const { width, height } = size ?? own
  const reader = new SvgReader(root, allGroups)
  // Without a viewBox the drawing's own size stands in for it, not the size asked for. A drawing
  // of 100 by 50 read at 200 by 100 is therefore doubled instead of filling only a corner.
  const shapes = reader.readRoot({ width, height }, viewBox ?? { x: 0, y: 0, ...own })
  return { width, height, shapes: allGroups ? shapes : flattenGroups(shapes), skipped: [...reader.skipped] }
}

/** In px; what browsers use where the root tells none. */
export function ownSizeOf({ attributes }: XmlElement, viewBox: Rect | null): Size {
  const length = lengthsIn(viewBox ?? USUAL_SIZE)
  const width = length(attributes.get('width'), 'x', viewBox?.width ?? USUAL_SIZE.width)
  const height = length(attributes.get('height'), 'y', viewBox?.height ?? USUAL_SIZE.height)
  // If either side is not above zero, both are replaced, even where a viewBox is given, so callers
  // never get an empty size.
  return width > 0 && height > 0 ? { width, height } : USUAL_SIZE
}

class SvgReader implements MaskSources {
  readonly skipped = new Set<string>()
  readonly elementById = new Map<string, XmlElement>()
  private readonly rules: CssRule[] = []
  private readonly shapes: SvgShape[] = []
  /**
   * Holds only styles worked out along an element's own ancestors. Those inherited through a `use`
   * differ from one use to the next and are not kept here.
   */
  private readonly styles = new Map<XmlElement, SvgStyle>()
  /** The elements that `use` is drawing, which may not hold themselves. */
  private readonly used: XmlElement[] = []
  private visitsLeft = MAX_VISITS
  private verticesLeft = MAX_VERTICES
  private groupCount = 0
  /**
   * Must be set before `lengthsIn` is called, which takes the size of `rem` from it.
   */
  private rootStyle: SvgStyle = {}

  constructor(
    private readonly root: XmlElement,
    private readonly allGroups: boolean,
  ) {
    this.define(root)
  }

  readRoot(size: Size, viewBox: Rect): SvgShape[] {
    const { root } = this
    const style = computeStyle(root, this.rules, {})
    this.rootStyle = style
    const viewport = { x: 0, y: 0, ...size }
    const matrix = viewBoxMatrix(viewport, viewBox, root.attributes.get('preserveAspectRatio'))
    const opacity = opacityOf(style.opacity)
    // The key cannot clash with those of other groups, which are numbered as `group 1` and so on.
    const whole = { key: 'svg', label: root.attributes.get('id') ?? 'svg', opacity }
    // The edge of the viewport is the outermost mask, so whatever a viewBox pushes beyond the
    // picture is cut off. The root becomes a group of its own, except when all groups are wanted
    // and it does not fade.
    const place: Surroundings = {
      style,
      matrix,
      viewport: viewBox,
      length: this.lengthsIn(viewBox, style),
      masks: [[rectangleMask(viewport)]],
      groups: this.allGroups && opacity === 1 ? [] : [whole],
    }
    this.noteFilter(style)
    const masks = this.masksOf(style, place, () => [])
    // Leaves before the background is added, so a hidden root gives no shapes at all.
    if (!masks || style.display === 'none') return this.shapes
    // The background has an opacity of 1 itself and fades with the root through the groups. It is
    // added first because shapes are listed in painting order.
    this.addBackground(style, viewport, place.groups)
    this.readChildren(root, { ...place, masks })
    return this.shapes
  }

  private addBackground(style: SvgStyle, viewport: Rect, groups: readonly SvgGroup[]): void {
    const color = parseCssColor(style['background-color'] ?? style.background ?? '')
    // Stops for a colour that cannot be read as well as for one that is fully transparent.
    if (!color?.[3]) return
    this.shapes.push({
      label: 'background',
      paths: [rectangleMask(viewport).path],
      opacity: 1,
      masks: [],
      fill: { type: 'color', color },
      fillOpacity: 1,
      fillRule: 'nonzero',
      stroke: null,
      groups: [...groups],
    })
  }

  private lengthsIn(viewport: Size, style: SvgStyle): LengthResolver {
    return lengthsIn(viewport, { em: Number(style['font-size']), rem: Number(this.rootStyle['font-size']) })
  }

  private noteFilter({ filter = 'none' }: SvgStyle): void {
    if (filter !== 'none') this.skip('filters')
  }

  /**
   * With `around`, the style is inherited from there and computed afresh. Without it, the
   * ancestors are resolved first, by recursion, and each result is kept. Every call counts as a
   * visit, including those for ancestors.
   */
  styleOf(element: XmlElement, around?: SvgStyle): SvgStyle {
    this.countVisit()
    if (around) return computeStyle(element, this.rules, around)
    const known = this.styles.get(element)
    if (known) return known
    const style = computeStyle(element, this.rules, element.parent ? this.styleOf(element.parent) : {})
    this.styles.set(element, style)
    return style
  }

  skip(what: string): void {
    this.skipped.add(what)
  }

  private countVisit(): void {
    // The count is compared before it is lowered, so exactly `MAX_VISITS` visits pass and the next
    // one throws.
    if (this.visitsLeft-- > 0) return
    throwReaderError('too_many', 'This SVG has too many parts to turn into shapes.')
  }

  private define(element: XmlElement): void {
    const id = element.attributes.get('id')
    // Of elements that share an id the first in document order wins, because a parent is defined
    // before its children and these in their order.
    if (id !== undefined && !this.elementById.has(id)) this.elementById.set(id, element)
    if (element.name === 'style' && this.rules.length < MAX_RULES) {
      this.rules.push(...parseCssRules(element.text, this.rules.length))
    }
    if (element.name.startsWith('animate')) this.skip('animation')
    for (const child of element.children) this.define(child)
  }

  private readChildren(element: XmlElement, around: Surroundings): void {
    const { children } = element
    if (element.name === 'switch') {
      // Only the first suitable child is drawn. A `foreignObject` is passed over, so a `switch`
      // that offers one and then a `g` as a fallback draws the `g`.
      const shown = children.find((child) => {
        const isOwn = child.name !== 'foreignObject' && !child.attributes.get('requiredExtensions')
        return isOwn && isInOwnLanguage(child)
      })
      if (shown) this.readElement(shown, around)
    } else for (const child of children) this.readElement(child, around)
  }

  /** A symbol shows only where something refers to it, whose attributes then tell its size. */
  private readElement(
    element: XmlElement,
    around: Surroundings,
    referrer?: ReadonlyMap<string, string>,
  ): void {
    // Counted before any test, so elements that draw nothing use up the budget too.
    this.countVisit()
    const { name } = element
    const missing = LEFT_OUT[name]
    const isDrawn = hasOutlines(element)
    if (!CONTAINERS.has(name) && !missing && !isDrawn && !referrer) return
    const style = computeStyle(element, this.rules, around.style)
    // A symbol that is referred to is drawn whatever its `display` says. Hidden elements leave
    // here, before anything about them is noted as skipped.
    if ((style.display === 'none' && name !== 'symbol') || !isInOwnLanguage(element)) return
    if (missing) {
      this.skip(missing)
      return
    }
    this.noteFilter(style)
    // Only a note: the element itself is still drawn, without its markers.
    if (['marker-start', 'marker-mid', 'marker-end'].some((marker) => (style[marker] ?? 'none') !== 'none')) {
      this.skip('markers')
    }
    const length = this.lengthsIn(around.viewport, style)
    const paths = isDrawn ? outlinesOf(element, style, length) : []
    if (isDrawn && paths.length === 0) return
    const isInOwnBox = transformText(style) !== '' && OWN_BOX.test(style['transform-box'] ?? '')
    if (isInOwnBox && !isDrawn) this.skip('turning points of groups')
    // Only a drawn element has outlines to measure, so a group that asks for its own box is noted
    // above and gets null here.
    const transform = elementMatrix(style, length, isInOwnBox ? boundsOfPaths(paths) : null)
    // The surrounding matrix comes first, so points pass through the element's own transform
    // before those of its ancestors.
    const own = { ...around, style, length, matrix: multiply(around.matrix, transform) }
    // Reads the masks with the matrix of the element itself, so that they follow its transform.
    // Null ends the whole branch, since nothing below could show.
    const masks = this.masksOf(style, own, () => paths)
    if (!masks) return
    // A drawn element carries opacity and blend mode on its shape, while a container has to hand
    // them down as a group.
    if (isDrawn) this.readShape(element, paths, { ...own, masks })
    else this.readContainer(element, { ...own, masks, groups: this.groupsOf(element, own) }, referrer)
  }

  private readContainer(
    element: XmlElement,
    place: Surroundings,
    referrer?: ReadonlyMap<string, string>,
  ): void {
    const { name, attributes } = element
    if (name === 'svg' || name === 'symbol') this.readViewport(element, referrer ?? attributes, place)
    else if (name !== 'use') this.readChildren(element, place)
    else {
      const target = referenceOf(element, this.elementById)
      // A `use` inside its own target, or one leading back to a target still being drawn, would
      // never end. Such a use is dropped without a note, as is one nested more than `DEEPEST_USE`
      // deep.
      const isInside = target && (this.used.includes(target) || holds(target, element))
      if (!target || isInside || this.used.length >= DEEPEST_USE) return
      this.used.push(target)
      const { length } = place
      const [e, f] = [length(attributes.get('x'), 'x'), length(attributes.get('y'), 'y')]
      // The matrix already holds the transform of the `use`, so x and y shift the target within
      // that transform.
      const matrix = multiply(place.matrix, { ...IDENTITY, e, f })
      const opensViewport = target.name === 'symbol' || target.name === 'svg'
      // The target inherits from the `use`, whose style is already in `place`. A nested `use`
      // replaces `userStyle`, so context paints come from the innermost one.
      const moved = { ...place, matrix, userStyle: place.style }
      this.readElement(target, moved, opensViewport ? attributes : undefined)
      this.used.pop()
    }
  }

  /** The width and height of whoever refers to it come first. */
  private readViewport(
    element: XmlElement,
    referrer: ReadonlyMap<string, string>,
    place: Surroundings,
  ): void {
    const { attributes } = element
    const { length, viewport, style } = place
    const sizeOf = (name: 'width' | 'height', axis: 'x' | 'y') =>
      length(referrer.get(name) ?? attributes.get(name), axis, viewport[name])
    const box: Rect = {
      x: length(attributes.get('x'), 'x'),
      y: length(attributes.get('y'), 'y'),
      width: sizeOf('width', 'x'),
      height: sizeOf('height', 'y'),
    }
    // Written as a negation so that NaN draws nothing either.
    if (!(box.width > 0 && box.height > 0)) return
    // Without a viewBox the inner units equal the outer ones, and a box of 20 by 10 at 5, 5 merely
    // shifts its content by 5 each way.
    const viewBox = parseViewBox(attributes.get('viewBox')) ?? {
      x: 0,
      y: 0,
      width: box.width,
      height: box.height,
    }
    const inner = viewBoxMatrix(box, viewBox, attributes.get('preserveAspectRatio'))
    // Masks are kept in document pixels, so the edge is moved by the outer matrix; `inner` applies
    // only to the content.
    const edge = rectangleMask(box, place.matrix)
    const masks =
      style.overflow === 'visible' ? place.masks : this.withMask(place.masks, [edge], 'clip paths')
    this.readChildren(element, {
      ...place,
      viewport: viewBox,
      length: this.lengthsIn(viewBox, style),
      masks,
      matrix: multiply(place.matrix, inner),
    })
  }

  private readShape(element: XmlElement, paths: readonly ShapePath[], place: Surroundings): void {
    const { matrix, length, groups } = place
    const style = withContextPaints(place)
    const bounds = boundsOfPaths(paths)
    if (style.visibility === 'hidden' || style.visibility === 'collapse' || !bounds) return
    const told = Number(element.attributes.get('pathLength'))
    // Scales dashes to the length the author declared: a path 50 long with a `pathLength` of 100
    // gives 0.5 for each dash unit. A missing or unreadable `pathLength` is NaN, fails the
    // comparison and gives 1.
    const dashUnit = told > 0 && style['stroke-dasharray'] ? lengthOfPaths(paths) / told : 1
    const painted = { style, bounds, matrix, length, dashUnit }
    const fill = readPaint(style.fill ?? 'black', painted, this)
    const stroke = readStroke(painted, this)
    if (!fill && !stroke) return
    if (this.shapes.length >= MAX_SHAPES) {
      throwReaderError('too_many', `At most ${MAX_SHAPES} drawn elements of an SVG can become shapes.`)
    }
    // Counted for each drawing of an element, so one path drawn by ten uses is charged ten times.
    const count = paths.reduce((sum, { vertices }) => sum + vertices.length, 0)
    this.verticesLeft -= count
    if (count > MAX_SHAPE_VERTICES || this.verticesLeft < 0) {
      throwReaderError('too_many', 'The paths of this SVG have too many points to become shapes.')
    }
    const placed = paths.map((path) => movePath(path, matrix))
    const blendMode = blendModeOf(style)
    // Masks that leave this area whole are dropped from the shape. The area must not be too small,
    // or a mask that still cuts the stroke would be lost.
    const inked = inkBounds(placed, stroke)
    this.shapes.push({
      label: labelOf(element),
      paths: placed,
      fill,
      fillOpacity: opacityOf(style['fill-opacity']),
      fillRule: style['fill-rule'] === 'evenodd' ? 'evenodd' : 'nonzero',
      stroke,
      ...(/^(markers\s+)?stroke/.test(style['paint-order'] ?? '') && { isStrokeBelow: true }),
      opacity: opacityOf(style.opacity),
      ...(blendMode && { blendMode }),
      groups: [...groups],
      masks: place.masks.filter((mask) => !leavesWhole(mask, inked)),
    })
  }

  /** Usually only what fades or blends as a whole; other groups leave their layers to themselves. */
  private groupsOf(element: XmlElement, { style, groups }: Surroundings): readonly SvgGroup[] {
    const opacity = opacityOf(style.opacity)
    const blendMode = blendModeOf(style)
    // Isolation alone makes a group, because blend modes inside it must not reach what lies
    // behind.
    const isWhole = opacity < 1 || blendMode !== undefined || style.isolation === 'isolate'
    if (!isWhole && !this.allGroups) return groups
    // A fresh number for each drawing, so a group drawn by two uses gives two groups.
    const key = `group ${++this.groupCount}`
    return [...groups, { key, label: labelOf(element), opacity, ...(blendMode && { blendMode }) }]
  }

  /** Those around and its own clip path and mask; null when nothing shows through. */
  private masksOf(
    style: SvgStyle,
    place: Surroundings,
    outlines: () => readonly ShapePath[],
  ): readonly SvgMaskOperation[][] | null {
    let { masks } = place
    for (const [property, tag, read, note] of [
      ['clip-path', 'clipPath', readClipPath, 'clip paths'],
      ['mask', 'mask', readSvgMask, 'masks'],
    ] as const) {
      const value = style[property] ?? 'none'
      const { id } = parseReference(value)
      const element = id === undefined ? undefined : this.elementById.get(id)
      // A value without a reference, such as a basic shape, is noted. A reference to a missing
      // element or one of another kind is passed over without a note.
      if (id === undefined && value !== 'none') this.skip(note)
      if (element?.name !== tag) continue
      const operations = read(element, { ...place, bounds: () => boundsOfPaths(outlines()) }, this)
      // An empty list means that nothing shows through, while no list at all means the mask could
      // not be read and the element is drawn without it.
      if (operations?.length === 0) return null
      if (operations) masks = this.withMask(masks, operations, note)
      else this.skip(note)
    }
    return masks
  }

  /** Of several masks only one may be of more than one area. */
  private withMask(
    masks: readonly SvgMaskOperation[][],
    mask: SvgMaskOperation[],
    note: string,
  ): readonly SvgMaskOperation[][] {
    // A single area can join any list, but a mask of several areas only one whose masks are all
    // single. Otherwise the newcomer is left out and the others stay.
    if (isSingleArea(mask) || masks.every(isSingleArea)) return [...masks, mask]
    this.skip(note)
    return masks
  }
}

function rectangleMask(rect: Rect, matrix: Matrix2D = IDENTITY): SvgMaskOperation {
  const { curves } = firstOf(parseSvgPathData(rectanglePathData(rect, 0, 0)))
  return { path: movePath(shapePathOfCurves(curves, true), matrix), mode: 'add', opacity: 1 }
}

/** With the points that mitred corners may have. */
function inkBounds(paths: readonly ShapePath[], stroke: SvgStroke | null): Rect {
  // Not null, as `readShape` has already returned for paths without bounds.
  const { x, y, width, height } = boundsOfPaths(paths)!
  const { a, b, c, d } = stroke?.stretch ?? IDENTITY
  const widest = ((stroke?.width ?? 0) / 2) * Math.max(Math.abs(a) + Math.abs(c), Math.abs(b) + Math.abs(d))
  // With no stretch, a width of 10 and a mitre limit of 4, the reach is 5 × 4 = 20. Other joins
  // reach 7.5, which covers the corners of square caps at about 1.41 half widths.
  const reach = widest * (stroke?.join === 'miter' ? Math.max(1.5, stroke.miterLimit) : 1.5)
  return { x: x - reach, y: y - reach, width: width + 2 * reach, height: height + 2 * reach }
}

/** What is drawn by `use` may take over its paints. */
function withContextPaints({ style, userStyle }: Surroundings): SvgStyle {
  const taken = (value: string | undefined) => {
    // Outside a `use` there is no context, so nothing is painted. Inside one, a missing fill means
    // black and a missing stroke means none, as for any element.
    if (value === 'context-fill') return userStyle ? (userStyle.fill ?? 'black') : 'none'
    return value === 'context-stroke' ? (userStyle?.stroke ?? 'none') : value
  }
  return { ...style, fill: taken(style.fill), stroke: taken(style.stroke) }
}

function isInOwnLanguage({ attributes }: XmlElement): boolean {
  const wanted = attributes.get('systemLanguage')?.toLowerCase().split(',')
  if (!wanted) return true
  const [own] = Intl.DateTimeFormat().resolvedOptions().locale.toLowerCase().split('-')
  // Only the main language counts, so `en-GB` suits a reader set to `en-US`.
  return wanted.some((tag) => tag.trim().split('-')[0] === own)
}

function blendModeOf(style: SvgStyle): BlendMode | undefined {
  const mode = style['mix-blend-mode'] === 'plus-lighter' ? 'linear-dodge' : style['mix-blend-mode']
  const known = readPaintBlendMode(mode)
  // Normal becomes undefined, so that it neither makes a group nor appears on a shape.
  return known === 'normal' ? undefined : known
}

function labelOf({ name, attributes, children }: XmlElement): string {
  const title = children.find((child) => child.name === 'title')?.text.trim()
  // An empty label or id ends the search, and the element name is then used rather than the title.
  const label = attributes.get('inkscape:label') ?? attributes.get('id') ?? title
  return (label || name).slice(0, MAX_LABEL)
}

function holds(element: XmlElement, inner: XmlElement): boolean {
  // Climbs from the inner element, so an element also holds itself.
  let around: XmlElement | null = inner
  while (around && around !== element) around = around.parent
  return around !== null
}
