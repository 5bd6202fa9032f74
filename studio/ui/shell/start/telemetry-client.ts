import { filterEventProperties } from '@quobrix/desktop-bridge/diagnostics'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { hostedApiFetch } from '@/base/hosted-api'
import { newId } from '@/base/ids'
import { createLogger, type ForwardedLogRecord, type TimedEvent } from '@/base/logger'
import { createStore } from '@/base/store'
import { listenToTelemetry, WORKER_ERROR_CHANNEL, type WorkerErrorReport } from '@/base/telemetry'
import { buildErrorReport } from './error-report'
import { loadRuntimeSettings } from './runtime-settings'

export interface TelemetryConsent {
  enabled: boolean
  errors: boolean
  agent: boolean
  usage: boolean
  /** Whether the person has made a choice. */
  answered: boolean
}

type Category = 'errors' | 'agent' | 'usage'

const BOOT_MARKS = ['script', 'app', 'session', 'workspace', 'home'] as const

type BootMark = (typeof BOOT_MARKS)[number]

declare global {
  /** Milliseconds from the page's start to each mark; null for one that was not reached. */
  var __quobrixBootMetrics: Record<BootMark, number | null> | undefined
}

interface TelemetryRecord {
  name: string
  at: number
  data: object
}

const CONSENT_KEY = 'quobrix-studio-telemetry-consent'
const INSTALL_KEY = 'quobrix-studio-install'
const NO_CONSENT: TelemetryConsent = {
  enabled: false,
  errors: false,
  agent: false,
  usage: false,
  answered: false,
}
const FLUSH_EVERY_MS = 30_000
const MAX_QUEUED = 200
const MAX_BREADCRUMBS = 20

const sessionId = newId()
const breadcrumbs: string[] = []
let queue: { category: Category; record: TelemetryRecord }[] = []
let isEnabled = false
let isSampled = true
let hasStarted = false

const bootTimes: Partial<Record<BootMark, number>> = {}
let boot: TimedEvent | null = null

/** What may be sent, and whether the person still has to be asked. */
export const TelemetryClient = createStore<{
  ready: boolean
  required: boolean
  consent: TelemetryConsent
  setConsent(consent: TelemetryConsent): void
}>((set) => ({
  ready: false,
  required: false,
  consent: readStored<TelemetryConsent>(CONSENT_KEY) ?? NO_CONSENT,
  setConsent(consent) {
    localStorage.setItem(CONSENT_KEY, JSON.stringify(consent))
    set({ consent })
    if (!consent.enabled) queue = []
  },
}))

/** Only builds that name a service have anybody to report to; the others don't even listen. */
export async function startTelemetry(): Promise<void> {
  if (hasStarted || !import.meta.env.VITE_API_ORIGIN) return
  hasStarted = true
  globalThis.quobrixLogSink = takeLogRecord
  listenToTelemetry({
    event: (name, data) => enqueue(name.startsWith('agent.') ? 'agent' : 'usage', name, data),
    error: captureError,
    featureUsed: (feature) => enqueue('usage', 'feature.used', { feature }),
    onboardingMilestone: (name) => enqueue('usage', 'onboarding.milestone', { name }),
    panelMark: (mark) => addBreadcrumb(`panel ${mark}`),
  })
  const workers = new BroadcastChannel(WORKER_ERROR_CHANNEL)
  workers.onmessage = ({ data }: MessageEvent<WorkerErrorReport>) => {
    const error = Object.assign(new Error(data.message), { name: data.name, stack: data.stack })
    captureError(error, { subject: data.subject, handled: data.handled })
  }

  const { telemetry } = await loadRuntimeSettings()
  const isDesktop = getDesktopBridge() !== null
  isEnabled = telemetry.enabled
  isSampled = isDesktop || Math.random() < telemetry.usageSampleRate
  TelemetryClient.setState({ ready: true, required: !isDesktop && telemetry.consentRequired })
  flush()
  setInterval(flush, FLUSH_EVERY_MS)
  addEventListener('pagehide', flush)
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

function takeLogRecord(record: ForwardedLogRecord): void {
  if (record.kind === 'error') {
    captureError(record.error ?? new Error(record.message), { subject: record.scope, handled: true })
  } else {
    enqueue(record.name.startsWith('agent.') ? 'agent' : 'usage', record.name, record.data)
  }
}

function captureError(error: unknown, options: { subject: string; handled: boolean }): void {
  const report = buildErrorReport(error, { ...options, breadcrumbs })
  enqueue('errors', 'error', { ...report.fields, fingerprint: report.fingerprint })
  addBreadcrumb(`${options.subject}: ${report.fields.errorName}`)
}

function enqueue(category: Category, name: string, fields: object): void {
  if (category === 'usage' && !isSampled) return
  const data = category === 'errors' ? fields : filterEventProperties(name, fields)
  queue.push({ category, record: { name, at: Date.now(), data } })
  if (queue.length > MAX_QUEUED) queue.shift()
}

function addBreadcrumb(line: string): void {
  breadcrumbs.push(line)
  if (breadcrumbs.length > MAX_BREADCRUMBS) breadcrumbs.shift()
}

/** Sends what the person allows; the rest waits for an answer, or goes when there was one. */
function flush(): void {
  const { consent, required, ready } = TelemetryClient.getState()
  if (!ready || queue.length === 0 || (required && !consent.answered)) return
  const allowed = queue.filter(({ category }) => !required || (consent.enabled && consent[category]))
  queue = []
  if (!isEnabled || allowed.length === 0) return
  const body = {
    envelope: {
      surface: 'studio-web',
      release: import.meta.env.VITE_RELEASE ?? 'development',
      os: navigator.platform,
      installId: installId(),
      sessionId,
    },
    categories: [...new Set(allowed.map(({ category }) => category))],
    events: allowed.map(({ record }) => record),
  }
  const headers = { 'Content-Type': 'application/json' }
  const init = { method: 'POST', headers, body: JSON.stringify(body), keepalive: true }
  hostedApiFetch('/api/telemetry/batch', init, null).catch(() => {})
}

function installId(): string {
  const id = readStored<string>(INSTALL_KEY) ?? newId()
  localStorage.setItem(INSTALL_KEY, JSON.stringify(id))
  return id
}

function readStored<T>(key: string): T | null {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') as T | null
  } catch {
    return null
  }
}
