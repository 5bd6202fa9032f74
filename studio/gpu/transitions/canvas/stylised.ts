/*
 * Draws transition looks on a 2D canvas by turning the frame's progress into shifts, scales and
 * shares, and composing the two clips from them. Most looks compose inside drawApart, on the frame
 * handed to the callback; the gradient front goes through drawMasked instead. Some then add light
 * to the outer frame, which has to come after the clips because it is screened over what is
 * already there. Alpha and blend mode stay set on a context from one draw to the next, so the
 * light fills set both first.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import { directionIndexOf } from '../look-record'
import { hashAt, softStep } from '../noise'
import { pixelBlockAt, transitionParamResolvers } from '../transition-values'
import {
  addSoftEdge,
  averagingShare,
  type CanvasFrame,
  canvasRenderer,
  drawApart,
  drawMasked,
  fillIncoming,
  fillOutgoing,
  fillScaled,
  type LightStop,
  mixIn,
  rectangle,
  scaledPlace,
} from './canvas-frame'

/** Plainer relatives of the GPU's looks, made of whole pictures, gradients and blend modes. */

export const glitchCanvas = canvasRenderer((frame) => {
  const { width, height, progress, properties } = frame
  const { intensity, blockSize } = transitionParamResolvers.glitch(properties)
  // Rises over the first fifth of the transition and falls over the last, so rows shift most in
  // between.
  const strength = softStep(0, 0.2, progress) * (1 - softStep(0.8, 1, progress)) * intensity
  // The floor holds a hash still for a while and then lets it jump: with 8 steps, progress 0.3
  // gives 2 until 0.375. Rounding the scale to 32 bits matches the shader's f32 arithmetic, which
  // the hashes have to repeat exactly.
  const rowHash = (row: number, scale: number, steps: number) =>
    hashAt(row * Math.fround(scale), Math.floor(steps * progress))
  const slice = Math.max(2, 0.3 * blockSize)
  drawApart(frame, (apart) => {
    // With a blockSize of 20, a slice is 6 pixels high, the coarse shift is shared by 40 pixels
    // and the change of clip by 28. Each is looked up at the slice's middle, so a whole slice gets
    // one answer.
    for (let top = 0; top < height; top += slice) {
      const middle = top + slice / 2
      const row = Math.floor(middle / slice)
      const block = Math.floor(middle / (2 * blockSize))
      let shift = 0
      // Strength lowers the threshold from 0.55 to 0.2, so more blocks move as it grows. For a
      // hash from 0 to 1 this shift stays within 0.09 of the width either way, and the finer one
      // below adds up to 0.05.
      if (rowHash(block, 17.3, 8) >= 0.55 - 0.35 * strength) shift += (rowHash(block, 31.7, 10) - 0.5) * 0.18
      if (rowHash(row, 53.1, 12) >= 0.65 - 0.25 * strength) shift += (rowHash(row, 71.3, 14) - 0.5) * 0.1
      // For a hash from 0 to 1 the start lies between 0.15 and 0.85. With 0.12 to either side, a
      // band changes clips between progress 0.03 and 0.97, so none is caught halfway at the ends.
      const start = 0.7 * rowHash(Math.floor(middle / (1.4 * blockSize)), 7.3, 6) + 0.15
      const share = softStep(start - 0.12, start + 0.12, progress)
      // Clips intersect and can't be widened again, so without the restore after each slice the
      // second one would have nothing left to draw in.
      apart.context.save()
      apart.context.clip(rectangle(0, top, width, slice))
      // What a shift leaves bare shows the row in its place.
      for (const x of shift ? [0, -shift * strength * width] : [0]) {
        if (share < 1) mixIn(apart, apart.outgoing, 1, [x, 0, width, height])
        if (share > 0) mixIn(apart, apart.incoming, share, [x, 0, width, height])
      }
      apart.context.restore()
    }
  })
})

/**
 * Both clips are drawn tiny into the top left corner, one pixel for each block, mixed there, and
 * the corner is then enlarged to the whole frame. A width of 1920 with blocks of 50 gives 39
 * columns, each about 49 pixels wide after the stretch.
 */
