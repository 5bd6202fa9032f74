/*
 * Turns pointer drags and keyboard steps on the selected motion keys into new frames for them. A
 * press settles the selection, which is reduced to movable entries with their limits. Each pointer
 * move then proposes a map from storage key to a frame counted from its item's start; the map is
 * checked against blocked ranges and shown through styles alone. The release, or a keyboard step,
 * writes such a map to the keyframes store as one history command. Selection, items and keyframes
 * are read from their stores at call time, so no state stays here between gestures.
 */
import type { PointerEvent as ReactPointerEvent } from 'react'
import { dataOf } from '@/base/known-elements'
import { startPointerDrag } from '@/base/pointer-drag'
import { translate } from '@/base/translate'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { tidyLane } from '@/document/core/keyframe-edits'
import { KeyframesStore, type LaneKeyframes } from '@/document/core/keyframes-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { editableItem } from '@/editing/keys/editable-item'
import type { FrameRange } from '@/editing/records'
import { hideDragReadout, showDragReadout } from '@/ui/timeline/keyframes/drag-readout'
import { SNAP_PX, snapToTargets } from '@/ui/timeline/keyframes/graph-rules'
import { keyframeIdsOf } from '@/ui/timeline/keyframes/key-marquee'
import { blockedRangesOf } from '@/ui/timeline/keyframes/key-sheet'
import {
  captureDragVisuals,
  type DragRange,
  moveDragVisuals,
  previewDragRange,
  restoreDragVisuals,
} from './drag-visuals'
import {
  type MotionDragBounds,
  type MotionDragEntry,
  retimeSelectionFrames,
  selectionMoveBounds,
} from './key-bounds'
import {
  type KeyframeStorage,
  laneKey,
  type MotionKeyframeRef,
  MotionKeysStore,
  referenceKey,
  referenceKeyOf,
} from './motion-keys'
import { motionScale } from './motion-scale'

export type RetimeEdge = 'start' | 'end'

/**
 * Until the pointer has gone this far sideways no preview starts and no frames are proposed, so a
 * plain click selects without writing to the document.
 */
const DRAG_THRESHOLD_PX = 3

/** Of a key's button, which stands for several where they lie close together. */
export function motionRefsOf(key: HTMLElement): MotionKeyframeRef[] {
  const itemId = dataOf(key, 'motionItemId')
  const property = dataOf(key, 'motionProperty')
  return keyframeIdsOf(key).map((keyframeId) => ({ itemId, property, keyframeId }))
}

/** Keys that are selected keep the others with them; Shift adds or takes away. */
export function chooseMotionKeys(
  { shiftKey }: { shiftKey: boolean },
  pressed: readonly MotionKeyframeRef[],
): void {
  // With A and B selected, a plain press on A keeps both, so they can be dragged together; Shift
  // on A leaves B, and Shift on C gives A, B and C. A button that stands for several keys counts
  // as selected when all of them are, so Shift on a half-selected one completes it.
  const { selected, select } = MotionKeysStore.getState()
  const keys = new Set(pressed.map(referenceKeyOf))
  const areSelected = [...keys].every((key) => selected.has(key))
  if (shiftKey) {
    // The pressed keys are taken out even when they are about to be added, so a half-selected
    // group does not pass the same key twice.
    const others = [...selected].filter(([other]) => !keys.has(other)).map(([, other]) => other)
    select(areSelected ? others : [...others, ...pressed])
  } else if (!areSelected) select(pressed)
}

/** Selects the pressed keys and moves the selection in time, across all its layers. */
export function startMotionKeyDrag(press: ReactPointerEvent<HTMLElement>): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const pressed = motionRefsOf(press.currentTarget)
  chooseMotionKeys(press, pressed)
  // Has to follow the choice above, because the bounds are built from the selection as it now
  // stands.
  const bounds = selectedKeyBounds()
  const keys = new Set(pressed.map(referenceKeyOf))
  // The pressed key that snapping and the readout follow. There is none when Shift has just
  // deselected the pressed keys or their track is locked, and then no drag starts.
  const held = bounds?.entries.find(({ ref }) => keys.has(referenceKeyOf(ref)))
  const from = held && ItemsStore.getState().itemById.get(held.ref.itemId)?.from
  if (!bounds || !held || from === undefined) return
  const heldFrame = from + held.initialFrame
  const snapFrames = snapFramesFor(bounds)

  startPreviewedDrag(press, bounds, (frameDelta) => {
    // At 4 pixels per frame, 42 pixels are 10.5 frames: a key held at 120 wants 130.5, which
    // without a snap target rounds to 131, a delta of 11. If `maxDeltaFrames` is 8, the delta
    // becomes 8. Clamping comes last, so a snap cannot carry the selection past its bounds.
    const wanted = heldFrame + frameDelta
    const { snapEnabled } = useTimelineStore.getState()
    const reach = SNAP_PX / motionScale.pixelsPerFrame()
    const frame = snapEnabled ? snapToTargets(wanted, snapFrames, reach).snapped : wanted
    const delta = Math.max(
      bounds.minDeltaFrames,
      Math.min(bounds.maxDeltaFrames, Math.round(frame) - heldFrame),
    )
    return { frames: shiftedFrames(bounds, delta), text: `${heldFrame + delta} (${signed(delta)})` }
  })
}

