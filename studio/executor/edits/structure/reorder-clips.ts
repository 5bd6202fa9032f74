/*
 * Puts a gapless run of clips on one track into a new order, keeping its start and length. The
 * preparation lays the clips end to end, adds the layers that lie over a single clip, and then
 * works out which clips stay behind and which transitions break. All of this reads the stores as
 * they are before the move, so old places come from the items and new ones from the positions. It
 * runs for the plan and again inside the edit, where broken transitions are removed before the
 * clips are moved.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { firstOf, lookUp } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { idsOf } from '@/editing/clips/item-ids'
import { reorderItems } from '@/editing/clips/move'
import { rippleTrackIds } from '@/editing/clips/ripple'
import { removeTransitions } from '@/editing/clips/transition-commands'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { ToolPlan } from '../../records'
import { accepted, refuseFor } from '../refusals'
import {
  type BlockPosition,
  checkBlockDependencies,
  checkBlockDestinations,
  resolveAssemblyBlock,
} from './block-guards'

export async function reorderClips({ callId, args }: ToolCall<'reorder_clips'>): Promise<ToolPlan> {
  const { itemIds } = args
  const { anchors, runStart, along, removedTransitionIds, affectedTransitionCount, stayed } =
    prepareReorder(itemIds)
  const taken = along.length > 0 ? `, with what lies over each (${along.length})` : ''
  const left = stayed.length > 0 ? `; what lies over several stays (${stayed.length})` : ''
  const summary = `Reorder ${counted(anchors.length, 'clip')} from frame ${runStart}${taken}${left}`
  return {
    summary,
    details: [
      `New order: ${namesOf(anchors)}`,
      ...(along.length > 0 ? [`Go with the clip that they lie over: ${namesOf(along)}`] : []),
      ...(stayed.length > 0 ? [`Stay where they are, over other clips than before: ${namesOf(stayed)}`] : []),
      `${affectedTransitionCount} touching transitions; ${removedTransitionIds.length} of them join clips that no longer meet and are removed.`,
      'The run keeps its start and length, and linked clips follow. One Undo step; no files, uploads or paid work.',
    ],
    commit: () =>
      runAgentEdit(callId, summary, () => {
        // Worked out before either command writes, because the helpers need the clips at their old
        // places.
        const { positions, removedTransitionIds: removed, stayed: over } = prepareReorder(itemIds)
        accepted(removeTransitions(removed))
        accepted(reorderItems(positions))
        return {
          positions,
          removedTransitionIds: removed,
          stayedOverClips: over.map(({ id, label, from, durationInFrames }) => ({
            id,
            label,
            from,
            durationInFrames,
          })),
        }
      }),
  }
}

/**
 * An empty label falls back to the id, so no clip goes unnamed in the details.
 */
function namesOf(clips: readonly TimelineItem[]): string {
  return clips.map(({ label, id }) => quoteOutside(label || id)).join(', ')
}

function prepareReorder(itemIds: readonly string[]) {
  // The order of the anchors is the new order, and the positions are laid out by walking through
  // it.
  const { requested: anchors, expanded } = resolveAssemblyBlock(itemIds)
  if (anchors.some(followsItsClip)) refuseFor({ ok: false, reason: 'captions' })
  // Comes first because it also proves that all anchors share a track, which layersAlong takes for
  // granted when it looks at the first one alone.
  const runStart = reorderRunStart(anchors)
  const clips = reorderPositions(anchors, runStart)
  const along = layersAlong(anchors, clips)
  const positions = [...clips, ...along.map(({ position }) => position)]
  const layers = along.map(({ layer }) => layer)
  // Linked companions and layers are checked together with the anchors, as all of them move in one
  // edit.
  checkBlockDestinations([...expanded, ...layers], positions, false)
  checkBlockDependencies(positions)
  return {
    anchors,
    runStart,
    positions,
    along: layers,
    stayed: clipsLeftBehind(positions),
    ...reorderTransitions(positions),
  }
}

/**
 * What lies over one clip alone, as its title does, moves with it, but no linked clip alone. A track on which that
 * has no room stays as it is.
 */
function layersAlong(
  anchors: readonly TimelineItem[],
  positions: readonly BlockPosition[],
): { layer: TimelineItem; position: BlockPosition }[] {
  const { items, itemsByTrackId, tracks } = ItemsStore.getState()
  const places = new Map(positions.map(({ id, from }) => [id, from]))
  const { order: ownOrder = 0 } = tracks.find(({ id }) => id === firstOf(anchors).trackId) ?? {}
  // Video tracks with a higher order number than the run's own are passed over, so their clips do
  // not travel as layers.
  const shotsBelow = new Set(idsOf(tracks.filter(({ kind, order }) => kind === 'video' && order > ownOrder)))
  const trackIds = rippleTrackIds([]).filter((id) => !shotsBelow.has(id))
  const moved = trackIds.flatMap((trackId) => {
    const placed = (itemsByTrackId.get(trackId) ?? []).flatMap((layer) => {
      if (followsItsClip(layer)) return []
      // The layer must lie wholly within the clip at its old place; sharing an edge is allowed.
      const below = anchors.find((clip) => clip.from <= layer.from && itemEnd(layer) <= itemEnd(clip))
      // If the clip goes from 100 to 40, the shift is -60 and a title at 110 lands at 50. Over no
      // single clip the shift is 0, but the item stays in the list as an obstacle for the others.
      const shift = below ? lookUp(places, below.id) - below.from : 0
      return [
        { layer, position: { id: layer.id, trackId, from: places.get(layer.id) ?? layer.from + shift } },
      ]
    })
    const inOrder = placed.toSorted((a, b) => a.position.from - b.position.from)
    // Sorted by new start, it is enough to compare neighbours: if each ends by the time the next
    // begins, none overlap. One clash holds back the layers of the whole track.
    const hasRoom = inOrder.every(({ layer, position }, at) => {
      const next = inOrder[at + 1]
      return !next || position.from + layer.durationInFrames <= next.position.from
    })
    // Clips that already have a position are dropped, as they would otherwise be placed twice, and
    // so are layers that do not move.
    return hasRoom
      ? placed.filter(({ layer, position }) => !places.has(layer.id) && position.from !== layer.from)
      : []
  })
  const movedIds = new Set(moved.map(({ layer }) => layer.id))
  // A layer goes only if its entire linked group goes as layers too, which keeps linked clips in
  // step.
  return moved.filter(({ layer }) =>
    linkedGroupMembers(items, layer.id).every((member) => movedIds.has(member.id)),
  )
}

