/** Below this peak nothing was recorded too loud. */
const LEAST_PEAK = 0.01
/** 0.1 dB under the peak: what stays below is no cut top. */
export const FLAT_SHARE = 0.9886
const FLAT_TOLERANCE = 1e-6
const LEAST_RUN = 3

/** The share of samples, between two indices, whose tops are cut flat, and how many such tops there are. */
export function measureClipping(
  samples: Float32Array,
  from: number,
  to: number,
): { share: number; events: number } {
  let peak = 0
  for (let i = from; i < to; i++) peak = Math.max(peak, Math.abs(samples[i]!))
  if (peak < LEAST_PEAK) return { share: 0, events: 0 }
  const threshold = FLAT_SHARE * peak
  let clipped = 0
  let events = 0
  let run = 0
  let previous = 0
  const endRun = () => {
    if (run >= LEAST_RUN) {
      clipped += run
      events++
    }
    run = 0
  }
  for (let i = from; i < to; i++) {
    const sample = samples[i]!
    const magnitude = Math.abs(sample)
    if (magnitude > 1) {
      endRun()
      clipped++
      if (Math.abs(previous) <= 1) events++
    } else if (magnitude >= threshold) {
      const isFlat = run > 0 && Math.abs(sample - previous) <= peak * FLAT_TOLERANCE
      if (!isFlat) endRun()
      run++
    } else {
      endRun()
    }
    previous = sample
  }
  endRun()
  return { share: clipped / (to - from), events }
}
