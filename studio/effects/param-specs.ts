import type { EffectParamSpec } from '@/document/records'

export function numberParam(
  label: string,
  defaultValue: number,
  min: number,
  max: number,
  step = 1,
): EffectParamSpec {
  return { type: 'number', label, default: defaultValue, min, max, step, animatable: true }
}

/** An angle, or another value that comes round again: keys and expressions may turn it further than its slider. */
export function angleParam(...range: Parameters<typeof numberParam>): EffectParamSpec {
  return { ...numberParam(...range), wrap: true }
}

/** A length in pixels of the composition. */
export function pixelParam(
  label: string,
  defaultValue: number,
  min: number,
  max: number,
  step = 1,
): EffectParamSpec {
  return { ...numberParam(label, defaultValue, min, max, step), unit: 'px' }
}

/** How finely an effect computes; it stays out of keyframes. */
export function qualityParam(
  label: string,
  defaultValue: number,
  min: number,
  max: number,
  step = 1,
): EffectParamSpec {
  return { ...numberParam(label, defaultValue, min, max, step), animatable: false, quality: true }
}

export function booleanParam(label: string, defaultValue: boolean): EffectParamSpec {
  return { type: 'boolean', label, default: defaultValue }
}

export function colorParam(label: string, defaultValue: string): EffectParamSpec {
  return { type: 'color', label, default: defaultValue, animatable: true }
}

export function layerParam(label: string): EffectParamSpec {
  return { type: 'layer', label, default: '' }
}

/** Each option is a stored value with its label; the first one is the default unless another is named. */
export function selectParam(
  label: string,
  options: readonly (readonly [value: string, label: string])[],
  defaultValue = options[0]![0],
): EffectParamSpec {
  return {
    type: 'select',
    label,
    default: defaultValue,
    options: options.map(([value, text]) => ({ value, label: text })),
  }
}

export const seedParam: EffectParamSpec = qualityParam('Random Seed', 0, 0, 9999)

/** A point in fractions of the frame. */
export const CENTER_PARAMS = {
  centerX: numberParam('Center X', 0.5, 0, 1, 0.01),
  centerY: numberParam('Center Y', 0.5, 0, 1, 0.01),
}
