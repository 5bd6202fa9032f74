import type { EffectValues } from '@/document/records'

/** For effects whose defaults change a picture little or not at all, by effect id. */
export const TILE_VALUES: Readonly<Record<string, EffectValues>> = {
  'gpu-brightness': { amount: 0.35 },
  'gpu-contrast': { amount: 1.6 },
  'gpu-exposure': { exposure: 0.8 },
  'gpu-saturation': { amount: 1.9 },
  'gpu-hue-shift': { shift: 0.25 },
  'gpu-temperature': { temperature: 0.9, tint: 0.1 },
  'gpu-levels': { inputBlack: 0.12, inputWhite: 0.82 },
  'gpu-curves': { masterShadowY: 0.14, masterHighlightY: 0.88 },
  'gpu-color-wheels': { shadowsHue: 205, shadowsAmount: 0.5, highlightsHue: 38, highlightsAmount: 0.3 },
}
