/*
 * Replaces the behaviours of one layer as a single undoable step. For a layer that cannot be
 * edited it returns early, leaving store and history untouched.
 */
import { runHistoryCommand } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { LayerBehaviour } from '@/document/records'
import { editableItem } from './editable-item'

/** Takes the place of all behaviours that the layer has. */
export function setBehaviours(itemId: string, behaviours: readonly LayerBehaviour[]): void {
  if (!editableItem(itemId)) return
  runHistoryCommand(
    'SET_BEHAVIOURS',
    () => KeyframesStore.getState()._replaceBehaviours(itemId, behaviours),
    { itemId },
  )
}
