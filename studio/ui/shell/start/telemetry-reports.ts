/*
 * Gathers log records, telemetry events and worker errors into one queue in memory and posts it in
 * batches. Everything passes through `enqueue`, which tags a record with the consent category it
 * falls under; errors are first turned into reports that carry the recent breadcrumbs.
 * `startReports` attaches the listeners before it loads the service's settings, so records collect
 * meanwhile. `flush` then runs at once, on a timer and when the page goes, and it holds the queue
 * until the settings are in and the person has answered.
 */
import { filterEventFields } from '@quobrix/desktop-bridge/diagnostics'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { hostedApiFetch } from '@/base/hosted-api'
import { newId } from '@/base/ids'
import type { ForwardedLogRecord } from '@/base/logger'
import { keepValue, storedList, storedValue } from '@/base/stored-value'
import { listenToTelemetry, WORKER_ERROR_CHANNEL, type WorkerErrorReport } from '@/base/telemetry'
import { currentAccount } from '@/storage/session'
import { buildErrorReport } from './error-report'
import { exportMetrics } from './export-metrics'
import { loadRuntimeSettings } from './runtime-settings'
import { type ConsentCategory, TelemetryClient } from './telemetry-consent'

interface TelemetryRecord {
  name: string
  at: number
  data: object
}

interface QueuedRecord {
  category: ConsentCategory
  record: TelemetryRecord
}

const INSTALL_KEY = 'quobrix-studio-install'
const MILESTONES_KEY = 'quobrix-studio-milestones'
const FLUSH_EVERY_MS = 30_000
const MAX_QUEUED = 200
const MAX_BREADCRUMBS = 20

/** Browsers refuse more than 64 KiB of a page that goes; the rest is for the envelope. */
const BATCH_BYTES = 60_000

const sessionId = newId()
const encoder = new TextEncoder()
const breadcrumbs: string[] = []
let queue: QueuedRecord[] = []
let isEnabled = false
let isSampled = true

/** Takes what the page logs and what its workers report, and sends it now and then as far as the person allows. */
export async function startReports(early: readonly ForwardedLogRecord[]): Promise<void> {
  // Early records go in before the sink is replaced, which keeps their order. Nothing is awaited
  // in between, so no record can slip past both.
  early.forEach(takeLogRecord)
  globalThis.quobrixLogSink = takeLogRecord
  listenToTelemetry({
    event: (name, data) => enqueue(name.startsWith('agent.') ? 'agent' : 'usage', name, data),
    error: captureError,
    featureUsed: (feature) => enqueue('usage', 'feature.used', { feature }),
    onboardingMilestone: recordMilestone,
    panelMark: (mark) => addBreadcrumb(`panel ${mark}`),
  })
  listenToWorkers()

  // `flush` does nothing until `ready` is set below, so both switches have their final values
  // before the first batch is made.
  const { telemetry } = await loadRuntimeSettings()
  isEnabled = telemetry.enabled
  // Drawn once for each page load: at a rate of 0.1 about one load in ten keeps its usage events.
  // The desktop app takes part every time.
  isSampled = getDesktopBridge() !== null || Math.random() < telemetry.usageSampleRate
  TelemetryClient.setState({ ready: true })
  flush()
  setInterval(flush, FLUSH_EVERY_MS)
  addEventListener('pagehide', () => flush({ isLeaving: true }))
}

function listenToWorkers(): void {
  try {
    const workers = new BroadcastChannel(WORKER_ERROR_CHANNEL)
    workers.onmessage = ({ data }: MessageEvent<WorkerErrorReport>) => {
      // A worker's error arrives as plain data, so it is rebuilt with its own name and stack;
      // otherwise the report would show this handler's stack.
      const error = Object.assign(new Error(data.message), { name: data.name, stack: data.stack })
      captureError(error, { subject: data.subject, handled: data.handled })
    }
  } catch {
    // Without broadcast channels the workers' errors stay with them.
  }
}

function takeLogRecord(record: ForwardedLogRecord): void {
  if (record.kind === 'error') {
    captureError(record.error ?? new Error(record.message), { subject: record.scope, handled: true })
    return
  }
  const { name, data, error } = record
  enqueue(name.startsWith('agent.') ? 'agent' : 'usage', name, data)
  if (name === 'render-queue-job') enqueue('usage', 'export', { ...data, ...exportMetrics(data) })
  // A job that was called off may end as a failure. Its event is still queued above, but it makes
  // no error report.
  const isCancelled = error instanceof Error && error.name === 'AbortError'
  if (record.outcome === 'failure' && !isCancelled) {
    captureError(error, { subject: record.scope, handled: true })
  }
}

