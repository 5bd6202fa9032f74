/*
 * Turns transport commands into changes of PlaybackStore: playing, shuttling and moving the
 * playhead. Steps and cuts end in goToFrame, which stops playback before it moves. The table at
 * the end ties these functions to hotkey commands. State is read anew at each call, so the
 * handlers hold none of their own.
 */
import type { HotkeyCommand } from '@/base/hotkeys'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { revealFrame } from '@/editing/interaction/viewport'

const FASTEST_SHUTTLE = 8

export function togglePlaying(): void {
  const { isPlaying, play, pause, setPlaybackRate } = PlaybackStore.getState()
  if (isPlaying) pause()
  else {
    // A shuttle may have left another rate, such as -2, and this command means the usual speed.
    setPlaybackRate(1)
    play()
  }
}

/** Each press doubles the speed; the other way begins at the usual one. */
function shuttle(direction: 1 | -1): void {
  const { isPlaying, playbackRate, play, setPlaybackRate } = PlaybackStore.getState()
  // While paused the old rate does not count. When playing at 4, a forward press gives min(8, 4 *
  // 2) = 8 and further ones stay there; a backward press gives -1.
  const isFaster = isPlaying && Math.sign(playbackRate) === direction
  setPlaybackRate(isFaster ? direction * Math.min(FASTEST_SHUTTLE, Math.abs(playbackRate) * 2) : direction)
  play()
}

export function stepFrames(frames: number): void {
  goToFrame(PlaybackStore.getState().currentFrame + frames)
}

/** To the nearest beginning or end of a clip. */
function goToCut(direction: 1 | -1): void {
  const { currentFrame } = PlaybackStore.getState()
  const cuts = ItemsStore.getState().items.flatMap((item) => [item.from, itemEnd(item)])
  // Strictly beyond the playhead, or a cut under it would be found again and again: from 40, with
  // cuts at 10, 40 and 60, forward gives 60.
  const ahead = cuts.filter((cut) => (cut - currentFrame) * direction > 0)
  if (ahead.length > 0) goToFrame(direction > 0 ? Math.min(...ahead) : Math.max(...ahead))
}

export function goToFrame(frame: number): void {
  const { isPlaying, pause, setPreviewFrame, setCurrentFrame } = PlaybackStore.getState()
  if (isPlaying) pause()
  // A preview frame left in place would still be shown instead of the new position.
  setPreviewFrame(null)
  setCurrentFrame(frame)
  // Also when the playhead was there already, and the person had scrolled away from it.
  revealFrame(PlaybackStore.getState().currentFrame)
}

/**
 * Steps are whole frames, so a rate of 29.97 counts as 30.
 */
const aSecond = () => Math.round(useTimelineStore.getState().fps)

export const transportHotkeys: Partial<Record<HotkeyCommand, () => void>> = {
  PLAY_PAUSE: togglePlaying,
  SHUTTLE_BACKWARD: () => shuttle(-1),
  SHUTTLE_STOP: () => PlaybackStore.getState().pause(),
  SHUTTLE_FORWARD: () => shuttle(1),
  PREVIOUS_FRAME: () => stepFrames(-1),
  NEXT_FRAME: () => stepFrames(1),
  JUMP_BACKWARD: () => stepFrames(-aSecond()),
  JUMP_FORWARD: () => stepFrames(aSecond()),
  PREVIOUS_CUT: () => goToCut(-1),
  NEXT_CUT: () => goToCut(1),
  GO_TO_START: () => goToFrame(0),
  GO_TO_END: () => goToFrame(activeTimelineEnd()),
}
