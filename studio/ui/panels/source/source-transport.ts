/*
 * Turns key presses and calls from the controls into movements of the source's clock and marks in
 * its store. A key press is matched to a binding, then to a command, which acts on the clock it
 * was given. The position stays in the clock and the marks in the store, with the in point
 * inclusive and the out point exclusive, and both marking functions keep the range from being
 * empty or reversed.
 */
import { bindingFromEvent, type HotkeyCommand, hotkeyBinding } from '@/base/hotkeys'
import type { PlaybackClock } from '@/render/preview/playback-clock'
import { insertEdit, overwriteEdit } from '@/render/preview/source-edits'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'

const FASTEST_SHUTTLE = 8

/** They mean the monitor alone, so the timeline can use them otherwise. */
export const INSERT_KEY = 'comma'
export const OVERWRITE_KEY = 'period'

export function toggleSourcePlaying(clock: PlaybackClock): void {
  if (clock.isPlaying) clock.pause()
  else {
    // A shuttle may have left the rate at 8 or below zero; plain playing starts at the usual speed
    // again.
    clock.playbackRate = 1
    clock.play()
  }
}

export function goToSourceFrame(clock: PlaybackClock, frame: number): void {
  // Paused first, or playback would run on from the frame that was asked for.
  clock.pause()
  clock.seekToFrame(frame)
}

/** A point that the other one contradicts takes its place. */
export function markIn({ currentFrame }: PlaybackClock): void {
  const { outPoint } = SourceMonitorStore.getState()
  // Equal counts as a contradiction too: an out point of 10 ends the range before frame 10, so in
  // at 10 would leave nothing.
  const isAfterOut = outPoint !== null && outPoint <= currentFrame
  SourceMonitorStore.setState({ inPoint: currentFrame, ...(isAfterOut && { outPoint: null }) })
}

/** The frame that is seen still belongs to the range. */
export function markOut({ currentFrame }: PlaybackClock): void {
  const { inPoint } = SourceMonitorStore.getState()
  // Equal is allowed here: in and out marked at frame 10 give 10 and 11, a range of one frame.
  const isBeforeIn = inPoint !== null && inPoint > currentFrame
  SourceMonitorStore.setState({ outPoint: currentFrame + 1, ...(isBeforeIn && { inPoint: null }) })
}

/** The editor's own keys, for the source; true when the press was one of them. */
export function runSourceHotkey(event: KeyboardEvent, clock: PlaybackClock): boolean {
  const pressed = bindingFromEvent(event)
  if (!pressed) return false
  // Built anew for each press, because the jumps to the marks use the points read at this moment.
  const commands = sourceCommands(clock)
  const named = (Object.keys(commands) as HotkeyCommand[]).find(
    (command) => hotkeyBinding(command) === pressed,
  )
  // The commands come first; comma and period count only if none of the commands listed here is
  // bound to them.
  const run = named ? commands[named] : { [INSERT_KEY]: insertEdit, [OVERWRITE_KEY]: overwriteEdit }[pressed]
  run?.()
  return run !== undefined
}

function sourceCommands(clock: PlaybackClock): Partial<Record<HotkeyCommand, () => void>> {
  const step = (frames: number) => goToSourceFrame(clock, clock.currentFrame + frames)
  const aSecond = Math.round(clock.fps)
  const { inPoint, outPoint, clearInOutPoints } = SourceMonitorStore.getState()
  return {
    PLAY_PAUSE: () => toggleSourcePlaying(clock),
    SHUTTLE_BACKWARD: () => shuttle(clock, -1),
    SHUTTLE_STOP: () => clock.pause(),
    SHUTTLE_FORWARD: () => shuttle(clock, 1),
    PREVIOUS_FRAME: () => step(-1),
    NEXT_FRAME: () => step(1),
    JUMP_BACKWARD: () => step(-aSecond),
    JUMP_FORWARD: () => step(aSecond),
    GO_TO_START: () => goToSourceFrame(clock, 0),
    GO_TO_END: () => goToSourceFrame(clock, clock.durationInFrames - 1),
    PREVIOUS_CUT: () => goToSourceFrame(clock, inPoint ?? 0),
    // The out point is one past the range, so 15 leads to frame 14, and without a mark 30 frames
    // lead to 29.
    NEXT_CUT: () => goToSourceFrame(clock, (outPoint ?? clock.durationInFrames) - 1),
    MARK_IN: () => markIn(clock),
    MARK_OUT: () => markOut(clock),
    CLEAR_IN_OUT: clearInOutPoints,
  }
}

/** Each press doubles the speed; the other way begins at the usual one. */
function shuttle(clock: PlaybackClock, direction: 1 | -1): void {
  // Repeated presses give 1, 2, 4, 8 and then stay at 8. From a pause it begins at 1 again,
  // whatever rate was left, and a backward press at 4 gives -1.
  const isFaster = clock.isPlaying && Math.sign(clock.playbackRate) === direction
  clock.playbackRate = isFaster
    ? direction * Math.min(FASTEST_SHUTTLE, Math.abs(clock.playbackRate) * 2)
    : direction
  clock.play()
}
