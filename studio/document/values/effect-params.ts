import { parseHexColor } from '@/base/color'
import { getGpuEffect } from '../core/effect-registry'
import type { EffectParamSpec, EffectValues, GpuEffectDefinition } from '../records'

/** Empty for an unknown type. */
export function gpuEffectDefaults(type: string): EffectValues {
  const params = Object.entries(getGpuEffect(type)?.params ?? {})
  return Object.fromEntries(params.map(([key, spec]) => [key, spec.default]))
}

export function completeEffectParams(type: string, stored: EffectValues): EffectValues {
  return { ...gpuEffectDefaults(type), ...stored }
}

/** The value, else the parameter's default; null when it is no number. */
export function effectParamNumber(type: string, stored: EffectValues, key: string): number | null {
  const spec = paramSpec(type, key)
  if (spec?.type !== 'number') return null
  const value = ownValue(stored, key) ?? spec.default
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

/** The value, else the parameter's default; null when it is no colour. */
export function effectParamColor(type: string, stored: EffectValues, key: string): string | null {
  const spec = paramSpec(type, key)
  if (spec?.type !== 'color') return null
  const value = ownValue(stored, key) ?? spec.default
  return typeof value === 'string' && parseHexColor(value) ? value : null
}

/** Numbers and colours move; choices, texts and layers do not. */
export function isAnimatableEffectParam(type: string, key: string): boolean {
  const spec = paramSpec(type, key)
  return (spec?.type === 'number' || spec?.type === 'color') && spec.animatable !== false
}

/**
 * The values for a picture drawn at `scale` times the authored size, each within the range of its parameter: shaders
 * loop as often as some of them say, and files, keys and expressions hold any number. Other values that are not stored
 * stay so: some effects tell old entries by them.
 */
export function effectParamsAtScale(
  definition: GpuEffectDefinition,
  stored: EffectValues,
  scale = 1,
): EffectValues {
  const scaled: EffectValues = { ...stored, lengthScale: scale }
  for (const [key, spec] of Object.entries(definition.params)) {
    const own = ownValue(stored, key)
    const value = typeof own === 'number' ? withinRange(own, spec) : (own ?? spec.default)
    const isLength = spec.unit === 'px' && scale !== 1
    if (typeof value === 'number' && (own !== undefined || isLength)) {
      scaled[key] = isLength ? value * scale : value
    }
  }
  return scaled
}

/** The layers that its layer parameters name, in input order; an empty text where none is chosen. */
export function effectLayerIds(definition: GpuEffectDefinition, stored: EffectValues): string[] {
  const keys = definition.layerInputs ?? (definition.layerInput ? [definition.layerInput] : [])
  return keys.map((key) => String(ownValue(stored, key) ?? definition.params[key]?.default ?? ''))
}

function withinRange(value: number, { min = -Infinity, max = Infinity, wrap }: EffectParamSpec): number {
  if (wrap) return value
  return Math.min(max, Math.max(min, value))
}

function paramSpec(type: string, key: string): EffectParamSpec | undefined {
  const params = getGpuEffect(type)?.params
  return params && Object.hasOwn(params, key) ? params[key] : undefined
}

function ownValue(values: EffectValues, key: string): EffectValues[string] | undefined {
  return Object.hasOwn(values, key) ? values[key] : undefined
}
