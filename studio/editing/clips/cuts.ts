import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { isSameData } from '@quobrix/agent-core/plain-data'
import { cutTextMotion } from '@/animation/presets/cut-motion'
import { worldTransformOf } from '@/animation/values/parents'
import { firstPlace } from '@/base/binary-search'
import { groupBy } from '@/base/group-by'
import { newId } from '@/base/ids'
import { firstOf } from '@/base/known-entries'
import { type ClipPieces, splitClip } from '@/document/core/clip-pieces'
import { copyGroupStateLayers } from '@/document/core/group-states'
import { patchItem } from '@/document/core/item-patch'
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { expandToLinkGroups, linkedAudioItemOf, linkedGroupMembers } from '@/document/core/linked-clips'
import { isTrackLocked } from '@/document/core/open-timeline'
import { changeAgentAnimation } from '@/document/core/ownership'
import { patchRecord } from '@/document/core/patch-record'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '../keys/evaluation-context'
import type { SplitRecord } from '../records'
import { openTransformResolver } from '../structure/parents'
import { changeTriggers, rebindLayers } from './layer-bonds'
import { linkedBeside } from './linked-beside'
import { sourceFrameAtCut } from './time-lanes'

/**
 * Cuts every clip of these tracks that runs across the frame, with all that hangs on it; inside a command. The right
 * pieces of one link group stay linked when their tracks are named in one call.
 */
export function cutTracksAtFrame(
  trackIds: readonly string[],
  frame: number,
  options?: CutOptions,
): SplitRecord[] {
  return runAtOnce(cutTracksInSteps(trackIds, [frame], options))
}

/**
 * The same at many frames, in order. Each round cuts in the middle of what the one before left: no clip is cut twice
 * in a round, and the timeline is gone through ten times for a thousand cuts.
 */
export function* cutTracksInSteps(
  trackIds: readonly string[],
  frames: readonly number[],
  { alongOn = [] }: CutOptions = {},
): Generator<void, SplitRecord[]> {
  const records: SplitRecord[] = []
  for (
    let spans = frames.length > 0 ? [frames] : [];
    spans.length > 0;
    spans = spans.flatMap(halvesAroundMiddle)
  ) {
    const { itemById, itemsByTrackId } = ItemsStore.getState()
    const own = [...new Set(trackIds)].flatMap((trackId) => itemsByTrackId.get(trackId) ?? [])
    // A cut may have parted them from what they were linked with.
    const pieces = records
      .flatMap(({ originalId, result }) => [originalId, result.rightItem.id])
      .flatMap((id) => itemById.get(id) ?? [])
      .filter(({ trackId }) => alongOn.includes(trackId))
    const along = new Set([...linkedBeside(own, alongOn), ...pieces])
    records.push(...(yield* cutClips(crossedClips([...own, ...along], spans.map(middleOf)))))
  }
  return records
}

/** The same for single clips; those that do not run across the frame stay whole, and so do captions of clips. */
export function cutClipsAtFrame(itemIds: readonly string[], frame: number): SplitRecord[] {
  const { itemById } = ItemsStore.getState()
  const items = [...new Set(itemIds)].flatMap((id) => itemById.get(id) ?? [])
  const own = items.filter((item) => !followsItsClip(item))
  return runAtOnce(cutClips(own.map((item) => ({ item, frame }))))
}

/** The two pieces of a clip alone: `splitClip` with what its animation tells. */
export function cutClip(
  item: TimelineItem,
  frame: number,
  keyframes?: ItemKeyframes,
  timeline: { fps: number } = useTimelineStore.getState(),
): ClipPieces | null {
  const frames = frame - item.from
  const pieces = splitClip(item, frame, timeline.fps, sourceFrameAtCut(item, frames, keyframes, timeline))
  if (!pieces) return null
  const motion = item.type === 'text' ? cutTextMotion(item, frames) : undefined
  const right = changeAgentAnimation(pieces.right, (animation) =>
    shiftItemKeyframes(animation, pieces.right.id, frames),
  )
  return { left: patchItem(pieces.left, motion?.left ?? {}), right: patchItem(right, motion?.right ?? {}) }
}

export interface CutOptions {
  /** Further tracks, on which only what is linked with the clips and lies beside them is cut along. */
  alongOn?: readonly string[]
}

interface ClipCut {
  item: TimelineItem
  frame: number
}

function middleOf(frames: readonly number[]): number {
  return frames[frames.length >> 1]!
}

