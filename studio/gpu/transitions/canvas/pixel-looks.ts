import type { Size } from '@/base/geometry'
import { directionIndexOf, type TransitionValues } from '../look-record'
import { hashAt } from '../noise'
import {
  boxCover,
  type ClipAt,
  cellBounds,
  gridOf,
  mixRgba,
  pageBurnCanvas,
  type Rgba,
  staggered,
} from '../tile-grid'
import { transitionParamResolvers, transitionProgressEasing } from '../transition-values'
import { canvasRenderer, clearContextApart } from './canvas-frame'

/** The colour of one pixel, as the shader of the same name gives it. */
type PixelLook<Options> = (
  clipAt: ClipAt,
  x: number,
  y: number,
  size: Size,
  progress: number,
  directionIndex: number,
  options: Options,
) => Rgba

const CLEAR: Rgba = [0, 0, 0, 0]

export const cardFlipCanvas = pixelCanvas((clipAt, x, y, { width, height }, progress, directionIndex) => {
  const angle = transitionProgressEasing(progress) * Math.PI * turnOf(directionIndex)
  const card = { x: width / 2, y: height / 2, halfWidth: width / 2, halfHeight: height / 2 }
  return turnedCard(clipAt, x, y, card, angle, 2.5 * width, directionIndex >= 2)
})

export const blindsCanvas = pixelCanvas(
  (clipAt, x, y, { width, height }, progress, directionIndex, options) => {
    const { slats, stagger } = options
    const crosswise = directionIndex >= 2
    const slat = (crosswise ? height : width) / slats
    const index = Math.floor((crosswise ? y : x) / slat)
    const order = directionIndex % 2 === 1 ? slats - 1 - index : index
    const turned = staggered(progress, order / Math.max(slats - 1, 1), stagger)
    const middle = (index + 0.5) * slat
    const card = crosswise
      ? { x: width / 2, y: middle, halfWidth: width / 2, halfHeight: slat / 2 }
      : { x: middle, y: height / 2, halfWidth: slat / 2, halfHeight: height / 2 }
    return turnedCard(clipAt, x, y, card, turned * Math.PI * turnOf(directionIndex), 3 * slat, crosswise)
  },
  transitionParamResolvers.blinds,
)

export const staggeredBlocksCanvas = pixelCanvas(
  (clipAt, x, y, size, progress, directionIndex, { columns, stagger }) => {
    const cell = cellAt(x, y, size, columns)
    const along =
      directionIndex >= 2 ? cell.row / Math.max(cell.rows - 1, 1) : cell.column / Math.max(columns - 1, 1)
    const t = staggered(progress, directionIndex % 2 === 1 ? 1 - along : along, stagger)
    const opened = t * (2 - t)
    const cover = boxCover(x - cell.x, y - cell.y, cell.halfWidth * opened, cell.halfHeight * opened)
    return mixRgba(clipAt(true, x, y), clipAt(false, x, y), cover)
  },
  transitionParamResolvers.staggeredBlocks,
)

export const gridDissolveCanvas = pixelCanvas((clipAt, x, y, size, progress, _, { columns, softness }) => {
  const { column, row } = cellAt(x, y, size, columns)
  const span = Math.max(softness, 0.001)
  const faded = Math.min(1, Math.max(0, (progress - hashAt(column, row) * (1 - span)) / span))
  return mixRgba(clipAt(true, x, y), clipAt(false, x, y), faded)
}, transitionParamResolvers.gridDissolve)

export const gravityDropCanvas = pixelCanvas((clipAt, x, y, size, progress, _, { columns }) => {
  const { column, rows } = cellAt(x, y, size, columns)
  const reach = Math.hypot(size.width / columns / 2 + 0.5, size.height / rows / 2 + 0.5)
  const gravity = 12.5 * (size.height + reach)
  let front = CLEAR
  for (let row = rows - 1; row >= 0 && front[3] < 0.999; row--) {
    for (let tile = Math.max(column - 1, 0); tile <= Math.min(column + 1, columns - 1); tile++) {
      const release = (0.6 * (rows - 1 - row + 0.8 * hashAt(tile, row))) / (rows - 0.2)
      const time = Math.max(progress - release, 0)
      const home = cellBox(tile, row, size, columns, rows)
      const dx = x - home.x
      const dy = y - home.y - 0.5 * gravity * time * time
      if (Math.abs(dy) > reach + 0.5) continue
      const turn = (hashAt(tile + 0.5, row + 0.25) - 0.5) * 1.2 * time
      const across = Math.cos(turn) * dx + Math.sin(turn) * dy
      const down = Math.cos(turn) * dy - Math.sin(turn) * dx
      const cover = boxCover(across, down, home.halfWidth, home.halfHeight)
      if (cover <= 0) continue
      const inner = time > 0 ? 0.5 : 0
      const color = clipAt(
        true,
        home.x + within(across, home.halfWidth - inner),
        home.y + within(down, home.halfHeight - inner),
      )
      front = over(front, scaled(color, cover))
    }
  }
  return over(front, clipAt(false, x, y))
}, transitionParamResolvers.gravityDrop)

export const pageBurnCanvasRenderer = pixelCanvas(pageBurnCanvas)

