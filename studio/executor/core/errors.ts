import { nearest, type ToolIssue } from '@quobrix/agent-core/wording/issues'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { hasVisionFramework } from '@/base/desktop-bridge'
import { ApiError, apiErrorMessage } from '@/base/hosted-api'
import { TextError } from '@/base/text-error'

export type RefusalStatus = 'invalid' | 'error' | 'denied' | 'stale' | 'cancelled'

/** Refuses or stops a call: the message becomes the receipt's summary. `denied` is a person's no or a missing right. */
export class ToolCallError extends TextError {
  override name = 'ToolCallError'

  constructor(
    readonly status: RefusalStatus,
    reason: string | Reason,
    readonly data?: { errors?: ToolIssue[]; [fact: string]: unknown },
  ) {
    super(typeof reason === 'string' ? { message: reason } : reason)
  }
}

export function refuseInvalid(reason: string | Reason, data?: ToolCallError['data']): never {
  throw new ToolCallError('invalid', reason, data)
}

/** For an id that is none of those: the one that was meant stands behind the sentence, else where all are listed. */
export function refuseUnknownId(sentence: string, given: string, ids: Iterable<string>): never {
  const meant = nearest(given, [...ids])
  refuseInvalid(`${sentence} ${meant ? `Did you mean "${meant}"?` : 'list_finishing_options lists them.'}`)
}

/** Codes of the hosted service with which the same request fails again. */
export const NON_RETRYABLE_SERVICE_CODES: ReadonlySet<string> = new Set([
  'insufficient_credits',
  'payment_required',
  'unauthorized',
  'forbidden',
  'invalid_request',
  'unsupported_language',
  'unsupported_media',
  'file_too_large',
  'content_rejected',
])

const CANCELLED_STATUS = 499
const UNREACHABLE_STATUS = 0

/** What the hosted service refused ("Captions", "caption"); null for other errors. */
export function hostedServiceToolError(error: unknown, what: string, feature: string): ToolCallError | null {
  if (!(error instanceof ApiError)) return null
  if (error.status === CANCELLED_STATUS) {
    return new ToolCallError('cancelled', `${what}: the ${feature} request was cancelled.`)
  }
  const reason = apiErrorMessage(error, 'the service gave no reason.')
  const isFinal = NON_RETRYABLE_SERVICE_CODES.has(error.body.code ?? '')
  const advice = isFinal
    ? `Do not repeat this ${feature} request: tell the user.`
    : error.status === UNREACHABLE_STATUS
      ? `Repeat the ${feature} request once there is a connection.`
      : `Repeat the ${feature} request once; if it fails again, tell the user.`
  return new ToolCallError('error', `${what}: ${endSentence(reason)} ${advice}`)
}

/** Refuses where Apple Vision can't be reached. */
export function requireVisionFramework(): void {
  if (hasVisionFramework()) return
  throw new ToolCallError(
    'denied',
    'This needs the vision framework of a Mac, which only the Quobrix Studio app for macOS can reach.',
  )
}

function endSentence(text: string): string {
  return /[.!?…]$/.test(text) ? text : `${text}.`
}
