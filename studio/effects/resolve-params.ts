import { formatHexColor, srgbToDisplayP3 } from '@/base/color'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { hexColorToRgba } from './packing'

/**
 * The values that an effect packs: colours are written in sRGB, so in a Display P3 chain they turn into the
 * P3 numbers of the same colour.
 */
export function resolveEffectParams(
  definition: GpuEffectDefinition,
  values: EffectValues,
  colorSpace: PredefinedColorSpace,
): EffectValues {
  if (colorSpace !== 'display-p3') return values
  const resolved = { ...values }
  for (const [key, spec] of Object.entries(definition.params)) {
    if (spec.type !== 'color') continue
    const [red, green, blue, alpha] = hexColorToRgba(values[key], hexColorToRgba(spec.default, [1, 1, 1, 1]))
    resolved[key] = formatHexColor([...srgbToDisplayP3([red, green, blue]), alpha])
  }
  return resolved
}

export function effectPassCount(definition: GpuEffectDefinition, values: EffectValues): number {
  return definition.passes?.(values) ?? 1
}

export function layerInputCount(definition: GpuEffectDefinition): number {
  return definition.layerInput ? 1 : (definition.layerInputs?.length ?? 0)
}
