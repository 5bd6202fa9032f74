/*
 * Draws the dissolves on a 2D canvas. Each renderer mixes both clips inside drawApart, on a clear
 * canvas, so that blend operations meet only the two pictures and not what the frame already
 * holds; the result is then laid over the frame. CROSSFADES gives the plain cases as numbers
 * instead of pixels, and its fade uses the same function as the canvas version.
 */
import { softStep } from '../noise'
import { transitionColor, transitionParamResolvers } from '../transition-values'
import {
  canvasRenderer,
  drawApart,
  fillOutgoing,
  fillScaled,
  fillWith,
  mixIn,
  rectangle,
  scaledPlace,
} from './canvas-frame'

interface Crossfade {
  /** The opacity of the outgoing picture over the incoming one. */
  kept: number
  /** Their sizes about the middle of the frame. */
  outgoing: number
  incoming: number
}

/** Transitions that only lay one picture over the other, at a progress of 0 to 1. */
export const CROSSFADES: Record<string, (progress: number) => Crossfade> = {
  dissolve: (progress) => ({ kept: 1 - progress, outgoing: 1, incoming: 1 }),
  fade,
}

/**
 * Halfway this keeps 0.5 of the outgoing clip at scale 0.98 over the incoming one at 1.02, which
 * settles at exactly 1 at the end.
 */
function fade(progress: number): Crossfade {
  return {
    kept: Math.cos((progress * Math.PI) / 2) ** 2,
    outgoing: 1 - 0.04 * progress,
    incoming: 1.04 - 0.04 * progress,
  }
}

export const dissolveCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    fillWith(apart, apart.outgoing, 1 - apart.progress)
    // The two alphas sum to 1 and are added here, so opaque pictures stay opaque. Drawn normally,
    // they would come to only 0.75 halfway.
    apart.context.globalCompositeOperation = 'lighter'
    fillWith(apart, apart.incoming, apart.progress)
  }),
)

export const additiveDissolveCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    fillWith(apart, apart.outgoing, 1 - softStep(0.3, 1, apart.progress))
    apart.context.globalCompositeOperation = 'lighter'
    // From 0.3 to 0.7 both ramps are under way, so the sum can pass full brightness, where
    // 'lighter' caps it.
    fillWith(apart, apart.incoming, softStep(0, 0.7, apart.progress))
  }),
)

export const blurDissolveCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    const { context, width, height, progress, properties } = apart
    const { blur } = transitionParamResolvers.blurDissolve(properties)
    const radius = Math.sin(progress * Math.PI) * blur * 0.0175 * height
    const drawMixed = () =>
      drawApart(apart, (mixed) => {
        fillOutgoing(mixed)
        mixIn(mixed, mixed.incoming, softStep(0.25, 0.75, progress))
      })
    // Takes effect when drawApart lays the finished mix on this context, so both clips are blurred
    // together, once.
    if (radius > 0) context.filter = `blur(${radius}px)`
    drawMixed()
    // The blur turns clear towards the edges of the frame, where the sharp picture fills it up.
    const rim = rectangle(0, 0, width, height)
    // Under 'evenodd' the inner rectangle cuts a hole: only a rim of three radii stays open to the
    // second, sharp drawing.
    rim.rect(3 * radius, 3 * radius, width - 6 * radius, height - 6 * radius)
    context.filter = 'none'
    context.clip(rim, 'evenodd')
    context.globalCompositeOperation = 'destination-over'
    drawMixed()
  }),
)

export const dipToColorDissolveCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    const { context, progress, width, height, properties } = apart
    const [red, green, blue] = transitionColor(properties.color).map((part) => Math.round(part * 255))
    // The clips are swapped at 0.5, when the colour covers the frame completely.
    fillWith(apart, progress < 0.5 ? apart.outgoing : apart.incoming)
    context.globalAlpha = progress < 0.5 ? softStep(0, 0.5, progress) : 1 - softStep(0.5, 1, progress)
    context.fillStyle = `rgb(${red}, ${green}, ${blue})`
    context.fillRect(0, 0, width, height)
  }),
)

/** The weaker side fades, to black where the other covers it, then the brighter of both shows in each channel. */
export const nonAdditiveDissolveCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    const { context, progress, width, height } = apart
    const [weaker, stronger] =
      progress < 0.5 ? [apart.incoming, apart.outgoing] : [apart.outgoing, apart.incoming]
    fillWith(apart, weaker, 1 - Math.abs(2 * progress - 1))
    context.globalCompositeOperation = 'destination-over'
    drawApart(apart, (shade) => {
      fillWith(shade, stronger)
      // Leaves a black silhouette of the stronger clip, laid beneath the weaker one. Without it,
      // 'lighten' would compare the weaker clip at its full brightness: at progress 0.25 a channel
      // of 200 has to count as 100.
      shade.context.globalCompositeOperation = 'source-in'
      shade.context.fillRect(0, 0, width, height)
    })
    context.globalCompositeOperation = 'lighten'
    fillWith(apart, stronger)
  }),
)

export const smoothCutCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    const { context, progress, properties } = apart
    const sway = Math.sin(Math.PI * progress) * transitionParamResolvers.smoothCut(properties).strength
    const shift = Math.round(4 * sway)
    const shear = 0.012 * sway
    // The clips lean and shift in opposite directions, farthest halfway: at strength 1 by 4 px,
    // plus 0.012 px for each row down.
    context.setTransform(1, 0, -shear, 1, -shift, 0)
    fillWith(apart, apart.outgoing)
    context.setTransform(1, 0, shear, 1, shift, 0)
    mixIn(apart, apart.incoming, softStep(0.22, 0.78, progress))
  }),
)

export const fadeCanvas = canvasRenderer((frame) =>
  drawApart(frame, (apart) => {
    const { kept, outgoing, incoming } = fade(apart.progress)
    fillScaled(apart, apart.incoming, incoming, 1)
    // The place is passed on so that the incoming clip is thinned only under the shrunken outgoing
    // one.
    mixIn(apart, apart.outgoing, kept, scaledPlace(apart, outgoing))
  }),
)
