/**
 * Gathers durations and counts under string keys while it is switched on. One nullable record
 * holds both maps and serves as the switch, so turning it off drops what was gathered, and turning
 * it on again empties it. Timings from `measure` and `finish` all pass through `recordTiming`,
 * which folds each into running totals; `snapshot` derives the averages.
 */
interface Timing {
  totalMs: number
  count: number
  minMs: number | null
  maxMs: number
}

interface ProfileSnapshot {
  enabled: boolean
  timings: Record<string, Timing & { averageMs: number }>
  counters: Record<string, number>
}

/** Where the time of a synthesis goes, by step. It records, and reads the clock, only while it is on. */
export class SpeechProfile {
  private record: { timings: Map<string, Timing>; counters: Map<string, number> } | null = null

  /** Starts afresh. */
  setEnabled(enabled: boolean): void {
    this.record = enabled ? { timings: new Map(), counters: new Map() } : null
  }

  /** For `finish`. */
  start(): number {
    return this.record ? performance.now() : 0
  }

  finish(key: string, startedAt: number): void {
    if (this.record) this.recordTiming(key, performance.now() - startedAt)
  }

  recordTiming(key: string, durationMs: number): void {
    if (!this.record) return
    // A negative, infinite or NaN duration is recorded as 0 and still counted, so it lowers the
    // average and the minimum.
    const ms = Number.isFinite(durationMs) && durationMs >= 0 ? durationMs : 0
    // The minimum starts as null because a 0 would remain the lowest value for good.
    const timing = this.record.timings.get(key) ?? { totalMs: 0, count: 0, minMs: null, maxMs: 0 }
    this.record.timings.set(key, {
      totalMs: timing.totalMs + ms,
      count: timing.count + 1,
      minMs: Math.min(timing.minMs ?? ms, ms),
      maxMs: Math.max(timing.maxMs, ms),
    })
  }

  count(key: string, delta = 1): void {
    if (!this.record) return
    const added = Number.isFinite(delta) ? delta : 0
    this.record.counters.set(key, (this.record.counters.get(key) ?? 0) + added)
  }

  /** Measures work that ends well. */
  async measure<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    const startedAt = this.start()
    const result = await work()
    this.finish(key, startedAt)
    return result
  }

  snapshot(): ProfileSnapshot {
    // An entry exists only once a timing was recorded, so `count` is at least 1 here: 10 ms and 30
    // ms give 40 / 2 = 20. While off, both results are empty objects.
    const timings = [...(this.record?.timings ?? [])].map(([key, timing]) => [
      key,
      { ...timing, averageMs: timing.totalMs / timing.count },
    ])
    return {
      enabled: this.record !== null,
      timings: Object.fromEntries(timings),
      counters: Object.fromEntries(this.record?.counters ?? []),
    }
  }
}
