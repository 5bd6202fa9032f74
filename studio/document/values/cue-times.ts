import { patchRecord } from '../core/patch-record'
import type { CaptionCue } from '../records'

/** The line later by these seconds, with its words. */
export function shiftCueTimes(cue: CaptionCue, seconds: number): CaptionCue {
  const shift = <Timed extends { startSeconds: number; endSeconds: number }>(timed: Timed): Timed => ({
    ...timed,
    startSeconds: timed.startSeconds + seconds,
    endSeconds: timed.endSeconds + seconds,
  })
  return patchRecord(shift(cue), { words: cue.words?.map(shift) })
}
