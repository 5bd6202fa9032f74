import { registerGpuEffects } from '@/document/core/effect-registry'
import type { EffectEntry, EffectValues, GpuEffectDefinition, TimelineItem } from '@/document/records'
import { completeEffectParams } from '@/document/values/effect-params'
import { BLUR_EFFECTS } from './blur/blur-effects'
import { COLOR_EFFECTS } from './color/color-effects'
import { DISTORT_EFFECTS } from './distort/distort-effects'
import { GENERATE_EFFECTS } from './generate/generate-effects'
import { KEYING_EFFECTS } from './keying/keying-effects'
import type { EffectChainEntry } from './records'
import { STYLIZE_EFFECTS } from './stylize/stylize-effects'
import { TILE_VALUES } from './tile-values'
import { TIME_EFFECTS } from './time/time-effects'
import { TRANSITION_EFFECTS } from './transition/transition-effects'

const BUILT_IN_EFFECTS: readonly GpuEffectDefinition[] = [
  ...COLOR_EFFECTS,
  ...BLUR_EFFECTS,
  ...DISTORT_EFFECTS,
  ...GENERATE_EFFECTS,
  ...STYLIZE_EFFECTS,
  ...KEYING_EFFECTS,
  ...TRANSITION_EFFECTS,
  ...TIME_EFFECTS,
]

/** Sorted by letter. */
export const BUILT_IN_EFFECT_IDS: readonly string[] = BUILT_IN_EFFECTS.map(({ id }) => id).sort()

/** To be called once at the start of each page and worker; a second call changes nothing. */
export function registerBuiltInEffects(): void {
  registerGpuEffects([...BUILT_IN_EFFECTS])
}

/** An entry that runs one effect alone, with its defaults filled in. */
export function effectEntry(type: string, params: EffectValues = {}): EffectChainEntry {
  return {
    id: type,
    type,
    name: type,
    enabled: true,
    params: completeEffectParams(type, params),
    timeSeconds: 0,
  }
}

/** The values with which the effect's preview tile shows best what it does. */
export function tileParams(definition: GpuEffectDefinition): EffectValues {
  const defaults = Object.entries(definition.params).map(([key, spec]) => [key, spec.default])
  return { ...Object.fromEntries(defaults), ...TILE_VALUES[definition.id] }
}

/** A preview gives the list that it shows in place of the stored one. */
export function usesGpuEffects(
  item: TimelineItem,
  effects: readonly EffectEntry[] | undefined = item.effects,
): boolean {
  return effects?.some((entry) => entry.enabled !== false) ?? false
}
