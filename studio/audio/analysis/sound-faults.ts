/*
 * Looks for faults that can be heard in finished sound: clicks, sudden holes in music, and edges
 * that seem cut off. Clicks and edges are read from the samples, holes from a loudness curve that
 * the caller has measured. The three searches share no state and can run in any order.
 */
import { gainToDecibels } from '../gains'
import type { SoundSpan } from '../records'

export interface SoundClick {
  seconds: number
  size: number
}

export interface DropOut {
  startSeconds: number
  endSeconds: number
  depthLu: number
}

/** How loud a sound begins and ends; dBFS, null for silence. */
export interface SoundEdges {
  headPeakDbfs: number | null
  tailPeakDbfs: number | null
  headAbrupt: boolean
  tailAbrupt: boolean
}

const CLICK_NEIGHBOURHOOD_SECONDS = 0.0025
const MERGE_SECONDS = 0.005
/** Sparse intros and breaks fall by up to 12. */
const DROP_OUT_LU = 18
const BLOCK_SECONDS = 0.1
const WINDOW_BLOCKS = 4
const SILENT_LUFS = -70
const EDGE_SECONDS = 0.005
const INNER_SECONDS = 0.1
const ABRUPT_DBFS = -40
const ABRUPT_MARGIN_DB = 12

/** Jumps between samples that stand out from what is around them. */
export function findClicks(
  channels: readonly Float32Array[],
  sampleRate: number,
  {
    minSize = 0.1,
    ratio = 10,
    skip = [],
  }: { minSize?: number; ratio?: number; skip?: readonly SoundSpan[] } = {},
): SoundClick[] {
  const events = channels
    .flatMap((samples) => jumpsIn(samples, sampleRate, minSize, ratio))
    .filter(({ at }) => !skip.some(([start, end]) => at >= start * sampleRate && at <= end * sampleRate))
    .sort((a, b) => a.at - b.at)
  const clicks: { at: number; size: number }[] = []
  for (const event of events) {
    const last = clicks.at(-1)
    // Measured from the first jump of a click, whose place is kept while the size grows. At 48 kHz
    // the reach is 240 samples: jumps at 1000 and 1100 are one click, one at 1300 is the next.
    if (last && event.at - last.at <= Math.round(MERGE_SECONDS * sampleRate))
      last.size = Math.max(last.size, event.size)
    else clicks.push({ ...event })
  }
  return clicks.map(({ at, size }) => ({ seconds: at / sampleRate, size }))
}

/**
 * Where music as good as stops, and goes on after that: an ending may ring out. Its loudness is that of every 400 ms, one
 * each 100 ms.
 */
export function findDropOuts(
  momentary: readonly (number | null)[],
  musicSpans: readonly SoundSpan[],
): { medianLufs: number | null; dropOuts: DropOut[] } {
  const windows = momentary.map((lufs, index) => {
    const start = index * BLOCK_SECONDS
    const end = start + WINDOW_BLOCKS * BLOCK_SECONDS
    // A window counts only when it lies wholly within one span. The small allowance takes up
    // rounding, as 3 × 0.1 is slightly more than 0.3.
    const isMusic = musicSpans.some(([from, to]) => start >= from - 1e-9 && end <= to + 1e-9)
    return { start, end, isMusic, lufs: Math.max(SILENT_LUFS, lufs ?? SILENT_LUFS) }
  })
  const levels = windows.filter(({ isMusic }) => isMusic).map(({ lufs }) => lufs)
  if (levels.length === 0) return { medianLufs: null, dropOuts: [] }
  // Of an even number of levels this is the upper middle one. With a median of −14, windows below
  // −32 are low.
  const median = levels.sort((a, b) => a - b)[Math.floor(levels.length / 2)]!
  const dropOuts: DropOut[] = []
  let open: DropOut | undefined
  let hasPlayed = false
  for (const { start, end, isMusic, lufs } of windows) {
    const depthLu = median - lufs
    const isLow = depthLu > DROP_OUT_LU
    // A hole needs music that played before it, so a soft start isn't one. While the hole lasts,
    // the flag stays set.
    if (isMusic && isLow && hasPlayed) {
      open ??= { startSeconds: start, endSeconds: end, depthLu }
      open.endSeconds = end
      open.depthLu = Math.max(open.depthLu, depthLu)
      continue
    }
    // Only music that is loud again confirms the hole. One that runs into the end of its span or
    // of the sound is dropped as an ending.
    if (isMusic && open) dropOuts.push(open)
    open = undefined
    hasPlayed = isMusic && !isLow
  }
  return { medianLufs: median, dropOuts }
}