/** What lies over several of the clips, or found no room, and stays where other clips come; not what covers the whole run. */
function clipsLeftBehind(positions: readonly BlockPosition[]): TimelineItem[] {
  const { items, itemById } = ItemsStore.getState()
  const places = new Map(positions.map(({ id, from }) => [id, from]))
  const clips = positions.map(({ id }) => lookUp(itemById, id))
  const start = Math.min(...clips.map(({ from }) => from))
  const end = Math.max(...clips.map(itemEnd))
  // Positions may list clips at their old place; nothing changes beneath an item that lies over
  // those alone.
  const moved = clips.filter(({ id, from }) => places.get(id) !== from)
  // With clips spanning 0 to 200, an item from 50 to 150 is reported if it overlaps one that
  // moves, but one from 0 to 200 is not. Merely touching a moved clip is no overlap.
  return items.filter(
    (item) =>
      !places.has(item.id) &&
      item.type !== 'subtitle' &&
      (item.from > start || itemEnd(item) < end) &&
      moved.some((clip) => item.from < itemEnd(clip) && clip.from < itemEnd(item)),
  )
}

function reorderRunStart(anchors: readonly TimelineItem[]): number {
  // Sorting a copy leaves the requested order intact for the caller.
  const inPlace = anchors.toSorted((a, b) => a.from - b.from)
  const first = firstOf(inPlace)
  if (anchors.some(({ trackId }) => trackId !== first.trackId)) {
    refuseInvalid(
      'Specify the desired order of clips on one track; synchronized linked companions follow automatically.',
    )
  }
  // Exact equality catches gaps and overlaps alike: after a clip from 0 to 50 the next must start
  // at 50, not 51 or 49. A clip left out of the middle shows up as a gap.
  if (inPlace.every((clip, at) => at === 0 || clip.from === itemEnd(inPlace[at - 1]!))) return first.from
  return refuseInvalid(
    'Reordering requires a complete contiguous run with no gaps, overlaps or omitted clips.',
  )
}

function reorderPositions(anchors: readonly TimelineItem[], runStart: number): BlockPosition[] {
  const { items } = ItemsStore.getState()
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const positions = new Map<string, BlockPosition>()
  // Clips A, B and C of 50, 30 and 20 frames, asked for as C, A, B from frame 0, start at 0, 20
  // and 70 and again end at 100.
  let cursor = runStart
  for (const anchor of anchors) {
    // With linked selection off, only the anchor itself gets a position here.
    const members = linkedSelectionEnabled ? linkedGroupMembers(items, anchor.id) : [anchor]
    for (const { id, trackId, from } of members) {
      if (positions.has(id)) refuseInvalid('Choose one anchor per linked group in the desired order.')
      // A companion keeps its distance from the anchor: sound at 82 for a clip at 80 lands at 2
      // when the clip goes to 0.
      positions.set(id, { id, from: cursor + from - anchor.from, trackId })
    }
    cursor += anchor.durationInFrames
  }
  return [...positions.values()]
}

function reorderTransitions(positions: readonly BlockPosition[]): {
  removedTransitionIds: string[]
  affectedTransitionCount: number
} {
  const { itemById } = ItemsStore.getState()
  const startOf = new Map(positions.map(({ id, from }) => [id, from]))
  // A clip counts as moved only if its start changes, not merely because it has a position.
  const isMoved = (id: string) => startOf.has(id) && startOf.get(id) !== itemById.get(id)?.from
  const touched = TransitionsStore.getState().transitions.filter(
    ({ leftClipId, rightClipId }) => isMoved(leftClipId) || isMoved(rightClipId),
  )
  const broken = touched.filter(({ leftClipId, rightClipId }) => {
    const left = itemById.get(leftClipId)
    const right = itemById.get(rightClipId)
    // A transition with an end missing, or with its ends on different tracks, cannot meet and
    // counts as broken.
    if (!left || !right || left.trackId !== right.trackId) return true
    // A clip without a position keeps its old start. When A, B, C at 0, 50 and 80 become C, A, B,
    // the transition from A to B survives, as 20 + 50 meets 70; the one from B to C ends at 100
    // while C starts at 0, so it is removed.
    const leftEnd = (startOf.get(left.id) ?? left.from) + left.durationInFrames
    return leftEnd !== (startOf.get(right.id) ?? right.from)
  })
  return { removedTransitionIds: broken.map(({ id }) => id), affectedTransitionCount: touched.length }
}
