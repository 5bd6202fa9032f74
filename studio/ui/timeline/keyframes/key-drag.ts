import type { PointerEvent as ReactPointerEvent } from 'react'
import { builtFrom } from '@/base/built-from'
import { startPointerDrag } from '@/base/pointer-drag'
import type { StepName } from '@/document/core/history-labels'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { hideDragReadout, showDragReadout } from './drag-readout'
import { startFrameEdgeScroll } from './edge-auto-scroll'
import { type ByKeyId, KeyframeEditorStore, KeyPreviewStore, NO_PREVIEW } from './editor-store'
import { keyframeScale, pixelsPerFrame, xToFrame } from './editor-view'
import { SNAP_PX, snapToTargets } from './graph-rules'
import { duplicateKeyframes, editKeys, type KeyEdit, type KeyPlacement, moveKeyframes } from './key-edits'
import { findKeyMeta, type KeySheet, openKeySheet, planSheetMove, refsOf, withPartnerKeys } from './key-sheet'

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
  const { itemId, selectedIds, lockedProperties } = KeyframeEditorStore.getState()
  const sheet = openKeySheet(itemId)
  const heldFrame = sheet && findKeyMeta(sheet, heldId ?? '')?.keyframe.frame
  if (!sheet || typeof heldFrame !== 'number') return
  // For very many keys it takes a while: neither the press waits for it, nor the first step of the drag.
  const readPlan = builtFrom(
    () => [],
    () => {
      const plan = planSheetMove(sheet, withPartnerKeys(sheet, selectedIds), lockedProperties)
      const targets = new Set(plan.standing.flatMap(({ keys }) => keys.map(({ frame }) => frame)))
      targets.add(PlaybackStore.getState().currentFrame - sheet.item.from)
      return { ...plan, targets: [...targets] }
    },
  )
  setTimeout(readPlan)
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
    const { planMove, targets } = readPlan()
    const frame = snapEnabled ? snapToTargets(wanted, targets, SNAP_PX / pixelsPerFrame()).snapped : wanted
    const { previewFrames, appliedDelta } = planMove(frame - heldFrame)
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
      if (frames) commitKeyFrames(sheet, frames, press.altKey)
    },
    cancel: () => KeyPreviewStore.setState(NO_PREVIEW),
    leave() {
      edges.stop()
      hideDragReadout()
    },
  })
}

export function commitKeyFrames(sheet: KeySheet, frames: ByKeyId<number>, isCopy: boolean): void {
  const readPlacements = () =>
    refsOf(sheet, frames.keys()).map((ref) => ({ ref, frame: frames.get(ref.keyframeId)! }))
  commitPlacements(sheet.item.id, readPlacements, isCopy)
}

/** One step. What was moved, or the copies, are selected from then on. */
export function commitPlacements(
  itemId: string,
  readPlacements: () => KeyPlacement[],
  isCopy: boolean,
): void {
  const type = isCopy ? 'DUPLICATE_KEYFRAMES' : 'MOVE_KEYFRAMES'
  const count = KeyframeEditorStore.getState().selectedIds.size
  editSheetKeys(type, { itemId, count }, () =>
    (isCopy ? duplicateKeyframes : moveKeyframes)(itemId, readPlacements()),
  )
}

/** One step, after which the answered keys are selected. What was dragged shows so until its sheet is drawn anew. */
export function editSheetKeys(
  type: StepName,
  details: { itemId: string; count: number },
  edit: () => KeyEdit,
): void {
  const sheet = openKeySheet(details.itemId)
  const edited = editKeys(type, details, function* () {
    KeyframeEditorStore.getState().selectRefs(yield* edit())
  })
  void edited.then(() => {
    if (openKeySheet(details.itemId) === sheet) KeyPreviewStore.setState(NO_PREVIEW)
  })
}
