import type { InteractionMode } from './interaction'

const DEFAULT_FPS = 30

/** Seconds since the last request when there was none. */
const FIRST_ELAPSED_MS = 1000
/** Less of a frame is no motion. */
const STANDSTILL_FRAMES = 0.25
const FAST_SCRUB_FPS = 36
const FAST_REACH_SECONDS = 0.05
const SHORTEST_FAST_STEP = 4
const LONGEST_FAST_STEP = 120
const SAME_TIME_SECONDS = 1e-7

/** Which pictures of a source a scrub is likely to want next, the likeliest first; seconds of the source. */
export function scrubLookaheadTimes({
  sourceTime,
  previousSourceTime,
  elapsedMs,
  sourceFps,
  fallbackDirection,
}: {
  sourceTime: number
  previousSourceTime: number | null
  elapsedMs: number
  sourceFps: number
  fallbackDirection: number
}): number[] {
  const fps = positiveOr(sourceFps, DEFAULT_FPS)
  const movedFrames = (sourceTime - (previousSourceTime ?? sourceTime)) * fps
  const direction =
    Math.abs(movedFrames) > STANDSTILL_FRAMES ? Math.sign(movedFrames) : Math.sign(fallbackDirection)
  if (direction === 0) return []
  const speed = (Math.abs(movedFrames) * 1000) / positiveOr(elapsedMs, FIRST_ELAPSED_MS)
  const reach = Math.round(speed * FAST_REACH_SECONDS)
  const farStep =
    speed >= FAST_SCRUB_FPS ? Math.max(SHORTEST_FAST_STEP, Math.min(LONGEST_FAST_STEP, reach)) : 1
  const taken = new Set<number>()
  return [direction, direction * farStep, -direction].flatMap((frames) => {
    const time = Math.max(0, sourceTime + frames / fps)
    const key = Math.round(time * fps * 1000)
    if (Math.abs(time - sourceTime) <= SAME_TIME_SECONDS || taken.has(key)) return []
    taken.add(key)
    return [time]
  })
}

interface ScrubStepState {
  /** What a scrub or hover shows in place of the playhead's frame. */
  previewFrame: number | null
}

/** Which way the picture went, and how many frames a scrub has left out. */
export function scrubStepStats({
  state,
  prev,
  targetFrame,
  prevTargetFrame,
}: {
  state: ScrubStepState
  prev: ScrubStepState
  targetFrame: number | null
  prevTargetFrame: number | null
}): { direction: number; scrubUpdates: number; scrubDroppedFrames: number } {
  if (state.previewFrame !== null && prev.previewFrame !== null) {
    const moved = state.previewFrame - prev.previewFrame
    const scrubDroppedFrames = Math.max(0, Math.abs(moved) - 1)
    return { direction: Math.sign(moved), scrubUpdates: 1, scrubDroppedFrames }
  }
  const moved = targetFrame === null || prevTargetFrame === null ? 0 : targetFrame - prevTargetFrame
  return { direction: Math.sign(moved), scrubUpdates: 0, scrubDroppedFrames: 0 }
}

/** The frames whose media are loaded ahead. */
export function preloadWindowForMode({
  fps,
  aheadSeconds,
  mode,
  scrubDirection,
  anchorFrame,
}: {
  fps: number
  aheadSeconds: number
  mode: InteractionMode
  scrubDirection: number
  anchorFrame: number
}): { startFrame: number; endFrame: number } {
  const length = Math.max(1, Math.round(fps * aheadSeconds))
  const isScrubbing = mode === 'scrubbing'
  const before = !isScrubbing || scrubDirection > 0 ? 0 : scrubDirection < 0 ? length : Math.floor(length / 2)
  return { startFrame: anchorFrame - before, endFrame: anchorFrame - before + length }
}

const PREFETCH_SECONDS = 1
const SHORTEST_PREFETCH_FRAMES = 4
const MAX_BOUNDARIES = 2

/** The frames around the cuts that a scrub is about to reach. */
export function boundaryPrefetchFrames({
  boundaryFrames,
  targetFrame,
  direction,
  fps,
}: {
  boundaryFrames: readonly number[]
  targetFrame: number
  direction: number
  fps: number
}): number[] {
  const reach = Math.max(SHORTEST_PREFETCH_FRAMES, Math.round(fps * PREFETCH_SECONDS))
  const distanceTo = (frame: number) => (frame - targetFrame) * (direction || Math.sign(frame - targetFrame))
  const nearest = boundaryFrames
    .filter((frame) => distanceTo(frame) >= 0 && distanceTo(frame) <= reach)
    .sort((a, b) => distanceTo(a) - distanceTo(b))
    .slice(0, MAX_BOUNDARIES)
  return [...new Set(nearest.flatMap((frame) => [frame - 1, frame, frame + 1]).filter((frame) => frame >= 0))]
}

function positiveOr(value: number, fallback: number): number {
  return Number.isFinite(value) && value > 0 ? value : fallback
}
