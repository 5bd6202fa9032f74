import { EVENT_SCHEMAS, type EventFieldKind } from './telemetry-events'

const MESSAGE_LENGTH = 300
const STRING_LENGTH = 120
const TEXT_LENGTH = 2000

/** Both begin where no earlier match can: else each character of a long word is a new start. */
const EMAIL = /(?<![\w.+-])[\w.+-]+@[\w-]+\.[\w.-]+/g
const LONG_ID = /(?<![\w-])(-*)(?=\w)(?=[\w-]*\d)[\w-]{15,}\w/g

/** The fingerprint of an error message: like errors read alike, and nothing personal is left. */
export function redactTelemetryMessage(message: string): string {
  return message
    .replace(/https?:\/\/\S+/g, '<url>')
    .replace(EMAIL, '<email>')
    .replace(/(["'`]).*?\1/g, '<str>')
    .replace(/\b[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\b/gi, '<id>')
    .replace(LONG_ID, '$1<id>')
    .replace(/\d+(?:\.\d+)?/g, '<n>')
    .slice(0, MESSAGE_LENGTH)
}

/** Takes paths, addresses, queries, credentials and long tokens out of a stack or another free text. */
export function scrubTelemetryText(text: string, limit = 4000): string {
  return text
    .replace(/file:\/\/\/?(?:\S*?[/\\])?([^/\\\s]+\.(?:[cm]?js|tsx?|html))/g, '<path>/$1')
    .replace(/(?:\/(?:Users|home|private|var|tmp|Volumes)\/|\b[A-Za-z]:\\)[^\s:'"()]*/g, '<path>')
    .replace(EMAIL, '<email>')
    .replace(/(https?:\/\/[^\s?#'"]*)(?:[?#][^\s'"]*)?/g, '$1')
    .replace(/\b(bearer|basic)\s+[\w.~+/=-]+/gi, '$1 <token>')
    .replace(/\b[0-9a-f]{32,}\b/gi, '<hex>')
    .replace(/\b[\w+/-]{40,}={0,2}/g, '<blob>')
    .slice(0, limit)
}

/** What the event's schema allows; fields of another type are dropped, never converted. */
export function filterEventFields(
  event: string,
  fields: object | null | undefined,
): Record<string, string | number | boolean> {
  const schema = Object.hasOwn(EVENT_SCHEMAS, event) ? EVENT_SCHEMAS[event]! : {}
  return Object.fromEntries(
    Object.entries(fields ?? {}).flatMap(([name, value]) => {
      const kept = Object.hasOwn(schema, name) ? allowedValue(schema[name]!, value) : undefined
      return kept === undefined ? [] : [[name, kept]]
    }),
  )
}

function allowedValue(kind: EventFieldKind, value: unknown): string | number | boolean | undefined {
  if (typeof value === 'number') return kind === 'number' && Number.isFinite(value) ? value : undefined
  if (typeof value === 'boolean') return kind === 'boolean' ? value : undefined
  if (typeof value !== 'string' || value === '') return undefined
  if (kind === 'string') return value.slice(0, STRING_LENGTH)
  if (kind === 'text') return value.slice(0, TEXT_LENGTH)
  return Array.isArray(kind) && kind.includes(value) ? value : undefined
}
