import { kaiserWindow } from './kaiser-window'

/** Samples on each side of a place that its value is made of, at full bandwidth. */
const REACH = 24
const STEPS = 512
const KAISER_BETA = 9
/** The passed band ends a little below half the lower rate. */
const PASSED_BAND = 0.95

/** Made when the first sound needs it, as it would hold a page that starts. */
let kernel: Float64Array | null = null

/** Source samples that a resampled place needs on each side. */
export function resamplingReach(step: number): number {
  return Math.ceil(REACH / bandwidth(step)) + 1
}

/** The source samples that so many resampled ones from a position on are made of. */
export function resampledPart(
  position: number,
  step: number,
  length: number,
): { first: number; length: number } {
  const reach = resamplingReach(step)
  return { first: Math.floor(position) - reach, length: Math.ceil(length * step) + 2 * reach + 1 }
}

/**
 * Fills the output with the source read every `step` samples from `position` on. The source must hold
 * the `resampledPart`; what it lacks counts as silence.
 */
export function resample(source: Float32Array, position: number, step: number, output: Float32Array): void {
  const scale = bandwidth(step)
  const reach = REACH / scale
  kernel ??= makeKernel()
  const values = kernel
  for (let k = 0; k < output.length; k++) {
    const place = position + k * step
    const first = Math.max(0, Math.ceil(place - reach))
    const last = Math.min(source.length - 1, Math.floor(place + reach))
    let sum = 0
    for (let i = first; i <= last; i++) {
      const at = Math.abs(place - i) * scale * STEPS
      const index = at | 0
      const before = values[index]!
      sum += source[i]! * (before + (values[index + 1]! - before) * (at - index))
    }
    output[k] = sum * scale
  }
}

/** Half of the windowed sinc, `STEPS` values a sample; the last one is 0. */
function makeKernel(): Float64Array {
  return Float64Array.from({ length: REACH * STEPS + 2 }, (_, i) => {
    const x = i / STEPS
    if (x >= REACH) return 0
    const sinc = x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x)
    return sinc * kaiserWindow(x / REACH, KAISER_BETA)
  })
}

function bandwidth(step: number): number {
  return PASSED_BAND / Math.max(1, step)
}
