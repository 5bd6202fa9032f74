/** A stretch of existing music and where it is heard; seconds. */
export interface LoopSegment {
  sourceStart: number
  sourceEnd: number
  outputStart: number
}

const FADE_SECONDS = 0.02

/**
 * Lays a stretch of the source into the output. With `fade` it begins a little early and takes over from what lies
 * there already, so that no click is heard at the seam.
 */
export function mixLoopSegment(
  source: readonly Float32Array[],
  output: readonly Float32Array[],
  sampleRate: number,
  segment: LoopSegment,
  fade: boolean,
): void {
  const first = Math.round(segment.sourceStart * sampleRate)
  const end = Math.round(segment.sourceEnd * sampleRate)
  const at = Math.round(segment.outputStart * sampleRate)
  const lead = fade ? Math.min(Math.round(FADE_SECONDS * sampleRate), first, at) : 0
  for (const [channel, samples] of output.entries()) {
    const heard = source[Math.min(channel, source.length - 1)]!
    const last = Math.min(end, heard.length, first + samples.length - at)
    for (let i = first - lead; i < last; i++) {
      const place = at + i - first
      if (i >= first) {
        samples[place]! += heard[i]!
        continue
      }
      const turn = ((i - first + lead) / lead) * (Math.PI / 2)
      samples[place] = samples[place]! * Math.cos(turn) + heard[i]! * Math.sin(turn)
    }
  }
}
