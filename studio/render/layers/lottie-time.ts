/*
 * Turns a frame of the timeline into a frame of the animation. The frame is first made local to
 * the layer and moved on by the trimmed part, then speed, segment, looping and direction are
 * applied. The result is not rounded.
 */
import { wrap } from '@/base/clamp'
import { playedTiming, sourceFramesToTimelineFrames } from '@/document/core/source-window'
import type { LottieItem } from '@/document/records'

interface LottieTime extends Pick<LottieItem, 'loopMode' | 'reversed' | 'segmentStart' | 'segmentEnd'> {
  /** From the layer's start. */
  localFrame: number
  projectFps: number
  speed?: number
  totalFrames: number
  frameRate: number
  loop?: boolean
}

/** The frame of the animation, whole or not. */
export function lottieFrameAtTime({
  localFrame,
  projectFps,
  speed = 1,
  totalFrames,
  frameRate,
  loop = true,
  loopMode = 'loop',
  reversed = false,
  segmentStart = 0,
  segmentEnd = Number.POSITIVE_INFINITY,
}: LottieTime): number {
  // Negated so that NaN, which fails every comparison, ends here too.
  if (!(totalFrames > 0 && projectFps > 0 && frameRate > 0)) return 0
  const last = totalFrames - 1
  const start = Math.min(last, Math.max(0, segmentStart))
  const end = Math.max(start, Math.min(last, segmentEnd))
  const span = end - start
  if (!(span > 0)) return start
  const travelled = (localFrame / projectFps) * speed * frameRate
  let position = Math.min(span, Math.max(0, travelled))
  if (loop && loopMode === 'pingpong') {
    // For a span of 59 the period is 118, and neither end is shown twice in a row.
    const inPeriod = wrap(travelled, 2 * span)
    position = inPeriod > span ? 2 * span - inPeriod : inPeriod
  } else if (loop) {
    // The last frame shows as long as any other.
    position = wrap(travelled, span + 1)
  }
  // A looped position can pass the span by a fraction: 59.5 of 59 is held at the end, or at the
  // start when reversed.
  return Math.min(end, Math.max(start, reversed ? end - position : start + position))
}

/** A trimmed layer goes on where it was cut. */
export function lottieFrameOf(item: LottieItem, frame: number, fps: number): number {
  const { speed, sourceStart, sourceFps = fps } = playedTiming(item)
  const trimmed = sourceFramesToTimelineFrames(sourceStart, speed, sourceFps, fps)
  const localFrame = frame - item.from + trimmed
  return lottieFrameAtTime({ ...item, localFrame, projectFps: fps })
}
