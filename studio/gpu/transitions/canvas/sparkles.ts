/*
 * Dissolves the outgoing clip with a swarm of sparks. `sparkAt` derives a spark's whole state from
 * its index and the progress, so frames can be drawn in any order and nothing is remembered
 * between them. The sparks then serve three times: they cut holes into the mask that keeps the
 * outgoing clip, tint the incoming clip beneath, and glow over the finished picture.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import { hashAt, softStep } from '../noise'
import { transitionParamResolvers } from '../transition-values'
import {
  type CanvasFrame,
  canvasRenderer,
  drawMasked,
  fillIncoming,
  fillOutgoing,
  type LightStop,
} from './canvas-frame'

/**
 * Angles are in radians and lengths in px; `erased`, `smoke` and `light` are strengths of at most
 * 1.
 */
interface Spark {
  x: number
  y: number
  size: number
  heading: number
  rotation: number
  erased: number
  smoke: number
  light: number
}

/** Drifting sparks eat the outgoing clip away and leave smoke and light. */
export const sparklesCanvas = canvasRenderer((frame) => {
  const { context, width, height, progress, properties } = frame
  const values = transitionParamResolvers.sparkles(properties)
  // At least 35 sparks; a density of 1 gives 46. As indices seed the sparks, a higher density adds
  // new ones without moving the others.
  const count = Math.round(24 + 22 * Math.max(0.5, values.density))
  const sparks = Array.from({ length: count }, (_, index) =>
    sparkAt(
      index + 1,
      progress,
      width,
      height,
      Math.max(0.55, values.sparkleScale),
      Math.max(0.35, values.intensity),
    ),
  ).filter((spark) => spark !== null)

  const keep = ({ context: rest }: CanvasFrame) => {
    // The sparks need not cover the whole frame, so what is left of the outgoing clip fades from
    // 0.74 on and is gone at 1.
    rest.globalAlpha = 1 - softStep(0.74, 1, progress)
    rest.fillRect(0, 0, width, height)
    // From here on fills take away from the mask, so the full rectangle has to be there first.
    rest.globalCompositeOperation = 'destination-out'
    for (const spark of sparks) eraseSpark(rest, spark)
  }
  drawMasked(frame, keep, fillOutgoing, (part) => {
    fillIncoming(part)
    part.context.globalCompositeOperation = 'screen'
    lightUp(part.context, sparks, values.glow, 5.4, [
      [0, '255 245 228', 0.12],
      [0.45, '255 226 184', 0.06],
      [1, '255 214 165', 0],
    ])
  })
  // Set after the clips are drawn, so that this tighter, brighter glow adds to both of them.
  context.globalCompositeOperation = 'lighter'
  lightUp(context, sparks, values.glow, 2.6, [
    [0, '255 252 240', 0.38],
    [0.32, '255 224 170', 0.26],
    [1, '255 210 150', 0],
  ])
})

/** `reach` is in sizes of a spark. */
function lightUp(
  context: Canvas2D,
  sparks: readonly Spark[],
  glow: number,
  reach: number,
  stops: readonly LightStop[],
): void {
  for (const { x, y, size, light } of sparks) {
    // The last stops have an alpha of 0, so the square filled below shows no edges.
    const radius = reach * size
    const gradient = context.createRadialGradient(x, y, 0, x, y, radius)
    for (const [stop, rgb, alpha] of stops)
      gradient.addColorStop(stop, `rgb(${rgb} / ${alpha * light * glow})`)
    context.fillStyle = gradient
    context.fillRect(x - radius, y - radius, 2 * radius, 2 * radius)
  }
}

