/*
 * Decides whether a block of clips may be moved or copied as one, and refuses with a reason when
 * it may not. A caller first resolves the named clips to a block, widened by their linked partners
 * when linked selection is on. It then works out a position for each clip and has these checked
 * against tracks, clip types, compositions and the clips that stay. Motion dependencies and source
 * timing are separate tests. The stores are only read here, so an answer holds for the state at
 * that moment.
 */
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { dependencySources } from '@/animation/drivers/dependencies'
import { lookUp } from '@/base/known-entries'
import { compositionContainsEdited } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { expandToLinkGroups, linkedGroupMembers } from '@/document/core/linked-clips'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { layersInOrder, resolveTracks } from '@/document/core/tracks'
import type { TimelineItem, Track } from '@/document/records'
import { checkNewStart } from '@/editing/clips/edit-checks'
import { acceptsItemType, mediaTracks } from '@/editing/clips/placement'
import { isAnimated } from '@/editing/keys/is-animated'
import { findClips } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { refuseFor } from '../refusals'

/** Where a clip of a block is to go. */
export interface BlockPosition {
  id: string
  from: number
  trackId: string
}

/**
 * With linked selection off, both fields are the same array.
 */
interface ClipBlock {
  /** The clips that the call names. */
  requested: TimelineItem[]
  /** With those that are linked with them. */
  expanded: TimelineItem[]
}

/**
 * Handed to the start check below, and also the highest end that a named range may have in the
 * impact checks.
 */
export const LAST_FRAME = 100_000_000
/**
 * Counts the block after links have widened it, so a short request can still reach it.
 */
const MAX_BLOCK_CLIPS = 200

/** Source frames by which a boundary may miss its place. */
const ALIGNMENT_SLACK = 1e-6

export function resolveAssemblyBlock(itemIds: readonly string[]): ClipBlock {
  const requested = findClips(itemIds)
  // Fewer clips than ids is read as an id that was named twice.
  if (requested.length < itemIds.length) refuseInvalid('Choose each clip only once.')
  if (!useTimelineStore.getState().linkedSelectionEnabled) return { requested, expanded: requested }
  const { items } = ItemsStore.getState()
  const ids = requested.map(({ id }) => id)
  const expanded = findClips(expandToLinkGroups(items, ids))
  if (expanded.length > MAX_BLOCK_CLIPS) {
    refuseInvalid('This assembly edit includes too many linked clips. Choose a smaller block.')
  }
  // Where place alone ties two clips, giving one a new place could break the tie or tie the wrong
  // pair.
  if (expanded.some(isImplicitlyLinked)) {
    refuseInvalid(
      'This clip has legacy implicit linkage. Relink the pair explicitly in the editor before duplicating or reordering.',
    )
  }
  return { requested, expanded }
}

/** Of a project from before links were stored: only its place ties the clip to another. */
export function isImplicitlyLinked(item: TimelineItem): boolean {
  // The group includes the clip itself, so only a count above one means a partner.
  return !item.linkedGroupId && linkedGroupMembers(ItemsStore.getState().items, item.id).length > 1
}

/** Layers keep their distance to those whose motion they follow. */
export function checkBlockDependencies(positions: readonly BlockPosition[]): void {
  const { items, tracks, itemById } = ItemsStore.getState()
  const layers = layersInOrder(items, tracks)
  const { getKeyframesForItem } = KeyframesStore.getState()
  const places = new Map(positions.map(({ id, from }) => [id, from]))
  // Frames by which a layer moves, zero for one that has no new position. If a layer goes from 100
  // to 160 and its animated source stays, 60 differs from 0 and the edit is refused.
  const shiftOf = ({ id, from }: TimelineItem) => (places.get(id) ?? from) - from
  // Walks all items and not just the block, since a layer that stays may follow one that moves.
  for (const layer of items) {
    const keyframes = getKeyframesForItem(layer.id)
    const sources = keyframes ? dependencySources(keyframes, { layers }) : []
    // Ids that match no item drop out here, so a source that is gone doesn't hold the block back.
    const followed = [...sources, layer.transformParent?.parentItemId ?? ''].flatMap(
      (id) => itemById.get(id) ?? [],
    )
    // Only an animated source ties a layer in time; the distance to one that isn't animated may
    // change.
    const left = followed.find((source) => isAnimated(source) && shiftOf(source) !== shiftOf(layer))
    if (!left) continue
    refuseInvalid(
      `${quoteOutside(layer.label)} follows the motion of ${quoteOutside(left.label)}, which would no longer run beside it. Move both by the same time, or detach the layer first.`,
    )
  }
}