/** Spreads the selection between its other end, which stays, and the dragged one. */
export function startRetimeDrag(press: ReactPointerEvent<HTMLElement>, edge: RetimeEdge): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const bounds = selectedKeyBounds()
  if (!bounds) return
  startPreviewedDrag(press, bounds, (frameDelta) => {
    const frames = retimedFrames(bounds, edge, frameDelta)
    return { frames, text: rangeText(rangeOf(bounds, frames)!) }
  })
}

/** The same by whole frames, for the keyboard. */
export function stepRetime(edge: RetimeEdge, frameDelta: number): void {
  // A step that would put a moved key into a blocked range is dropped whole; it is not shortened
  // to fit.
  const bounds = selectedKeyBounds()
  const frames = bounds && retimedFrames(bounds, edge, frameDelta)
  if (frames && areFree(bounds, frames)) moveMotionKeyframes(bounds.entries, frames)
}

/**
 * Refs whose item is gone or sits on a locked track are left out, so a mixed selection still moves
 * with its remaining keys. Callers treat null as nothing to move.
 */
export function selectedKeyBounds(): MotionDragBounds | null {
  const { selected } = MotionKeysStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  const { itemById } = ItemsStore.getState()
  const movable = [...selected.values()].filter(({ itemId }) => {
    const item = itemById.get(itemId)
    return item && !isTrackLocked(item.trackId)
  })
  return selectionMoveBounds(movable, keyframesByItemId, itemById)
}

/** From the first to the last key on the timeline. */
export function rangeOf(
  { entries }: MotionDragBounds,
  frames: ReadonlyMap<string, number> = new Map(),
): DragRange | undefined {
  return previewDragRange(entries, ItemsStore.getState().itemById, frames)?.range
}

/**
 * Counts the distance between the two ends: keys at 10 and 40 read as 30 frames.
 */
export function rangeText({ startFrame, endFrame }: DragRange): string {
  return translate('editor.compose.rangeFrames', { count: endFrame - startFrame })
}

/** Writes styles alone until the release, which writes the document once. */
function startPreviewedDrag(
  press: ReactPointerEvent<HTMLElement>,
  bounds: MotionDragBounds,
  propose: (frameDelta: number) => { frames: Map<string, number>; text: string },
): void {
  const { itemById } = ItemsStore.getState()
  // Looked up during the press, since React clears `currentTarget` once the handler has returned.
  const panel = press.currentTarget.closest<HTMLElement>('[data-motion-panel]')
  let visuals: ReturnType<typeof captureDragVisuals> | null = null
  // The last proposal that was free. While it is null, a release writes nothing.
  let frames: Map<string, number> | null = null
  let isCommitted = false

  startPointerDrag(press, {
    move(event) {
      const distance = event.clientX - press.clientX
      if (!visuals && Math.abs(distance) < DRAG_THRESHOLD_PX) return
      // Captured once, on the first move past the threshold. From then on moves under the
      // threshold count too, so the keys can be dragged back to where they began.
      visuals ??= captureDragVisuals(panel, bounds, itemById)
      const next = propose(distance / motionScale.pixelsPerFrame())
      // In a transition no key may stand: the keys wait before it.
      if (!areFree(bounds, next.frames)) return
      // A refused proposal has returned by now, so the preview, the readout and what the release
      // will write all stay at the last free position.
      frames = next.frames
      const preview = previewDragRange(bounds.entries, itemById, frames)
      if (preview) moveDragVisuals(visuals, preview, motionScale, rangeText)
      showDragReadout(next.text, event)
    },
    end() {
      // `leave` reads this flag to tell the visuals whether the document changed, so it must be
      // set before that runs. It stays false when the move came to nothing, for example after a
      // drag back to the start.
      isCommitted = frames !== null && moveMotionKeyframes(bounds.entries, frames)
    },
    leave() {
      hideDragReadout()
      if (visuals) restoreDragVisuals(visuals, !isCommitted)
    },
  })
}

function shiftedFrames({ entries }: MotionDragBounds, delta: number): Map<string, number> {
  return new Map(entries.map(({ key, initialFrame }) => [key, initialFrame + delta]))
}

/**
 * Scales about the end that stays. For keys from 10 to 40, dragging the end by 15 gives 45 / 30 =
 * 1.5 about 10, and dragging the start by 15 gives 15 / 30 = 0.5 about 40. The factor stops at 0,
 * so keys do not cross the fixed end. Keys that share one frame have length 0 and keep factor 1,
 * which avoids a division by zero.
 */
