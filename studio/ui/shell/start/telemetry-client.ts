import { createLogger, type ForwardedLogRecord, type TimedEvent } from '@/base/logger'
import { HAS_ACCOUNT_SERVICE } from './sign-in-client'

const BOOT_MARKS = ['script', 'app', 'session', 'workspace', 'home'] as const

type BootMark = (typeof BOOT_MARKS)[number]

declare global {
  /** Milliseconds from the page's start to each mark; null for one that was not reached. */
  var __quobrixBootMetrics: Record<BootMark, number | null> | undefined
}

const bootTimes: Partial<Record<BootMark, number>> = {}
let boot: TimedEvent | null = null
let hasStarted = false

/** Only builds that name a service have anybody to report to; the others don't even listen. */
export async function startTelemetry(): Promise<void> {
  if (hasStarted || !HAS_ACCOUNT_SERVICE) return
  hasStarted = true
  const early: ForwardedLogRecord[] = []
  globalThis.quobrixLogSink = (record) => early.push(record)
  try {
    const { startReports } = await import('./telemetry-reports')
    await startReports(early)
  } catch {
    // Reports must never get in the way of the work.
    globalThis.quobrixLogSink = undefined
  }
}

/** Each stage of the page's start counts once; the home page ends it. */
export function recordBootMark(mark: BootMark, time = performance.now()): void {
  if (bootTimes.home !== undefined || bootTimes[mark] !== undefined) return
  boot ??= createLogger('Boot').startEvent('app.boot')
  bootTimes[mark] = Math.round(time)
  if (mark !== 'home') return
  const marks = Object.fromEntries(BOOT_MARKS.map((name) => [name, bootTimes[name] ?? null]))
  globalThis.__quobrixBootMetrics = marks as Record<BootMark, number | null>
  boot.success({ marks, ...bootTimes })
}
