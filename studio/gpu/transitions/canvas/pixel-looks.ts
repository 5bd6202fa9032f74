/*
 * Computes transitions pixel by pixel on the CPU. A look prepares what a frame's pixels share and
 * returns a painter for single pixels; `pixelCanvas` makes a renderer of it by reading both clips
 * into arrays, calling the painter row by row at pixel centres and drawing the finished image on
 * the frame. Colours travel as four numbers, premultiplied by alpha, in an array that the caller
 * owns and reuses. A painter therefore has to set all four channels at each call, or the previous
 * pixel shows through.
 */
import type { Size } from '@/base/geometry'
import { directionIndexOf, type TransitionValues } from '../look-record'
import { hashAt } from '../noise'
import {
  boxCover,
  type ClipAt,
  cellBounds,
  gridOf,
  mixInto,
  type PaintPixel,
  type PixelFrame,
  pageBurnCanvas,
  staggered,
} from '../tile-grid'
import { transitionParamResolvers, transitionProgressEasing } from '../transition-values'
import { canvasRenderer, clearContextApart } from './canvas-frame'

/** Makes ready what all pixels of a frame share; they look as the shader of the same name gives them. */
type PixelLook<Options> = (frame: PixelFrame, options: Options) => PaintPixel

/**
 * The whole frame is one card that makes half a turn. Direction indices from 2 turn it about its
 * horizontal axis, and odd ones turn it the other way.
 */
export const cardFlipCanvas = pixelCanvas(({ clipAt, width, height, progress, directionIndex }) => {
  const angle = transitionProgressEasing(progress) * Math.PI * turnOf(directionIndex)
  const card = { x: width / 2, y: height / 2, halfWidth: width / 2, halfHeight: height / 2 }
  return turnedCard(clipAt, card, angle, 2.5 * width, directionIndex >= 2)
})

export const blindsCanvas = pixelCanvas(
  ({ clipAt, width, height, progress, directionIndex }, { slats, stagger }) => {
    const crosswise = directionIndex >= 2
    const slat = (crosswise ? height : width) / slats
    // Cards are prepared once per frame, so that sines and cosines are not worked out again for
    // each pixel.
    const cards = Array.from({ length: slats }, (_, index) => {
      const order = directionIndex % 2 === 1 ? slats - 1 - index : index
      // The inner maximum keeps a single slat from dividing by 0. With 5 slats and an odd
      // direction, index 1 gets order 3 and so starts as the one at 0.75 of the way.
      const turned = staggered(progress, order / Math.max(slats - 1, 1), stagger)
      const middle = (index + 0.5) * slat
      const card = crosswise
        ? { x: width / 2, y: middle, halfWidth: width / 2, halfHeight: slat / 2 }
        : { x: middle, y: height / 2, halfWidth: slat / 2, halfHeight: height / 2 }
      return turnedCard(clipAt, card, turned * Math.PI * turnOf(directionIndex), 3 * slat, crosswise)
    })
    // A pixel asks just the card of its own slat, so whatever perspective pushes beyond the slat's
    // borders is cut off. The minimum keeps the index inside the array.
    return (x, y, color) => cards[Math.min(slats - 1, Math.floor((crosswise ? y : x) / slat))]!(x, y, color)
  },
  transitionParamResolvers.blinds,
)

export const staggeredBlocksCanvas = pixelCanvas((frame, { columns, stagger }) => {
  const { width, height, progress, directionIndex } = frame
  const { rows } = gridOf(width, height, columns)
  const isDown = directionIndex >= 2
  // One value per row or per column, since the tiles of such a line open together.
  const opened = Array.from({ length: isDown ? rows : columns }, (_, index) => {
    const along = index / Math.max((isDown ? rows : columns) - 1, 1)
    const t = staggered(progress, directionIndex % 2 === 1 ? 1 - along : along, stagger)
    // Quick at first and slow at the end: 0.5 becomes 0.75, which opens a box of three quarters of
    // the tile's sides about its middle.
    return t * (2 - t)
  })
  return tileFade(frame, columns, (cell, column, row, x, y) => {
    const share = opened[isDown ? row : column]!
    return boxCover(x - cell.x, y - cell.y, cell.halfWidth * share, cell.halfHeight * share)
  })
}, transitionParamResolvers.staggeredBlocks)

