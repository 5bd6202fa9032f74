import { clamp } from '@/base/clamp'
import { parseHexColor, type RgbaUnit } from '@/base/color'
import type { EffectParamSpec, EffectValues } from '@/document/records'

/** A stored value may be missing or of any kind. */
export function finiteOr(value: unknown, fallback: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback
}

export function degreesToRadians(degrees: number): number {
  return (degrees * Math.PI) / 180
}

/** 0 for a value that is no option. */
export function optionIndex(values: EffectValues, key: string, options: readonly string[]): number {
  return Math.max(0, options.indexOf(String(values[key])))
}

/** A percentage as a fraction. */
export function percentParam(
  values: EffectValues,
  key: string,
  defaultValue: number,
  min: number,
  max: number,
): number {
  return clamp(finiteOr(values[key], defaultValue), min, max) / 100
}

/** A length in pixels of the picture; its range counts those of the composition. */
export function lengthParam(
  values: EffectValues,
  key: string,
  defaultValue: number,
  min: number,
  max: number,
): number {
  const scale = finiteOr(values.lengthScale, 1)
  return clamp(finiteOr(values[key], defaultValue), min * scale, max * scale)
}

export function seedValue(values: EffectValues): number {
  return Math.round(clamp(finiteOr(values.seed, 0), 0, 9999))
}

/** Effects that move on their own also do so where no effect time is known, such as in a preview tile. */
export function effectTimeSeconds(timeSeconds: number | undefined): number {
  return timeSeconds ?? performance.now() / 1000
}

/** Each 0 to 1, from `#` and three, four, six or eight digits; anything else gives the fallback. */
export function hexColorToRgba(value: unknown, fallback: RgbaUnit): RgbaUnit {
  if (typeof value !== 'string') return fallback
  const isShort = value.length === 4 || value.length === 5
  const digits = isShort ? value.replace(/[^#]/g, '$&$&') : value
  return parseHexColor(digits) ?? fallback
}

/** The number parameters of `specs` in their order, each within its range, filled up to whole rows of four. */
export function packNumbers(
  specs: Readonly<Record<string, EffectParamSpec>>,
  values: EffectValues,
): Float32Array<ArrayBuffer> {
  const packed = new Float32Array(uniformRows(Object.keys(specs).length) * 4)
  Object.entries(specs).forEach(([key, spec], index) => {
    const value = finiteOr(values[key], Number(spec.default))
    packed[index] = clamp(value, spec.min ?? value, spec.max ?? value)
  })
  return packed
}

/** Rows of four floats that hold this many. */
export function uniformRows(floats: number): number {
  return Math.ceil(floats / 4)
}
