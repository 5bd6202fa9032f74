/*
 * Lays tiles out on a canvas as a grid, a stack over a large tile or a column beside one, and
 * answers with a transform for each tile id. Each layout works in px from the top left of the
 * canvas, inside a padding as wide as the gap. Tiles are scaled by fitTile to go into their space
 * without losing their proportions. placeTile then turns the centres into the distance from the
 * middle of the canvas, which is what the transforms hold.
 */
import type { Rect, Size } from '@/base/geometry'

export interface BentoTile {
  id: string
  sourceWidth: number
  sourceHeight: number
}

export interface BentoOptions {
  /**
   * `row`, `column` or `grid`; `hero` lays small tiles over a large one, `feature` puts them beside it. Any other
   * makes a grid for the number of tiles.
   */
  preset?: string
  cols?: number
  rows?: number
}

interface TileTransform extends Rect {
  rotation: 0
}

interface BentoArea {
  canvas: Size
  gap: number
  padding: number
  available: Size
}

type Tiles = ReadonlyMap<string, TileTransform>

const GAP_SHARE = 0.02

export function arrangeBento(tiles: readonly BentoTile[], canvas: Size, options: BentoOptions): Tiles {
  // On 1920 x 1080 the gap is 2 percent of 1080, rounded to 22, which leaves 1876 x 1036 inside
  // the padding.
  const gap = Math.round(Math.min(canvas.width, canvas.height) * GAP_SHARE)
  const available = { width: canvas.width - 2 * gap, height: canvas.height - 2 * gap }
  const area = { canvas, gap, padding: gap, available }
  if (options.preset === 'hero') return arrangeBentoHeroStack(tiles, area)
  if (options.preset === 'feature') return arrangeBentoFeatureColumn(tiles, area)
  return arrangeBentoGrid(tiles, options, area)
}

function arrangeBentoGrid(
  tiles: readonly BentoTile[],
  options: BentoOptions,
  { canvas, gap, padding, available }: BentoArea,
): Tiles {
  const { columns, rows } = gridOf(tiles.length, options)
  const cell = {
    width: (available.width - gap * (columns - 1)) / columns,
    height: (available.height - gap * (rows - 1)) / rows,
  }
  return new Map(
    tiles.map((tile, at) => {
      // Tiles fill the rows from left to right; one narrower or lower than its cell sits in the
      // middle of it.
      const centre = {
        x: padding + (at % columns) * (cell.width + gap) + cell.width / 2,
        y: padding + Math.floor(at / columns) * (cell.height + gap) + cell.height / 2,
      }
      return [tile.id, placeTile(centre, fitTile(tile, cell), canvas)]
    }),
  )
}

/** The first fills the canvas; the others lie over its right side, the last one lowest. */
function arrangeBentoHeroStack(
  [hero, ...others]: readonly BentoTile[],
  { canvas, gap, padding, available }: BentoArea,
): Tiles {
  const placed = new Map<string, TileTransform>()
  if (!hero) return placed
  // Zero is the middle of the canvas, so the hero needs no placeTile. It is fitted inside the
  // padding and touches it on at least one axis.
  placed.set(hero.id, { x: 0, y: 0, ...fitTile(hero, available), rotation: 0 })
  const side = available.width / 4
  const heights = others.map((tile) => fitTile(tile, { width: side, height: side }).height)
  // The sum starts with the gaps between the tiles; the lower bound of 0 keeps it from going
  // negative when the hero is alone.
  const stacked = heights.reduce((sum, height) => sum + height, gap * Math.max(0, others.length - 1))
  // Four square tiles on 1920 x 1080 are 469 px high each, 1942 with their gaps. Only 1036 are
  // free, so all shrink by the same factor of about 0.53.
  const scale = Math.min(1, available.height / Math.max(1, stacked))
  let bottom = padding + available.height
  // Goes upwards from the last tile; `bottom` is the lower limit for the next one.
  for (const tile of others.toReversed()) {
    const size = fitTile(tile, { width: side * scale, height: side * scale })
    const centre = {
      x: padding + available.width - gap - size.width / 2,
      y: bottom - gap - size.height / 2,
    }
    placed.set(tile.id, placeTile(centre, size, canvas))
    bottom -= size.height + gap * scale
  }
  return placed
}

/** The first takes two thirds of the width, the others share a column beside it. */
function arrangeBentoFeatureColumn(
  [feature, ...others]: readonly BentoTile[],
  { canvas, gap, padding, available }: BentoArea,
): Tiles {
  const placed = new Map<string, TileTransform>()
  if (!feature) return placed
  // The width is shared two to one even when no tile stands beside the feature.
  const large = { width: ((available.width - gap) * 2) / 3, height: available.height }
  const small = {
    width: (available.width - gap) / 3,
    height: (available.height - gap * (others.length - 1)) / Math.max(1, others.length),
  }
  const middle = { x: padding + large.width / 2, y: padding + large.height / 2 }
  placed.set(feature.id, placeTile(middle, fitTile(feature, large), canvas))
  for (const [at, tile] of others.entries()) {
    const centre = {
      x: padding + large.width + gap + small.width / 2,
      y: padding + at * (small.height + gap) + small.height / 2,
    }
    placed.set(tile.id, placeTile(centre, fitTile(tile, small), canvas))
  }
  return placed
}

function gridOf(
  count: number,
  { preset, cols = 2, rows = 2 }: BentoOptions,
): { columns: number; rows: number } {
  if (preset === 'row') return { columns: count, rows: 1 }
  if (preset === 'column') return { columns: 1, rows: count }
  if (preset === 'grid') return { columns: Math.max(1, cols), rows: Math.max(1, rows) }
  // Five tiles give 3 columns and 2 rows. Without tiles the numbers are of no use, but no tile is
  // there to read them.
  const columns = Math.ceil(Math.sqrt(count))
  return { columns, rows: Math.ceil(count / columns) }
}

function fitTile({ sourceWidth, sourceHeight }: BentoTile, into: Size): Size {
  // The tighter side decides: 1000 x 500 into 400 x 400 is scaled by 0.4 to 400 x 200. Small
  // sources are scaled up as well.
  const scale = Math.min(into.width / sourceWidth, into.height / sourceHeight)
  return { width: sourceWidth * scale, height: sourceHeight * scale }
}

function placeTile(centre: { x: number; y: number }, size: Size, canvas: Size): TileTransform {
  return { x: centre.x - canvas.width / 2, y: centre.y - canvas.height / 2, ...size, rotation: 0 }
}
