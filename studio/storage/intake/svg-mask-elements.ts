/*
 * Reads clip path and mask elements into lists of areas to add and subtract. Both go through
 * collectShapes, which walks the children, follows references and moves the outlines into the
 * space of the cut element's matrix. A clip path then unites the areas, while a mask paints them
 * over each other in document order, turning light and opacity into steps. Null means that no such
 * list describes the element, and an empty list that nothing stays visible; callers have to tell
 * these apart.
 */
import { multiply } from '@/animation/values/box-matrix'
import { movePath } from '@/animation/values/shape-paths'
import type { Matrix2D, Rect } from '@/base/geometry'
import type { ShapePath } from '@/document/records'
import { elementMatrix, type LengthResolver, outlinesOf } from './svg-geometry'
import { maskOperationsOf, type SvgMaskOperation, uniteMaskOperations } from './svg-masks'
import { opacityOf, type PaintSources, readPaint, referenceOf } from './svg-paint'
import type { SvgStyle } from './svg-style'
import type { XmlElement } from './xml-document'

export type MaskSources = PaintSources

/** The element that is cut. */
interface MaskedPlace {
  matrix: Matrix2D
  length: LengthResolver
  /** Null for a group, whose extent is not known before its layers are. */
  bounds(): Rect | null
}

interface MaskShape {
  style: SvgStyle
  paths: ShapePath[]
  /** With that of the groups around it. */
  opacity: number
}

const MAX_MASK_SHAPES = 100
/**
 * Passed as the bounds when the paint of a mask's shape is read; a gradient, which could depend on
 * them, is refused right after.
 */
const UNIT_BOX: Rect = { x: 0, y: 0, width: 1, height: 1 }

/** Empty when it covers nothing; null when no list of areas describes it. */
export function readClipPath(
  element: XmlElement,
  place: MaskedPlace,
  sources: MaskSources,
): SvgMaskOperation[] | null {
  const shapes = collectShapes(element, 'clipPathUnits', place, sources)
  const areas = shapes?.map(({ paths, style }) =>
    maskOperationsOf(paths, style['clip-rule'] === 'evenodd' ? 'evenodd' : 'nonzero'),
  )
  // A single area without a list spoils the whole, whereas a clip path without shapes gives an
  // empty list.
  return areas?.every((area) => area !== null) ? uniteMaskOperations(areas) : null
}

/** As above, by how bright or, for an alpha mask, how solid its shapes are. */
export function readSvgMask(
  element: XmlElement,
  place: MaskedPlace,
  sources: MaskSources,
): SvgMaskOperation[] | null {
  const isAlpha = sources.styleOf(element)['mask-type'] === 'alpha'
  const shapes = collectShapes(element, 'maskContentUnits', place, sources)
  if (!shapes) return null
  const operations: SvgMaskOperation[] = []
  for (const { style, paths, opacity } of shapes) {
    // Shapes without a fill of their own are black, which lets nothing through unless the mask
    // goes by alpha.
    const paint = readPaint(style.fill ?? 'black', { ...place, style, bounds: UNIT_BOX }, sources)
    const hasStroke = (style.stroke ?? 'none') !== 'none'
    const area = maskOperationsOf(paths, style['fill-rule'] === 'evenodd' ? 'evenodd' : 'nonzero')
    if (hasStroke || paint?.type === 'gradient' || !area) return null
    if (!paint) continue
    const [red, green, blue, alpha] = paint.color
    // White gives 1, pure red 0.2126 and black 0; an alpha mask ignores the colour.
    const light = isAlpha ? 1 : 0.2126 * red + 0.7152 * green + 0.0722 * blue
    const step = paintOver(operations, area, light, alpha * opacity * opacityOf(style['fill-opacity']))
    if (!step) return null
    operations.push(...step)
  }
  return operations
}

