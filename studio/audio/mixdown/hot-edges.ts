import { decibelsToGain } from '../gains'
import { MIX_RATE } from './mix-format'

const PROBE_SAMPLES = Math.round(0.01 * MIX_RATE)
const QUIET_EDGE = decibelsToGain(-46)
const FADE_EXPONENT = 4

/** No fade at an end is longer than 50 ms. */
export const MAX_EDGE_FADE_SAMPLES = Math.round(0.05 * MIX_RATE)

/** Consecutive pieces of one sound, each with all channels. */
type Chunks = readonly (readonly Float32Array[])[]

/** Fades a sound in or out as briefly as it takes, where it starts or stops at full level, and answers the milliseconds. */
export function fadeHotEdges(chunks: Chunks, edge: 'head' | 'tail'): number {
  const total = chunks.reduce((length, chunk) => length + (chunk[0]?.length ?? 0), 0)
  let loudest = 0
  eachEdgeSample(chunks, edge, Math.min(total, PROBE_SAMPLES), (channel, index) => {
    loudest = Math.max(loudest, Math.abs(channel[index]!))
  })
  if (loudest <= QUIET_EDGE) return 0
  const needed = Math.ceil(PROBE_SAMPLES / (QUIET_EDGE / loudest) ** (1 / FADE_EXPONENT))
  const length = Math.min(total, MAX_EDGE_FADE_SAMPLES, needed)
  eachEdgeSample(chunks, edge, length, (channel, index, distance) => {
    channel[index]! *= (distance / length) ** FADE_EXPONENT
  })
  return (length / MIX_RATE) * 1000
}

/** Visits the outermost samples of all channels; `distance` counts from the edge. */
function eachEdgeSample(
  chunks: Chunks,
  edge: 'head' | 'tail',
  count: number,
  visit: (channel: Float32Array, index: number, distance: number) => void,
): void {
  let distance = 0
  for (const chunk of edge === 'head' ? chunks : chunks.toReversed()) {
    const length = chunk[0]?.length ?? 0
    for (let i = 0; i < length && distance < count; i++, distance++) {
      const index = edge === 'head' ? i : length - 1 - i
      for (const channel of chunk) visit(channel, index, distance)
    }
  }
}
