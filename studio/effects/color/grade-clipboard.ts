import { newId } from '@/base/ids'
import { createStore } from '@/base/store'
import { getGpuEffect } from '@/document/core/effect-registry'
import { runHistoryCommand } from '@/document/core/history'
import { removeEffect } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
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
    if (grade.length > 0) set({ grade })
  },
  pasteClipGrade(itemIds) {
    const { grade } = get()
    if (!grade) return
    const paste = () => {
      for (const id of itemIds) replaceGrade(id, grade)
    }
    runHistoryCommand('PASTE_GRADE', paste, { itemIds })
  },
  hasClipGrade: (item) => get().effectsHaveGrade(item.effects ?? []),
  effectsHaveGrade: (effects) => effects.some(isColorEffect),
}))

function replaceGrade(itemId: string, grade: readonly EffectEntry[]): void {
  const { itemById, _setItemEffects } = ItemsStore.getState()
  const item = itemById.get(itemId)
  if (!item || item.type === 'audio' || isTrackLocked(item.trackId)) return
  const effects = item.effects ?? []
  const first = effects.findIndex(isColorEffect)
  for (const entry of effects) if (isColorEffect(entry)) removeEffect(itemId, entry.id)
  const pasted = grade.map((entry) => ({ ...entry, id: newId() }))
  const rest = effects.filter((entry) => !isColorEffect(entry))
  _setItemEffects([{ itemId, effects: rest.toSpliced(first < 0 ? rest.length : first, 0, ...pasted) }])
}

function isColorEffect(entry: EffectEntry): boolean {
  return getGpuEffect(entry.effect.gpuEffectType)?.category === 'color'
}
