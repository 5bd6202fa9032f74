import { TextError } from '@/base/text-error'

const FIELDS = ['code', 'type', 'errorCode', 'message', 'error', 'cause', 'data', 'codexErrorInfo']
const STATUS_FIELDS = ['httpStatusCode', 'statusCode', 'status']
const MAX_DEPTH = 4

/** As it is installed or set up, the agent can't work for us. */
export class UnfitAgentError extends TextError {
  override name = 'UnfitAgentError'
}

/** The model service refused an account that the agent itself takes for signed in. */
export class RefusedAccountError extends TextError {
  override name = 'RefusedAccountError'
}

/** A provider's error as one line of words, to search and to log. */
export function flattenProviderError(value: unknown, depth = 0): string {
  if (depth > MAX_DEPTH || !value) return ''
  if (typeof value === 'string') return value.slice(0, 4000).replace(/([a-z])([A-Z])/g, '$1_$2')
  if (typeof value !== 'object') return ''
  const record = value as Record<string, unknown>
  const words = FIELDS.map((field) => flattenProviderError(record[field], depth + 1))
  const status = STATUS_FIELDS.map((field) => record[field]).find((number) => typeof number === 'number')
  return [...words, ...(status === undefined ? [] : [`http_${status}`])].join(' ')
}

/** Whether the provider refuses for want of a sign-in. */
export function needsSignIn(error: unknown): boolean {
  return /http_401|unauthori[sz]ed|not[_ ]logged[_ ]in|sign[_ ]?in|log[_ ]?in/i.test(
    flattenProviderError(error),
  )
}
