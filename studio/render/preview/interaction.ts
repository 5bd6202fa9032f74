export type InteractionMode = 'playing' | 'scrubbing' | 'paused'

export interface PlayheadState {
  currentFrame: number
  /** What a scrub or hover shows in place of it. */
  previewFrame: number | null
  isPlaying: boolean
}

/** A player this close to the playhead runs on: to seek would only make it stutter. */
const RUNS_ON_WITHIN_FRAMES = 2

export function interactionModeOf({ previewFrame, isPlaying }: PlayheadState): InteractionMode {
  if (previewFrame !== null) return 'scrubbing'
  return isPlaying ? 'playing' : 'paused'
}

/** The frame on the screen, as soon as it is drawn. */
export function shownFrameOf({ currentFrame, previewFrame }: PlayheadState): number {
  return previewFrame ?? currentFrame
}

/** Whether the player must go to the playhead: the frame to seek to, or null. */
export function playerSeekFrame(
  playhead: PlayheadState,
  { syncedFrame, playerFrame }: { syncedFrame: number; playerFrame: number },
): number | null {
  const { currentFrame } = playhead
  if (currentFrame === syncedFrame) return null
  const runsOn =
    interactionModeOf(playhead) === 'playing' && Math.abs(playerFrame - currentFrame) <= RUNS_ON_WITHIN_FRAMES
  return runsOn ? null : currentFrame
}
