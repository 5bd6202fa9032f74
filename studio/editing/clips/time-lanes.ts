import { keepKeysOnPicture, moveKeysInside, moveWithEdge } from '@/animation/presets/exit-moves'
import { propertyKeysOf } from '@/animation/values/interpolation'
import { sourceMoment, sourceTimeRequest, speedRampIntegral } from '@/animation/values/source-time'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { ItemsStore } from '@/document/core/items-store'
import { withScaledSpeed } from '@/document/core/keyframe-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { changeAgentAnimation } from '@/document/core/ownership'
import type { SpeedTravel } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { ItemKeyframes, Keyframe, TimelineItem } from '@/document/records'
import type { Edge } from '../records'

/** They tell which source moment a frame shows. */
export const TIME_LANES: ReadonlySet<string> = new Set(['timeRemap', 'speedRamp'])

/** What the clip's speed keys use of its source; nothing for clips of constant speed. */
export function speedTravelOf(item: TimelineItem): SpeedTravel | undefined {
  const keys = speedKeysOf(item)
  const { fps } = useTimelineStore.getState()
  return keys.length > 0 ? (frame) => speedRampIntegral(keys, frame, fps) : undefined
}

export function hasTimeRemapKeys(itemId: string): boolean {
  return timeRemapKeysOf(itemId).length > 0
}

/** The frames of source that a clip plays, those that its time remap reaches included. */
export function playedSource(item: TimelineItem, fps: number): { start: number; end: number } {
  const { sourceStart = 0, sourceEnd = sourceStart, sourceFps = fps } = item
  const frames = timeRemapKeysOf(item.id).map((key) => secondsToFrames(Number(key.value), sourceFps))
  return { start: Math.min(sourceStart, ...frames), end: Math.max(sourceEnd, ...frames) }
}

/** The frames of source that a clip can play, with what a trim may bring back. */
export function wholeSource(item: TimelineItem, fps: number): { start: number; end: number } {
  return { start: 0, end: Math.max(item.sourceDuration ?? 0, playedSource(item, fps).end) }
}

/** Puts other source under a remapped clip. */
export function shiftRemapValues(itemId: string, seconds: number): void {
  const updates = timeRemapKeysOf(itemId).map((key) => ({
    itemId,
    property: 'timeRemap',
    keyframeId: key.id,
    updates: { value: Number(key.value) + seconds },
  }))
  if (updates.length > 0) KeyframesStore.getState()._updateKeyframes(updates)
}

export function scaleSpeedKeys(itemId: string, factor: number): void {
  const keyframes = keyframesOf(itemId)
  const scaled = keyframes && withScaledSpeed(keyframes, factor)
  if (scaled && scaled !== keyframes) KeyframesStore.getState().setItemKeyframes(scaled)
}

/** Where a clip with speed keys is cut in its source; nothing for clips of constant speed. */
export function sourceFrameAtCut(
  item: TimelineItem,
  localFrame: number,
  keyframes = keyframesOf(item.id),
  { fps }: { fps: number } = useTimelineStore.getState(),
): number | undefined {
  if (speedKeysOf(item, keyframes).length === 0) return undefined
  const request = sourceTimeRequest(item, keyframes, localFrame, fps)
  return sourceMoment(request) * request.sourceFps
}

/** Moves one edge, whatever lies beside the clip. Answers the frames by which it moved. */
export function trimEdge(itemId: string, edge: Edge, frames: number): number {
  const { itemById, _trimItemStart, _trimItemEnd } = ItemsStore.getState()
  const before = itemById.get(itemId)
  if (!before || frames === 0) return 0
  if (edge === 'end') {
    _trimItemEnd(itemId, frames, { skipAdjacentClamp: true })
    const moved = currentItem(before).durationInFrames - before.durationInFrames
    moveAgentAnimation(itemId, (animation) => moveWithEdge(animation, 'out', moved))
    return moved
  }
  _trimItemStart(itemId, frames, {
    skipAdjacentClamp: true,
    sourceFrame: sourceFrameAtCut(before, frames),
  })
  const moved = currentItem(before).from - before.from
  const keyframes = keyframesOf(itemId)
  if (keyframes && moved !== 0) {
    KeyframesStore.getState().setItemKeyframes(keepKeysOnPicture(keyframes, moved))
  }
  moveAgentAnimation(itemId, (animation) => keepKeysOnPicture(animation, moved))
  return moved
}

/** Makes a layer longer or shorter by time that comes or goes within it. */
export function stretchLayer(itemId: string, frames: number, placeOf: (frame: number) => number): void {
  if (frames === 0) return
  const move = (animation: ItemKeyframes) => moveKeysInside(animation, placeOf)
  const keyframes = keyframesOf(itemId)
  if (keyframes) KeyframesStore.getState().setItemKeyframes(move(keyframes))
  moveAgentAnimation(itemId, move)
  moveChangesInside(itemId, placeOf)
  trimEdge(itemId, 'end', frames)
}

/** New words of a text and new states of a group; letters that a look scrambles are made anew. */
function moveChangesInside(itemId: string, placeOf: (frame: number) => number): void {
  const { itemById, _updateItem } = ItemsStore.getState()
  const item = itemById.get(itemId)
  const moved = <Change extends { frame: number; source?: unknown }>(
    changes: readonly Change[],
    earliest = Number.NEGATIVE_INFINITY,
  ): Change[] =>
    changes
      .map((change) =>
        change.source ? change : { ...change, frame: Math.max(earliest, placeOf(change.frame)) },
      )
      .filter(({ frame }, at, all) => all[at + 1]?.frame !== frame)
  if (item?.type === 'text' && item.textChanges) {
    _updateItem(itemId, { textChanges: moved(item.textChanges, 0) })
  }
  if (item?.groupStates) {
    const { changes } = item.groupStates
    _updateItem(itemId, { groupStates: { ...item.groupStates, changes: moved(changes) } })
  }
}

/** What the agent had animated before the person changed it goes along, for when it comes back. */
export function moveAgentAnimation(itemId: string, move: (animation: ItemKeyframes) => ItemKeyframes): void {
  const { itemById, _updateItem } = ItemsStore.getState()
  const item = itemById.get(itemId)
  const next = item && changeAgentAnimation(item, move)
  if (next && next !== item) _updateItem(itemId, { ownership: next.ownership })
}

/** Empty where a time remap stands above them. */
function speedKeysOf(item: TimelineItem, keyframes = keyframesOf(item.id)): readonly Keyframe[] {
  return item.timeRemapExtrapolation ? [] : propertyKeysOf(keyframes, 'speedRamp')
}

function currentItem(item: TimelineItem): TimelineItem {
  return ItemsStore.getState().itemById.get(item.id) ?? item
}

function timeRemapKeysOf(itemId: string): readonly Keyframe[] {
  return propertyKeysOf(keyframesOf(itemId), 'timeRemap')
}

function keyframesOf(itemId: string): ItemKeyframes | undefined {
  return KeyframesStore.getState().getKeyframesForItem(itemId)
}
