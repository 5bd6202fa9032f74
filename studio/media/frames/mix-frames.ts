/*
 * Mixes two frames of a video into one picture, the weight setting how much the later one counts.
 * `mixVideoFrames` offers the pair to optical flow, then to the mixer, and falls back to the
 * processor when neither gives a picture. On that last way both frames pass through one canvas in
 * turn: each is drawn at the wanted size, freed of its matte colour and read back, and the canvas
 * then takes the mix.
 */
import type { CanvasSettings } from '@/animation/records'
import { type Canvas2D, createRenderCanvasContext } from '@/base/canvas-pool'
import { mapTuple } from '@/base/map-tuple'
import type { VideoFramePass } from '@/gpu/compositing/frame-passes'
import type { OpticalFlowEngine } from '@/gpu/compositing/optical-flow'
import type { DecodedFrame } from '../records'
import { applyMatteColorToRegion, type MediaAlpha } from './draw-media'

/** The ways to mix two frames; the first that is there is taken, and without any the processor mixes. */
export interface MixRoute {
  canvas: Pick<CanvasSettings, 'colorSpace' | 'colorBlending'>
  flow?: OpticalFlowEngine | null
  mixer?: VideoFramePass | null
  alpha?: MediaAlpha
  /** Names the source: its motion is measured once for each pair of frames. */
  source: string
}

/**
 * Two source frames in one, without the matte colour of premultiplied media. Draw it at once: the next call may
 * overwrite it.
 */
export function mixVideoFrames(
  route: MixRoute,
  earlier: DecodedFrame,
  later: DecodedFrame,
  width: number,
  height: number,
  weight: number,
  key: string,
): CanvasImageSource {
  const { canvas, flow, mixer, alpha, source } = route
  // A premultiplied source that names no matte colour counts as matted on black; for other sources
  // it stays undefined and the step is left out.
  const matteColor = alpha?.interpretation === 'premultiplied' ? (alpha.matteColor ?? '#000000') : undefined
  const linear = canvas.colorBlending === 'linear'
  const { colorSpace } = canvas
  const options = { weight, linear, matteColor, colorSpace, halfFloat: linear }
  // A way that returns null or undefined hands the pair on. The source in the key keeps equal keys
  // of two sources apart.
  return (
    flow?.interpolate(earlier, later, { ...options, key: `${source}:${key}` }) ??
    mixer?.mix(earlier, later, options) ??
    mixOnProcessor(earlier, later, { width, height, weight, matteColor, colorSpace })
  )
}

/** Mixes colours by their share of each picture's alpha. */
function blendPremultipliedFrames(earlier: ImageData, later: ImageData, weight: number): ImageData {
  const { width, height, colorSpace } = earlier
  const result = new ImageData(width, height, { colorSpace })
  for (let at = 0; at < result.data.length; at += 4) {
    // At weight 0.25 an opaque 200 over a clear pixel gives shares of 0.75 and 0: alpha becomes
    // 191 and the colour stays 200, where a plain mean would darken it.
    const earlierAlpha = (earlier.data[at + 3]! / 255) * (1 - weight)
    const laterAlpha = (later.data[at + 3]! / 255) * weight
    const alpha = earlierAlpha + laterAlpha
    result.data[at + 3] = Math.round(255 * alpha)
    // Both are clear, so there is nothing to divide by; the new pixel stays at zero.
    if (alpha <= 0) continue
    for (let channel = at; channel < at + 3; channel++) {
      const color = earlier.data[channel]! * earlierAlpha + later.data[channel]! * laterAlpha
      result.data[channel] = Math.round(color / alpha)
    }
  }
  return result
}

function mixOnProcessor(
  earlier: DecodedFrame,
  later: DecodedFrame,
  options: {
    width: number
    height: number
    weight: number
    matteColor?: string
    colorSpace: PredefinedColorSpace
  },
): OffscreenCanvas {
  const { width, height, weight, matteColor, colorSpace } = options
  const canvas = new OffscreenCanvas(width, height)
  const context = createRenderCanvasContext(canvas, { colorSpace })
  // Each read copies the pixels out before the next frame wipes the canvas.
  const [first, second] = mapTuple([earlier, later], (frame) => readPixels(context, frame, matteColor))
  context.putImageData(blendPremultipliedFrames(first, second, weight), 0, 0)
  return canvas
}

function readPixels(context: Canvas2D, frame: DecodedFrame, matteColor: string | undefined): ImageData {
  const { width, height } = context.canvas
  // Without this, the earlier frame would show through clear parts of the later one.
  context.clearRect(0, 0, width, height)
  context.drawImage(frame, 0, 0, width, height)
  if (matteColor) applyMatteColorToRegion(context, { x: 0, y: 0, width, height }, matteColor)
  return context.getImageData(0, 0, width, height)
}
