/*
 * Derives lookups and row order from the lists of transitions and tracks, without changing those
 * lists. The index of transitions is remembered for each list, while the choice by range and the
 * track rows are worked out at every call. The callers' lists must be replaced on a change, as the
 * remembered index is found by identity.
 */
import { groupBy } from '@/base/group-by'
import { itemEnd } from '@/document/core/item-rules'
import { byOrder } from '@/document/core/tracks'
import type { TimelineItem, Track, Transition } from '@/document/records'
import type { FrameRange } from '../records'

interface TransitionIndex {
  /**
   * A transition is outgoing for its left clip and incoming for its right one.
   */
  transitionsByClipId: ReadonlyMap<string, { incoming?: Transition; outgoing?: Transition }>
  transitionsByTrackId: ReadonlyMap<string, readonly Transition[]>
  transitionsById: ReadonlyMap<string, Transition>
}

/**
 * Shared, so that different empty lists give one and the same result.
 */
const NO_TRANSITIONS: readonly Transition[] = []

// Made once for a list: lists are replaced, never changed.
const transitionIndexes = new WeakMap<readonly Transition[], TransitionIndex>()

/** Of several transitions on one side of a clip the last counts. */
export function indexTransitionsByClip(transitions: readonly Transition[]): TransitionIndex {
  const known = transitionIndexes.get(transitions)
  if (known) return known
  const transitionsByClipId = new Map<string, { incoming?: Transition; outgoing?: Transition }>()
  for (const transition of transitions) {
    const { leftClipId, rightClipId } = transition
    // The copy keeps the clip's other side: in a row A, B, C the clip B has its incoming
    // transition from A and its outgoing one to C.
    transitionsByClipId.set(leftClipId, { ...transitionsByClipId.get(leftClipId), outgoing: transition })
    transitionsByClipId.set(rightClipId, { ...transitionsByClipId.get(rightClipId), incoming: transition })
  }
  const transitionsByTrackId = groupBy(transitions, ({ trackId }) => trackId)
  const transitionsById = new Map(transitions.map((transition) => [transition.id, transition]))
  const index = { transitionsByClipId, transitionsByTrackId, transitionsById }
  transitionIndexes.set(transitions, index)
  return index
}

/** Those of the given clips, and those that reach into the range; the very same list when all do. */
export function transitionsInRange(
  transitions: readonly Transition[],
  itemsById: ReadonlyMap<string, TimelineItem>,
  keptItems: readonly TimelineItem[],
  range: FrameRange,
): readonly Transition[] {
  if (transitions.length === 0) return NO_TRANSITIONS
  const keptIds = new Set(keptItems.map((item) => item.id))
  const found = transitions.filter(({ leftClipId, rightClipId, durationInFrames }) => {
    // Tested before the lookups, so a transition of a kept clip stays even if a clip is missing
    // from itemsById.
    if (keptIds.has(leftClipId) || keptIds.has(rightClipId)) return true
    const left = itemsById.get(leftClipId)
    const right = itemsById.get(rightClipId)
    if (!left || !right) return false
    // The full length is counted on both sides of the cut. With a cut at 100 and 10 frames that is
    // 90 to 110, and a range that merely touches either end does not count.
    return itemEnd(left) - durationInFrames < range.end && right.from + durationInFrames > range.start
  })
  // filter makes a new array even when nothing is dropped; handing back the input lets callers
  // compare by identity.
  return found.length === transitions.length ? transitions : found
}

/** The rows from top to bottom: pictures, then sound. A group stands above its members, alone when it is collapsed. */
export function buildTrackSections(tracks: readonly Track[]): Track[] {
  const ordered = tracks.toSorted(byOrder)
  const groupById = new Map(ordered.filter((track) => track.isGroup).map((group) => [group.id, group]))
  const membersOf = new Map<Track, Track[]>()
  const sections: Record<Track['kind'], Track[]> = { video: [], audio: [] }
  for (const track of ordered) {
    // A group enters only with its first member, so an empty group gets no row.
    if (track.isGroup) continue
    const group = groupById.get(track.parentTrackId ?? '')
    const members = group && membersOf.get(group)
    // The first member in order places the group in the section of its own kind, whatever kind the
    // group has. Later members join it there, even those of the other kind. A track whose parent
    // is not a known group stands alone.
    if (members) members.push(track)
    else sections[track.kind].push(group ?? track)
    if (group && !members) membersOf.set(group, [track])
  }
  return [...sections.video, ...sections.audio].flatMap((row) =>
    row.isCollapsed ? [row] : [row, ...(membersOf.get(row) ?? [])],
  )
}
