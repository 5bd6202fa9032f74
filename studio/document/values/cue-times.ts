import { patchRecord } from '../core/patch-record'
import type { CaptionCue } from '../records'

/** The moment of a cue that a frame shows: the frame's middle, so that words begin on the frame nearest to them. */
export function cueSecondsAt(frame: number, fps: number): number {
  return (frame + 0.5) / fps
}

/** The first frame that shows what begins at a moment. */
export function frameOfCueTime(seconds: number, fps: number): number {
  return Math.ceil(seconds * fps - 0.5) || 0
}

/** The line later by these seconds, with its words. */
export function shiftCueTimes(cue: CaptionCue, seconds: number): CaptionCue {
  return moveCueTimes(cue, (time) => time + seconds)
}

/** The line at other times, with its words. */
export function moveCueTimes(cue: CaptionCue, timeOf: (seconds: number) => number): CaptionCue {
  const move = <Timed extends { startSeconds: number; endSeconds: number }>(timed: Timed): Timed => ({
    ...timed,
    startSeconds: timeOf(timed.startSeconds),
    endSeconds: timeOf(timed.endSeconds),
  })
  return patchRecord(move(cue), { words: cue.words?.map(move) })
}

/** More than half of the shorter one lies in both. */
export function coversMost(one: CaptionCue, other: CaptionCue): boolean {
  const shared = Math.min(one.endSeconds, other.endSeconds) - Math.max(one.startSeconds, other.startSeconds)
  return 2 * shared > Math.min(one.endSeconds - one.startSeconds, other.endSeconds - other.startSeconds)
}
