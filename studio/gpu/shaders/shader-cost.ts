import type { ShaderCost, ShaderEnvelope, ShaderTile, ShaderVerdict } from './records'

/** What one tile is meant to take at most, and what none may be predicted to take. */
const TILE_BUDGET_MS = 50
const TILE_LIMIT_MS = 125
/** A prediction may be this far off. */
const SAFETY = 2
const TRUSTED_AFTER_FRAMES = 3
const MAX_TILES = 256

/** The measured cost of one use of a shader, and the tiles that follow from it. */
export class ShaderCostTracker implements ShaderCost {
  private cleanFrames = 0
  private readonly probedRate: number

  /** `rate` is in milliseconds a pixel, `probedPixels` the largest size that it was measured at. */
  constructor(
    private rate: number,
    private readonly probedPixels: number,
  ) {
    this.probedRate = rate
  }

  /** Null when the shader is too slow for this size. */
  rects(width: number, height: number, envelope: ShaderEnvelope, maxTiles = MAX_TILES): ShaderTile[] | null {
    const { worstRate, cap, late } = envelope
    const pixels = width * height
    const isTrusted = this.cleanFrames >= TRUSTED_AFTER_FRAMES
    const fitsWhole =
      this.rate * pixels * SAFETY <= TILE_BUDGET_MS && worstRate * pixels * SAFETY <= TILE_LIMIT_MS
    if (isTrusted && cap === Number.POSITIVE_INFINITY && fitsWhole) return [{ x: 0, y: 0, width, height }]
    const tileCap = isTrusted ? cap : Math.min(cap, this.probedPixels)
    const tiles = planShaderTiles(width, height, Math.max(this.rate, worstRate), tileCap, maxTiles)
    const largest = largestTile(tiles)
    if (Math.max(this.probedRate, worstRate) * largest * SAFETY > TILE_LIMIT_MS) return null
    return late && largest > cap ? null : tiles
  }

  /** These tiles are predicted to run too long by what was measured since. */
  pastLimit(tiles: readonly ShaderTile[]): boolean {
    return this.rate * largestTile(tiles) * SAFETY > TILE_LIMIT_MS
  }

  observed(ms: number, pixels: number): void {
    if (ms > TILE_BUDGET_MS) this.rate = Math.max(this.rate, ms / Math.max(1, pixels))
  }

  /** False when a tile of the frame was slow. */
  frameDone(tiles: readonly (ShaderVerdict & { pixels: number })[]): boolean {
    if (tiles.some(({ verdict, ms }) => verdict !== 'ok' || ms > TILE_BUDGET_MS)) {
      this.cleanFrames = 0
      return false
    }
    const pixels = tiles.reduce((sum, tile) => sum + tile.pixels, 0)
    if (pixels > 0) this.rate = tiles.reduce((sum, tile) => sum + tile.ms, 0) / pixels
    this.cleanFrames++
    return true
  }
}

/** As few tiles as keep each within its time, row by row. `rate` is in milliseconds a pixel. */
function planShaderTiles(
  width: number,
  height: number,
  rate: number,
  cap = Number.POSITIVE_INFINITY,
  maxTiles = MAX_TILES,
): ShaderTile[] {
  const pixelCap = Math.min(cap, TILE_BUDGET_MS / (rate * SAFETY))
  let rows = height
  let columns = width
  for (let count = 1; count <= Math.min(width, maxTiles); count++) {
    const tileRows = Math.floor(pixelCap / Math.ceil(width / count))
    if (tileRows < 1) continue
    const wantedRows = Math.max(1, Math.ceil(height / tileRows))
    if (wantedRows * count < rows * columns) {
      rows = wantedRows
      columns = count
    }
    if (rows * columns <= maxTiles) break
  }
  if (rows * columns > maxTiles) {
    rows = Math.min(height, maxTiles)
    columns = Math.min(width, Math.max(1, Math.floor(maxTiles / rows)))
  }
  const edge = (index: number, count: number, length: number) => Math.floor((index * length) / count)
  return Array.from({ length: rows * columns }, (_, index) => {
    const row = Math.floor(index / columns)
    const column = index % columns
    const x = edge(column, columns, width)
    const y = edge(row, rows, height)
    return {
      x,
      y,
      width: edge(column + 1, columns, width) - x,
      height: edge(row + 1, rows, height) - y,
    }
  })
}

function largestTile(tiles: readonly ShaderTile[]): number {
  return tiles.reduce((largest, { width, height }) => Math.max(largest, width * height), 0)
}
