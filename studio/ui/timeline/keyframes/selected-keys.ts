import { builtForEach } from '@/base/built-from'
import type { StepName } from '@/document/core/history-labels'
import type { KeyframeRef } from '@/editing/records'
import { KeyframeEditorStore } from './editor-store'
import { commitKeyFrames, editSheetKeys } from './key-drag'
import { type KeyEdit, removeKeyframesByRef } from './key-edits'
import { placeKeyFrame } from './key-moves'
import type { RowKey } from './key-rows'
import {
  blockedRangesOf,
  type KeySheet,
  openKeySheet,
  planSheetMove,
  refsOf,
  withPartnerKeys,
} from './key-sheet'

/** In the order of their rows. Found once for all views: they may be tens of thousands. */
export const selectedKeysOf = builtForEach(
  () => [KeyframeEditorStore.getState().selectedIds],
  ({ rows }: KeySheet): readonly RowKey[] => {
    const { selectedIds } = KeyframeEditorStore.getState()
    if (selectedIds.size === 0) return []
    return rows.flatMap(({ keys }) => keys.filter(({ id }) => selectedIds.has(id)))
  },
)

/** The frame of the clip that all of them stand on, if they do. */
export function sharedFrameOf(keys: readonly RowKey[]): number | null {
  const [first] = keys
  return first && keys.every(({ frame }) => frame === first.frame) ? first.frame : null
}

/** As near to the frame of the clip as neighbours and transitions let them. */
export function moveSelectedKeysTo(localFrame: number): void {
  const { itemId, selectedIds, lockedProperties } = KeyframeEditorStore.getState()
  const sheet = openKeySheet(itemId)
  const current = sheet && sharedFrameOf(selectedKeysOf(sheet))
  if (!sheet || current === null) return
  const bounds = { totalFrames: sheet.item.durationInFrames, blockedRanges: blockedRangesOf(sheet.item) }
  const { planMove } = planSheetMove(sheet, withPartnerKeys(sheet, selectedIds), lockedProperties)
  const { previewFrames } = planMove(placeKeyFrame(localFrame, current, bounds) - current)
  if (previewFrames) commitKeyFrames(sheet, previewFrames, false)
}

/** Those of locked rows stay as they are. */
export function editSelectedKeys(
  type: StepName,
  edit: (itemId: string, refs: readonly KeyframeRef[]) => KeyEdit,
): void {
  const { itemId, selectedIds, lockedProperties } = KeyframeEditorStore.getState()
  const sheet = openKeySheet(itemId)
  if (!sheet) return
  const refs = refsOf(sheet, selectedIds).filter(({ property }) => !lockedProperties.has(property))
  editSheetKeys(type, { itemId: sheet.item.id, count: refs.length }, () => edit(sheet.item.id, refs))
}

export function removeSelectedKeys(): void {
  editSelectedKeys('REMOVE_KEYFRAMES', removeKeyframesByRef)
}

export function selectAllKeys(): void {
  const { itemId, lockedProperties, selectKeys } = KeyframeEditorStore.getState()
  const metas = [...(openKeySheet(itemId)?.metaById.values() ?? [])]
  selectKeys(
    metas.filter(({ property }) => !lockedProperties.has(property)).map(({ keyframe }) => keyframe.id),
  )
}