/** Whether a sound starts or stops as if cut off. */
export function measureEdges(channels: readonly Float32Array[], sampleRate: number): SoundEdges {
  const length = channels[0]?.length ?? 0
  const edge = Math.max(1, Math.round(EDGE_SECONDS * sampleRate))
  const inner = Math.max(1, Math.round(INNER_SECONDS * sampleRate))
  const peakOf = (from: number, to: number) => {
    let peak = 0
    for (const samples of channels) {
      for (let at = Math.max(0, from); at < Math.min(length, to); at++)
        peak = Math.max(peak, Math.abs(samples[at]!))
    }
    return peak > 0 ? gainToDecibels(peak) : null
  }
  // An edge must be above −40 dBFS and less than 12 dB under the 100 ms next to it: −20 beside −10
  // is abrupt, −25 is not. Silence next to it leaves only the first condition.
  const isAbrupt = (peak: number | null, inside: number | null) =>
    peak !== null && peak > ABRUPT_DBFS && peak > (inside ?? Number.NEGATIVE_INFINITY) - ABRUPT_MARGIN_DB
  const head = peakOf(0, edge)
  // In a sound shorter than the edge, the start is held to 0, so head and tail read the same
  // samples.
  const tail = peakOf(length - edge, length)
  return {
    headPeakDbfs: head,
    tailPeakDbfs: tail,
    headAbrupt: isAbrupt(head, peakOf(edge, edge + inner)),
    tailAbrupt: isAbrupt(tail, peakOf(length - edge - inner, length - edge)),
  }
}

/** Samples whose second difference is large, and many times that of the few milliseconds around. */
function jumpsIn(
  samples: Float32Array,
  sampleRate: number,
  minSize: number,
  ratio: number,
): { at: number; size: number }[] {
  const reach = Math.max(8, Math.round(CLICK_NEIGHBOURHOOD_SECONDS * sampleRate))
  // Zero outside the samples, which lets the window below slide over both ends without further
  // checks.
  const bendAt = (at: number) =>
    at < 2 || at >= samples.length ? 0 : samples[at]! - 2 * samples[at - 1]! + samples[at - 2]!
  const jumps: { at: number; size: number }[] = []
  let energy = 0
  for (let at = 2; at < reach + 2; at++) energy += bendAt(at) ** 2
  for (let at = 2; at < samples.length; at++) {
    // Keeps the sum over the reach on both sides by adding the bend that enters and taking off the
    // one that leaves, so the cost per sample doesn't grow with the reach.
    energy += bendAt(at + reach) ** 2 - bendAt(at - reach - 1) ** 2
    const size = Math.abs(bendAt(at))
    if (size < minSize) continue
    let around = energy
    // A step from 0 to 0.5 bends by 0.5 and then by −0.5. Without leaving out the two bends on
    // each side, a jump would raise the very level it is measured against.
    for (let near = at - 2; near <= at + 2; near++) around -= bendAt(near) ** 2
    const count = Math.min(samples.length, at + reach + 1) - Math.max(2, at - reach)
    const own = Math.min(samples.length, at + 3) - Math.max(2, at - 2)
    // Compared with the root mean square of the other bends. Subtracting can leave a tiny negative
    // rest, which is held at 0 before the root; in silence, the minimum size alone decides.
    if (size > ratio * Math.sqrt(Math.max(0, around) / Math.max(1, count - own))) jumps.push({ at, size })
  }
  return jumps
}
