/*
 * Builds the library's entries for saved effect presets, looks and registered effects. The three
 * kinds end in `effectsEntry`, which gives them the same behaviour: a press adds the effects, a
 * drag onto the timeline carries an adjustment layer, and a drop on a clip that takes effects
 * hands them to that clip. What is added and what the tile shows are passed separately, so a
 * picture can use other values than those applied.
 */
import type { Translate } from '@/base/translate'
import { getGpuEffect, gpuEffectRegistry } from '@/document/core/effect-registry'
import type { EffectEntry, EffectValues } from '@/document/records'
import { gpuEffectDefaults } from '@/document/values/effect-params'
import { tileParams } from '@/effects/catalogue'
import { LOOK_EFFECT_TYPE, LOOKS } from '@/effects/color/looks'
import { effectName } from '@/locales/catalogue-names'
import { type EffectPreset, EffectPresetStore } from '../presets/effect-preset-store'
import type { PreviewedEffect } from '../presets/effect-preview'
import { addEffects, addEffectsTo, takesEffects } from './add-effects'
import type { LibraryEntry } from './library-entry'

/** Those that the person saved, then ready grades, then the single effects by family. */
export function effectEntries(translate: Translate, saved: readonly EffectPreset[]): LibraryEntry[] {
  const own = saved.map((preset): LibraryEntry => {
    const { id, name, effects } = preset
    // The picture gets the effects whose type is registered and that aren't switched off; a
    // missing `enabled` counts as on. The entry still carries the full list. With three effects of
    // which one is unknown, 2 < 3 sets the refusal, whereas a disabled effect causes none.
    const known = effects.filter(({ effect }) => getGpuEffect(effect.gpuEffectType))
    return {
      ...effectsEntry(
        id,
        name,
        effects,
        known.filter(({ enabled }) => enabled !== false).map(({ effect }) => effect),
      ),
      group: translate('library.saved'),
      saved: { id, name, list: EffectPresetStore.getState() },
      ...(known.length < effects.length && { refusal: translate('presets.saved.foreignShader') }),
    }
  })
  // Looks share one effect type and differ in their values, so the picture shows just what is
  // added.
  const looks = LOOKS.map(({ id, nameKey, params }) => ({
    ...effectEntry(`look:${id}`, translate(nameKey), LOOK_EFFECT_TYPE, params, params),
    group: translate('library.looks'),
    words: [id, 'look', 'grade'],
  }))
  // A press adds the default values, while the tile is drawn with those of `tileParams`. Custom
  // effects get no entry here.
  const effects = [...gpuEffectRegistry.values()].flatMap((definition) => {
    const { id, name, category, custom } = definition
    if (custom) return []
    return {
      ...effectEntry(
        `effect:${id}`,
        effectName(definition),
        id,
        gpuEffectDefaults(id),
        tileParams(definition),
      ),
      group: translate(`effects.categories.${category}`),
      words: [name, category],
    }
  })
  return [...own, ...looks, ...effects]
}

function effectEntry(
  id: string,
  label: string,
  gpuEffectType: string,
  params: EffectValues,
  shown: EffectValues,
): Omit<LibraryEntry, 'group'> {
  const effect = { type: 'gpu-effect', gpuEffectType, params } as const
  return effectsEntry(id, label, [{ id, effect }], [{ gpuEffectType, params: shown }])
}

function effectsEntry(
  id: string,
  label: string,
  effects: EffectEntry[],
  shown: readonly PreviewedEffect[],
): Omit<LibraryEntry, 'group'> {
  return {
    id,
    label,
    picture: { kind: 'effects', effects: shown },
    add: () => addEffects(label, effects),
    drag: {
      library: {
        template: {
          type: 'timeline-template',
          itemType: 'adjustment',
          label,
          effects,
        },
        clip: { takes: takesEffects, drop: (item) => addEffectsTo([item], effects) },
      },
    },
  }
}
