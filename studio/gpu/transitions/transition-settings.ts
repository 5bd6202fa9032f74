/*
 * Checks what a user or a project asks of a transition against its catalogue definition, before it
 * is stored. Problems come back as sentences to show, or as null for a curve, and are not thrown.
 * The checks are separate and share no state.
 */
import { evaluateEasing } from '@/animation/values/easing'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import type { EasingConfig } from '@/document/records'
import { normalizeEasingConfig } from '@/document/records/animation'

/**
 * Steps of 0.005, with both ends included, so 201 values are looked at.
 */
const CURVE_SAMPLES = 200

/** The settings as they are stored, or a sentence about the first one that can't be. */
export function checkTransitionSettings(
  properties: Readonly<Record<string, unknown>>,
  presentation: string,
): { properties: Record<string, number | string> } | { problem: string } {
  const definition = transitionDefinition(presentation)
  const parameters = definition?.parameters ?? []
  const checked: Record<string, number | string> = {}
  for (const [key, value] of Object.entries(properties)) {
    // An unknown presentation has no parameters here, so any setting is refused while an empty
    // record passes.
    const parameter = parameters.find((one) => one.key === key)
    if (!parameter) {
      const known = parameters.map((one) => one.key).join(', ')
      const hint = known ? `it has ${known}` : 'it has no settings'
      return { problem: `${definition?.label ?? presentation} has no setting "${key}"; ${hint}.` }
    }
    if (parameter.type === 'color') {
      if (typeof value !== 'string' || !/^#[0-9a-f]{6}$/i.test(value)) {
        return { problem: `"${key}" is a color: write it as #rrggbb.` }
      }
      checked[key] = value
      continue
    }
    const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY } = parameter
    // Written as a negated range so that NaN, which fails both comparisons, is refused as well.
    if (typeof value !== 'number' || !(value >= min && value <= max)) {
      return { problem: `"${key}" is a number from ${min} to ${max}.` }
    }
    checked[key] = value
  }
  return { properties: checked }
}

/** A sentence when the curve passes 0 or 1 and the presentation can't. */
export function checkTransitionEasing(easing: EasingConfig, presentation: string): string | null {
  const definition = transitionDefinition(presentation)
  if (definition?.overshoot) return null
  for (let sample = 0; sample <= CURVE_SAMPLES; sample++) {
    const value = evaluateEasing(sample / CURVE_SAMPLES, easing)
    // The margin forgives rounding: 1.0005 passes, 1.002 doesn't.
    if (value < -0.001 || value > 1.001) {
      return `${definition?.label ?? presentation} can't overshoot: use the slide transition, or a curve that stays between its ends.`
    }
  }
  return null
}

/** The curve as a transition stores it; null when it lacks what its type needs. */
export function transitionCurveOf(
  request: { type: string } & Partial<Omit<EasingConfig, 'type'>>,
): EasingConfig | null {
  return normalizeEasingConfig(request) ?? null
}