function retimedFrames(bounds: MotionDragBounds, edge: RetimeEdge, frameDelta: number): Map<string, number> {
  const { startFrame, endFrame } = rangeOf(bounds)!
  const length = endFrame - startFrame
  const isStart = edge === 'start'
  const factor = length === 0 ? 1 : Math.max(0, (length + (isStart ? -frameDelta : frameDelta)) / length)
  const { itemById } = ItemsStore.getState()
  return retimeSelectionFrames(bounds.entries, itemById, isStart ? endFrame : startFrame, factor)
}

/**
 * Keys that keep their frame pass even inside a blocked range, so they do not hold up the rest.
 * Ranges exclude their end: 20 to 30 refuses 20 and 29 but accepts 30. They are worked out once
 * per item in each call.
 */
function areFree({ entries }: MotionDragBounds, frames: ReadonlyMap<string, number>): boolean {
  const { itemById } = ItemsStore.getState()
  const blocked = new Map<string, FrameRange[]>()
  return entries.every(({ ref: { itemId }, key, initialFrame }) => {
    const item = itemById.get(itemId)
    const frame = frames.get(key) ?? initialFrame
    if (frame === initialFrame || !item) return true
    const ranges = blocked.get(itemId) ?? blockedRangesOf(item)
    blocked.set(itemId, ranges)
    return !ranges.some(({ start, end }) => frame >= start && frame < end)
  })
}

/** The playhead and all keys that stay, of every layer. */
function snapFramesFor({ entries }: MotionDragBounds): number[] {
  // Keys on the move are left out, or the selection would snap to its own starting place. Storage
  // ids are compared, because the loop below walks the stored lanes.
  const moving = new Set(entries.map(({ ref, storage }) => referenceKey(ref.itemId, storage.keyframeId)))
  const frames = new Set([PlaybackStore.getState().currentFrame])
  for (const { itemId, properties, vectorProperties = [] } of KeyframesStore.getState().keyframes) {
    const from = ItemsStore.getState().itemById.get(itemId)?.from ?? 0
    for (const { keyframes } of [...properties, ...vectorProperties]) {
      for (const { id, frame } of keyframes) {
        if (!moving.has(referenceKey(itemId, id))) frames.add(from + frame)
      }
    }
  }
  return [...frames]
}

/**
 * Zero reads as +0.
 */
function signed(delta: number): string {
  return `${delta < 0 ? '−' : '+'}${Math.abs(delta)}`
}

/** One step for keys of any layers; `frames` by storage key. False when nothing moves. */
function moveMotionKeyframes(
  entries: readonly Pick<MotionDragEntry, 'ref' | 'storage' | 'key' | 'initialFrame'>[],
  frames: ReadonlyMap<string, number>,
): boolean {
  // Grouped by lane because a lane is written back whole: all its moved keys have to go into a
  // single replacement.
  const lanes = new Map<string, { itemId: string; storage: KeyframeStorage; frames: Map<string, number> }>()
  let count = 0
  for (const { ref, storage, key, initialFrame } of entries) {
    const frame = frames.get(key)
    // Skips keys without a new frame and keys of items that cannot be edited, so `count` covers
    // just those that will be written.
    if (frame === undefined || frame === initialFrame || !editableItem(ref.itemId)) continue
    const lane = laneKey(ref.itemId, storage)
    const known = lanes.get(lane) ?? { itemId: ref.itemId, storage, frames: new Map<string, number>() }
    known.frames.set(storage.keyframeId, frame)
    lanes.set(lane, known)
    count++
  }
  // Leaves before the command runs, so an idle drag adds no history step.
  if (count === 0) return false
  runHistoryCommand(
    'MOVE_KEYFRAMES',
    () => {
      for (const { itemId, storage, frames: framesById } of lanes.values()) {
        moveLaneKeys(itemId, storage, framesById)
      }
    },
    { count },
  )
  return true
}

function moveLaneKeys(
  itemId: string,
  { kind, property }: KeyframeStorage,
  frames: ReadonlyMap<string, number>,
): void {
  const { getKeyframesForItem, _replaceLaneKeyframes } = KeyframesStore.getState()
  const {
    properties = [],
    vectorProperties = [],
    discreteProperties = [],
  } = getKeyframesForItem(itemId) ?? {}
  const lanes = { scalar: properties, vector: vectorProperties, discrete: discreteProperties }[kind]
  const lane = lanes.find((entry) => entry.property === property)
  // A lane that is no longer there is passed over.
  if (!lane) return
  // Keys absent from `frames` keep their place; the ids of the others go to `tidyLane`, which can
  // thus tell moved keys from resting ones.
  const moved = lane.keyframes.map((key) => ({ ...key, frame: frames.get(key.id) ?? key.frame }))
  const keyframes = tidyLane(moved, new Set(frames.keys()))
  _replaceLaneKeyframes(itemId, { ...lane, kind, keyframes } as LaneKeyframes)
}
