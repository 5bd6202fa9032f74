import { HistoryStore } from '@/document/core/history'
import { addEffect, removeEffect, updateEffect } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { gpuEffectDefaults } from '@/document/values/effect-params'
import { GradeClipboardStore } from '@/effects/color/grade-clipboard'
import { encodeCubeLut, lut } from '@/effects/color/lut'
import { parseCubeLut } from '@/effects/lut'

/** Takes every colour effect off the clip; the others stay. */
export function clearGrade(itemId: string): void {
  const { effectsHaveGrade } = GradeClipboardStore.getState()
  HistoryStore.getState().group({ type: 'RESET_EFFECT' }, () => {
    for (const entry of effectsOf(itemId)) if (effectsHaveGrade([entry])) removeEffect(itemId, entry.id)
  })
}

/** In place of the LUT that the clip has, if any. Throws with a message for the person when the text is no 3D `.cube` file. */
export function importGradeLut(itemId: string, text: string): void {
  const params = { ...gpuEffectDefaults(lut.id), lut: encodeCubeLut(parseCubeLut(text)) }
  const effect = { type: 'gpu-effect' as const, gpuEffectType: lut.id, params }
  const known = effectsOf(itemId).find((entry) => entry.effect.gpuEffectType === lut.id)
  if (known) updateEffect(itemId, known.id, { effect })
  else addEffect(itemId, effect)
}

function effectsOf(itemId: string) {
  return ItemsStore.getState().itemById.get(itemId)?.effects ?? []
}
