import { firstOverlap, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem, Track, TrackKind } from '@/document/records'
import { planDropTracks } from '@/editing/clips/drop-planning'
import { freeShift } from '@/editing/clips/free-space'
import { editableTracks, kindOfItemType } from '@/editing/clips/placement'

/** Where the pointer holds the clips: over a lane, or beside the lanes, where a new track is made. */
export type MoveTarget = { trackId: string } | { newTrackOf: TrackKind }

export interface MovePlan {
  tracks: Track[]
  /** By the track that the clips come from. */
  trackOf: ReadonlyMap<string, string>
  frames: number
}

interface TrackChoice {
  tracks: Track[]
  trackOf: ReadonlyMap<string, string>
}

/** Where clips come to lie: near the wanted place, where nothing is in the way. */
export function planMove({
  pressed,
  moving,
  wantedFrames,
  target,
  isCopy,
}: {
  pressed: TimelineItem
  moving: readonly TimelineItem[]
  wantedFrames: number
  target: MoveTarget
  isCopy: boolean
}): MovePlan {
  const { tracks, trackOf } = chooseTracks(pressed, moving, target)
  const trackIdOf = (item: TimelineItem) => trackOf.get(item.trackId) ?? item.trackId
  // What is copied stays, and is in the way of its copy.
  const clips = isCopy ? moving.map((item) => ({ ...item, id: `copy of ${item.id}` })) : moving
  const frames =
    freeShift(clips, wantedFrames, { trackOf: trackIdOf }) ?? nextFreeShift(clips, wantedFrames, trackIdOf)
  return { tracks, trackOf, frames }
}

/** The clips keep their distances from track to track; where one of them has none to go to, all stay. */
function chooseTracks(
  pressed: TimelineItem,
  moving: readonly TimelineItem[],
  target: MoveTarget,
): TrackChoice {
  const { items, tracks } = ItemsStore.getState()
  const stay = { tracks, trackOf: new Map<string, string>() }
  const own = tracks.find((track) => track.id === pressed.trackId)
  const hovered = 'trackId' in target ? tracks.find((track) => track.id === target.trackId) : own
  const zone = 'trackId' in target ? hovered?.kind : target.newTrackOf
  const kind = kindOfItemType(pressed.type)
  if (!own || !hovered || zone !== kind || ('trackId' in target && hovered === own)) return stay

  const plan = planDropTracks({
    items,
    draggedItems: moving.map(({ id, type, trackId }) => ({ id, type, initialTrackId: trackId })),
    tracks,
    dropTarget: { trackId: hovered.id, zone, createNew: 'newTrackOf' in target },
    preferredTrackHeight: own.height,
  })
  if (plan) {
    const trackOf = new Map(
      moving.map((item) => [item.trackId, plan.trackAssignments.get(item.id) ?? item.trackId]),
    )
    return { tracks: plan.tracks, trackOf }
  }
  if ('newTrackOf' in target) return stay

  const rows = editableTracks(tracks).filter((track) => track.kind === kind)
  const distance = rows.indexOf(hovered) - rows.indexOf(own)
  const sources = new Set(
    moving.filter((item) => kindOfItemType(item.type) === kind).map((item) => item.trackId),
  )
  const pairs = Array.from(sources, (id) => {
    const row = rows[rows.findIndex((track) => track.id === id) + distance]
    return [id, row?.id] as const
  })
  const isWhole =
    rows.includes(hovered) && pairs.every((pair): pair is [string, string] => pair[1] !== undefined)
  return isWhole ? { tracks, trackOf: new Map(pairs) } : stay
}

/** For a place that is taken and has no room before it: the first one behind. */
function nextFreeShift(
  moving: readonly TimelineItem[],
  wanted: number,
  trackIdOf: (item: TimelineItem) => string,
): number {
  const { itemsByTrackId } = ItemsStore.getState()
  const ids = new Set(moving.map((item) => item.id))
  let shift = Math.max(wanted, -Math.min(...moving.map((item) => item.from)))
  for (let isFree = false; !isFree; ) {
    isFree = true
    for (const item of moving) {
      const staying = (itemsByTrackId.get(trackIdOf(item)) ?? []).filter((other) => !ids.has(other.id))
      const obstacle = firstOverlap(staying, item.from + shift, itemEnd(item) + shift)
      if (!obstacle) continue
      isFree = false
      shift = itemEnd(obstacle) - item.from
    }
  }
  return shift
}
