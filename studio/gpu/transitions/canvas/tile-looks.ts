/*
 * Draws transitions that cut the frame into cards or tiles, on a 2D canvas. The flip and the
 * blinds differ only in the number of cards, camera distance and angles that they hand to
 * drawTurnedCards, which paints the cards one line of pixels at a time. The block, dissolve and
 * drop looks take their cells from the tile grid and work out for each how far it has opened,
 * faded or fallen. Parts of a picture are copied by drawPart, which sets the alpha for each copy
 * itself.
 */
import type { Rect } from '@/base/geometry'
import { directionIndexOf } from '../look-record'
import { hashAt } from '../noise'
import { cellsOf, fallenTiles, staggered } from '../tile-grid'
import { transitionParamResolvers, transitionProgressEasing } from '../transition-values'
import {
  type CanvasFrame,
  canvasRenderer,
  drawApart,
  drawSplit,
  fillIncoming,
  fillOutgoing,
} from './canvas-frame'

// All are drawn apart: where the frame lies in memory, each of their many parts would read a whole clip back.

export const cardFlipCanvas = canvasRenderer((frame) => {
  const angle = transitionProgressEasing(frame.progress) * Math.PI
  drawApart(frame, (apart) =>
    drawTurnedCards(apart, { slats: 1, camera: 2.5 * frame.width, angleOf: () => angle }),
  )
})

export const blindsCanvas = canvasRenderer((frame) => {
  const { width, height, progress, direction, properties } = frame
  const { slats, stagger } = transitionParamResolvers.blinds(properties)
  const directionIndex = directionIndexOf(direction)
  const slat = (directionIndex >= 2 ? height : width) / slats
  const angleOf = (index: number) => {
    // Counts from the side where the direction starts: with 5 slats from the right, index 4 has
    // order 0 and turns first. The divisor below is at least 1, so a single slat doesn't divide by
    // zero.
    const order = directionIndex % 2 === 1 ? slats - 1 - index : index
    return staggered(progress, order / Math.max(slats - 1, 1), stagger) * Math.PI
  }
  drawApart(frame, (apart) => drawTurnedCards(apart, { slats, camera: 3 * slat, angleOf }))
})

export const staggeredBlocksCanvas = canvasRenderer((frame) => {
  const { progress, properties } = frame
  const { columns, stagger } = transitionParamResolvers.staggeredBlocks(properties)
  const directionIndex = directionIndexOf(frame.direction)
  const isDown = directionIndex >= 2
  // One path collects the openings of all cells, so the clips are drawn once and not once for each
  // cell.
  const region = new Path2D()
  for (const { cell, column, row, rows } of cellsOf(frame, columns)) {
    const along = (isDown ? row : column) / Math.max((isDown ? rows : columns) - 1, 1)
    const t = staggered(progress, directionIndex % 2 === 1 ? 1 - along : along, stagger)
    // Opens fast and then slows: at t 0.5 it is 0.75, so a cell 100 pixels wide shows 75, with
    // 12.5 left on either side.
    const opened = t * (2 - t)
    const [width, height] = [cell.width * opened, cell.height * opened]
    region.rect(cell.x + (cell.width - width) / 2, cell.y + (cell.height - height) / 2, width, height)
  }
  drawSplit(frame, region, fillIncoming, fillOutgoing)
})

export const gridDissolveCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    const { columns, softness } = transitionParamResolvers.gridDissolve(apart.properties)
    // Kept above zero because the fade divides by it. Starts are scaled to 1 - span so that the
    // last cell still finishes at progress 1: softness 0.4 and hash 0.5 fade from 0.3 to 0.7.
    const span = Math.max(softness, 0.001)
    // Adds the two shares, so opaque clips at half each give full alpha. Drawn over each other in
    // the usual way they would reach only 0.75.
    apart.context.globalCompositeOperation = 'lighter'
    for (const { cell, column, row } of cellsOf(apart, columns)) {
      const start = hashAt(column, row) * (1 - span)
      const faded = Math.min(1, Math.max(0, (apart.progress - start) / span))
      if (faded < 1) drawPart(apart, apart.outgoing, cell, cell, 1 - faded)
      if (faded > 0) drawPart(apart, apart.incoming, cell, cell, faded)
    }
  }),
)

