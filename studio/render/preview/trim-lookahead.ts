import { secondsToFrames } from '@/base/seconds-to-frames'

/** Steps of the drag that are decoded ahead: further on where it goes, both ways while it rests. */
const OFFSETS = { '-1': [-1, -2, -3, -4], 0: [1, -1, 2, -2], 1: [1, 2, 3, 4] } as const
const MOST_TIMES = 4
/** Seconds. Times within it are the same frame. */
const TIME_QUANTUM = 0.001

interface LookaheadRequest {
  /** Seconds of the source, as its `duration`. */
  targetTime: number
  duration: number
  fps: number
  /** The frame that was shown before this one. */
  previousFrame: number | undefined
  isCached(seconds: number): boolean
}

/** Which frames a trim is likely to show next. */
export function trimPanelLookahead({
  targetTime,
  duration,
  fps,
  previousFrame,
  isCached,
}: LookaheadRequest): {
  direction: -1 | 0 | 1
  targetFrame: number
  times: number[]
} {
  const targetFrame = Math.max(0, secondsToFrames(targetTime, fps))
  const direction = Math.sign(targetFrame - (previousFrame ?? targetFrame)) as -1 | 0 | 1
  if (!(duration > 0 && Number.isFinite(duration) && fps > 0)) return { direction, targetFrame, times: [] }
  const lastFrame = Math.max(0, Math.floor(duration * fps) - 1)
  const times = OFFSETS[direction]
    .map((offset) => targetFrame + offset)
    .filter((frame) => frame >= 0 && frame <= lastFrame)
    .map((frame) => onQuantum(frame / fps))
    .filter((seconds) => seconds !== onQuantum(targetTime) && !isCached(seconds))
  return { direction, targetFrame, times: [...new Set(times)].slice(0, MOST_TIMES) }
}

export function onQuantum(seconds: number): number {
  return Math.round(seconds / TIME_QUANTUM) * TIME_QUANTUM
}
