/*
 * Groups marked cells of a row-by-row grid by flood fill and gives the bounds of the groups, in
 * the order of their first cells.
 */
import type { LayerEdges } from '../../records'

/** The bounds of each group of marked cells that touch by an edge, in cells. */
export function connectedRegions(marked: readonly boolean[], columns: number): LayerEdges[] {
  const open = new Set(marked.flatMap((isMarked, cell) => (isMarked ? [cell] : [])))
  const regions: LayerEdges[] = []
  // Cells that a group takes leave the set, so this loop doesn't meet them again.
  for (const first of open) {
    open.delete(first)
    const group = [first]
    // The array grows while it is walked, which carries the fill on until no open neighbour is
    // left.
    for (const cell of group) {
      for (const neighbour of neighboursOf(cell, columns)) if (open.delete(neighbour)) group.push(neighbour)
    }
    const xs = group.map((cell) => cell % columns)
    const ys = group.map((cell) => Math.floor(cell / columns))
    const [left, top] = [xs.reduce(lower), ys.reduce(lower)]
    regions.push({ left, top, width: xs.reduce(higher) + 1 - left, height: ys.reduce(higher) + 1 - top })
  }
  return regions
}

function neighboursOf(cell: number, columns: number): number[] {
  const column = cell % columns
  // Cells above or below the grid are harmless, as they aren't in the open set. The row ends need
  // their checks: with 4 columns, cell 4 minus 1 is cell 3, at the far end of the row above.
  return [
    ...[cell - columns, cell + columns],
    ...(column > 0 ? [cell - 1] : []),
    ...(column < columns - 1 ? [cell + 1] : []),
  ]
}

function lower(a: number, b: number): number {
  return Math.min(a, b)
}

function higher(a: number, b: number): number {
  return Math.max(a, b)
}
