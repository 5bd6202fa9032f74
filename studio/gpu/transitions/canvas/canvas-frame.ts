import type { Canvas2D, CanvasSettings2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import type { TransitionRenderer } from '../../records'
import type { TransitionValues } from '../look-record'
import { softStep } from '../noise'

type Picture = OffscreenCanvas | HTMLCanvasElement

export interface CanvasFrame extends Size {
  context: Canvas2D
  outgoing: Picture
  incoming: Picture
  /** 0 to 1. */
  progress: number
  /** As the timing gave it: it may pass 0 and 1. */
  timedProgress: number
  direction: string | undefined
  properties: TransitionValues
}

export type LightStop = readonly [stop: number, rgb: string, alpha: number]

/** A renderer around a drawing, which may leave the context in any state. */
export function canvasRenderer(
  draw: (frame: CanvasFrame) => void,
): Required<Pick<TransitionRenderer, 'renderCanvas'>> {
  return {
    renderCanvas(context, outgoing, incoming, timedProgress, direction, size = outgoing, properties = {}) {
      const { width, height } = size
      const progress = Math.min(1, Math.max(0, timedProgress))
      context.save()
      try {
        draw({ context, outgoing, incoming, progress, timedProgress, direction, width, height, properties })
      } finally {
        context.restore()
      }
    },
  }
}

export function fillWith({ context, width, height }: CanvasFrame, picture: Picture, alpha = 1): void {
  context.globalAlpha = alpha
  context.drawImage(picture, 0, 0, width, height)
}

/** About the middle of the frame. */
export function fillScaled(
  { context, width, height }: Pick<CanvasFrame, 'context' | 'width' | 'height'>,
  picture: Picture,
  scale: number,
  alpha: number,
): void {
  context.globalAlpha = alpha
  const left = (width * (1 - scale)) / 2
  const top = (height * (1 - scale)) / 2
  context.drawImage(picture, left, top, width * scale, height * scale)
}

/** Keeps what is drawn in proportion to a gradient that turns softly between two opacities, from `start` on. */
export function keepBySoftEdge(
  { context, width, height }: CanvasFrame,
  gradient: CanvasGradient,
  edge: { start: number; from: number; to: number },
): void {
  for (const place of [0, 0.25, 0.5, 0.75, 1]) {
    const opacity = edge.from + (edge.to - edge.from) * softStep(0, 1, place)
    gradient.addColorStop(edge.start + (1 - edge.start) * place, `rgb(0 0 0 / ${opacity})`)
  }
  context.globalCompositeOperation = 'destination-in'
  context.globalAlpha = 1
  context.fillStyle = gradient
  context.fillRect(0, 0, width, height)
}

/** The opacities at which pictures drawn one over another add up to their weighted average. */
export function averagingOpacity(): (weight: number) => number {
  let total = 0
  return (weight) => {
    total += weight
    return weight > 0 ? weight / total : 0
  }
}

export function fillInside(frame: CanvasFrame, picture: Picture, region: Path2D, alpha = 1): void {
  frame.context.save()
  frame.context.clip(region)
  fillWith(frame, picture, alpha)
  frame.context.restore()
}

export function rectangle(x: number, y: number, width: number, height: number): Path2D {
  const path = new Path2D()
  path.rect(x, y, width, height)
  return path
}

/** Kept until another size or colour format is asked for, or the GPU that holds it goes; one for each that is open. */
const aparts: { context: OffscreenCanvasRenderingContext2D | null; key: string }[] = []
let openAparts = 0

/**
 * Draws on a clear canvas of its own and puts the result over the frame: for mixing the sides without what
 * the frame already holds.
 */
export function drawApart(frame: CanvasFrame, draw: (frame: CanvasFrame) => void): void {
  const context = clearContextApart(frame)
  if (!context) return
  openAparts++
  try {
    draw({ ...frame, context })
  } finally {
    openAparts--
  }
  frame.context.globalAlpha = 1
  frame.context.drawImage(context.canvas, 0, 0)
}

function clearContextApart({
  context,
  width,
  height,
}: CanvasFrame): OffscreenCanvasRenderingContext2D | null {
  // The types of a canvas off the page lack the question.
  const { colorSpace, colorType } = (
    context as CanvasRenderingContext2D
  ).getContextAttributes() as CanvasSettings2D
  const key = `${width}x${height} ${colorSpace} ${colorType}`
  let apart = aparts[openAparts]
  if (apart?.key !== key || apart.context?.isContextLost()) {
    const settings: CanvasSettings2D = { colorSpace, ...(colorType && { colorType }) }
    apart = { context: new OffscreenCanvas(width, height).getContext('2d', settings), key }
    aparts[openAparts] = apart
  }
  apart.context?.reset()
  return apart.context
}
