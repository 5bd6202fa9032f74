const FULL_SCALE = 0x7fff

export function toPcm16(samples: Float32Array): Int16Array<ArrayBuffer> {
  return Int16Array.from(samples, (sample) =>
    Math.max(-FULL_SCALE, Math.min(FULL_SCALE, Math.round(sample * FULL_SCALE))),
  )
}

/** Lays the samples of both channels end to end. */
export function joinPcm16(
  totalFrames: number,
  bins: readonly { frames: number; left: ArrayBuffer; right: ArrayBuffer }[],
): [left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>] {
  const left = new Float32Array(totalFrames)
  const right = new Float32Array(totalFrames)
  let at = 0
  for (const bin of bins) {
    fromPcm16(new Int16Array(bin.left), left, at)
    fromPcm16(new Int16Array(bin.right), right, at)
    at += bin.frames
  }
  return [left, right]
}

/** Writes into the output from `at` on; what does not fit is left out. */
export function fromPcm16(samples: Int16Array, output: Float32Array, at = 0): void {
  const count = Math.min(samples.length, output.length - at)
  for (let i = 0; i < count; i++) output[at + i] = samples[i]! / FULL_SCALE
}