export const gridDissolveCanvas = pixelCanvas((frame, { columns, softness }) => {
  // Never 0, as it divides below; a softness of 0 thus becomes an almost hard switch.
  const span = Math.max(softness, 0.001)
  const { rows } = gridOf(frame.width, frame.height, columns)
  const faded = Float64Array.from({ length: columns * rows }, (_, index) => {
    // Starts are spread over what the span leaves, so that even the last tile is done at progress
    // 1. With a softness of 0.2 and a hash of 0.5 a tile starts at 0.4 and is half faded at 0.5.
    const start = hashAt(index % columns, Math.floor(index / columns)) * (1 - span)
    return Math.min(1, Math.max(0, (frame.progress - start) / span))
  })
  return tileFade(frame, columns, (_, column, row) => faded[row * columns + column]!)
}, transitionParamResolvers.gridDissolve)

export const gravityDropCanvas = pixelCanvas((frame, { columns }) => {
  const { clipAt, width } = frame
  const { tiles, reach } = fallingTiles(frame, columns)
  const line = new Float64Array(Math.ceil(width) * 4)
  const sample = new Float64Array(4)
  // Equal to no number, so the first pixel draws its line.
  let drawn = Number.NaN

  // Puts the falling tiles of one line of pixels into `line`, front to back, so that a tile adds
  // only as much as those before it leave visible.
  const drawLine = (y: number) => {
    line.fill(0)
    for (const { home, fallenTo, sin, cos, inner, first, end } of tiles) {
      const dy = y - fallenTo
      // The tile does not touch this line at any angle.
      if (Math.abs(dy) > reach + 0.5) continue
      for (let pixel = first, at = first * 4; pixel < end; pixel++, at += 4) {
        const seen = 1 - line[at + 3]!
        if (seen <= 0.001) continue
        const dx = pixel + 0.5 - home.x
        // Turns the offset back into the tile's own axes, where it is an upright box again.
        const across = cos * dx + sin * dy
        const down = cos * dy - sin * dx
        const cover = boxCover(across, down, home.halfWidth, home.halfHeight)
        if (cover <= 0) continue
        // Reads stay inside the tile, so its smoothed rim does not pick up colour from the
        // neighbours in the clip.
        const x = home.x + within(across, home.halfWidth - inner)
        clipAt(true, x, home.y + within(down, home.halfHeight - inner), sample)
        for (let channel = 0; channel < 4; channel++) line[at + channel]! += sample[channel]! * cover * seen
      }
    }
  }
  return (x, y, color) => {
    // Relies on pixels coming row by row. Another order would give the same picture but compute a
    // line again at each change of `y`.
    if (drawn !== y) drawLine(y)
    drawn = y
    const at = Math.floor(x) * 4
    const seen = 1 - line[at + 3]!
    // Where tiles hide the incoming clip it is not read, and `color` still holds the last pixel;
    // that is why the sum below leaves it out.
    if (seen > 0) clipAt(false, x, y, color)
    for (let channel = 0; channel < 4; channel++)
      color[channel] = line[at + channel]! + (seen > 0 ? color[channel]! * seen : 0)
  }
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
      // Replaces the whole content, so the first clip cannot shine through transparent parts of
      // the second.
      context.globalCompositeOperation = 'copy'
      context.drawImage(picture, 0, 0, width, height)
      return context.getImageData(0, 0, width, height).data
    }
    // Both clips are read through the one context, so this must be finished before the result is
    // put there.
    const clipAt = clipReader(readClip(frame.outgoing), readClip(frame.incoming), frame)
    const directionIndex = directionIndexOf(direction)
    const options = optionsOf?.(frame.properties) as Options
    const paint = look({ clipAt, width, height, progress, directionIndex }, options)

    const image = context.createImageData(width, height)
    const { data } = image
    const color = new Float64Array(4)
    for (let y = 0, at = 0; y < height; y++) {
      for (let x = 0; x < width; x++, at += 4) {
        paint(x + 0.5, y + 0.5, color)
        const alpha = Math.min(1, color[3]!)
        // New image data is transparent already, and the division below needs an alpha above 0.
        if (alpha <= 0) continue
        // Image data holds colours that are not premultiplied: 0.3 at alpha 0.5 is stored as 153.
        const scale = 255 / alpha
        data[at] = color[0]! * scale
        data[at + 1] = color[1]! * scale
        data[at + 2] = color[2]! * scale
        data[at + 3] = alpha * 255
      }
    }
    context.putImageData(image, 0, 0)
    // Unlike `putImageData`, this blends with what the frame's context holds instead of replacing
    // it.
    frame.context.drawImage(context.canvas, 0, 0)
  })
}

