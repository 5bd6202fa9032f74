import { ApiError } from '@/base/hosted-api'
import { newReason, TextError } from '@/base/text-error'
import type { Account } from '@/storage/records'
import { hostedAccount } from '@/storage/session'

/** The account whose credits are used; without one, a sentence for the person. */
export function requireHostedAccount(): Account {
  const account = hostedAccount()
  if (!account) throw new TextError(newReason('errors.needsService'))
  return account
}

/** A refusal is final; after anything else the request may still have arrived. */
export function isRefusal(error: unknown): error is ApiError {
  return error instanceof ApiError && error.status >= 400 && error.status < 499
}
