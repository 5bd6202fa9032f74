/**
 * Works out in which order the elements under a root are painted, as paths that can be sorted.
 * `paintOrder` walks the document from top to bottom, so a parent's path is ready before its
 * children build on it, and numbers the elements on the way. Each path ends with the element's own
 * entry, after those kept from its parent, and `comparePaths` sorts by the first entry that
 * differs.
 */
interface PaintEntry {
  level: number
  /** Place in the document. */
  order: number
  kind: 'context' | 'positioned' | 'flow'
}

/** From the root to the element; the element whose path compares later is painted later. */
export type PaintPath = readonly PaintEntry[]

const FLEX_OR_GRID = /^(inline-)?(flex|grid)$/
const CONTAINS_PAINT = /\b(paint|layout|strict|content)\b/
const CHANGES_CONTEXT =
  /\b(transform|translate|rotate|scale|opacity|(backdrop-)?filter|perspective|clip-path|mask|isolation|mix-blend-mode|z-index)\b/
/** Between what lies below the flow and what lies above it. */
const FLOW_LEVEL = -0.5

/** Every element under the root. */
export function paintOrder(root: Element): Map<Element, PaintPath> {
  const paths = new Map<Element, PaintPath>([[root, []]])
  let order = 0
  for (const element of root.querySelectorAll('*')) {
    const parent = element.parentElement
    const above = (parent && paths.get(parent)) ?? []
    const style = getComputedStyle(element)
    const entry = paintEntry(style, parent ? getComputedStyle(parent).display : '', order++)
    // With a parent path of context 1 and positioned 4, a flow child keeps both, while a
    // positioned child keeps only context 1, since a positioned element without a context doesn't
    // hold its positioned descendants. A flow parent's entry is replaced, so flow elements lie
    // side by side.
    const kept =
      entry.kind === 'flow'
        ? above.at(-1)?.kind === 'flow'
          ? above.slice(0, -1)
          : above
        : above.filter(({ kind }) => kind === 'context')
    paths.set(element, [...kept, entry])
  }
  return paths
}

export function comparePaths(one: PaintPath, other: PaintPath): number {
  for (let at = 0; at < Math.min(one.length, other.length); at++) {
    const [a, b] = [one[at]!, other[at]!]
    if (a.level !== b.level) return a.level - b.level
    if (a.order !== b.order) return a.order - b.order
  }
  // One path begins the other here, so the shorter one, such as the root's empty path, is painted
  // first.
  return one.length - other.length
}

function paintEntry(style: CSSStyleDeclaration, parentDisplay: string, order: number): PaintEntry {
  const { position, zIndex } = style
  const isPositioned = position !== 'static'
  // Elsewhere `z-index` has no effect, and the level stays 0. A level of -1 sorts below the flow
  // at -0.5, and 0 above it.
  const hasLevel = zIndex !== 'auto' && (isPositioned || FLEX_OR_GRID.test(parentDisplay))
  const level = hasLevel ? Number(zIndex) : 0
  if (createsStackingContext(style, parentDisplay)) return { level, order, kind: 'context' }
  return isPositioned ? { level, order, kind: 'positioned' } : { level: FLOW_LEVEL, order, kind: 'flow' }
}

function createsStackingContext(style: CSSStyleDeclaration, parentDisplay: string): boolean {
  const { position, zIndex, opacity, mixBlendMode, isolation, contain, willChange } = style
  // These two make a context even when `z-index` is `auto`.
  if (position === 'fixed' || position === 'sticky') return true
  if (zIndex !== 'auto' && (position !== 'static' || FLEX_OR_GRID.test(parentDisplay))) return true
  const isSet = (value: string) => value !== '' && value !== 'none'
  return (
    Number(opacity) < 1 ||
    [style.transform, style.translate, style.rotate, style.scale].some(isSet) ||
    [style.filter, style.backdropFilter, style.clipPath, style.maskImage, style.perspective].some(isSet) ||
    mixBlendMode !== 'normal' ||
    isolation === 'isolate' ||
    CONTAINS_PAINT.test(contain) ||
    CHANGES_CONTEXT.test(willChange)
  )
}
