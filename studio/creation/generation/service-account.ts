import { translate } from '@/base/translate'
import type { Account } from '@/storage/records'
import { hostedAccount } from '@/storage/session'

/** The account whose credits are used; without one, a sentence for the person. */
export function requireHostedAccount(): Account {
  const account = hostedAccount()
  if (!account) throw new Error(translate('quickTools.needsService'))
  return account
}
