import { sourceSecondsAt } from '@/animation/values/source-time'
import { toThousandths } from '@/base/rounding'
import { isFilmClip, itemEnd } from '@/document/core/item-rules'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { FilmClip, SubjectMatte, TimelineItem } from '@/document/records'
import { subjectMatteRefusal } from '@/editing/clips/subject-matte'
import { findEditableClip, findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { ToolPlan } from '../../records'

/** An edit that only writes fields: what the person reads, and the writing. */
export interface MatteEdit {
  summary: string
  details: string[]
  apply(): void
}

/** Share of the picture. */
const SMALLEST_BOX = 0.01

/** The edit is prepared again for the commit, from the timeline as it then is. */
export function planMatteEdit(callId: string, prepare: () => MatteEdit): ToolPlan {
  const { summary, details } = prepare()
  return {
    summary,
    details,
    commit() {
      const { apply } = prepare()
      return runAgentEdit(callId, summary, () => {
        apply()
        return {}
      })
    },
  }
}

/** Clips in which a subject can be found. */
export function matteClips(itemIds: readonly string[]): FilmClip[] {
  return findEditableClips(itemIds).map(checkMatteClip)
}

export function matteClip(itemId: string): FilmClip {
  return checkMatteClip(findEditableClip(itemId))
}

export function checkMatteClip(clip: TimelineItem): FilmClip {
  return isFilmClip(clip) ? clip : refuseInvalid(`${clip.id} ${subjectMatteRefusal(clip)}.`)
}

/** The moment of the source that a clip shows at a frame, by default its first. */
export function pickedSourceSeconds(clip: TimelineItem, atFrame = clip.from): number {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  const seconds = sourceSecondsAt(clip, atFrame, useTimelineStore.getState().fps, keyframes)
  return (
    seconds ??
    refuseInvalid(
      `${clip.id} does not show at frame ${atFrame}: it has frames ${clip.from}–${itemEnd(clip) - 1}.`,
    )
  )
}

/** Around an object, from any two opposite corners. */
export function pickedBox([x0, y0, x1, y1]: readonly [number, number, number, number]): NonNullable<
  SubjectMatte['box']
> {
  const [left, right] = [Math.min(x0, x1), Math.max(x0, x1)]
  const [top, bottom] = [Math.min(y0, y1), Math.max(y0, y1)]
  if (right - left < SMALLEST_BOX || bottom - top < SMALLEST_BOX) {
    refuseInvalid('The box is too small: give its two opposite corners, 0–1 of the picture.')
  }
  return [toThousandths(left), toThousandths(top), toThousandths(right), toThousandths(bottom)]
}
