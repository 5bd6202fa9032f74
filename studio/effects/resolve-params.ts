import { formatHexColor, linearToSrgb, type RgbUnit, srgbToLinear } from '@/base/color'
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

/** Both spaces use the sRGB curve. */
export function srgbToDisplayP3(color: RgbUnit): RgbUnit {
  const [red, green, blue] = color.map(srgbToLinear) as RgbUnit
  return [
    linearToSrgb(0.8224621 * red + 0.177538 * green),
    linearToSrgb(0.0331941 * red + 0.9668058 * green),
    linearToSrgb(0.0170827 * red + 0.0723974 * green + 0.9105199 * blue),
  ]
}

export function effectPassCount(definition: GpuEffectDefinition, values: EffectValues): number {
  return definition.passes?.(values) ?? 1
}

export function layerInputCount(definition: GpuEffectDefinition): number {
  return definition.layerInput ? 1 : (definition.layerInputs?.length ?? 0)
}