/** Between four pixels, as a texture is sampled. */
function clipReader(outgoing: ArrayLike<number>, incoming: ArrayLike<number>, size: Size): ClipAt {
  const { width, height } = size
  return (isOutgoing, x, y, color) => {
    // Cleared before the test, so that places outside the clip come out transparent.
    clear(color)
    if (x < 0 || y < 0 || x > width || y > height) return
    const pixels = isOutgoing ? outgoing : incoming
    // Pixel centres lie at halves: an `x` of 10.75 is 10.25 here, which takes 0.75 of column 10
    // and 0.25 of column 11. The limits repeat the border pixels.
    const column = Math.min(width - 1, Math.max(0, x - 0.5))
    const row = Math.min(height - 1, Math.max(0, y - 0.5))
    const left = Math.floor(column)
    const top = Math.floor(row)
    const across = column - left
    const down = row - top
    const corner = (top * width + left) * 4
    // A read at a pixel centre needs one pixel instead of four, which spares work wherever a clip
    // is not moved.
    if (across < 0.001 && down < 0.001) {
      addPixel(pixels, corner, 1, color)
      return
    }
    // In the last column `across` is 0, and a step to the right would run into the next row.
    const right = across > 0 ? 4 : 0
    const below = down > 0 ? width * 4 : 0
    addPixel(pixels, corner, (1 - across) * (1 - down), color)
    addPixel(pixels, corner + right, across * (1 - down), color)
    addPixel(pixels, corner + below, (1 - across) * down, color)
    addPixel(pixels, corner + below + right, across * down, color)
  }
}

/** Many times faster than `fill` for so few. */
function clear(color: Float64Array): void {
  color[0] = color[1] = color[2] = color[3] = 0
}

function addPixel(pixels: ArrayLike<number>, at: number, weight: number, color: Float64Array): void {
  // Weighting colour by alpha keeps the hidden colour of transparent pixels out of the mixture. An
  // opaque byte of 51 at weight 0.5 adds 0.1.
  const alpha = (pixels[at + 3]! / 255) * weight
  const share = alpha / 255
  color[0]! += pixels[at]! * share
  color[1]! += pixels[at + 1]! * share
  color[2]! += pixels[at + 2]! * share
  color[3]! += alpha
}

/**
 * `x` and `y` are the middle, not a corner.
 */
interface PixelBox {
  x: number
  y: number
  halfWidth: number
  halfHeight: number
}

/** The card of `CARD_TURN_WGSL` with the outgoing clip on its front and the incoming one on its back. */
function turnedCard(
  clipAt: ClipAt,
  card: PixelBox,
  angle: number,
  camera: number,
  crosswise: boolean,
): PaintPixel {
  if (angle === 0) return (x, y, color) => clipAt(true, x, y, color)
  const isBack = Math.abs(angle) >= Math.PI / 2
  // The back is treated as a front turned by half a turn less, so the incoming clip is not
  // mirrored: 0.75 of pi becomes -0.25 of pi.
  const turn = isBack ? angle - Math.PI * Math.sign(angle) : angle
  const [sin, cos] = [Math.sin(turn), Math.cos(turn)]
  // Swapping the axes lets the same formulas turn a card about either one.
  const [halfX, halfY] = crosswise ? [card.halfHeight, card.halfWidth] : [card.halfWidth, card.halfHeight]
  return (x, y, color) => {
    const dx = crosswise ? y - card.y : x - card.x
    const dy = crosswise ? x - card.x : y - card.y
    // Follows the line of sight through the pixel to the turned card. With the camera at 100, a
    // turn of 30 degrees and `dx` 20, this is 76.6 and `across` 26.1. At 0 or below, the line does
    // not meet the card in front of the camera.
    const facing = camera * cos - dx * sin
    clear(color)
    if (Math.abs(cos) < 0.001 || facing <= 0) return
    const across = (dx * camera) / facing
    const depth = camera + across * sin
    const down = (dy * depth) / camera
    // The factor turns a distance on the card into pixels on the screen at this depth. Adding 0.5
    // makes a pixel centred on the edge half covered.
    const coverX = (halfX - Math.abs(across)) * ((camera * camera * cos) / (depth * depth)) + 0.5
    const coverY = ((halfY - Math.abs(down)) * camera) / depth + 0.5
    const cover = Math.min(1, Math.max(0, coverX)) * Math.min(1, Math.max(0, coverY))
    if (cover === 0) return
    const sourceX = card.x + within(crosswise ? down : across, card.halfWidth - 0.5)
    const sourceY = card.y + within(crosswise ? across : down, card.halfHeight - 0.5)
    clipAt(!isBack, sourceX, sourceY, color)
    for (let channel = 0; channel < 4; channel++) color[channel]! *= cover
  }
}

