/*
 * Turns any thrown value into a report for telemetry. The facts are read from the value first,
 * then the class is chosen from the raw message, and the message and stack are stripped of file
 * names. The fingerprint hashes the name, code, subject and stripped message, so neither the stack
 * nor the breadcrumbs split one fault into several groups.
 */
import { redactTelemetryMessage, scrubTelemetryText } from '@quobrix/desktop-bridge/diagnostics'
import { ApiError } from '@/base/hosted-api'
import { shortTextHash } from '@/base/text-hash'

export interface TelemetryErrorReport {
  fields: {
    code: string
    errorClass: ErrorClass
    subject: string
    errorName: string
    handled: boolean
    message: string
    stack?: string
    breadcrumbs?: string
  }
  /** Equal for one fault that is seen many times. */
  fingerprint: string
}

type ErrorClass =
  | 'network'
  | 'auth'
  | 'rate-limit'
  | 'provider'
  | 'validation'
  | 'timeout'
  | 'storage'
  | 'decode'
  | 'gpu'
  | 'export'
  | 'crash'
  | 'bug'

const STORAGE_ERRORS = new Set([
  'QuotaExceededError',
  'NotFoundError',
  'NoModificationAllowedError',
  'InvalidStateError',
  'TypeMismatchError',
])

/**
 * Other endings stay in the text, so that code such as clip.keys remains readable in a message.
 * FILE_NAME uses the list twice: for a name that opens a line and ends at a colon, spaces
 * included, and for a single word anywhere else.
 */
const PERSONAL_FILE =
  'mp4|m4v|mov|webm|mkv|avi|mp3|wav|aac|m4a|ogg|opus|flac|jpe?g|a?png|gif|webp|avif|svg|psd|pdf|ai|json|lottie|glb|gltf|hdr|exr|srt|vtt|cube|ttf|otf|woff2?|zip'
/** With its spaces where the message names the file first, as in "My film.mov: too large". */
const FILE_NAME = new RegExp(
  `^[^:\\n]*\\.(?:${PERSONAL_FILE})(?=:)|(?<![^\\s/\\\\])[^\\s/\\\\]+\\.(?:${PERSONAL_FILE})\\b`,
  'gim',
)

/** Nothing in it names a person, a file or an address. */
export function buildErrorReport(
  error: unknown,
  options: { subject: string; handled: boolean; breadcrumbs: readonly string[] },
): TelemetryErrorReport {
  // The raw message is still needed below, to choose the class and to find it in the stack.
  const { name, code, message: raw, stack } = errorFacts(error)
  const { subject, handled, breadcrumbs } = options
  const message = redactTelemetryMessage(withoutNames(raw))
  // The stack's replacement is a function because a plain string would have its dollar signs read
  // as patterns.
  return {
    fields: {
      code,
      errorClass: classifyError(error, name, raw, subject),
      subject,
      errorName: name,
      handled,
      message,
      // A stack begins with the message as it was.
      ...(stack && { stack: withoutNames(stack.replace(raw, () => message)) }),
      ...(breadcrumbs.length > 0 && { breadcrumbs: breadcrumbs.join('\n') }),
    },
    fingerprint: shortTextHash([name, code, subject, message].join('\n')),
  }
}

function withoutNames(text: string): string {
  return scrubTelemetryText(text).replace(FILE_NAME, '<file>')
}

/**
 * The first match wins, so the order matters: 'network timeout' counts as a timeout. The subject
 * comes last, so an export that runs out of room is a storage error and not an export error.
 */
function classifyError(error: unknown, name: string, message: string, subject: string): ErrorClass {
  if (error instanceof ApiError) return classOfStatus(error.status)
  if (name === 'TimeoutError' || /\b(timeout|timedout|timed? out)\b/i.test(message)) return 'timeout'
  if (name === 'NetworkError' || /failed to fetch|network/i.test(message)) return 'network'
  if (STORAGE_ERRORS.has(name)) return 'storage'
  if (name === 'EncodingError' || /\bdecod/i.test(message)) return 'decode'
  if (name.startsWith('GPU') || /webgpu|gpu device|context lost/i.test(message)) return 'gpu'
  if (subject === 'render' || subject.startsWith('Export')) return 'export'
  return subject === 'ErrorBoundary' ? 'crash' : 'bug'
}

/**
 * Status 0 stands for a request without an answer. Whatever is left below 500, such as 404 or 422,
 * counts as validation.
 */
function classOfStatus(status: number): ErrorClass {
  if (status === 0) return 'network'
  if (status === 401 || status === 403) return 'auth'
  if (status === 429) return 'rate-limit'
  return status >= 500 ? 'provider' : 'validation'
}

function errorFacts(error: unknown): { name: string; code: string; message: string; stack?: string } {
  if (typeof error === 'string') return { name: 'Error', code: 'Error', message: error }
  // Null and undefined become an empty object, which gives the name 'Error' and an empty message.
  // Fields are checked by type, so plain objects work as well.
  const { name, code, message, stack } = (error ?? {}) as Partial<Record<string, unknown>>
  const errorName = typeof name === 'string' && name ? name : 'Error'
  // A DOMException has a number as its code, so its name is used instead, such as
  // QuotaExceededError.
  return {
    name: errorName,
    code: typeof code === 'string' && code ? code : errorName,
    message: typeof message === 'string' ? message : '',
    ...(typeof stack === 'string' && { stack }),
  }
}
