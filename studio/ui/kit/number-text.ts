/** The number as people read it, without the noise of binary fractions. */
export function formatNumber(value: number, step: number): string {
  return String(roundForStep(value, step)).replace('-', '−')
}

/** Keeps two decimals, and one more than the step has, so that a tenth of a step still counts. */
export function roundForStep(value: number, step: number): number {
  return Number(value.toFixed(Math.max(2, decimalsOf(step) + 1))) || 0
}

/** Reads what a person types: a comma for the point, a real minus sign, the unit behind it. */
export function parseNumber(text: string, unit = ''): number | null {
  const plain = text.trim().replace('−', '-').replace(',', '.')
  const digits = (unit && plain.endsWith(unit) ? plain.slice(0, -unit.length) : plain).trim()
  const value = Number(digits)
  return digits !== '' && Number.isFinite(value) ? value : null
}

export function withUnit(text: string, unit: string | undefined): string {
  if (!unit) return text
  return unit === '°' ? text + unit : `${text}\u00a0${unit}`
}

function decimalsOf(step: number): number {
  const [digits = '', exponent = '0'] = String(step).split('e')
  return Math.max(0, (digits.split('.')[1]?.length ?? 0) - Number(exponent))
}