export const pixelateCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    const { context, width, height, progress, properties } = apart
    const { block, crossfade } = pixelBlockAt(progress, properties)
    const columns = Math.ceil(width / block)
    const rows = Math.ceil(height / block)
    // Needed for the enlargement, which would otherwise blur the blocks into each other.
    context.imageSmoothingEnabled = false
    context.drawImage(apart.outgoing, 0, 0, columns, rows)
    mixIn(apart, apart.incoming, crossfade, [0, 0, columns, rows])
    context.globalAlpha = 1
    // Replaces all that the canvas holds, so the tiny picture doesn't show through where the clips
    // are transparent. A canvas may be drawn onto itself: the source is read as it was before the
    // draw.
    context.globalCompositeOperation = 'copy'
    context.drawImage(context.canvas, 0, 0, columns, rows, 0, 0, width, height)
  }),
)

/** A soft front without the fringes. */
export const chromaticCanvas = canvasRenderer((frame) => {
  const { context, width, height, progress } = frame
  const [startX, startY, endX, endY] = sweepLine(frame)
  // Shares below 0 or above 1 give points beyond the frame, which the front needs to leave it
  // entirely.
  const at = (share: number) => [startX + (endX - startX) * share, startY + (endY - startY) * share] as const
  // At progress 0.5 the soft edge spans 0.5 to 0.8 of the way; at 1 it starts at 1.15, past the
  // far edge.
  const middle = 1.3 * progress
  const front = addSoftEdge(context.createLinearGradient(...at(middle - 0.15), ...at(middle + 0.15)))
  const keep = (part: CanvasFrame) => {
    part.context.fillStyle = front
    part.context.fillRect(0, 0, width, height)
  }
  drawMasked(frame, keep, fillOutgoing, fillIncoming)
})

export const radialBlurCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    const { context, width, height, progress, properties } = apart
    const { blurStrength, spin } = transitionParamResolvers.radialBlur(properties)
    const swell = Math.sin(progress * Math.PI)
    // Near both ends the copies would almost coincide, so a single read does.
    const reads = swell > 0.01 ? 12 : 1
    const crossfade = softStep(0.3, 0.7, progress)
    // One averager serves the whole loop. The two weights of a read add up to 1, so each read
    // counts the same whatever the crossfade.
    const shareOf = averagingShare()
    for (let read = 0; read < reads; read++) {
      // Runs from -0.5 to 0.5 over the 12 reads, turning the copies evenly to both sides. A single
      // read takes 0, which also avoids dividing by zero.
      const t = reads > 1 ? read / (reads - 1) - 0.5 : 0
      // Replaces the matrix of the previous read; rotate and translate alone would pile up from
      // copy to copy.
      context.setTransform(1, 0, 0, 1, width / 2, height / 2)
      context.rotate(t * swell * spin * 0.05)
      context.translate(-width / 2, -height / 2)
      // Half is added to t so that scales run from 1 upwards: a copy below 1 would leave the
      // frame's edges bare.
      const place = scaledPlace(apart, 1 + (t + 0.5) * swell * blurStrength * 0.15)
      mixIn(apart, apart.outgoing, shareOf(1 - crossfade), place)
      mixIn(apart, apart.incoming, shareOf(crossfade), place)
    }
  }),
)

export const liquidDistortCanvas = canvasRenderer((frame) => {
  const { width, height, progress } = frame
  const swell = Math.sin(progress * Math.PI)
  // In pixels, at most 5. At progress 0.5 it is about -2.9, which puts the incoming clip at (-2.9,
  // 1.0) and the outgoing one at (1.9, -0.7).
  const sway = Math.sin(2.4 * Math.PI * progress) * swell * 5
  crossFade(frame, [sway, -0.35 * sway], [-0.65 * sway, 0.25 * sway])
  if (swell <= 0.08) return
  const shine = frame.context.createLinearGradient(0, 0, width, height)
  addLight(frame, shine, swell, [
    [0, '180 225 255', 0.12],
    [0.5, '255 255 255', 0.08],
    [1, '180 225 255', 0],
  ])
})

export const lensWarpZoomCanvas = canvasRenderer((frame) => {
  const { width, height, progress } = frame
  const swell = Math.sin(progress * Math.PI)
  drawApart(frame, (apart) => {
    // Both clips grow or shrink about one another: at progress 0.5 the incoming one is at 1.11 and
    // the outgoing one at 1.12, so they nearly match in size while they mix.
    fillScaled(apart, apart.incoming, 1.18 - 0.18 * progress + 0.02 * swell, 1)
    const place = scaledPlace(apart, 1 + 0.18 * progress + 0.03 * swell)
    mixIn(apart, apart.outgoing, 1 - softStep(0, 1, progress), place)
  })
  if (swell <= 0.08) return
  const radius = Math.min(width, height) * (0.22 + 0.18 * progress)
  addLight(frame, radialGradient(frame.context, width / 2, height / 2, 0.35 * radius, radius), swell, [
    [0, '255 255 255', 0.12],
    [0.55, '190 225 255', 0.08],
    [1, '190 225 255', 0],
  ])
})

