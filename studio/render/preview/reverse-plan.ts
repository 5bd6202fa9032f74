import { lastOf } from '@/base/known-entries'

const DEFAULT_FPS = 30
const PRESENTATION_FPS = 30
/** Pictures that one batch decodes. */
export const REVERSE_BATCH_FRAMES = 28
/** The next batch begins when so much of this one has played. */
const REFILL_SHARE = 0.6

export interface ReversePlan {
  highFrame: number
  lowFrame: number
  /** Once the playhead is here, the next batch is due. */
  refillFrame: number
  strideFrames: number
  /** From the playhead down. */
  targetFrames: number[]
}

/** The frames of one batch of backward playing: as many as the screen can show. */
export function reversePlaybackSamplePlan({
  targetFrame,
  fps,
  playbackRate,
  presentationFps = PRESENTATION_FPS,
  maxSamples = REVERSE_BATCH_FRAMES,
}: {
  targetFrame: number
  fps: number
  playbackRate: number
  presentationFps?: number
  maxSamples?: number
}): ReversePlan {
  const highFrame = Math.max(0, Math.round(targetFrame))
  const rate = Number.isFinite(playbackRate) && playbackRate !== 0 ? Math.abs(playbackRate) : 1
  const timelineFps = Number.isFinite(fps) && fps > 0 ? fps : DEFAULT_FPS
  const shownFps = presentationFps > 0 ? presentationFps : PRESENTATION_FPS
  const strideFrames = Math.max(1, Math.round((rate * timelineFps) / shownFps))
  const count = Math.min(Math.max(2, Math.round(maxSamples)), Math.floor(highFrame / strideFrames) + 1)
  const targetFrames = Array.from({ length: count }, (_, at) => highFrame - at * strideFrames)
  const lowFrame = lastOf(targetFrames)
  const refillFrame = Math.max(lowFrame, highFrame - Math.round((highFrame - lowFrame) * REFILL_SHARE))
  return { highFrame, lowFrame, refillFrame, strideFrames, targetFrames }
}