/** Each pixel as far gone over to the incoming clip as its tile tells. */
function tileFade(
  { clipAt, width, height }: PixelFrame,
  columns: number,
  shareOf: (cell: PixelBox, column: number, row: number, x: number, y: number) => number,
): PaintPixel {
  const { rows } = gridOf(width, height, columns)
  // Row by row, the order in which the painter looks them up.
  const cells = Array.from({ length: columns * rows }, (_, index) =>
    cellBox(index % columns, Math.floor(index / columns), { width, height }, columns, rows),
  )
  const incoming = new Float64Array(4)
  return (x, y, color) => {
    const column = Math.floor((x * columns) / width)
    const row = Math.floor((y * rows) / height)
    const share = shareOf(cells[row * columns + column]!, column, row, x, y)
    // A tile that is wholly on one side costs one read; the second clip is read just for true
    // mixtures.
    clipAt(share < 1, x, y, color)
    if (share <= 0 || share >= 1) return
    clipAt(false, x, y, incoming)
    mixInto(color, incoming, share)
  }
}

interface FallingTile {
  home: PixelBox
  fallenTo: number
  sin: number
  cos: number
  /** px that reads keep from its edges. */
  inner: number
  /** The pixels of a line that it can reach. */
  first: number
  end: number
}

/** The front one first, without those that have left the frame. */
function fallingTiles(
  { width, height, progress }: PixelFrame,
  columns: number,
): { tiles: FallingTile[]; reach: number } {
  const { rows } = gridOf(width, height, columns)
  // Half a tile's diagonal with a small margin, so a tile stays within it at any angle.
  const reach = Math.hypot(width / columns / 2 + 0.5, height / rows / 2 + 0.5)
  // The latest release is at 0.6, and in the 0.4 left 0.5 * 12.5 * 0.4 ** 2 is 1: the last tile
  // then falls by exactly `height + reach` and is out of the frame at the end.
  const gravity = 12.5 * (height + reach)
  const tiles: FallingTile[] = []
  for (let row = rows - 1; row >= 0; row--) {
    for (let column = 0; column < columns; column++) {
      // The bottom row lets go first. With 4 rows its tiles start between 0 and 0.126, depending
      // on their hash.
      const release = (0.6 * (rows - 1 - row + 0.8 * hashAt(column, row))) / (rows - 0.2)
      const time = Math.max(progress - release, 0)
      const home = cellBox(column, row, { width, height }, columns, rows)
      const fallenTo = home.y + 0.5 * gravity * time * time
      if (fallenTo - reach - 0.5 > height) continue
      const turn = (hashAt(column + 0.5, row + 0.25) - 0.5) * 1.2 * time
      // Tiles turn but do not move sideways, so their own column and its neighbours bound the
      // pixels to visit.
      const first = cellBounds(Math.max(column - 1, 0), width / columns).low
      const end = cellBounds(Math.min(column + 1, columns - 1), width / columns).high
      tiles.push({
        home,
        fallenTo,
        sin: Math.sin(turn),
        cos: Math.cos(turn),
        inner: time > 0 ? 0.5 : 0,
        first: Math.max(first, Math.floor(home.x - reach)),
        end: Math.min(end, Math.ceil(home.x + reach)),
      })
    }
  }
  return { tiles, reach }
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

function within(offset: number, half: number): number {
  return Math.min(half, Math.max(-half, offset))
}

function turnOf(directionIndex: number): 1 | -1 {
  return directionIndex % 2 === 1 ? -1 : 1
}