export const lightLeakBurnCanvas = canvasRenderer((frame) => {
  const { width, height, progress } = frame
  const swell = Math.sin(progress * Math.PI)
  crossFade(frame, [0, 0], [0, 0])
  if (swell <= 0.06) return
  const [startX, startY, endX, endY] = sweepLine(frame)
  // Only one axis of the sweep moves; the other stays centred. From the left in a 1920 by 1080
  // frame, progress 0.25 puts the glow at (480, 540).
  const x = startX === endX ? width / 2 : startX + (endX - startX) * progress
  const y = startY === endY ? height / 2 : startY + (endY - startY) * progress
  const radius = Math.max(width, height) * (0.28 + 0.22 * swell)
  addLight(frame, radialGradient(frame.context, x, y, 0, radius), swell, [
    [0, '255 250 220', 0.42],
    [0.32, '255 150 70', 0.28],
    [1, '255 105 35', 0],
  ])
})

export const filmGateSlipCanvas = canvasRenderer((frame) => {
  const { context, width, height, progress } = frame
  const swell = Math.sin(progress * Math.PI)
  // The hash changes 18 times over the transition, so the picture jerks instead of gliding. For
  // hashes from 0 to 1 the jump is at most 4 pixels either way.
  const jump = 8 * (hashAt(Math.floor(18 * progress) * 17.3, 0) - 0.5) * swell
  // Negative in the first half, zero in the middle, positive after it. At progress 0.25 and height
  // 1080 it is about -15, so the outgoing clip sits 15 pixels higher and the incoming one 8 lower.
  const slip = (progress - 0.5) * swell * height * 0.08
  crossFade(frame, [-0.5 * jump, -0.55 * slip], [jump, slip])
  if (swell <= 0.08) return
  context.globalAlpha = 1
  context.globalCompositeOperation = 'screen'
  context.fillStyle = `rgb(255 245 220 / ${0.08 * swell})`
  context.fillRect(0, 0, width, height)
  context.fillStyle = `rgb(255 255 255 / ${0.14 * swell})`
  context.fillRect(0, 0, width, 0.045 * height)
  context.fillRect(0, 0.955 * height, width, 0.045 * height)
})

/** Each clip a little out of place; at the edges the incoming one fills the frame. */
function crossFade(
  frame: CanvasFrame,
  incomingOffset: readonly [x: number, y: number],
  outgoingOffset: readonly [x: number, y: number],
): void {
  const { width, height, progress } = frame
  drawApart(frame, (apart) => {
    fillIncoming(apart)
    mixIn(apart, apart.incoming, 1, [...incomingOffset, width, height])
    mixIn(apart, apart.outgoing, 1 - softStep(0, 1, progress), [...outgoingOffset, width, height])
  })
}

/**
 * Adds its stops to the gradient it is given, so each call needs a fresh one. Strength scales the
 * alphas alone, and screening can lighten the picture but never darken it.
 */
function addLight(
  { context, width, height }: CanvasFrame,
  gradient: CanvasGradient,
  strength: number,
  stops: readonly LightStop[],
): void {
  for (const [stop, rgb, alpha] of stops) gradient.addColorStop(stop, `rgb(${rgb} / ${alpha * strength})`)
  context.globalAlpha = 1
  context.globalCompositeOperation = 'screen'
  context.fillStyle = gradient
  context.fillRect(0, 0, width, height)
}

/**
 * Both circles share a centre, so everything within the inner one takes the colour of the first
 * stop.
 */
function radialGradient(
  context: Canvas2D,
  x: number,
  y: number,
  inner: number,
  outer: number,
): CanvasGradient {
  return context.createRadialGradient(x, y, inner, x, y, outer)
}

/** From the edge where the direction starts to the other. */
function sweepLine({ width, height, direction }: CanvasFrame): readonly [number, number, number, number] {
  // The rows follow the order of LOOK_DIRECTIONS. An unknown or absent direction counts as 0, so
  // the lookup finds a row.
  return (
    [
      [0, 0, width, 0],
      [width, 0, 0, 0],
      [0, 0, 0, height],
      [0, height, 0, 0],
    ] as const
  )[directionIndexOf(direction)]!
}
