import { storedText } from '@/base/stored-value'

/** What the preview tells of its frames, for tools that look into the page. */
export interface RenderDiagnostics {
  version: number
  requests: unknown[]
  renders: unknown[]
  presented: unknown[]
  fallbacks: unknown[]
  videoSources: unknown[]
  preseeks: unknown[]
  canvasPools: unknown[]
  decoder: unknown
  counters: unknown
}

/** Where a drawn picture of a video layer came from. */
export interface FramePathTrace {
  frame: number
  itemId: string
  path: 'engine' | 'worker-bitmap' | 'proxy-fallback' | 'extractor'
  /** Seconds of the source. */
  sourceTime: number
}

type DecoderEvent = 'drawFrameCalls' | 'captureFrameCalls' | 'samplesRead' | 'restarts'

const SWITCH_KEY = 'quobrix-render-diagnostics'
const ELEMENT_ID = 'quobrix-render-diagnostics'
const WRITE_DELAY_MS = 100
const MAX_TRACES = 500

const isOn = storedText(SWITCH_KEY) === 'on'
const traces: FramePathTrace[] = []
const workByItem = new Map<string, Record<DecoderEvent, number>>()
let isWritePending = false

/** Switched on by an entry of the browser's local storage, for the next start of the page. */
export function isRecordingDiagnostics(): boolean {
  return isOn
}

/** The latest ones; the lists of a record may hold them. */
export function framePathTraces(): readonly FramePathTrace[] {
  return traces
}

/** Calls and decodes by item. */
export function decoderWork(): Record<string, Record<DecoderEvent, number>> {
  return Object.fromEntries(workByItem)
}

export function traceFramePath(trace: FramePathTrace): void {
  if (!isOn) return
  traces.push(trace)
  if (traces.length > MAX_TRACES) traces.shift()
}

export function countDecoderWork(itemId: string, event: DecoderEvent): void {
  if (!isOn) return
  const work = workByItem.get(itemId) ?? {
    drawFrameCalls: 0,
    captureFrameCalls: 0,
    samplesRead: 0,
    restarts: 0,
  }
  work[event]++
  workByItem.set(itemId, work)
}

/** Publishes the record in the page, at most ten times a second. */
export function writeRenderDiagnostics(diagnostics: RenderDiagnostics): void {
  if (!isOn || isWritePending || typeof document === 'undefined') return
  isWritePending = true
  setTimeout(() => {
    isWritePending = false
    const { version, requests, renders, presented, fallbacks } = diagnostics
    const { videoSources, preseeks, canvasPools, decoder, counters } = diagnostics
    const record = { version, requests, renders, presented, fallbacks, videoSources, preseeks, canvasPools }
    findElement().textContent = JSON.stringify({ ...record, decoder, counters })
  }, WRITE_DELAY_MS)
}

function findElement(): HTMLElement {
  const known = document.getElementById(ELEMENT_ID)
  if (known) return known
  const element = document.createElement('script')
  element.id = ELEMENT_ID
  element.type = 'application/json'
  element.hidden = true
  return document.documentElement.appendChild(element)
}