function halvesAroundMiddle(frames: readonly number[]): (readonly number[])[] {
  const middle = frames.length >> 1
  return [frames.slice(0, middle), frames.slice(middle + 1)].filter((half) => half.length > 0)
}

/** The frames are in order, with at most one inside each clip. */
function crossedClips(clips: readonly TimelineItem[], frames: readonly number[]): ClipCut[] {
  return clips.flatMap((item) => {
    const frame = frames[firstPlace(frames.length, (at) => frames[at]! > item.from)]
    return frame !== undefined && runsAcross(item, frame) && !followsItsClip(item) ? [{ item, frame }] : []
  })
}

/** The right pieces of one link group and cut share a fresh group; the left ones do where the rest of it lies behind. */
function* cutClips(cuts: readonly ClipCut[]): Generator<void, SplitRecord[]> {
  const { items, _putPieces } = ItemsStore.getState()
  const records: SplitRecord[] = []
  const companionsOf = new Map<string, SplitRecord[]>()
  for (const { item, frame } of cuts) {
    yield
    const { id, linkedGroupId: originalLinkedGroupId } = item
    const cut = `${originalLinkedGroupId ?? id}@${frame}`
    const companions = companionsOf.get(cut) ?? []
    const pieces = cutClip(item, frame)
    if (!pieces) continue
    const result = { leftItem: pieces.left, rightItem: pieces.right }
    if (originalLinkedGroupId) {
      const [kept, parted] = restLiesBehind(linkedGroupMembers(items, id), frame)
        ? (['rightItem', 'leftItem'] as const)
        : (['leftItem', 'rightItem'] as const)
      const linkedGroupId = companions[0]?.result[parted].linkedGroupId ?? newId()
      result[kept] = patchItem(result[kept], { linkedGroupId: originalLinkedGroupId })
      result[parted] = patchItem(result[parted], { linkedGroupId })
    }
    const record = { originalId: id, ...(originalLinkedGroupId && { originalLinkedGroupId }), result }
    records.push(record)
    companionsOf.set(cut, [...companions, record])
  }
  _putPieces(records.map(({ result }) => ({ left: result.leftItem, right: result.rightItem })))
  runSplitFollowUps(records)
  const now = ItemsStore.getState().itemById
  return records.map((record) => {
    const { leftItem, rightItem } = record.result
    const result = {
      leftItem: now.get(leftItem.id) ?? leftItem,
      rightItem: now.get(rightItem.id) ?? rightItem,
    }
    return { ...record, result }
  })
}

/** As where sound is cut that is heard before its picture shows: the later piece is the one beside it. */
function restLiesBehind(members: readonly TimelineItem[], frame: number): boolean {
  const rest = members.filter((member) => member.type !== 'subtitle' && !runsAcross(member, frame))
  return rest.length > 0 && rest.every(({ from }) => from >= frame)
}

/** What comes after the cuts themselves: once, with all clips cut, each at one frame. */
function runSplitFollowUps(records: readonly SplitRecord[]): void {
  if (records.length === 0) return
  keepSoundSingle(records)
  handSubtitlesOn(records)
  handKeyframesOn(records)
  handGroupStatesOn(records)
  handBondsOn(records)
  handTriggersOn(records)
  handTransitionsOn(records)
}

/** Transcript captions, and the graphics that draw them, take their place from their clip after every edit. */
export function followsItsClip(item: TimelineItem): boolean {
  if (item.type === 'graphic') return item.captionLook !== undefined
  return item.type === 'subtitle' && item.source.type === 'transcript' && item.source.clipId !== undefined
}

export function runsAcross(item: TimelineItem, frame: number): boolean {
  return item.from < frame && frame < itemEnd(item)
}

/** A piece that was cut without its sound clip would play the sound of its own file beside it. */
function keepSoundSingle(records: readonly SplitRecord[]): void {
  const { items, itemById, _updateItems } = ItemsStore.getState()
  const pieces = records.flatMap(({ originalId, result }) => {
    const left = itemById.get(originalId)
    const right = itemById.get(result.rightItem.id)
    if (!left || !right || (left.type !== 'video' && left.type !== 'composition')) return []
    const silent = [left, right].filter((piece) => !linkedAudioItemOf(items, piece))
    return silent.length === 1 ? [firstOf(silent).id] : []
  })
  _updateItems(pieces.map((id) => [id, { embeddedAudioMuted: true }]))
}

