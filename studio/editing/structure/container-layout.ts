/*
 * Plain geometry for containers: how large their contents are, and where each item's top left
 * corner goes in the inner box. Placing measures the content first, and shares out the room that
 * is left according to `align` and `justify`. Items are matched to places by their position in the
 * list, so sizes and points have the same order.
 */
import type { Point, Size } from '@/base/geometry'

type Align = 'start' | 'center' | 'end'

/** How a container stacks what it holds; any other kind stacks as a column. */
export interface LayoutContainer {
  kind: string
  gap?: number
  align?: Align
  justify?: Align | 'space-between'
  /** Of a grid. */
  columns?: number
}

export function containerContentSize(container: LayoutContainer, sizes: readonly Size[]): Size {
  const { kind, gap = 0 } = container
  // Without the lower bound an empty container would measure one gap less than nothing.
  const gaps = Math.max(0, sizes.length - 1) * gap
  const widest = largest(sizes.map((size) => size.width))
  const tallest = largest(sizes.map((size) => size.height))
  if (kind === 'row') return { width: sum(sizes.map((size) => size.width)) + gaps, height: tallest }
  if (kind === 'stack') return { width: widest, height: tallest }
  if (kind === 'grid') {
    // Named columns count even when they are not filled: two items in three columns, the widest 40
    // and the gap 10, measure 140 across.
    const columns = columnsOf(container, sizes.length)
    const rows = rowHeights(sizes, columns)
    return {
      width: columns * widest + (columns - 1) * gap,
      height: sum(rows) + Math.max(0, rows.length - 1) * gap,
    }
  }
  return { width: widest, height: sum(sizes.map((size) => size.height)) + gaps }
}

/** The top left corners of what the container holds, inside its inner box. */
export function placeInContainer(container: LayoutContainer, inner: Size, sizes: readonly Size[]): Point[] {
  const { kind, align = 'start', justify = 'start' } = container
  if (kind === 'grid') return placeGridCells(container, inner, sizes)
  // A stack is centred unless told otherwise, so the raw fields are read here instead of the
  // defaults above, which are 'start'.
  if (kind === 'stack') {
    return sizes.map(({ width, height }) => ({
      x: offsetOf(container.align ?? 'center', inner.width - width),
      y: offsetOf(container.justify ?? 'center', inner.height - height),
    }))
  }
  const isRow = kind === 'row'
  const lengths = sizes.map((size) => (isRow ? size.width : size.height))
  const content = containerContentSize(container, sizes)
  const free = isRow ? inner.width - content.width : inner.height - content.height
  const spreads = justify === 'space-between' && sizes.length > 1
  // Three items of 20 with a gap of 5 in a width of 100 leave 30 free, so each gap becomes 5 + 15
  // = 20 and the items start at 0, 40 and 80. When the content is too long, the named gap stays
  // and the items overflow. A single item has no gap to widen and stays at the start.
  const gap = (container.gap ?? 0) + (spreads ? Math.max(0, free) / (sizes.length - 1) : 0)
  let along = spreads ? 0 : offsetOf(justify, free)
  return sizes.map((size, at) => {
    const start = along
    along += lengths[at]! + gap
    return isRow
      ? { x: start, y: offsetOf(align, inner.height - size.height) }
      : { x: offsetOf(align, inner.width - size.width), y: start }
  })
}

/** In the middle of their cells: all as wide as the widest, each row as tall as its tallest. */
function placeGridCells(container: LayoutContainer, inner: Size, sizes: readonly Size[]): Point[] {
  const { gap = 0, align = 'start', justify = 'start' } = container
  const columns = columnsOf(container, sizes.length)
  const cellWidth = largest(sizes.map((size) => size.width))
  const rows = rowHeights(sizes, columns)
  const content = containerContentSize(container, sizes)
  // In a grid `align` works across and `justify` down, whereas in a row `justify` works across.
  // Both move the grid as a block.
  const left = offsetOf(align, inner.width - content.width)
  const top = offsetOf(justify, inner.height - content.height)
  return sizes.map(({ width, height }, at) => {
    const row = Math.floor(at / columns)
    return {
      x: left + (at % columns) * (cellWidth + gap) + (cellWidth - width) / 2,
      y: top + sum(rows.slice(0, row)) + row * gap + (rows[row]! - height) / 2,
    }
  })
}

/**
 * Negative room is let through: content 20 too long gets -10 when centred, and so sticks out
 * equally on both sides. 'space-between' falls to 0, the same as 'start'.
 */
function offsetOf(align: Align | 'space-between', free: number): number {
  if (align === 'center') return free / 2
  return align === 'end' ? free : 0
}

/** As near to a square as it gets where none are named. */
function columnsOf({ columns }: LayoutContainer, count: number): number {
  // Five items get three columns, as the root of 5 is rounded up. At least one column is needed,
  // because the row of an item is found by dividing by this number.
  return Math.max(1, columns ?? Math.ceil(Math.sqrt(count)))
}

function rowHeights(sizes: readonly Size[], columns: number): number[] {
  const rows: number[] = []
  for (const [at, { height }] of sizes.entries()) {
    const row = Math.floor(at / columns)
    // Items come row by row, so a new row is opened by its first item and grows with taller ones.
    rows[row] = Math.max(rows[row] ?? 0, height)
  }
  return rows
}

function largest(lengths: readonly number[]): number {
  // The 0 keeps an empty list from giving -Infinity.
  return Math.max(0, ...lengths)
}

function sum(lengths: readonly number[]): number {
  return lengths.reduce((total, length) => total + length, 0)
}
