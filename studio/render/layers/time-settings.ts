import { clamp } from '@/base/clamp'
import type { Size } from '@/base/geometry'
import type { EffectValues } from '@/document/records'
import { finiteOr } from '@/effects/packing'

export interface EchoSettings {
  count: number
  /** Frames from one echo to the next; below 0 they come from the past. */
  echoTimeFrames: number
  start: number
  decay: number
  operation: GlobalCompositeOperation
}

const SHORTEST_ECHO_FRAMES = 0.000001

const ECHO_OPERATIONS: Readonly<Record<string, GlobalCompositeOperation>> = {
  add: 'lighter',
  maximum: 'lighten',
  minimum: 'darken',
  screen: 'screen',
  'composite-back': 'destination-over',
}

/** Null for an echo that leaves the layer as it is. */
export function echoSettings(params: EffectValues, fps: number): EchoSettings | null {
  const count = Math.floor(clamp(finiteOr(params.numberOfEchoes, 3), 0, 16))
  const echoTimeFrames = finiteOr(params.echoTime, -1 / fps) * fps
  if (count === 0 || Math.abs(echoTimeFrames) < SHORTEST_ECHO_FRAMES) return null
  return {
    count,
    echoTimeFrames,
    start: clamp(finiteOr(params.startingIntensity, 1), 0, 4),
    decay: clamp(finiteOr(params.decay, 0.5), -4, 4),
    operation: ECHO_OPERATIONS[String(params.operator)] ?? 'source-over',
  }
}

/** Frames of a layer around the one being drawn, `stride` apart; the first lies `first` frames from it. */
export interface DisplacementGrid {
  grid: { first: number; count: number; stride: number }
  quantum: number
  maxOffset: number
}

/** The samples of one picture may take so much memory, and so many layers of a texture. */
const MAX_SAMPLE_BYTES = 512 * 1024 * 1024
const MOST_SAMPLES = 256

/** Null where no pixel would leave its time. */
export function displacementGrid(
  params: EffectValues,
  fps: number,
  { width, height }: Size,
  bytesPerPixel: 4 | 8,
): DisplacementGrid | null {
  const maxOffset = clamp(finiteOr(params.maxTime, 0.5), 0, 10) * fps
  const wanted = Math.round(fps / clamp(finiteOr(params.timeResolution, 8), 1, 60))
  const reach = Math.floor(maxOffset)
  if (reach === 0) return null
  const fitting = Math.min(MOST_SAMPLES, MAX_SAMPLE_BYTES / (width * height * bytesPerPixel))
  const mostSteps = Math.max(1, Math.floor((fitting - 1) / 2))
  const stride = Math.max(1, Math.min(wanted, reach), Math.ceil(reach / mostSteps))
  const steps = Math.floor(reach / stride)
  return { grid: { first: -steps * stride, count: 2 * steps + 1, stride }, quantum: stride, maxOffset }
}
