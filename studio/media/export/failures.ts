import { newReason, TextError } from '@/base/text-error'

const FULL_DISK = 'errors.exportSpace'

/** What the person is told; everything else keeps its own message. */
export function exportFailure(error: unknown): unknown {
  if (!(error instanceof Error) || error.name !== 'QuotaExceededError') return error
  return new TextError(newReason(FULL_DISK), { cause: error })
}

/** Workers pass on the key alone, not the browser's error. */
export function endedOnFullDisk(error: unknown): boolean {
  return error instanceof TextError && error.key === FULL_DISK
}
