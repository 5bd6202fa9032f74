/*
 * Plans how dragged clips trade places with touching neighbours on a full track. It walks from the
 * dragged block towards the wanted place, collects the clips passed, then gives these and the
 * block opposite shifts. Linked clips and layers join in, and the plan holds only if every track
 * concerned still has room. Nothing is moved here; the caller gets the shifts or null.
 */
import { queryIntervalIndex } from '@/document/core/interval-index'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { refusesEdit } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { idsOf } from '@/editing/clips/item-ids'
import { isSyncLocked } from '@/editing/clips/placement'
import type { ItemMove } from '@/editing/records'

interface ReorderPlan {
  frames: number
  /** The clips that make room, with what lies over all of them. */
  others: ItemMove[]
}

/**
 * Clips that touch each other change places, so that the dragged ones come to lie at the cut next to the wanted place.
 * Null where no cut is nearer to it than the free place.
 */
export function planReorder(
  pressed: TimelineItem,
  moving: readonly TimelineItem[],
  wantedFrames: number,
  freeFrames: number,
): ReorderPlan | null {
  const lane = ItemsStore.getState().itemsByTrackId.get(pressed.trackId) ?? []
  const held = new Set(idsOf(moving))
  const first = lane.findIndex(({ id }) => held.has(id))
  const last = lane.findLastIndex(({ id }) => held.has(id))
  const block = lane.slice(first, last + 1)
  // The held clips must follow one another in the lane; with a stranger between them there is no
  // single block to move.
  if (first < 0 || !block.every(({ id }) => held.has(id))) return null

  const isLater = wantedFrames > 0
  const passed: TimelineItem[] = []
  let frames = 0
  let beside = isLater ? lane[last]! : lane[first]!
  for (const clip of isLater ? lane.slice(last + 1) : lane.slice(0, first).reverse()) {
    const isTouching = isLater ? clip.from === itemEnd(beside) : itemEnd(clip) === beside.from
    const next = frames + (isLater ? clip.durationInFrames : -clip.durationInFrames)
    // The walk ends at a gap or where the next cut would be further from the wish. For -190 with
    // neighbours 100 long it goes on from -100, 90 away, to -200, 10 away.
    if (!isTouching || Math.abs(next - wantedFrames) > Math.abs(frames - wantedFrames)) break
    frames = next
    beside = clip
    passed.push(clip)
  }
  // At equal distance the free place wins, as no other clip has to move for it.
  if (passed.length === 0 || Math.abs(frames - wantedFrames) >= Math.abs(freeFrames - wantedFrames))
    return null
  // Gaps within the block count too. A block at 200–260 is 60 long, so a clip passed at 100–200
  // moves to 160–260.
  const length = itemEnd(lane[last]!) - lane[first]!.from
  const makeRoom = (withLayers: boolean) => {
    // Later entries replace earlier ones for the same id, so the dragged clips always get their
    // own shift, even if they are also companions of a passed clip.
    const shifts = new Map([
      ...withCompanions(passed, withLayers).map((id) => [id, isLater ? -length : length] as const),
      ...withCompanions(block, withLayers).map((id) => [id, frames] as const),
      ...moving.map(({ id }) => [id, frames] as const),
    ])
    return !refusesEdit([...shifts.keys()]) && hasRoom(shifts) ? shifts : null
  }
  // Titles go with their shots, unless others are in their way.
  const shifts = makeRoom(true) ?? makeRoom(false)
  if (!shifts) return null
  const { itemById } = ItemsStore.getState()
  const others = [...shifts].flatMap(([id, shift]) => {
    // The dragged clips are left out, as their shift is returned as frames.
    const item = held.has(id) ? undefined : itemById.get(id)
    return item ? [{ id, from: item.from + shift }] : []
  })
  return { frames, others }
}

/** With what is linked, and with layers that show during one of the clips alone. */
function withCompanions(clips: readonly TimelineItem[], withLayers: boolean): string[] {
  const { items, itemsByTrackId, tracks } = ItemsStore.getState()
  const layers = tracks.filter(isSyncLocked).flatMap(({ id }) =>
    clips.flatMap((clip) => {
      const range = { start: clip.from, end: itemEnd(clip) }
      const shown = withLayers ? queryIntervalIndex(itemsByTrackId.get(id), range) : []
      // A layer that reaches beyond the clip belongs to more than one shot and stays: with a clip
      // at 0–100, a title at 40–80 goes along, one at 40–120 does not.
      return shown.filter((item) => item.from >= range.start && itemEnd(item) <= range.end)
    }),
  )
  const ids = idsOf([...clips, ...layers])
  return useTimelineStore.getState().linkedSelectionEnabled ? expandToLinkGroups(items, ids) : ids
}

function hasRoom(shifts: ReadonlyMap<string, number>): boolean {
  const { itemById, itemsByTrackId } = ItemsStore.getState()
  const trackIds = new Set(Array.from(shifts.keys(), (id) => itemById.get(id)?.trackId ?? ''))
  // Whole tracks are checked, with unmoved clips at shift 0, so that a companion cannot land on a
  // clip outside the plan.
  return [...trackIds].every((trackId) => {
    const spans = (itemsByTrackId.get(trackId) ?? []).map((item) => {
      const shift = shifts.get(item.id) ?? 0
      return { from: item.from + shift, end: itemEnd(item) + shift }
    })
    // Sorting works in place, so spans[at - 1] is the neighbour in the new order. Clips may touch,
    // and the first may not start before 0.
    return spans
      .sort((a, b) => a.from - b.from)
      .every(({ from }, at) => (at === 0 ? from >= 0 : from >= spans[at - 1]!.end))
  })
}
