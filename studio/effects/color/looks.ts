import { clamp } from '@/base/clamp'
import type { TextIn, TextKey } from '@/base/translate'
import type { EffectValues } from '@/document/records'
import { colorWheels } from './color-wheels'

export interface Look {
  id: string
  nameKey: TextKey
  /** At full strength; what is not named stays neutral. */
  params: EffectValues
}

/** Every look is a grade that the colour wheels show and a person can go on from. */
export const LOOK_EFFECT_TYPE = colorWheels.id

export const LOOKS: readonly Look[] = [
  look('crisp', { contrast: 1.12, pivot: 0.45, colorBoost: 16, shadows: 2 }),
  look('tealOrange', {
    shadowsHue: 192,
    shadowsAmount: 0.42,
    midtonesHue: 25,
    midtonesAmount: 0.12,
    highlightsHue: 36,
    highlightsAmount: 0.13,
    contrast: 1.12,
    saturation: 4,
  }),
  look('goldenHour', {
    temperature: 38,
    highlightsHue: 40,
    highlightsAmount: 0.18,
    exposure: 0.1,
    gamma: 1.05,
    blackPoint: 0.02,
    colorBoost: 12,
  }),
  look('moonlight', {
    temperature: -42,
    midtonesHue: 218,
    midtonesAmount: 0.22,
    exposure: -0.55,
    contrast: 1.12,
    pivot: 0.35,
    saturation: -32,
  }),
  look('fadedFilm', {
    shadowsHue: 210,
    shadowsAmount: 0.12,
    highlightsHue: 46,
    highlightsAmount: 0.1,
    contrast: 0.9,
    saturation: -18,
    shadows: 9,
    highlights: -5,
  }),
  look('vintage', {
    shadowsHue: 28,
    shadowsAmount: 0.18,
    highlightsHue: 50,
    highlightsAmount: 0.26,
    temperature: 14,
    saturation: -28,
    shadows: 6,
  }),
  look('bleachBypass', { contrast: 1.35, pivot: 0.46, saturation: -58, highlights: -3 }),
  look('pastel', { exposure: 0.18, contrast: 0.82, saturation: -12, colorBoost: 25, tint: 10, shadows: 6 }),
  look('deepForest', {
    shadowsHue: 168,
    shadowsAmount: 0.28,
    midtonesHue: 95,
    midtonesAmount: 0.12,
    exposure: -0.22,
    contrast: 1.1,
    saturation: -16,
  }),
  look('neonNight', {
    shadowsHue: 262,
    shadowsAmount: 0.5,
    highlightsHue: 188,
    highlightsAmount: 0.2,
    tint: 18,
    contrast: 1.18,
    saturation: 24,
  }),
  look('desert', {
    temperature: 30,
    shadowsHue: 18,
    shadowsAmount: 0.24,
    contrast: 1.12,
    midDetail: -18,
    saturation: -8,
  }),
  look('noir', { lumMix: 0, contrast: 1.32, pivot: 0.42, blackPoint: 0.02 }),
  look('silver', { lumMix: 0, contrast: 1.04, shadows: 5, highlights: -2 }),
]

/** The whole grade of a look between neutral, at 0, and full strength, at 1; null for an unknown look. */
export function lookGradeParams(lookId: string, intensity: number): EffectValues | null {
  const known = LOOKS.find(({ id }) => id === lookId)
  return known ? gradeOfLook(known, intensity) : null
}

export function gradeOfLook({ params }: Look, intensity = 1): EffectValues {
  const strength = clamp(intensity, 0, 1)
  const values = Object.entries(colorWheels.params).map(([key, spec]) => {
    const neutral = Number(spec.default)
    const full = Number(params[key] ?? neutral)
    // A wheel's hue stays and its amount grows: a hue on the way would tint in another colour.
    return [key, key.endsWith('Hue') ? full : neutral + (full - neutral) * strength]
  })
  return Object.fromEntries(values)
}

function look(id: TextIn<'effects.looks'>, params: EffectValues): Look {
  return { id, nameKey: `effects.looks.${id}`, params }
}
