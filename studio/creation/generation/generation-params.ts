/*
 * Checks single settings and works out what a request costs. Values may arrive as text and are
 * brought to the type the setting has, so that pricing can compare them strictly with its
 * variants. The price depends on nothing but the pricing and the request passed in.
 */
import type { GenerationPricing, GenerationSetting, PricedRequest, SettingValue } from './records'

/** The accepted value, or a sentence for the person. */
export function validateGenerationParams(
  setting: GenerationSetting,
  value: unknown,
): { value: SettingValue } | { issue: string } {
  switch (setting.type) {
    case 'choice': {
      const { options } = setting
      // An exact match goes first, in case 5 and '5' are both options; the option's own value is
      // returned, not the given one.
      const chosen =
        options.find((option) => option.value === value) ??
        options.find((option) => String(option.value) === String(value))
      if (chosen) return { value: chosen.value }
      return { issue: `Choose one of: ${options.map((option) => option.value).join(', ')}.` }
    }
    case 'boolean':
      return typeof value === 'boolean' ? { value } : { issue: 'Use true or false.' }
    default: {
      // Blank text stays text and is refused below, because Number('') would be 0.
      const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
      const isInteger = setting.type === 'integer'
      if (typeof number !== 'number' || !(isInteger ? Number.isInteger(number) : Number.isFinite(number))) {
        return { issue: isInteger ? 'Use a whole number.' : 'Use a number.' }
      }
      const { min, max } = setting
      return number < min || number > max
        ? { issue: `Use a value from ${min} to ${max}.` }
        : { value: number }
    }
  }
}

export function defaultGenerationParams(
  settings: readonly GenerationSetting[],
): Record<string, SettingValue> {
  // Only undefined means no default; false and 0 are kept.
  return Object.fromEntries(
    settings.flatMap((setting) => (setting.default === undefined ? [] : [[setting.key, setting.default]])),
  )
}

/** Whole credits, at least 1. */
export function generationCredits(pricing: GenerationPricing, request: PricedRequest): number {
  const { params, prompt, inputs, outputCount } = request
  // The first variant whose conditions all hold sets the rate; the others are not looked at.
  const variant = pricing.variants?.find(({ when }) =>
    Object.entries(when).every(([key, value]) => params[key] === value),
  )
  const files = (pricing.inputs ?? []).reduce(
    (sum, { key, rate, free = 0 }) => sum + Math.max(0, (inputs[key] ?? 0) - free) * rate,
    0,
  )
  const units = unitsOf(pricing, params, prompt)
  // Files are paid for with each output, the minimum once for the whole request. Three outputs at
  // rate 2, each with one paid file at 4, cost 3 × (2 + 4) = 18.
  const price = outputCount * (units * (variant?.rate ?? pricing.rate) + files)
  // Takes out floating-point noise before rounding up: 100 seconds at 0.07 multiply to slightly
  // more than 7 and would otherwise cost 8.
  const rounded = Math.round(Math.max(price, pricing.minimum ?? 0) * 1e6) / 1e6
  return Math.max(1, Math.ceil(rounded))
}

function unitsOf(pricing: GenerationPricing, params: PricedRequest['params'], prompt: string): number {
  switch (pricing.unit) {
    case 'item':
      return 1
    case 'second':
      return requestSeconds(pricing, params)
    case 'minute':
      // Every started minute counts in full, whereas seconds and characters may count in
      // fractions.
      return Math.ceil(requestSeconds(pricing, params) / 60)
    case 'kilocharacter':
      return prompt.length / 1000
  }
}

function requestSeconds(
  { durationParam = 'duration', fallbackSeconds = 0 }: GenerationPricing,
  params: PricedRequest['params'],
): number {
  // Text such as '8' counts as a number. What is no finite number gives way to the fallback, and a
  // negative length counts as 0.
  const given = params[durationParam]
  const seconds = typeof given === 'string' && given.trim() !== '' ? Number(given) : given
  return Math.max(0, typeof seconds === 'number' && Number.isFinite(seconds) ? seconds : fallbackSeconds)
}
