import { firstOverlap, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem, Track, TrackKind } from '@/document/records'
import { planDropTracks } from '@/editing/clips/drop-planning'
import { idsOf } from '@/editing/clips/item-ids'
import { editableTracks, kindOfItemType } from '@/editing/clips/placement'
import type { ItemMove } from '@/editing/records'
import { planReorder } from './reorder-plan'

/** Where the pointer holds the clips: over a lane, or beside the lanes, where a new track is made. */
export type MoveTarget = { trackId: string } | { newTrackOf: TrackKind }

export interface MovePlan {
  tracks: Track[]
  /** By the track that the clips come from. */
  trackOf: ReadonlyMap<string, string>
  frames: number
  /** Clips that make room. */
  others: readonly ItemMove[]
}

interface TrackChoice {
  tracks: Track[]
  trackOf: ReadonlyMap<string, string>
}

/**
 * Where clips come to lie: the place next to the wanted one where nothing is in the way, or on a full track the nearer
 * cut between others.
 */
export function planMove({
  pressed,
  moving,
  wantedFrames,
  target,
  isCopy,
  mayLie,
}: {
  pressed: TimelineItem
  moving: readonly TimelineItem[]
  wantedFrames: number
  target: MoveTarget
  isCopy: boolean
  /** That many frames away, on other tracks; else the clips stay on theirs. */
  mayLie(frames: number): boolean
}): MovePlan {
  const stay = { tracks: ItemsStore.getState().tracks, trackOf: new Map<string, string>() }
  const choice = chooseTracks(pressed, moving, target)
  // What is copied stays, and is in the way of its copy.
  const leaving = new Set(isCopy ? [] : idsOf(moving))
  if (choice) {
    const frames = nearestFreeShift(moving, wantedFrames, choice.trackOf, leaving)
    if (mayLie(frames)) return { ...choice, frames, others: [] }
  }
  const free = nearestFreeShift(moving, wantedFrames, stay.trackOf, leaving)
  const between = choice || isCopy ? null : planReorder(pressed, moving, wantedFrames, free)
  return { ...stay, ...(between ?? { frames: free, others: [] }) }
}

/** The clips keep their distances from track to track; null where one of them has none to go to, so that all stay. */
function chooseTracks(
  pressed: TimelineItem,
  moving: readonly TimelineItem[],
  target: MoveTarget,
): TrackChoice | null {
  const { items, tracks } = ItemsStore.getState()
  const own = tracks.find((track) => track.id === pressed.trackId)
  const hovered = 'trackId' in target ? tracks.find((track) => track.id === target.trackId) : own
  const zone = 'trackId' in target ? hovered?.kind : target.newTrackOf
  const kind = kindOfItemType(pressed.type)
  if (!own || !hovered || zone !== kind || ('trackId' in target && hovered === own)) return null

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
  if ('newTrackOf' in target) return null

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
  return isWhole ? { tracks, trackOf: new Map(pairs) } : null
}

/** The shift next to the wanted one after which the clips overlap nothing and start at 0 or later. */
function nearestFreeShift(
  moving: readonly TimelineItem[],
  wantedFrames: number,
  trackOf: MovePlan['trackOf'],
  leaving: ReadonlySet<string>,
): number {
  const { itemsByTrackId } = ItemsStore.getState()
  const staying = new Map(
    Array.from(new Set(moving.map((item) => item.trackId)), (from) => {
      const items = itemsByTrackId.get(trackOf.get(from) ?? from) ?? []
      return [from, items.filter((item) => !leaving.has(item.id))] as const
    }),
  )
  const lowest = -moving.reduce((from, item) => Math.min(from, item.from), Number.POSITIVE_INFINITY)
  const wanted = Math.max(wantedFrames, lowest)
  const search = (isLater: boolean) => {
    let shift = wanted
    for (let isFree = false; !isFree; ) {
      isFree = true
      for (const item of moving) {
        const obstacle = firstOverlap(
          staying.get(item.trackId) ?? [],
          item.from + shift,
          itemEnd(item) + shift,
        )
        if (!obstacle) continue
        isFree = false
        shift = isLater ? itemEnd(obstacle) - item.from : obstacle.from - itemEnd(item)
      }
    }
    return shift
  }
  const [earlier, later] = [search(false), search(true)]
  return earlier >= lowest && wanted - earlier <= later - wanted ? earlier : later
}
