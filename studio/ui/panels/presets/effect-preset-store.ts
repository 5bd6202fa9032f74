/*
 * Keeps named sets of effects in a workspace file. Saving reduces the entries to what a preset
 * needs and appends them; reading accepts any stored value and returns only the presets that can
 * be used.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { newId } from '@/base/ids'
import type { EffectEntry } from '@/document/records'
import { isValidEffectEntry } from '@/document/values/effect-entries'
import { EFFECT_PRESETS_PATH } from '@/storage/workspace/paths'
import { createPresetStore, findNamed } from '@/storage/workspace/preset-store'

/** Effects that the person put together on a clip. */
export interface EffectPreset {
  id: string
  name: string
  effects: EffectEntry[]
  createdAt: number
}

export const EffectPresetStore = createPresetStore({ path: EFFECT_PRESETS_PATH, read: readEffectPresets })

/** False when another preset has the name. */
export function saveEffectPreset(name: string, effects: readonly EffectEntry[]): Promise<boolean> {
  // Beats and the animation that brought an effect belong to the clip.
  const own = effects.map(({ id, enabled, effect }) => ({
    id,
    effect,
    ...(enabled === false && { enabled }),
  }))
  // Returning null refuses the change, and the caller then gets false. The name is looked up
  // inside the callback, in the same list that would be extended.
  return EffectPresetStore.getState().change((presets) =>
    findNamed(presets, name)
      ? null
      : [...presets, { id: newId(), name: name.trim(), effects: own, createdAt: Date.now() }],
  )
}

export function readEffectPresets(stored: unknown): EffectPreset[] {
  const list: unknown[] = isRecord(stored) && Array.isArray(stored.presets) ? stored.presets : []
  return list.flatMap((entry) => {
    if (!isRecord(entry) || !Array.isArray(entry.effects)) return []
    const { id, name, createdAt } = entry
    // Broken effects are dropped one by one; the preset itself goes only when no valid effect is
    // left.
    const effects = entry.effects.filter(isValidEffectEntry)
    if (typeof id !== 'string' || typeof name !== 'string' || effects.length === 0) return []
    // A date that is not a number becomes 0, so it does not cost the person the preset.
    return { id, name, effects, createdAt: typeof createdAt === 'number' ? createdAt : 0 }
  })
}
