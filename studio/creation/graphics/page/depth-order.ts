/*
 * Turns depth in 3D space into z-indexes, which a flat drawing respects. Starting from each
 * outermost group that keeps 3D space, it multiplies matrices downwards, ranks the children of a
 * group by the depth of their centres and goes on into children that keep the space themselves.
 * The styles it sets last until the caller runs the undo.
 */
import type { FrameUndo } from './frame-undo'

/** Drawn into a canvas, elements in 3D space keep the order of the document: the farthest must be painted first. */
export function orderPlanesByDepth(root: Element, undo: FrameUndo): void {
  for (const group of root.querySelectorAll('*')) {
    // Inner groups are reached through the recursion, which brings along the matrix of the groups
    // around them.
    const isOutermost = keepsSpace(group) && !(group.parentElement && keepsSpace(group.parentElement))
    if (isOutermost) orderChildren(group, planeMatrix(group), undo)
  }
}

function orderChildren(group: Element, matrix: DOMMatrix, undo: FrameUndo): void {
  const planes = [...group.children]
    .filter((child): child is HTMLElement => child instanceof HTMLElement)
    .map((element) => {
      const placed = matrix.multiply(planeMatrix(element))
      const { offsetWidth, offsetHeight } = element
      const { z } = placed.transformPoint({ x: offsetWidth / 2, y: offsetHeight / 2 })
      return { element, placed, depth: z }
    })
  if (planes.length > 1) {
    // Farthest first: a plane at -100 gets z-index 0 and one at 0 gets 1. The sort is stable, so
    // equal depths keep the order of the document.
    const byDepth = planes.toSorted((one, other) => one.depth - other.depth)
    for (const [rank, { element }] of byDepth.entries()) {
      // A static box generally ignores z-index. Once it is relative, its dormant `left` or `top`
      // would start to move it, hence `inset: auto`.
      const isStatic = getComputedStyle(element).position === 'static'
      undo.setStyle(element, {
        'z-index': String(rank),
        ...(isStatic && { position: 'relative', inset: 'auto' }),
      })
    }
  }
  for (const { element, placed } of planes) if (keepsSpace(element)) orderChildren(element, placed, undo)
}

/** From the element's box into that of its parent. */
function planeMatrix(element: Element): DOMMatrix {
  const { transform, translate, rotate, scale, transformOrigin } = getComputedStyle(element)
  const [x = 0, y = 0, z = 0] = transformOrigin.split(' ').map(Number.parseFloat)
  const { offsetLeft = 0, offsetTop = 0 } = element as HTMLElement
  // The order in which CSS applies them: translate, rotate, scale, then transform. Swapped, the
  // matrix would differ from what the browser shows.
  const own = [
    translate !== 'none' && `translate3d(${[...translate.split(' '), '0px', '0px'].slice(0, 3).join(', ')})`,
    rotate !== 'none' && rotation(rotate),
    scale !== 'none' && `scale(${scale.split(' ').slice(0, 2).join(', ')})`,
    transform !== 'none' && transform,
  ]
  // Moves to the transform origin first and back at the end, so that turns and scales happen
  // around it.
  const matrix = new DOMMatrix().translate(offsetLeft + x, offsetTop + y, z)
  for (const step of own) if (step) matrix.multiplySelf(parseTransform(step))
  return matrix.translate(-x, -y, -z)
}

/** `45deg`, `x 45deg` or `0 1 0 45deg`. */
function rotation(rotate: string): string {
  const parts = rotate.split(' ')
  const angle = parts.pop()
  if (parts.length === 3) return `rotate3d(${parts.join(', ')}, ${angle})`
  return `rotate${(parts[0] ?? 'z').toUpperCase()}(${angle})`
}

/** A share of the box has no length here, and next to no depth. */
function parseTransform(transform: string): DOMMatrix {
  // DOMMatrix throws on percentages, so they become zero lengths before parsing.
  return new DOMMatrix(transform.replace(/-?[\d.]+%/g, '0px'))
}

function keepsSpace(element: Element): boolean {
  return getComputedStyle(element).transformStyle === 'preserve-3d'
}