/** Subtitles of a film that begin behind the cut, or end before it, stay whole and go with the piece under them. */
function handSubtitlesOn(records: readonly SplitRecord[]): void {
  const { items, itemById, _updateItems } = ItemsStore.getState()
  const cutsOf = groupBy(records, ({ originalLinkedGroupId }) => originalLinkedGroupId)
  const pieceIds = new Set(records.flatMap(({ result }) => [result.leftItem.id, result.rightItem.id]))
  const linked = expandToLinkGroups(items, [...pieceIds]).flatMap((id) => itemById.get(id) ?? [])
  _updateItems(
    linked.flatMap((item) => {
      const { id, type, trackId, linkedGroupId } = item
      if (type !== 'subtitle' || !linkedGroupId || pieceIds.has(id) || isTrackLocked(trackId)) return []
      const pieces = cutsOf.get(linkedGroupId)?.flatMap(({ result }) => [result.leftItem, result.rightItem])
      const under = pieces?.find((piece) => piece.from < itemEnd(item) && item.from < itemEnd(piece))
      return under ? [[id, { linkedGroupId: under.linkedGroupId }] as const] : []
    }),
  )
}

function handKeyframesOn(records: readonly SplitRecord[]): void {
  const { keyframes, keyframesByItemId, setKeyframes } = KeyframesStore.getState()
  const added = records.flatMap(({ originalId, result }) => {
    const container = keyframesByItemId.get(originalId)
    return container
      ? [shiftItemKeyframes(container, result.rightItem.id, result.leftItem.durationInFrames)]
      : []
  })
  if (added.length > 0) setKeyframes([...keyframes, ...added])
}

function handGroupStatesOn(records: readonly SplitRecord[]): void {
  const { items, _updateItems } = ItemsStore.getState()
  const piecesOf = new Map(records.map(({ originalId, result }) => [originalId, [result.rightItem.id]]))
  const groups = items.filter((item) => item.groupStates)
  _updateItems(
    groups.map(({ id, groupStates }) => [
      id,
      { groupStates: groupStates && copyGroupStateLayers(groupStates, piecesOf) },
    ]),
  )
}

/** Layers from the cut on follow the right piece of a layer that they hung on. */
function handBondsOn(records: readonly SplitRecord[]): void {
  const pieceOf = new Map(records.map(({ originalId, result }) => [originalId, result.rightItem]))
  const pieceIds = new Set(records.map(({ result }) => result.rightItem.id))
  rebindLayers((id, layer) => {
    const piece = pieceOf.get(id)
    if (piece) return layer.from >= piece.from ? piece.id : id
    return pieceIds.has(layer.id) ? pieceCovering(id, layer) : id
  })
}

/** What a marker sets off crosses the cut. */
function handTriggersOn(records: readonly SplitRecord[]): void {
  const originOf = new Map(records.map(({ originalId, result }) => [originalId, result.rightItem.originId]))
  changeTriggers((trigger) =>
    patchRecord(trigger, { originId: originOf.get(trigger.itemId) ?? trigger.originId }),
  )
}

/** An earlier cut may have left the parent of a new piece behind; a piece that went its own way since is no parent. */
function pieceCovering(itemId: string, layer: TimelineItem): string {
  const { items, itemById } = ItemsStore.getState()
  const item = itemById.get(itemId)
  const covers = (piece: TimelineItem) => coversFrame(piece, layer.from)
  if (!item?.originId || covers(item)) return itemId
  const piece = items.find(
    (other) => other.originId === item.originId && other.type === item.type && covers(other),
  )
  if (!piece) return itemId
  const standsAlike = [layer.from, itemEnd(layer) - 1].every((frame) => {
    const resolver = openTransformResolver(frame, openTimelineCanvas())
    return isSameData(worldTransformOf(piece, resolver), worldTransformOf(item, resolver))
  })
  return standsAlike ? piece.id : itemId
}

/** The transition at the end of a clip belongs to its last piece. */
function handTransitionsOn(records: readonly SplitRecord[]): void {
  const { transitions, setTransitions } = TransitionsStore.getState()
  const lastPieceOf = new Map(records.map(({ originalId, result }) => [originalId, result.rightItem.id]))
  if (!transitions.some(({ leftClipId }) => lastPieceOf.has(leftClipId))) return
  setTransitions(
    transitions.map((transition) => {
      const leftClipId = lastPieceOf.get(transition.leftClipId)
      return leftClipId ? { ...transition, leftClipId } : transition
    }),
  )
}
