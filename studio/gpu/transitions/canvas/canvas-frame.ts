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

type Place = readonly [x: number, y: number, width: number, height: number]

/** The frame made larger or smaller about its middle. */
export function scaledPlace({ width, height }: Size, scale: number): Place {
  return [(width * (1 - scale)) / 2, (height * (1 - scale)) / 2, width * scale, height * scale]
}

export function fillScaled(
  frame: Pick<CanvasFrame, 'context' | 'width' | 'height'>,
  picture: Picture,
  scale: number,
  alpha: number,
): void {
  frame.context.globalAlpha = alpha
  frame.context.drawImage(picture, ...scaledPlace(frame, scale))
}

/** Turns softly from clear to opaque, from `start` on. */
export function addSoftEdge(gradient: CanvasGradient, start = 0): CanvasGradient {
  for (const place of [0, 0.25, 0.5, 0.75, 1]) {
    gradient.addColorStop(start + (1 - start) * place, `rgb(0 0 0 / ${softStep(0, 1, place)})`)
  }
  return gradient
}

/**
 * Lays a picture over the rest, which gives way to it where the picture is clear, too: a portrait photo must not keep
 * what was there on its sides.
 */
export function mixIn(
  frame: CanvasFrame,
  picture: Picture,
  share: number,
  place = scaledPlace(frame, 1),
): void {
  const { context } = frame
  context.globalAlpha = share
  context.globalCompositeOperation = 'destination-out'
  context.fillRect(...place)
  context.globalCompositeOperation = 'lighter'
  context.drawImage(picture, ...place)
  context.globalCompositeOperation = 'source-over'
}

/** The shares at which pictures that are mixed in one after another come to their weighted average. */
export function averagingShare(): (weight: number) => number {
  let total = 0
  return (weight) => {
    total += weight
    return weight > 0 ? weight / total : 0
  }
}

type Drawing = (frame: CanvasFrame) => void

/** One clip inside a region and the other around it, each also clear where it is. */
export function drawSplit(frame: CanvasFrame, region: Path2D, inside: Drawing, around: Drawing): void {
  drawApart(frame, (apart) => {
    const { context, width, height } = apart
    around(apart)
    context.clip(region)
    context.clearRect(0, 0, width, height)
    context.globalCompositeOperation = 'lighter'
    inside(apart)
  })
}

/**
 * The same with strokes and soft masks. They are painted by themselves: drawn with the operations that cut, the edges of
 * a path do not add up.
 */
export function drawMasked(frame: CanvasFrame, mask: Drawing, inside: Drawing, outside: Drawing): void {
  drawApart(frame, (apart) => {
    outside(apart)
    apart.context.globalCompositeOperation = 'destination-out'
    drawApart(apart, mask)
    apart.context.globalCompositeOperation = 'lighter'
    drawApart(apart, (part) => {
      inside(part)
      part.context.globalCompositeOperation = 'destination-in'
      drawApart(part, mask)
    })
  })
}

/** The outgoing clip, through which the incoming one shows as far as it is dimmed. */
export function fillDimmed(frame: CanvasFrame, dim: number, incomingAlpha: number): void {
  fillWith(frame, frame.incoming, incomingAlpha)
  mixIn(frame, frame.outgoing, 1 - dim)
}

export const fillOutgoing: Drawing = (frame) => fillWith(frame, frame.outgoing)
export const fillIncoming: Drawing = (frame) => fillWith(frame, frame.incoming)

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
