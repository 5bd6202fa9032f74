/*
 * Picks the clip whose keys are edited, opens its key sheet and brings the editor's state into
 * line with it. The store subscriptions run the hook again when the selection, the items or the
 * keyframes change, since openKeySheet is given just the id.
 */
import { useLayoutEffect } from 'react'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { SelectionStore } from '@/document/core/selection-store'
import { buildDopesheetGroups } from './dopesheet-groups'
import { KeyframeEditorStore } from './editor-store'
import { followClipLength } from './editor-view'
import { type KeySheet, openKeySheet } from './key-sheet'

/** Of several selected clips the one that was chosen, else the first with keys. */
export function useEditedSheet(): KeySheet | null {
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  const chosenId = useStore(KeyframeEditorStore, (state) => state.chosenItemId)
  const keyframesByItemId = useStore(KeyframesStore, (state) => state.keyframesByItemId)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  // With a, b, c selected and keys on b alone, b is taken unless a or c was chosen; with no keys
  // at all, a.
  const itemId =
    selectedIds.find((id) => id === chosenId) ??
    selectedIds.find((id) => keyframesByItemId.has(id)) ??
    selectedIds[0] ??
    ''
  const sheet = itemById.has(itemId) ? openKeySheet(itemId) : null
  useLayoutEffect(() => {
    if (!sheet) return
    const { item, rows } = sheet
    // The first group is left out, so it is never among the closed ones, even when empty.
    const [, ...others] = buildDopesheetGroups(rows)
    const closed = others.filter((group) => group.frameGroups.length === 0).map((group) => group.id)
    KeyframeEditorStore.getState().openItem(item.id, item.durationInFrames, closed)
    followClipLength(item.durationInFrames)
  }, [sheet])
  return sheet
}
