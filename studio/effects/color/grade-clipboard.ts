/*
 * Copies the colour effects of one layer and puts them on others in place of their own colour
 * effects. What counts as colour is asked of the effect registry, so effects must be registered
 * first. Pasting reads the current items from the store and hands one list of changes to the item
 * commands.
 */
import { newId } from '@/base/ids'
import { createStore } from '@/base/store'
import { getGpuEffect } from '@/document/core/effect-registry'
import { setEffects } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import type { EffectEntry, TimelineItem } from '@/document/records'

interface GradeClipboardState {
  /** The colour effects last copied, in their order. */
  grade: EffectEntry[] | null
  copyClipGrade(itemId: string): void
  /** Replaces the colour effects of these layers; the others stay. */
  pasteClipGrade(itemIds: readonly string[]): void
  hasClipGrade(item: TimelineItem): boolean
  effectsHaveGrade(effects: readonly EffectEntry[]): boolean
}

export const GradeClipboardStore = createStore<GradeClipboardState>((set, get) => ({
  grade: null,
  copyClipGrade(itemId) {
    const grade = ItemsStore.getState().itemById.get(itemId)?.effects?.filter(isColorEffect) ?? []
    // A layer without colour effects, or an unknown id, leaves the former grade on the clipboard.
    if (grade.length > 0) set({ grade })
  },
  pasteClipGrade(itemIds) {
    const { grade } = get()
    if (!grade) return
    const { itemById } = ItemsStore.getState()
    // Unknown ids drop out here, and so do audio items.
    const items = itemIds.flatMap((id) => itemById.get(id) ?? []).filter(({ type }) => type !== 'audio')
    // One call for all layers makes the paste a single undo step.
    setEffects(
      'PASTE_GRADE',
      items.map(({ id, effects }) => ({ itemId: id, effects: withGrade(effects ?? [], grade) })),
    )
  },
  hasClipGrade: (item) => get().effectsHaveGrade(item.effects ?? []),
  effectsHaveGrade: (effects) => effects.some(isColorEffect),
}))

function withGrade(effects: readonly EffectEntry[], grade: readonly EffectEntry[]): EffectEntry[] {
  // Nothing before the first colour effect is removed, so this index also holds in the filtered
  // list. For blur, sepia, zoom blur it is 1, and the grade lands between the two blurs; without a
  // colour effect the grade goes to the end.
  const first = effects.findIndex(isColorEffect)
  // Fresh ids on each call keep entries apart when several layers get the same grade. The copy is
  // shallow: the inner effect object stays shared with the clipboard.
  const pasted = grade.map((entry) => ({ ...entry, id: newId() }))
  const rest = effects.filter((entry) => !isColorEffect(entry))
  return rest.toSpliced(first < 0 ? rest.length : first, 0, ...pasted)
}

function isColorEffect(entry: EffectEntry): boolean {
  return getGpuEffect(entry.effect.gpuEffectType)?.category === 'color'
}
