import { ApiError } from '@/base/hosted-api'
import { newReason, TextError } from '@/base/text-error'
import type { Account } from '@/storage/records'
import { hostedAccount } from '@/storage/session'

/** The account whose credits are used; refuses without one. */
export function requireHostedAccount(): Account {
  const account = hostedAccount()
  if (!account) throw new TextError(newReason('errors.needsService'))
  return account
}

/** The failure is for logs and agents. */
export function assertDownloaded({ ok, status }: Response, failure: string): void {
  if (ok) return
  throw new TextError({
    ...newReason('errors.downloadFailed', { status }),
    message: `${failure} (${status}).`,
  })
}

/** A refusal is final; after anything else the request may still have arrived. */
export function isRefusal(error: unknown): error is ApiError {
  return error instanceof ApiError && error.status >= 400 && error.status < 499
}
