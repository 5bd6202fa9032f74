/** A stored record whose fields nobody has checked yet. */
export type Fields = Record<string, unknown>

export function isNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

export function numberOr(
  value: unknown,
  fallback: number,
  [low, high]: readonly [low: number, high: number] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY],
): number {
  return isNumber(value) ? Math.min(high, Math.max(low, value)) : fallback
}

/** An empty text takes the fallback too. */
export function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' && value ? value : fallback
}

export function flagOr(value: unknown, fallback: boolean): boolean {
  return typeof value === 'boolean' ? value : fallback
}

/** The value when it is one of the choices, else the first of them. */
export function oneOf<const Choice>(choices: readonly [Choice, ...Choice[]], value: unknown): Choice {
  return knownChoice(choices, value) ?? choices[0]
}

export function knownChoice<const Choice>(choices: readonly Choice[], value: unknown): Choice | undefined {
  return choices.find((choice) => choice === value)
}