export const gravityDropCanvas = canvasRenderer((frame) => {
  const { columns } = transitionParamResolvers.gravityDrop(frame.properties)
  // Reversed, so the first tile of the list is painted last and lies on top where tiles overlap.
  const tiles = fallenTiles(frame, columns)
    .reverse()
    .map(({ cell, x, y, turn }) => {
      // The box is centred on the origin, so a tile turns about its own middle, which lands at x
      // and y. DOMMatrix takes degrees, while turn is in radians.
      const place = new DOMMatrix().translate(x, y).rotate((turn * 180) / Math.PI)
      return { cell, place, box: { ...cell, x: -cell.width / 2, y: -cell.height / 2 } }
    })
  // Both passes below go through this, so the holes and the tiles that fill them share the same
  // places.
  const onEachTile =
    (draw: (part: CanvasFrame, tile: (typeof tiles)[number]) => void) => (part: CanvasFrame) => {
      for (const tile of tiles) {
        part.context.setTransform(tile.place)
        draw(part, tile)
      }
    }
  drawApart(frame, (apart) => {
    fillIncoming(apart)
    // The shapes of the tiles are first cut out of the incoming clip, then the tiles are added
    // into the holes. A pixel that a tile covers by 0.3 keeps 0.7 of the incoming clip, so no seam
    // shows at slanted edges.
    apart.context.globalCompositeOperation = 'destination-out'
    drawApart(
      apart,
      onEachTile(({ context }, { box }) => context.fillRect(box.x, box.y, box.width, box.height)),
    )
    apart.context.globalCompositeOperation = 'lighter'
    drawApart(
      apart,
      onEachTile((part, { cell, box }) => drawPart(part, part.outgoing, cell, box)),
    )
  })
})

/**
 * The cards of `CARD_TURN_WGSL` side by side, with the outgoing clip on their fronts and the incoming one on their
 * backs. Seen from the camera, each line of pixels along the axis is a line of the clip, made longer or shorter.
 */
function drawTurnedCards(
  frame: CanvasFrame,
  { slats, camera, angleOf }: { slats: number; camera: number; angleOf: (index: number) => number },
): void {
  const { width, height } = frame
  const directionIndex = directionIndexOf(frame.direction)
  const crosswise = directionIndex >= 2
  const [length, breadth] = crosswise ? [height, width] : [width, height]
  const half = length / slats / 2
  const boxOf = (start: number, extent: number, size: number): Rect => {
    const side = (breadth - size) / 2
    return crosswise
      ? { x: side, y: start, width: size, height: extent }
      : { x: start, y: side, width: extent, height: size }
  }
  for (let place = 0; place < length; place++) {
    // The limit keeps rounding at the far edge from naming a card beyond the last.
    const index = Math.min(slats - 1, Math.floor((place + 0.5) / (half * 2)))
    const angle = angleOf(index) * (directionIndex % 2 === 1 ? -1 : 1)
    const isBack = Math.abs(angle) >= Math.PI / 2
    // Takes off half a turn so that the back reads the right way round: 135 degrees becomes -45,
    // and a full 180 lies flat at 0.
    const turn = isBack ? angle - Math.PI * Math.sign(angle) : angle
    const [sin, cos] = [Math.sin(turn), Math.cos(turn)]
    const middle = (index * 2 + 1) * half
    const offset = place + 0.5 - middle
    const facing = camera * cos - offset * sin
    // Skips lines where the card is edge-on or the line of sight doesn't meet it ahead of the
    // camera; the division below relies on facing being positive.
    if (Math.abs(cos) < 0.001 || facing <= 0) continue
    // Goes back from the screen to the card. With camera 1000, a turn of 60 degrees and offset
    // 100, facing is 413, across 242 and depth 1.21, so the line is drawn at 0.83 of its breadth.
    const across = (offset * camera) / facing
    const depth = 1 + (across * sin) / camera
    // The distance to the card's edge, turned into screen pixels, plus a half: full from half a
    // pixel inside, nothing from half a pixel outside. An unturned card skips this, so its edges
    // stay whole.
    const cover = angle === 0 ? 1 : ((half - Math.abs(across)) * cos) / (depth * depth) + 0.5
    if (cover <= 0) continue
    // Stays half a pixel within the card, so the line read never belongs to its neighbour.
    const source = middle + Math.min(half - 0.5, Math.max(0.5 - half, across))
    const picture = isBack ? frame.incoming : frame.outgoing
    const line = boxOf(source - 0.5, 1, breadth)
    drawPart(frame, picture, line, boxOf(place, 1, breadth / depth), Math.min(1, cover))
  }
}

/** Both boxes in pixels of the frame, whatever the size of the picture. */
function drawPart(
  { context, width, height }: CanvasFrame,
  picture: CanvasFrame['outgoing'],
  from: Rect,
  to: Rect,
  alpha = 1,
): void {
  const [scaleX, scaleY] = [picture.width / width, picture.height / height]
  context.globalAlpha = alpha
  context.drawImage(
    picture,
    ...([from.x * scaleX, from.y * scaleY, from.width * scaleX, from.height * scaleY] as const),
    ...([to.x, to.y, to.width, to.height] as const),
  )
}