function pixelCanvas<Options = undefined>(
  look: PixelLook<Options>,
  optionsOf?: (values: TransitionValues) => Options,
) {
  return canvasRenderer((frame) => {
    const context = clearContextApart(frame)
    if (!context) return
    const { width, height, progress, direction } = frame
    const readClip = (picture: CanvasImageSource) => {
      context.globalCompositeOperation = 'copy'
      context.drawImage(picture, 0, 0, width, height)
      return context.getImageData(0, 0, width, height).data
    }
    const outgoing = readClip(frame.outgoing)
    const incoming = readClip(frame.incoming)
    const clipAt: ClipAt = (isOutgoing, x, y) => colorAt(isOutgoing ? outgoing : incoming, frame, x, y)
    const directionIndex = directionIndexOf(direction)
    const options = optionsOf?.(frame.properties) as Options

    const image = context.createImageData(width, height)
    for (let y = 0, at = 0; y < height; y++) {
      for (let x = 0; x < width; x++, at += 4) {
        const color = look(clipAt, x + 0.5, y + 0.5, frame, progress, directionIndex, options)
        const alpha = Math.min(1, color[3])
        if (alpha <= 0) continue
        for (let channel = 0; channel < 3; channel++)
          image.data[at + channel] = (color[channel]! / alpha) * 255
        image.data[at + 3] = alpha * 255
      }
    }
    context.putImageData(image, 0, 0)
    frame.context.drawImage(context.canvas, 0, 0)
  })
}

/** Between four pixels, as a texture is sampled. */
function colorAt(pixels: ArrayLike<number>, { width, height }: Size, x: number, y: number): Rgba {
  if (x < 0 || y < 0 || x > width || y > height) return CLEAR
  const column = Math.min(width - 1, Math.max(0, x - 0.5))
  const row = Math.min(height - 1, Math.max(0, y - 0.5))
  const left = Math.floor(column)
  const top = Math.floor(row)
  const across = column - left
  const down = row - top
  const upper = premultipliedAt(pixels, (top * width + left) * 4)
  if (across < 0.001 && down < 0.001) return upper
  const right = across > 0 ? 4 : 0
  const below = down > 0 ? width * 4 : 0
  const corner = (top * width + left) * 4
  return mixRgba(
    mixRgba(upper, premultipliedAt(pixels, corner + right), across),
    mixRgba(premultipliedAt(pixels, corner + below), premultipliedAt(pixels, corner + below + right), across),
    down,
  )
}

function premultipliedAt(pixels: ArrayLike<number>, at: number): Rgba {
  const alpha = pixels[at + 3]! / 255
  const share = alpha / 255
  return [pixels[at]! * share, pixels[at + 1]! * share, pixels[at + 2]! * share, alpha]
}

interface PixelBox {
  x: number
  y: number
  halfWidth: number
  halfHeight: number
}

/** The card of `CARD_TURN_WGSL` with the outgoing clip on its front and the incoming one on its back. */
function turnedCard(
  clipAt: ClipAt,
  x: number,
  y: number,
  card: PixelBox,
  angle: number,
  camera: number,
  crosswise: boolean,
): Rgba {
  if (angle === 0) return clipAt(true, x, y)
  const isBack = Math.abs(angle) >= Math.PI / 2
  const turn = isBack ? angle - Math.PI * Math.sign(angle) : angle
  const [dx, dy] = crosswise ? [y - card.y, x - card.x] : [x - card.x, y - card.y]
  const [halfX, halfY] = crosswise ? [card.halfHeight, card.halfWidth] : [card.halfWidth, card.halfHeight]
  const facing = camera * Math.cos(turn) - dx * Math.sin(turn)
  if (Math.abs(Math.cos(turn)) < 0.001 || facing <= 0) return CLEAR
  const across = (dx * camera) / facing
  const depth = camera + across * Math.sin(turn)
  const down = (dy * depth) / camera
  const coverX = (halfX - Math.abs(across)) * ((camera * camera * Math.cos(turn)) / (depth * depth)) + 0.5
  const coverY = ((halfY - Math.abs(down)) * camera) / depth + 0.5
  const cover = Math.min(1, Math.max(0, coverX)) * Math.min(1, Math.max(0, coverY))
  if (cover === 0) return CLEAR
  const [sourceX, sourceY] = crosswise ? [down, across] : [across, down]
  const color = clipAt(
    !isBack,
    card.x + within(sourceX, card.halfWidth - 0.5),
    card.y + within(sourceY, card.halfHeight - 0.5),
  )
  return scaled(color, cover)
}

function cellAt(x: number, y: number, size: Size, columns: number) {
  const { rows } = gridOf(size.width, size.height, columns)
  const column = Math.floor((x * columns) / size.width)
  const row = Math.floor((y * rows) / size.height)
  return { column, row, rows, ...cellBox(column, row, size, columns, rows) }
}

function cellBox(column: number, row: number, size: Size, columns: number, rows: number): PixelBox {
  const across = cellBounds(column, size.width / columns)
  const down = cellBounds(row, size.height / rows)
  return {
    x: (across.low + across.high) / 2,
    y: (down.low + down.high) / 2,
    halfWidth: (across.high - across.low) / 2,
    halfHeight: (down.high - down.low) / 2,
  }
}

function over(front: Rgba, back: Rgba): Rgba {
  const seen = 1 - front[3]
  return [
    front[0] + back[0] * seen,
    front[1] + back[1] * seen,
    front[2] + back[2] * seen,
    front[3] + back[3] * seen,
  ]
}

function scaled(color: Rgba, share: number): Rgba {
  return [color[0] * share, color[1] * share, color[2] * share, color[3] * share]
}

function within(offset: number, half: number): number {
  return Math.min(half, Math.max(-half, offset))
}

function turnOf(directionIndex: number): 1 | -1 {
  return directionIndex % 2 === 1 ? -1 : 1
}
