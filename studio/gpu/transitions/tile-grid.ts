import type { Rect, Size } from '@/base/geometry'
import { hashAt } from './noise'

/** Pixel access and grid of the looks that work in pixels; the functions below are the same on the processor. */
export const TRANSITION_WGSL = /* wgsl */ `
fn frameSize() -> vec2f {
  return vec2f(textureDimensions(leftTex));
}

/** A side's colour at a pixel position, transparent outside the frame. */
fn clipAt(outgoing: bool, p: vec2f) -> vec4f {
  let uv = p / frameSize();
  return sideAt(outgoing, uv) * insideFrame(uv);
}

fn gridOf(size: vec2f, columns: f32) -> vec2f {
  return vec2f(columns, max(1.0, floor(columns * size.y / size.x + 0.5)));
}

struct CellBounds { low: vec2f, high: vec2f }

/** In whole pixels. */
fn cellBounds(index: vec2f, cell: vec2f) -> CellBounds {
  return CellBounds(ceil(index * cell - 0.5), ceil((index + 1.0) * cell - 0.5));
}

/** How much of the pixel at \`d\` from its centre a box covers. */
fn boxCover(extent: vec2f, d: vec2f) -> f32 {
  let cover = max(vec2f(0), min(extent, 0.5 + d) + min(extent, 0.5 - d));
  return cover.x * cover.y;
}

/** The progress of one of many parts that start one after another; \`place\` runs from 0 to 1. */
fn staggered(progress: f32, place: f32, stagger: f32) -> f32 {
  if (progress >= 1.0) { return 1.0; }
  return clamp((progress - stagger * place) / max(1.0 - stagger, 0.0001), 0.0, 1.0);
}
`

interface Cell {
  cell: Rect
  column: number
  row: number
  rows: number
}

/** Nearest to square, row by row, in whole pixels. */
export function cellsOf({ width, height }: Size, columns: number): Cell[] {
  const rows = Math.max(1, Math.floor((columns * height) / width + 0.5))
  return Array.from({ length: columns * rows }, (_, index) => {
    const [column, row] = [index % columns, Math.floor(index / columns)]
    const across = cellBounds(column, width / columns)
    const down = cellBounds(row, height / rows)
    const cell: Rect = {
      x: across.low,
      y: down.low,
      width: across.high - across.low,
      height: down.high - down.low,
    }
    return { cell, column, row, rows }
  })
}

function cellBounds(index: number, cell: number): { low: number; high: number } {
  return { low: Math.ceil(index * cell - 0.5), high: Math.ceil((index + 1) * cell - 0.5) }
}

/** The progress of one of many parts that start one after another; `place` runs from 0 to 1. */
export function staggered(progress: number, place: number, stagger: number): number {
  if (progress >= 1) return 1
  return Math.min(1, Math.max(0, (progress - stagger * place) / Math.max(1 - stagger, 0.0001)))
}

interface FallenTile {
  cell: Rect
  /** Where its middle is now. */
  x: number
  y: number
  turn: number
  reach: number
}

/**
 * Those still in the frame, from the front to the back. Lower rows lie in front and go first, and every tile is out of the
 * frame by the end.
 */
export function fallenTiles(frame: Size & { progress: number }, columns: number): FallenTile[] {
  const { width, height, progress } = frame
  const cells = cellsOf(frame, columns).sort((one, other) => other.row - one.row)
  return cells.flatMap(({ cell, column, row, rows }) => {
    const release = (0.6 * (rows - 1 - row + 0.8 * hashAt(column, row))) / (rows - 0.2)
    const time = Math.max(progress - release, 0)
    const reach = Math.hypot(width / columns / 2 + 0.5, height / rows / 2 + 0.5)
    const y = cell.y + cell.height / 2 + 0.5 * 12.5 * (height + reach) * time * time
    if (y - reach > height) return []
    const turn = (hashAt(column + 0.5, row + 0.25) - 0.5) * 1.2 * time
    return { cell, x: cell.x + cell.width / 2, y, turn, reach }
  })
}