/** Whether the clip's bounds and length agree, up to the rounding with which clips are placed. */
export function hasConsistentTiming(clip: TimelineItem, fps: number): boolean {
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(clip)
  // Without a source end there are no bounds to compare with the length.
  if (sourceEnd === undefined) return false
  const covered = timelineFramesToSourceFrames(clip.durationInFrames, speed, sourceFps, fps)
  // Half of what one timeline frame covers in the source, but at least half a source frame. If a
  // timeline frame covers 2 source frames, the bounds may miss by 1; if it covers 0.8, the floor
  // of 1 allows 0.5.
  const rounding = Math.max(1, timelineFramesToSourceFrames(1, speed, sourceFps, fps)) / 2
  return Math.abs(sourceEnd - sourceStart - covered) <= rounding + ALIGNMENT_SLACK
}

function checkCompoundWrapper({ compositionId }: TimelineItem): void {
  if (!compositionId) return
  if (!CompositionsStore.getState().getComposition(compositionId)) {
    refuseInvalid('A referenced composition is missing. Restore it before assembling its wrapper.')
  }
  if (compositionContainsEdited(compositionId)) {
    refuseInvalid('This compound clip contains the open composition; placing it here would loop.')
  }
}

/** `keepsOriginals` for copies: the clips themselves stay in the way. */
export function checkBlockDestinations(
  clips: readonly TimelineItem[],
  positions: readonly BlockPosition[],
  keepsOriginals: boolean,
): void {
  const { items, tracks } = ItemsStore.getState()
  const open = openMediaTracks(tracks)
  const clipById = new Map(clips.map((clip) => [clip.id, clip]))
  const placed = positions.map(({ id, from, trackId }) => {
    const clip = lookUp(clipById, id)
    const target = open.get(trackId)
    // The track that a clip comes from must be open as well as the one it goes to, for copies too.
    if (!target || !open.has(clip.trackId)) {
      return refuseInvalid('Choose unlocked media tracks, not group headers or missing lanes.')
    }
    if (!acceptsItemType(target, items, clip.type)) {
      refuseInvalid('The destination track is incompatible with this clip type.')
    }
    refuseFor(checkNewStart(clip, from, LAST_FRAME))
    checkCompoundWrapper(clip)
    return { ...clip, from, trackId }
  })
  // Clips that move give up their old places, so a block may shift by less than its own length.
  const standing = keepsOriginals ? items : items.filter(({ id }) => !clipById.has(id))
  const others = [...standing, ...placed]
  // Ends are exclusive: a clip may start at 50 where another ends at 50. A clip is told from the
  // others by object and not by id, because a copy in `placed` has the same id as its original in
  // `standing`, and those two must still be compared.
  const isFree = (clip: TimelineItem) =>
    !others.some(
      (other) =>
        other !== clip &&
        other.trackId === clip.trackId &&
        other.from < itemEnd(clip) &&
        itemEnd(other) > clip.from,
    )
  if (placed.every(isFree)) return
  refuseInvalid(
    'The proposed assembly overlaps another clip. Choose empty destinations or a contiguous, non-overlapping run.',
  )
}

/** Unlocked ones, without the rows of groups, by id. */
export function openMediaTracks(tracks: readonly Track[]): ReadonlyMap<string, Track> {
  // The lock is read from the resolved tracks, not from the stored ones.
  const open = mediaTracks(resolveTracks(tracks)).filter((track) => !track.locked)
  return new Map(open.map((track) => [track.id, track]))
}
