import type { translate as Translate } from '@/base/translate'
import { gpuEffectRegistry } from '@/document/core/effect-registry'
import type { EffectEntry, EffectValues } from '@/document/records'
import { gpuEffectDefaults } from '@/document/values/effect-params'
import { tileParams } from '@/effects/catalogue'
import { LOOK_EFFECT_TYPE, LOOKS } from '@/effects/color/looks'
import { addEffects, addEffectsTo, takesEffects } from './add-effects'
import type { LibraryEntry } from './library-entry'

/** Ready grades first, then the single effects by family. */
export function effectEntries(translate: typeof Translate): LibraryEntry[] {
  const looks = LOOKS.map(({ id, nameKey, params }) => ({
    ...effectEntry(`look:${id}`, translate(nameKey), LOOK_EFFECT_TYPE, params, params),
    group: translate('library.looks'),
    words: [id, 'look', 'grade'],
  }))
  const effects = [...gpuEffectRegistry.values()].flatMap((definition) => {
    const { id, name, category, custom } = definition
    if (custom) return []
    return {
      ...effectEntry(`effect:${id}`, name, id, gpuEffectDefaults(id), tileParams(definition)),
      group: translate(`effects.categories.${category}`),
      words: [category],
    }
  })
  return [...looks, ...effects]
}

function effectEntry(
  id: string,
  label: string,
  gpuEffectType: string,
  params: EffectValues,
  shown: EffectValues,
): Omit<LibraryEntry, 'group'> {
  const effects: EffectEntry['effect'][] = [{ type: 'gpu-effect', gpuEffectType, params }]
  return {
    id,
    label,
    picture: { kind: 'effects', effects: [{ gpuEffectType, params: shown }] },
    add: () => addEffects(label, effects),
    drag: {
      library: {
        template: {
          type: 'timeline-template',
          itemType: 'adjustment',
          label,
          effects: effects.map((effect) => ({ id, effect })),
        },
        clip: { takes: takesEffects, drop: (item) => addEffectsTo([item], effects) },
      },
    },
  }
}