/** Counts once for each person who uses this browser. */
function recordMilestone(name: string): void {
  const key = `${MILESTONES_KEY}:${currentAccount()?.key}`
  const reached = storedList(key, String) ?? []
  // When the list cannot be stored the milestone is not counted, since it would count again the
  // next time.
  if (reached.includes(name) || !keepValue(key, [...reached, name])) return
  enqueue('usage', 'onboarding.milestone', { name })
}

function captureError(error: unknown, options: { subject: string; handled: boolean }): void {
  // The error's own breadcrumb is added after its report is built, so the report gets only what
  // came before it.
  const report = buildErrorReport(error, { ...options, breadcrumbs })
  enqueue('errors', 'error', { ...report.fields, fingerprint: report.fingerprint })
  addBreadcrumb(`${options.subject}: ${report.fields.errorName}`)
}

function enqueue(category: ConsentCategory, name: string, fields: object): void {
  // Sampling thins out usage alone; errors and agent events are queued whatever the draw was.
  if (category === 'usage' && !isSampled) return
  const data = category === 'errors' ? fields : filterEventFields(name, fields)
  queue.push({ category, record: { name, at: Date.now(), data } })
  // The oldest record gives way: the 201st pushes out the first, which bounds the memory while an
  // answer is awaited.
  if (queue.length > MAX_QUEUED) queue.shift()
}

function addBreadcrumb(line: string): void {
  breadcrumbs.push(line)
  if (breadcrumbs.length > MAX_BREADCRUMBS) breadcrumbs.shift()
}

/** Sends what the person allows; the rest waits for an answer, or goes when there was one. */
function flush({ isLeaving = false } = {}): void {
  const { consent, ready } = TelemetryClient.getState()
  if (!ready || queue.length === 0 || !consent.answered) return
  const allowed = queue.filter(({ category }) => consent.enabled && consent[category])
  // Emptied for refused categories too, so a later permission does not send what was recorded
  // under a refusal.
  queue = []
  if (!isEnabled) return
  // The browser takes one batch of the page that goes, not all of them together.
  batchesOf(allowed).forEach((batch, index) => void sendTelemetryBatch(batch, isLeaving && index === 0))
}

/**
 * Fills batches in order. Records of 30,000, 25,000 and 10,000 bytes make two: after the first two
 * only 5,000 bytes of room are left, so the third opens a new one. A record above 60,000 bytes
 * travels alone.
 */
function batchesOf(queued: readonly QueuedRecord[]): QueuedRecord[][] {
  const batches: QueuedRecord[][] = []
  let room = 0
  for (const entry of queued) {
    // Counted in UTF-8 bytes, as the body is sent; a string's length would be too small for text
    // beyond ASCII.
    const bytes = encoder.encode(JSON.stringify(entry.record)).length
    if (bytes > room) {
      batches.push([])
      room = BATCH_BYTES
    }
    batches.at(-1)?.push(entry)
    room -= bytes
  }
  return batches
}

/** What cannot be sent is lost. */
function sendTelemetryBatch(batch: readonly QueuedRecord[], keepalive: boolean): void {
  const envelope = {
    surface: 'studio-web',
    release: import.meta.env.VITE_RELEASE || 'development',
    channel: import.meta.env.VITE_RELEASE_CHANNEL || 'development',
    os: systemFamily(),
    installId: installId(),
    sessionId,
  }
  const headers = { 'Content-Type': 'application/json' }
  const categories = [...new Set(batch.map(({ category }) => category))]
  const body = JSON.stringify({ envelope, categories, events: batch.map(({ record }) => record) })
  // Nobody waits for the request, so its rejection is swallowed here instead of surfacing as an
  // unhandled one.
  hostedApiFetch('/api/telemetry/batch', { method: 'POST', headers, body, keepalive }, null).catch(() => {})
}

function systemFamily(): string {
  // The first match wins, so the order matters: Android browsers also name Linux and must be
  // tested before it.
  const names = { mac: /Mac OS/, windows: /Windows/, chromeos: /CrOS/, android: /Android/, linux: /Linux/ }
  return Object.entries(names).find(([, mark]) => mark.test(navigator.userAgent))?.[0] ?? 'other'
}

function installId(): string {
  // The fresh id counts only when none is stored yet; writing it back makes later batches and
  // visits carry the same one.
  const id = storedValue(INSTALL_KEY, (stored) => stored as string, newId())
  keepValue(INSTALL_KEY, id)
  return id
}
