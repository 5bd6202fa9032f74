import { PlaybackStore } from '@/document/core/playback-store'

let frame = PlaybackStore.getState().currentFrame

PlaybackStore.subscribe(({ currentFrame, isPlaying }) => {
  if (!isPlaying) frame = currentFrame
})

/** The playhead as it stands or is scrubbed; while playing, where that began, so that nothing flickers. */
export function restingFrame(): number {
  return frame
}
