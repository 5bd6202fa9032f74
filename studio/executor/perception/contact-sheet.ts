/*
 * Arranges labelled pictures on one dark sheet, in two ways. For many frames of one shape,
 * `fitGrid` works out the cell sizes and `drawGrid` draws with that same grid; for a few pictures
 * of differing shapes, `defaultSheetLayout` does both at once. Both draw on a canvas from
 * `openSheet` and rely on the text settings made there.
 */
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'

export interface SheetGrid extends Size {
  columns: number
  rows: number
  imageWidth: number
  imageHeight: number
}

export interface SheetCell {
  canvas: OffscreenCanvas
  label: string
}

/** px. What a picture of evidence may measure. */
const MAX_SHEET_EDGE = 1536
const GAP = 8
const LABEL_HEIGHT = 20

const BACKGROUND = '#151515'

/** Cells of a few large pictures. */
const COLUMN_WIDTH = 384
const MAX_COLUMNS = 3
const MAX_PICTURE_HEIGHT = 500
const LABEL_STRIP = 30
const PICTURE_MARGIN = 6

/** As square a sheet as the cells allow; they shrink until it fits. */
export function fitGrid(count: number, aspectRatio: number, longEdge: number): SheetGrid {
  const cellWidth = aspectRatio >= 1 ? longEdge : longEdge * aspectRatio
  const cellHeight = aspectRatio >= 1 ? longEdge / aspectRatio : longEdge
  // Solves columns × cell width = rows × cell height for a square sheet. Four cells of 240×135
  // give √(4 × 155 / 240) ≈ 1.6, so 2 columns.
  const square = Math.ceil(Math.sqrt((count * (cellHeight + LABEL_HEIGHT)) / cellWidth))
  const columns = Math.min(count, Math.max(1, square))
  const rows = Math.ceil(count / columns)
  // Gaps and labels keep their size, so they are taken off before the pictures are scaled. For 48
  // cells of 768×432 in 6 columns and 8 rows, the width allows 1496 / 4608 ≈ 0.325 and the height
  // 165 / 432 ≈ 0.382; the smaller wins and gives pictures of 249×140.
  const scale = Math.min(
    1,
    (MAX_SHEET_EDGE - (columns - 1) * GAP) / (columns * cellWidth),
    ((MAX_SHEET_EDGE - (rows - 1) * GAP) / rows - LABEL_HEIGHT) / cellHeight,
  )
  // Rounding down keeps the sum of the cells within the sheet; a very thin picture still gets 1
  // px.
  const imageWidth = Math.max(1, Math.floor(cellWidth * scale))
  const imageHeight = Math.max(1, Math.floor(cellHeight * scale))
  return {
    columns,
    rows,
    imageWidth,
    imageHeight,
    width: columns * imageWidth + (columns - 1) * GAP,
    height: rows * (imageHeight + LABEL_HEIGHT) + (rows - 1) * GAP,
  }
}

/** Row by row, with the label below each picture. */
export function drawGrid(cells: readonly SheetCell[], grid: SheetGrid): OffscreenCanvas {
  // The grid must have been made for at least this many cells, as further ones would fall below
  // the canvas.
  const { columns, imageWidth, imageHeight } = grid
  const { canvas, context } = openSheet(grid, '11px monospace')
  for (const [index, cell] of cells.entries()) {
    const x = (index % columns) * (imageWidth + GAP)
    const y = Math.floor(index / columns) * (imageHeight + LABEL_HEIGHT + GAP)
    context.drawImage(cell.canvas, x, y, imageWidth, imageHeight)
    // The last argument squeezes a long label to the picture's width, so it can't run into the
    // next cell.
    context.fillText(cell.label, x + 4, y + imageHeight + LABEL_HEIGHT / 2, Math.max(1, imageWidth - 8))
  }
  return canvas
}

/** Two to six pictures in up to three columns, each whole and in the middle of its cell. */
export function defaultSheetLayout(cells: readonly SheetCell[]): OffscreenCanvas {
  const columns = Math.min(MAX_COLUMNS, cells.length)
  const heights = cells.map(({ canvas }) => Math.round((canvas.height * COLUMN_WIDTH) / canvas.width))
  // The tallest picture at full column width sets the height of all rows, up to the limit.
  const pictureHeight = Math.min(MAX_PICTURE_HEIGHT, Math.max(...heights))
  const rowHeight = pictureHeight + LABEL_STRIP
  const size = { width: columns * COLUMN_WIDTH, height: Math.ceil(cells.length / columns) * rowHeight }
  const { canvas: sheet, context } = openSheet(size, '12px monospace')
  for (const [index, { canvas, label }] of cells.entries()) {
    const left = (index % columns) * COLUMN_WIDTH
    const top = Math.floor(index / columns) * rowHeight
    // Takes the tighter side, and also enlarges small pictures. One of 1920×1080 in a row 216 high
    // gets min(372 / 1920, 210 / 1080) = 0.19375, so 372×209.
    const scale = Math.min(
      (COLUMN_WIDTH - 2 * PICTURE_MARGIN) / canvas.width,
      (pictureHeight - PICTURE_MARGIN) / canvas.height,
    )
    const width = Math.round(canvas.width * scale)
    const height = Math.round(canvas.height * scale)
    const x = left + Math.round((COLUMN_WIDTH - width) / 2)
    const y = top + Math.round((pictureHeight - height) / 2)
    context.drawImage(canvas, x, y, width, height)
    context.fillText(label, left + 8, top + rowHeight - LABEL_STRIP / 2, COLUMN_WIDTH - 16)
  }
  return sheet
}

/** Evenly from the first frame to the last one before `toFrame`, each once. */
export function spreadFrames(fromFrame: number, toFrame: number, count: number): number[] {
  // An empty range still yields its first frame.
  const last = Math.max(fromFrame, toFrame - 1)
  // A single frame has no step; the check avoids dividing by zero.
  const step = count > 1 ? (last - fromFrame) / (count - 1) : 0
  // Rounding can repeat a frame in a short range, so the result may be shorter than `count`.
  return [...new Set(Array.from({ length: count }, (_, index) => Math.round(fromFrame + index * step)))]
}

/** The cell's number, its frame and its time. */
export function frameLabel(index: number, frame: number, fps: number): string {
  return `${index + 1} · f${frame} · ${(frame / fps).toFixed(2)}s`
}

/**
 * The fill turns white only after the background is painted, ready for labels. Callers give the
 * middle of the label strip as y, which fits the baseline set here.
 */
function openSheet(
  size: Size,
  font: string,
): { canvas: OffscreenCanvas; context: OffscreenCanvasRenderingContext2D } {
  const canvas = new OffscreenCanvas(size.width, size.height)
  const context = context2D(canvas)
  context.fillStyle = BACKGROUND
  context.fillRect(0, 0, size.width, size.height)
  context.fillStyle = '#ffffff'
  context.font = font
  context.textBaseline = 'middle'
  context.imageSmoothingQuality = 'high'
  return { canvas, context }
}
