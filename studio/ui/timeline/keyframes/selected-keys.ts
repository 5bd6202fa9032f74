import { KeyframeEditorStore } from './editor-store'
import { commitKeyFrames } from './key-drag'
import { removeKeyframesByRef } from './key-edits'
import { placeKeyFrame, planSelectedKeyframeMove } from './key-moves'
import { blockedRangesOf, type KeySheet, openKeySheet, refsOf, withPartnerKeys } from './key-sheet'

/** The frame that all selected keys stand on, if they do. */
interface SelectionFrameSummary {
  localFrame: number | null
  globalFrame: number | null
}

export function summarizeSelectedFrames(
  { item, metaById }: KeySheet,
  selectedIds: Iterable<string>,
): SelectionFrameSummary {
  const frames = new Set([...selectedIds].flatMap((id) => metaById.get(id)?.keyframe.frame ?? []))
  const [first = null] = frames
  const localFrame = frames.size === 1 ? first : null
  return {
    localFrame,
    globalFrame: localFrame === null ? null : localFrame + item.from,
  }
}

/** As near to the frame of the clip as neighbours and transitions let them. */
export function moveSelectedKeysTo(localFrame: number): void {
  const { itemId, selectedIds, lockedProperties, selectRefs } = KeyframeEditorStore.getState()
  const sheet = openKeySheet(itemId)
  const current = sheet && summarizeSelectedFrames(sheet, selectedIds).localFrame
  if (!sheet || current === null) return
  const bounds = { totalFrames: sheet.item.durationInFrames, blockedRanges: blockedRangesOf(sheet.item) }
  const { previewFrames } = planSelectedKeyframeMove({
    ...bounds,
    selectedIds: withPartnerKeys(sheet, selectedIds),
    deltaFrames: placeKeyFrame(localFrame, current, bounds) - current,
    metaById: sheet.metaById,
    isLocked: (property) => lockedProperties.has(property),
    keysByProperty: sheet.keysByProperty,
  })
  if (previewFrames) selectRefs(commitKeyFrames(sheet, previewFrames, false))
}

export function removeSelectedKeys(): void {
  const { itemId, selectedIds, lockedProperties, selectKeys } = KeyframeEditorStore.getState()
  const sheet = openKeySheet(itemId)
  if (!sheet) return
  const refs = refsOf(sheet, selectedIds).filter(({ property }) => !lockedProperties.has(property))
  removeKeyframesByRef(sheet.item.id, refs)
  selectKeys([])
}

export function selectAllKeys(): void {
  const { itemId, lockedProperties, selectKeys } = KeyframeEditorStore.getState()
  const metas = [...(openKeySheet(itemId)?.metaById.values() ?? [])]
  selectKeys(
    metas.filter(({ property }) => !lockedProperties.has(property)).map(({ keyframe }) => keyframe.id),
  )
}