function sparkAt(
  index: number,
  progress: number,
  width: number,
  height: number,
  scale: number,
  intensity: number,
): Spark | null {
  // The same index and factor give the same number in each frame, which keeps a spark's traits
  // steady; different factors keep the traits independent.
  const random = (factor: number) => hashAt(factor * index, 0)
  const start = Math.min(0.94, 0.04 + 0.72 * random(31.7) + 0.16 * random(7.9))
  // The spark's own progress, from 0 to 1 within 0.14 to 0.32 of the transition.
  const q = Math.min(1, Math.max(0, (progress - start) / (0.14 + 0.18 * random(41.9))))
  // Flares up in the first 0.16 of its life and dies down between 0.3 and 0.95.
  const burn = softStep(0, 0.16, q) * (1 - softStep(0.3, 0.95, q))
  const smoke = softStep(0.06, 0.72, q)
  // Drops sparks that have barely begun. Finished ones stay, since their smoke holds at full
  // strength.
  if (burn <= 0.01 && smoke <= 0.02) return null
  const phase = q * (3.6 + 3.8 * random(5.3)) + random(11.1)
  // Swings between 0.35 and 1, so a burning spark flickers without going out.
  const twinkle = 0.35 + (0.65 * (Math.sin(2 * Math.PI * phase) + 1)) / 2
  const variety = random(19.7) ** 0.55
  const heading = 2 * Math.PI * random(23.3)
  // Sizes are given for a height of 1080 and grow with the frame.
  const unit = height / 1080
  const drift = (10 + 28 * variety) * burn * unit
  const swirl = (3 + 10 * variety) * burn * unit
  const swirlAngle = heading + q * (2.4 + 4.5 * random(29.1)) * Math.PI
  const erased = Math.min(1, burn * twinkle * intensity)
  return {
    x: random(13.1) * width + drift * Math.cos(heading) + swirl * Math.cos(swirlAngle),
    y: random(17.9) * height + drift * Math.sin(heading) + 0.8 * swirl * Math.sin(swirlAngle),
    size: (4 + 34 * variety) * unit * scale * (0.55 + 1.15 * burn),
    heading,
    rotation: heading + q * (2 + 3.5 * variety) * Math.PI,
    erased,
    smoke: Math.min(1, smoke * (0.25 + 0.35 * twinkle) * intensity),
    light: Math.min(1, erased + 0.45 * smoke * (1 - q)),
  }
}

/** The spark, two paler ones behind it, and puffs of smoke around. */
function eraseSpark(context: Canvas2D, spark: Spark): void {
  const { x, y, size, heading, rotation, erased, smoke } = spark
  // Distance behind in sizes, outer and inner radius, delay of the rotation, and strength. The
  // last star trails by 1.55 sizes at 0.22 of the strength.
  for (const [behind, share, inner, lag, alpha] of [
    [0, 1, 0.24, 0, 1],
    [0.9, 0.78, 0.14, 0.45, 0.46],
    [1.55, 0.52, 0.12, 0.7, 0.22],
  ] as const) {
    context.globalAlpha = erased * alpha
    const centreX = x - Math.cos(heading) * behind * size
    const centreY = y - Math.sin(heading) * behind * size
    context.fill(starPath(centreX, centreY, size * share, size * inner, rotation - lag))
  }
  context.globalAlpha = 0.08 * smoke
  for (let puff = 0; puff < 5; puff++) {
    const angle = 2 * Math.PI * hashAt(puff * 7.3, x)
    const distance = size * (1.3 + 2.1 * hashAt(puff * 12.4, x)) * (0.5 + smoke)
    // Without a new path, each fill would erase the earlier puffs again.
    context.beginPath()
    const radius = size * (0.14 + 0.24 * hashAt(puff * 21.2, x)) * (0.55 + smoke)
    context.arc(x + Math.cos(angle) * distance, y + 0.85 * Math.sin(angle) * distance, radius, 0, 2 * Math.PI)
    context.fill()
  }
}

function starPath(x: number, y: number, outer: number, inner: number, rotation: number): Path2D {
  const path = new Path2D()
  // Outer and inner radii alternate every eighth of a turn, which makes four points.
  for (let point = 0; point < 8; point++) {
    const radius = point % 2 === 0 ? outer : inner
    const angle = rotation + (point * Math.PI) / 4
    path.lineTo(x + radius * Math.cos(angle), y + radius * Math.sin(angle))
  }
  path.closePath()
  return path
}
