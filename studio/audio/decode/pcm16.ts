const FULL_SCALE = 0x7fff

export function toPcm16(samples: Float32Array): Int16Array<ArrayBuffer> {
  return Int16Array.from(samples, (sample) =>
    Math.max(-FULL_SCALE, Math.min(FULL_SCALE, Math.round(sample * FULL_SCALE))),
  )
}

/** Writes into the output from `at` on; what does not fit is left out. */
export function fromPcm16(samples: Int16Array, output: Float32Array, at = 0): void {
  const count = Math.min(samples.length, output.length - at)
  for (let i = 0; i < count; i++) output[at + i] = samples[i]! / FULL_SCALE
}
