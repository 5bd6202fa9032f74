/**
 * Adds up the usage reports of a run's model requests, field by field, and hands out the sums with
 * the number of calls. The keys are the names in the summary, the values the fields read from a
 * report, so premiumRequests sums cost.
 */
const COUNTED = {
  inputTokens: 'inputTokens',
  outputTokens: 'outputTokens',
  cacheReadTokens: 'cacheReadTokens',
  cacheWriteTokens: 'cacheWriteTokens',
  reasoningTokens: 'reasoningTokens',
  premiumRequests: 'cost',
} as const

type Total = keyof typeof COUNTED

/** What one request to a model used, as its provider tells it. */
export type UsageReport = Partial<Record<(typeof COUNTED)[Total], number>>

export type UsageSummary = { calls: number; firstCallInputTokens: number } & Record<Total, number>

/** What the requests of a run used together. */
export class UsageTotals {
  #calls = 0
  #firstCallInputTokens = 0
  readonly #totals: Record<Total, number> = {
    inputTokens: 0,
    outputTokens: 0,
    cacheReadTokens: 0,
    cacheWriteTokens: 0,
    reasoningTokens: 0,
    premiumRequests: 0,
  }

  add(report: UsageReport): void {
    // Must run before the count goes up. A first report without inputTokens leaves 0 here for
    // good.
    if (this.#calls === 0) this.#firstCallInputTokens = amount(report.inputTokens)
    this.#calls++
    for (const total of Object.keys(COUNTED) as Total[]) this.#totals[total] += amount(report[COUNTED[total]])
  }

  summary(): UsageSummary | null {
    if (this.#calls === 0) return null
    return { calls: this.#calls, firstCallInputTokens: this.#firstCallInputTokens, ...this.#totals }
  }
}

/**
 * Missing, NaN, infinite or non-number values count as 0, so one bad report cannot spoil a sum.
 */
function amount(value: unknown): number {
  return Number.isFinite(value) ? (value as number) : 0
}
