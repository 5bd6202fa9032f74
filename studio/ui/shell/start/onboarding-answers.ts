/*
 * Keeps a person's onboarding answers under a key of their account and posts them to the service.
 * Submitting writes the record first and then tries to deliver it, so a failed request loses
 * nothing. `deliverPendingAnswers` can also run alone, to send what an earlier attempt left
 * behind.
 */
import { hostedApiJson } from '@/base/hosted-api'
import { createLogger } from '@/base/logger'
import { keepValue, storedValue } from '@/base/stored-value'
import { currentAccount } from '@/storage/session'

export type OnboardingAnswers = Readonly<Record<string, string>>

/** Kept per account; answers that the service has not taken yet are pending. */
interface OnboardingRecord {
  /**
   * Outlasts the delivery: `OnboardingGate` takes any record as a sign that the questions were
   * already put.
   */
  answeredAt: number
  pending?: OnboardingAnswers
}

const log = createLogger('Onboarding')

export function readOnboardingRecord(accountKey: string): OnboardingRecord | null {
  return storedValue(storageKey(accountKey), (stored) => stored as OnboardingRecord, null)
}

/** Never rejects: what cannot be delivered now goes out with the next start. */
export async function submitOnboardingAnswers(accountKey: string, answers: OnboardingAnswers): Promise<void> {
  writeRecord(accountKey, { answeredAt: Date.now(), pending: answers })
  await deliverPendingAnswers(accountKey)
}

export async function deliverPendingAnswers(accountKey: string): Promise<void> {
  const record = readOnboardingRecord(accountKey)
  if (!record?.pending) return
  try {
    const headers = { 'Content-Type': 'application/json' }
    const init = { method: 'POST', headers, body: JSON.stringify(record.pending) }
    await hostedApiJson('/api/onboarding', init, currentAccount())
    // Reached only when the request succeeded. Without `pending` the next delivery returns early,
    // and the time of the answer stays as it was.
    writeRecord(accountKey, { answeredAt: record.answeredAt })
  } catch (error) {
    log.warn('The onboarding answers could not be delivered yet', error)
  }
}

function writeRecord(accountKey: string, record: OnboardingRecord): void {
  keepValue(storageKey(accountKey), record)
}

function storageKey(accountKey: string): string {
  return `quobrix-studio-onboarding:${accountKey}`
}
