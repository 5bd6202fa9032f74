/** Keyed values are worked out once in so many samples and lie on a line between. */
const CONTROL_SAMPLES = 64

/** Calls back with each stretch between two control points, counted from sample 0 of the timeline. */
function eachStretch(
  firstSample: number,
  count: number,
  valueAt: (sample: number) => number,
  run: (from: number, to: number, value: number, slope: number) => void,
): void {
  const end = firstSample + count
  let pointBefore = Math.floor(firstSample / CONTROL_SAMPLES) * CONTROL_SAMPLES
  let before = valueAt(pointBefore)
  for (let at = firstSample; at < end; ) {
    const pointAfter = pointBefore + CONTROL_SAMPLES
    const after = valueAt(pointAfter)
    const slope = (after - before) / CONTROL_SAMPLES
    const to = Math.min(end, pointAfter)
    run(at - firstSample, to - firstSample, before + (at - pointBefore) * slope, slope)
    at = to
    pointBefore = pointAfter
    before = after
  }
}

/** Multiplies samples by a changing gain; where it is 1 they stay exact. */
export function applyGainCurve(
  samples: Float32Array,
  firstSample: number,
  gainAt: (sample: number) => number,
): void {
  eachStretch(firstSample, samples.length, gainAt, (from, to, gain, slope) => {
    if (gain === 1 && slope === 0) return
    for (let i = from; i < to; i++) samples[i]! *= gain + (i - from) * slope
  })
}

export function fillCurve(
  values: Float32Array,
  firstSample: number,
  valueAt: (sample: number) => number,
): void {
  eachStretch(firstSample, values.length, valueAt, (from, to, value, slope) => {
    for (let i = from; i < to; i++) values[i] = value + (i - from) * slope
  })
}
