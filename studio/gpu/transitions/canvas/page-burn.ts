/*
 * Burns the outgoing clip away along a ragged line with the incoming one behind it. For each frame
 * `burnMasks` computes three small images, for charring, embers and opening, which
 * `pageBurnCanvas` then stretches over the clips. The order of its steps matters, because each
 * composite mode acts on what has been drawn before.
 */
import { directionIndexOf } from '../look-record'
import { fractalNoiseLine, softStep } from '../noise'
import { type CanvasFrame, canvasRenderer, drawApart, fillWith } from './canvas-frame'

/** Of the frame, on either side of the line that burns. */
const BAND = 0.06
const EMBER = [255, 140, 38]
/** px; the edge is soft enough to be enlarged. */
const MASK_WIDTH = 480

/** The clips are never read, only covered with masks: reading them takes longer than all the rest. */
export const pageBurnCanvas = canvasRenderer((frame) => {
  const masks = burnMasks(frame)
  drawApart(frame, (apart) => {
    const { context } = apart
    fillWith(apart, apart.outgoing)
    context.globalCompositeOperation = 'source-atop'
    fillWith(apart, masks.charred)
    context.globalCompositeOperation = 'source-over'
    fillWith(apart, masks.embers)
    context.globalCompositeOperation = 'destination-out'
    fillWith(apart, masks.opened)
    // Adding fits here: one clip was weakened by the same mask that cuts the other, so their
    // shares sum to 1 along the soft edge.
    context.globalCompositeOperation = 'lighter'
    drawApart(apart, (opened) => {
      fillWith(opened, opened.incoming)
      opened.context.globalCompositeOperation = 'destination-in'
      fillWith(opened, masks.opened)
    })
  })
})

function burnMasks({ width, height, progress, direction }: CanvasFrame) {
  const scale = Math.min(1, MASK_WIDTH / width)
  const columns = Math.max(1, Math.round(width * scale))
  const rows = Math.max(1, Math.round(height * scale))
  const charred = new ImageData(columns, rows)
  const embers = new ImageData(columns, rows)
  const opened = new ImageData(columns, rows)
  const directionIndex = directionIndexOf(direction)
  const ragged = new Float64Array(columns)
  // `at` points at alpha bytes; charring and opening leave their colour black.
  for (let row = 0, at = 3; row < rows; row++) {
    const y = (row + 0.5) / rows
    fractalNoiseLine(y * 5, (5 * width) / height / columns, ragged)
    for (let column = 0; column < columns; column++, at += 4) {
      const along = directionIndex >= 2 ? y : (column + 0.5) / columns
      const place = directionIndex % 2 === 1 ? 1 - along : along
      // The extra two bands let the line start before the frame and end beyond it. At progress
      // 0.5, place 0.4 and noise 0.6 the ragged place is 0.47, and 0.56 - 0.06 - 0.47 gives 0.03,
      // half a band past the line.
      const burning = progress * (1 + 2 * BAND) - BAND - (place + (ragged[column]! - place) * 0.35)
      // Not reached yet: new image data is transparent.
      if (burning <= -BAND) continue
      charred.data[at] = 229.5 * softStep(-BAND, 0, burning)
      embers.data.set(EMBER, at - 3)
      embers.data[at] = 255 * softStep(0, 0.3, burning / BAND)
      opened.data[at] = 255 * softStep(0.3, 1, burning / BAND)
    }
  }
  return { charred: canvasOf(charred), embers: canvasOf(embers), opened: canvasOf(opened) }
}

function canvasOf(mask: ImageData): OffscreenCanvas {
  const canvas = new OffscreenCanvas(mask.width, mask.height)
  canvas.getContext('2d')?.putImageData(mask, 0, 0)
  return canvas
}
