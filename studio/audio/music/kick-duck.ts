const RISE_SECONDS = 0.004

/** Gains that dip around every kick and come back within the release; where two dips meet, the deeper one holds. */
export function kickDuckEnvelope(
  length: number,
  sampleRate: number,
  kicks: readonly number[],
  { depthDb, release }: { depthDb: number; release: number },
): Float32Array {
  const depth = 1 - 10 ** (-Math.abs(depthDb) / 20)
  const gains = new Float32Array(length).fill(1)
  const rise = Math.max(1, Math.round(RISE_SECONDS * sampleRate))
  const fall = Math.max(1, Math.round(release * sampleRate))
  for (const kick of kicks) {
    const at = Math.round(kick * sampleRate)
    const end = Math.min(length, at + fall)
    for (let i = Math.max(0, at - rise); i < end; i++) {
      const share = i < at ? (at - i) / rise : (i - at) / fall
      const gain = 1 - depth * (0.5 + 0.5 * Math.cos(Math.PI * share))
      if (gain < gains[i]!) gains[i] = gain
    }
  }
  return gains
}
