import type { PointerEvent as ReactPointerEvent } from 'react'
import { lookUp } from '@/base/known-entries'
import { startPointerDrag } from '@/base/pointer-drag'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { hideDragReadout, showDragReadout } from './drag-readout'
import { startFrameEdgeScroll } from './edge-auto-scroll'
import { KeyframeEditorStore, KeyPreviewStore, NO_PREVIEW } from './editor-store'
import { keyframeScale, pixelsPerFrame, xToFrame } from './editor-view'
import { SNAP_PX, snapToTargets } from './graph-rules'
import { duplicateKeyframes, type KeyPlacement, moveKeyframes } from './key-edits'
import { planSelectedKeyframeMove } from './key-moves'
import { blockedRangesOf, type KeySheet, openKeySheet, refsOf, withPartnerKeys } from './key-sheet'

const DRAG_THRESHOLD_PX = 3

/** Selects the pressed keys and moves the selection in time; with Alt held it leaves a copy. */
export function startKeyDrag(press: ReactPointerEvent<HTMLElement>, pressedIds: readonly string[]): void {
  if (press.button !== 0) return
  press.stopPropagation()
  choosePressedKeys(press, pressedIds)
  const { selectedIds } = KeyframeEditorStore.getState()
  slideSelectedKeys(
    press,
    pressedIds.find((id) => selectedIds.has(id)),
  )
}

/** A key that is selected keeps the others with it; Shift adds. */
export function choosePressedKeys({ shiftKey }: { shiftKey: boolean }, pressedIds: readonly string[]): void {
  const { selectedIds, selectKeys } = KeyframeEditorStore.getState()
  if (pressedIds.every((id) => selectedIds.has(id))) return
  selectKeys(shiftKey ? [...selectedIds, ...pressedIds] : pressedIds)
}

/** The held key is the one that snaps to the playhead and to keys that stay. */
export function slideSelectedKeys(press: ReactPointerEvent<HTMLElement>, heldId: string | undefined): void {
  const { itemId, selectedIds, lockedProperties, selectRefs } = KeyframeEditorStore.getState()
  const sheet = openKeySheet(itemId)
  const heldFrame = sheet?.metaById.get(heldId ?? '')?.keyframe.frame
  if (!sheet || heldFrame === undefined) return
  const movingIds = withPartnerKeys(sheet, selectedIds)
  const bounds = { totalFrames: sheet.item.durationInFrames, blockedRanges: blockedRangesOf(sheet.item) }
  const targets = snapFramesOf(sheet, movingIds)
  const area = press.currentTarget.closest<HTMLElement>('[data-keyframe-lanes]')
  const left = area?.getBoundingClientRect().left ?? 0
  const startFrame = xToFrame(press.clientX - left)
  let isMoving = false

  const move = (pointer: { clientX: number; clientY: number }) => {
    const { clientX } = pointer
    isMoving ||= Math.abs(clientX - press.clientX) >= DRAG_THRESHOLD_PX
    if (!isMoving) return
    const wanted = heldFrame + xToFrame(clientX - left) - startFrame
    const { snapEnabled } = useTimelineStore.getState()
    const frame = snapEnabled ? snapToTargets(wanted, targets, SNAP_PX / pixelsPerFrame()).snapped : wanted
    const { previewFrames, appliedDelta } = planSelectedKeyframeMove({
      ...bounds,
      selectedIds: movingIds,
      deltaFrames: frame - heldFrame,
      metaById: sheet.metaById,
      isLocked: (property) => lockedProperties.has(property),
      keysByProperty: sheet.keysByProperty,
    })
    KeyPreviewStore.setState({ frames: previewFrames })
    const sign = appliedDelta < 0 ? '−' : '+'
    showDragReadout(`${Math.round(heldFrame + appliedDelta)} (${sign}${Math.abs(appliedDelta)})`, pointer)
  }
  const edges = startFrameEdgeScroll(keyframeScale, area, move)
  startPointerDrag(press, {
    move(event) {
      move(event)
      if (isMoving) edges.follow(event)
    },
    end() {
      const { frames } = KeyPreviewStore.getState()
      if (frames) selectRefs(commitKeyFrames(sheet, frames, press.altKey))
    },
    leave() {
      edges.stop()
      hideDragReadout()
      KeyPreviewStore.setState(NO_PREVIEW)
    },
  })
}

/** One step. Answers the keys that are selected from now on. */
export function commitKeyFrames(sheet: KeySheet, frames: ReadonlyMap<string, number>, isCopy: boolean) {
  const placements = refsOf(sheet, frames.keys()).map(
    (ref): KeyPlacement => ({ ref, frame: lookUp(frames, ref.keyframeId) }),
  )
  return isCopy ? duplicateKeyframes(sheet.item.id, placements) : moveKeyframes(sheet.item.id, placements)
}

function snapFramesOf({ item, metaById }: KeySheet, movingIds: ReadonlySet<string>): number[] {
  const standing = [...metaById.values()].filter(({ keyframe }) => !movingIds.has(keyframe.id))
  const frames = new Set(standing.map(({ keyframe }) => keyframe.frame))
  return [...frames.add(PlaybackStore.getState().currentFrame - item.from)]
}
