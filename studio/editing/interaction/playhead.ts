import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'

interface PlayheadAnchor {
  frame: number
  atMs: number
  rate: number
}

/** Whole frames and their timers are never exact: less is no jump. */
const DRIFT_FRAMES = 1.5
/** Where playing waits for its picture, the line waits too. */
const MOST_LEAD_SECONDS = 0.25
/** Narrower steps look smooth by themselves, and each move has the browser compose the whole page. */
const WIDE_FRAME_PX = 8

let anchor: PlayheadAnchor | null = null

/** Follows the player, so that the playhead moves between its whole frames. The answer ends it. */
export function startPlayheadClock(): () => void {
  anchor = currentAnchor()
  const unsubscribe = PlaybackStore.subscribe((state, previous) => {
    if (!state.isPlaying || !anchor) return
    const hasStarted = !previous.isPlaying
    const hasJumped =
      state.currentFrame !== previous.currentFrame &&
      Math.abs(predictedFrame(anchor) - state.currentFrame) > DRIFT_FRAMES
    if (hasStarted || hasJumped || state.playbackRate !== previous.playbackRate) anchor = currentAnchor()
  })
  return () => {
    unsubscribe()
    anchor = null
  }
}

/** May lie between two frames while playing. */
export function playheadFrameNow(): number {
  const { currentFrame, isPlaying } = PlaybackStore.getState()
  if (!isPlaying || !anchor) return currentFrame
  const lead = MOST_LEAD_SECONDS * useTimelineStore.getState().fps
  return Math.max(0, currentFrame - lead, Math.min(currentFrame + lead, predictedFrame(anchor)))
}

/** A line at the playhead is to move with each animation frame, not only with those of the film. */
export function movesBetweenFrames(pixelsPerFrame: number): boolean {
  return PlaybackStore.getState().isPlaying && pixelsPerFrame >= WIDE_FRAME_PX
}

function currentAnchor(): PlayheadAnchor {
  const { currentFrame, playbackRate } = PlaybackStore.getState()
  return { frame: currentFrame, atMs: performance.now(), rate: playbackRate || 1 }
}

function predictedFrame({ frame, atMs, rate }: PlayheadAnchor): number {
  return frame + ((performance.now() - atMs) / 1000) * rate * useTimelineStore.getState().fps
}
