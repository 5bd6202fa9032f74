import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { laneLabelOf } from '@/animation/properties/lane-labels'
import { translate } from '@/base/translate'
import { getGpuEffect } from '@/document/core/effect-registry'
import { effectName, effectParamLabel } from '@/locales/catalogue-names'

/** What a row is called anywhere. */
export function keyframePropertyLabel(property: string): string {
  const parsed = parsePropertyKey(property)
  const param = keyframePropertyShortLabel(property)
  if (parsed?.kind !== 'effect') return param
  const effect = getGpuEffect(parsed.effectType)
  return effect?.params[parsed.param] ? `${effectName(effect)}: ${param}` : param
}

/** What it is called where the group above it already names the effect. */
export function keyframePropertyShortLabel(property: string): string {
  const parsed = parsePropertyKey(property)
  if (parsed?.kind === 'effect') {
    const effect = getGpuEffect(parsed.effectType)
    const spec = effect?.params[parsed.param]
    return spec ? effectParamLabel(effect!, parsed.param, spec) : parsed.param
  }
  const label = laneLabelOf(property)
  const isInCatalogue = parsed?.kind === 'number' || parsed?.kind === 'discrete' || parsed?.kind === 'vector'
  return isInCatalogue ? translate(`keyframes.properties.${property}`, { defaultValue: label }) : label
}
