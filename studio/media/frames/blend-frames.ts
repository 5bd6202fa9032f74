import type { FrameExtractor, SourceFrame } from '../records'

/** Two frames of the source around a moment; times are seconds. */
export interface BlendSample {
  earlierTime: number
  laterTime: number
  /** Of the later one. */
  weight: number
}

type BlendPair = { earlier: SourceFrame; later: SourceFrame; weight: number }

interface KeptFrames {
  frames: SourceFrame[]
  lastCall: Promise<unknown>
  isReleased: boolean
}

const ON_FRAME_SECONDS = 1e-5
const ORDER_SECONDS = 1e-6
/** Containers round the times of neighbours apart. */
const NEIGHBOUR_SECONDS = 0.002

/** The pair that an item showed last: output frames between the same two decode nothing. */
const keptByExtractor = new WeakMap<FrameExtractor, KeptFrames>()

/** Null when the moment falls on a frame, or behind the last one. */
export function blendSampleAt(seconds: number, sourceFps: number, lastFrame: number): BlendSample | null {
  const position = seconds * sourceFps
  const earlier = Math.floor(position + ON_FRAME_SECONDS * sourceFps)
  const weight = position - earlier
  if (weight <= ON_FRAME_SECONDS * sourceFps || earlier >= lastFrame) return null
  return { earlierTime: earlier / sourceFps, laterTime: (earlier + 1) / sourceFps, weight }
}

/** The weight of the later time; null when the moment doesn't lie between them. */
function blendWeight(earlierTime: number, laterTime: number, seconds: number): number | null {
  const weight = (seconds - earlierTime) / (laterTime - earlierTime)
  return weight > 0 && weight < 1 ? weight : null
}

/**
 * Hands the frames on both sides of a moment to `draw`, as the file has them. Null when there is no such pair: then the
 * one frame shows. The frames stay here, so `draw` must not wait for anything.
 */
export function withBlendPair<T>(
  extractor: FrameExtractor,
  request: { seconds: number; nominal: BlendSample; sourceFps: number },
  draw: (pair: BlendPair) => T,
): Promise<T | null> {
  const kept = keptByExtractor.get(extractor) ?? {
    frames: [],
    lastCall: Promise.resolve(),
    isReleased: false,
  }
  keptByExtractor.set(extractor, kept)
  const result = kept.lastCall.then(async () => {
    const pair = await findPair(extractor, kept, request)
    return pair && draw(pair)
  })
  kept.lastCall = result.catch(() => {})
  return result
}

/** Once the item's decoder goes. */
export function releaseBlendFrames(extractor: FrameExtractor): void {
  const kept = keptByExtractor.get(extractor)
  if (!kept) return
  kept.isReleased = true
  keepOnly(kept, [])
  keptByExtractor.delete(extractor)
}

async function findPair(
  extractor: FrameExtractor,
  kept: KeptFrames,
  { seconds, nominal, sourceFps }: { seconds: number; nominal: BlendSample; sourceFps: number },
): Promise<BlendPair | null> {
  const lengthOf = ({ duration }: SourceFrame) => (duration > 0 ? duration : 1 / sourceFps)
  const earlier =
    kept.frames.findLast(
      (frame) =>
        frame.time <= seconds + ORDER_SECONDS && seconds < frame.time + lengthOf(frame) + ORDER_SECONDS,
    ) ?? (await capture(extractor, kept, nominal.earlierTime))
  if (!earlier) return null
  if (Math.abs(seconds - earlier.time) <= ON_FRAME_SECONDS) {
    keepOnly(kept, [earlier])
    return null
  }
  const end = earlier.time + lengthOf(earlier)
  const later =
    kept.frames.find((frame) => frame !== earlier && Math.abs(frame.time - end) <= NEIGHBOUR_SECONDS) ??
    (await capture(extractor, kept, Math.max(end + ORDER_SECONDS, nominal.laterTime)))
  if (!later || kept.isReleased) return null
  keepOnly(kept, [earlier, later])
  const weight = blendWeight(earlier.time, later.time, seconds)
  return weight === null ? null : { earlier, later, weight }
}

async function capture(
  extractor: FrameExtractor,
  kept: KeptFrames,
  seconds: number,
): Promise<SourceFrame | null> {
  const captured = await extractor.captureFrame(seconds)
  if (!captured.success) return null
  const { frame, sourceTime: time, duration } = captured
  if (kept.isReleased) {
    frame.close()
    return null
  }
  const known = kept.frames.find((other) => Math.abs(other.time - time) <= ORDER_SECONDS)
  if (known) {
    frame.close()
    return known
  }
  const added = { frame, time, duration }
  kept.frames = [...kept.frames, added].sort((a, b) => a.time - b.time)
  return added
}

function keepOnly(kept: KeptFrames, frames: SourceFrame[]): void {
  for (const other of kept.frames) if (!frames.includes(other)) other.frame.close()
  kept.frames = frames
}
