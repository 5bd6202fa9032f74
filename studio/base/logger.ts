/**
 * Prints scoped lines to the console and passes errors and ended events to a sink on the global
 * object. The level is checked only before printing, so forwarding doesn't depend on it. A timed
 * event gathers its fields in one object until its end adds outcome and duration, prints the
 * object and forwards it. Separate helpers make operation ids and, while developing, put timings
 * and render counts among the browser's performance entries.
 */
type LogLevel = 0 | 1 | 2 | 3
type Fields = Record<string, unknown>

/** What the telemetry client gets of errors and ended events, once it installed `quobrixLogSink`. */
export type ForwardedLogRecord =
  | { kind: 'error'; scope: string; message: string; error?: Error }
  | {
      kind: 'event'
      scope: string
      name: string
      outcome: 'success' | 'failure'
      data: Fields
      error?: unknown
    }

declare global {
  var quobrixLogSink: ((record: ForwardedLogRecord) => void) | undefined
}

/** A measured operation; its caller ends it once, by `success` or `failure`. */
export interface TimedEvent {
  set(key: string, value: unknown): void
  merge(fields: Fields): void
  success(fields?: Fields): void
  failure(error: unknown, fields?: Fields): void
}

interface RendererLogger {
  debug(message: string, ...values: unknown[]): void
  info(message: string, ...values: unknown[]): void
  warn(message: string, ...values: unknown[]): void
  error(message: string, ...values: unknown[]): void
  event(name: string, data: Fields): void
  startEvent(name: string, operationId?: string): TimedEvent
  child(name: string): RendererLogger
  /** 0 prints all from `debug` on, 3 only errors. */
  setLevel(level: LogLevel): void
}

const IS_DEVELOPMENT = import.meta.env?.DEV === true
/**
 * Development builds print from `info` on where there is a document; workers and production builds
 * begin at `warn`.
 */
const DEFAULT_LEVEL: LogLevel = IS_DEVELOPMENT && 'document' in globalThis ? 1 : 2

/**
 * The place in this list is the level, so the order must match: 0 prints by `console.log`, 3 by
 * `console.error`.
 */
const CHANNEL_BY_LEVEL = ['log', 'info', 'warn', 'error'] as const

export function createLogger(scope: string, level: LogLevel = DEFAULT_LEVEL): RendererLogger {
  let current = level

  const write = (lineLevel: LogLevel, message: string, values: readonly unknown[]) => {
    if (lineLevel < current) return
    console[CHANNEL_BY_LEVEL[lineLevel]](scope ? `[${scope}] ${message}` : message, ...values)
  }

  return {
    debug: (message, ...values) => write(0, message, values),
    info: (message, ...values) => write(1, message, values),
    warn: (message, ...values) => write(2, message, values),
    error(message, ...values) {
      write(3, message, values)
      // Only the first error among the values is forwarded; the printed line has them all.
      const error = values.find((value) => value instanceof Error)
      forward({ kind: 'error', scope, message, ...(error && { error }) })
    },
    event: (name, data) => write(1, name, [data]),
    startEvent(name, operationId) {
      const startedAt = Date.now()
      const data: Fields = {
        ...(operationId !== undefined && { opId: operationId }),
        ...(IS_DEVELOPMENT && { env: 'development' }),
      }
      return {
        set(key, value) {
          data[key] = value
        },
        merge: (fields) => void Object.assign(data, fields),
        success(fields) {
          // The caller's fields come last and win over the measured duration and the outcome of
          // the same name.
          Object.assign(data, { outcome: 'success', duration_ms: Date.now() - startedAt }, fields)
          write(1, name, [data])
          forward({ kind: 'event', scope, name, outcome: 'success', data })
        },
        failure(error, fields) {
          // The data gets plain fields, as an Error's message and name would be lost in JSON. The
          // record carries the error itself beside them.
          const shown = error instanceof Error ? { message: error.message, name: error.name } : String(error)
          Object.assign(data, { outcome: 'error', duration_ms: Date.now() - startedAt, error: shown }, fields)
          write(3, name, [data])
          forward({ kind: 'event', scope, name, outcome: 'failure', data, error })
        },
      }
    },
    // Copies the level of this moment; a later `setLevel` on either logger leaves the other as it
    // is.
    child: (name) => createLogger(scope ? `${scope}:${name}` : name, current),
    setLevel(next) {
      current = next
    },
  }
}

export function newOperationId(): string {
  return crypto.randomUUID()
}

/** The work's result; its time stands under the name among the browser's performance measures. */
export function measureTiming<T>(name: string, run: () => T): T {
  const start = performance.now()
  try {
    // Work that throws is measured too. For a promise the time ends when it is returned, not when
    // it settles.
    return run()
  } finally {
    if (IS_DEVELOPMENT) performance.measure(name, { start, end: performance.now() })
  }
}

const renderCounts = new Map<string, number>()

/** While developing, counts how often a component renders and shows it among the performance marks. */
export function markRender(component: string): void {
  if (!IS_DEVELOPMENT) return
  const count = (renderCounts.get(component) ?? 0) + 1
  renderCounts.set(component, count)
  performance.mark(`render:${component}`, { detail: { count } })
}

function forward(record: ForwardedLogRecord): void {
  // Looked up for each record, so a sink installed later serves loggers that exist already;
  // records before that are dropped.
  if (typeof globalThis.quobrixLogSink !== 'function') return
  try {
    globalThis.quobrixLogSink(record)
  } catch {
    // A failing sink must not fail the work that logs.
  }
}