/** What painting an area with this light does to the mask so far. */
function paintOver(
  before: readonly SvgMaskOperation[],
  area: readonly SvgMaskOperation[],
  light: number,
  alpha: number,
): SvgMaskOperation[] | null {
  const withOpacity = (mode: 'add' | 'subtract', opacity: number) =>
    area.map((operation) => ({ ...operation, mode, opacity }))
  if (before.length === 0) {
    // The mask starts out black, so a dark or clear first shape changes nothing.
    if (light * alpha === 0) return []
    // Holes keep their full strength, and only the added areas take the light: white at half
    // opacity is added at 0.5.
    return area.map((step) => (step.mode === 'add' ? { ...step, opacity: light * alpha } : step))
  }
  // A hole would take away what lies beneath.
  if (area.some(({ mode }) => mode === 'subtract')) return null
  if (light > 0.999) return withOpacity('add', alpha)
  if (light < 0.001) return withOpacity('subtract', alpha)
  // Opaque grey replaces what lies beneath: for a light of 0.4 the area is first cleared, then
  // added at 0.4. Grey that is also sheer would mix with it, which these steps cannot state.
  return alpha === 1 ? [...withOpacity('subtract', 1), ...withOpacity('add', light)] : null
}

/** Null where something in it is itself cut, or is no shape. */
function collectShapes(
  holder: XmlElement,
  unitsName: 'clipPathUnits' | 'maskContentUnits',
  { matrix, length, bounds }: MaskedPlace,
  sources: MaskSources,
): MaskShape[] | null {
  // Undefined means that the units need no box; null means that they need one which is not known.
  const box = holder.attributes.get(unitsName) === 'objectBoundingBox' ? bounds() : undefined
  if (box === null || isCut(sources.styleOf(holder))) return null
  // Masks take no transform of their own.
  const moved =
    unitsName === 'clipPathUnits' ? multiply(matrix, elementMatrix(sources.styleOf(holder), length)) : matrix
  // Stretches the unit square over the box: 0.5 in a box at x = 10 with a width of 40 lands at 30.
  const start = box ? multiply(moved, { a: box.width, b: 0, c: 0, d: box.height, e: box.x, f: box.y }) : moved
  const shapes: MaskShape[] = []

  /** What `use` refers to takes over its style. */
  const collect = (element: XmlElement, around: Matrix2D, faded: number, userStyle?: SvgStyle): boolean => {
    const style = sources.styleOf(element, userStyle)
    // True goes on with the next element, so what is hidden is passed over; false gives up the
    // whole holder.
    if (style.display === 'none' || style.visibility === 'hidden') return true
    if (isCut(style) || element.name === 'text' || element.name === 'image') return false
    const own = multiply(around, elementMatrix(style, length))
    const opacity = faded * opacityOf(style.opacity)
    if (element.name === 'use') {
      const target = referenceOf(element, sources.elementById)
      const [e, f] = [length(element.attributes.get('x'), 'x'), length(element.attributes.get('y'), 'y')]
      const moved = multiply(own, { a: 1, b: 0, c: 0, d: 1, e, f })
      // A reference that leads nowhere is skipped. One inside another gives up, which also keeps
      // references from running in circles.
      return !target || (!userStyle && collect(target, moved, opacity, style))
    }
    if (element.name === 'g') {
      // The style goes on to the children only below a use element, where it also marks that a
      // reference is being followed.
      return element.children.every((child) => collect(child, own, opacity, userStyle && style))
    }
    // Open outlines are closed, since only the filled area counts in a clip path or mask.
    const paths = outlinesOf(element, style, length).map((path) => movePath({ ...path, closed: true }, own))
    if (paths.length > 0) shapes.push({ style, paths, opacity })
    return shapes.length <= MAX_MASK_SHAPES
  }

  return holder.children.every((child) => collect(child, start, 1)) ? shapes : null
}

function isCut(style: SvgStyle): boolean {
  return [style['clip-path'], style.mask].some((value) => value !== undefined && value !== 'none')
}
