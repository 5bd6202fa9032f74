/*
 * Converts transitions between two layouts: clips that meet at a cut, and clips that overlap for
 * the length of the transition. Both directions walk through the transitions and move clips
 * through ItemStarts, so each step sees the starts that earlier steps left. A transition is
 * shortened when its clips are too short for it, and dropped when not even one frame fits.
 */
import { itemEnd } from '../core/item-rules'
import { linkedAudioItemOf } from '../core/linked-clips'
import { clipsMeetAtCut, maxTransitionDuration } from '../core/transition-rules'
import type { Project, TimelineItem, Transition } from '../records'
import { changeTimelines, recordsIn } from './stored-timelines'

/** Long ago, the clips of a transition overlapped on their track: those of the main timeline move together. */
export function cutsToOverlaps(project: Project): Project {
  const { timeline } = project
  const transitions = recordsIn<Transition>(timeline?.transitions)
  if (!timeline || transitions.length === 0) return project
  const starts = new ItemStarts(recordsIn<TimelineItem>(timeline.items))
  const kept = transitions.flatMap((transition) => {
    const left = starts.find(transition.leftClipId)
    const right = starts.find(transition.rightClipId)
    if (!left || !right || !clipsMeetAtCut(itemEnd(left), right.from)) return transition
    // One frame less than the shorter clip: clips of 30 and 12 frames cut a transition of 20 down
    // to 11.
    const longest = Math.max(1, Math.min(left.durationInFrames, right.durationInFrames) - 1)
    const durationInFrames = Math.min(transition.durationInFrames, longest)
    // Written as a negation so that NaN, from a missing duration, is dropped too.
    if (!(durationInFrames >= 1)) return []
    starts.shiftFrom(right, -durationInFrames)
    return durationInFrames === transition.durationInFrames ? transition : { ...transition, durationInFrames }
  })
  return { ...project, timeline: { ...timeline, items: starts.items, transitions: kept } }
}

/** Transitions lie over a cut again: the clips beneath meet, and nothing is longer than they allow. */
export function overlapsToCuts(project: Project): Project {
  return changeTimelines(project, ({ items, transitions }, { fps }) => {
    if (transitions.length === 0) return {}
    const starts = new ItemStarts(items)
    const startOf = (transition: Transition) => starts.find(transition.rightClipId)?.from ?? 0
    // The order is settled before any clip moves, then followed from left to right, as each shift
    // also moves the later clips of the track.
    const kept = transitions
      .toSorted(
        (a, b) => compareTexts(a.trackId, b.trackId) || startOf(a) - startOf(b) || compareTexts(a.id, b.id),
      )
      .flatMap((transition) => {
        const left = starts.find(transition.leftClipId)
        const right = starts.find(transition.rightClipId)
        if (!left || !right) return transition
        const overlap = itemEnd(left) - right.from
        if (overlap > 1) {
          const sound = linkedAudioItemOf(starts.items, right)
          // Sound that began with the clip moves along by the same overlap, compared before the
          // clip itself is shifted.
          if (sound?.from === right.from) starts.shiftFrom(sound, overlap)
          starts.shiftFrom(right, overlap)
        }
        // shiftFrom replaces records, so the clip must be looked up again; it never removes one.
        const moved = starts.find(right.id)!
        if (!clipsMeetAtCut(itemEnd(left), moved.from)) return transition
        const longest = maxTransitionDuration(left, moved, transition.alignment, fps)
        if (longest < 1) return []
        return transition.durationInFrames > longest
          ? { ...transition, durationInFrames: longest }
          : transition
      })
    return { items: starts.items, transitions: kept }
  })
}

/** Items whose starts move; the stored records stay. */
class ItemStarts {
  constructor(public items: TimelineItem[]) {}

  find(id: string): TimelineItem | undefined {
    return this.items.find((item) => item.id === id)
  }

  /** Moves the item and everything that begins after it on its track. */
  shiftFrom(first: TimelineItem, frames: number): void {
    // Another item that begins on the same frame stays where it is.
    this.items = this.items.map((item) =>
      item.id === first.id || (item.trackId === first.trackId && item.from > first.from)
        ? { ...item, from: item.from + frames }
        : item,
    )
  }
}

function compareTexts(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}
