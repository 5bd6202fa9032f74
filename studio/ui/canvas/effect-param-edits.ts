/*
 * Merges new parameter values into an effect, either as a changed list that leaves the store alone
 * or as a write to the document. Both take partial values, and parameters that are not named keep
 * what they have.
 */
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import type { EffectEntry, EffectValues } from '@/document/records'
import { completeEffectParams } from '@/document/values/effect-params'
import { writePropertyAtFrame } from '@/editing/keys/property-writer'

/** The list with other values for one of its effects. */
export function withEffectParams(
  effects: readonly EffectEntry[],
  effectId: string,
  params: EffectValues,
): EffectEntry[] {
  // Entries other than the one sought keep their identity; an unknown id changes none of them.
  return effects.map((entry) =>
    entry.id === effectId
      ? { ...entry, effect: { ...entry.effect, params: { ...entry.effect.params, ...params } } }
      : entry,
  )
}

/** One undo step; a parameter with keys gets one at the frame of the timeline. */
export function storeEffectParams(
  itemId: string,
  { id, effect: { gpuEffectType, params } }: EffectEntry,
  values: EffectValues,
  frame: number,
): void {
  // Completed first, so that a parameter missing from the entry is compared by its completed
  // value.
  const before = completeEffectParams(gpuEffectType, params)
  const changed = Object.entries(values).filter(([param, value]) => value !== before[param])
  // Leaves before the history command, so unchanged values make no undo step.
  if (changed.length === 0) return
  runHistoryCommand('UPDATE_EFFECT', () => {
    for (const [param, value] of changed) {
      // Each write may replace the item, so the next one must start from the store's present
      // state.
      const current = ItemsStore.getState().itemById.get(itemId)
      if (current) writePropertyAtFrame(current, effectPropertyKey(gpuEffectType, id, param), value, frame)
    }
  })
}
