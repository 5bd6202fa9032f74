import { translate } from '@/base/translate'

/** Why something could not be stored, and what to do about it. */
export function storageFailureText(error: unknown): string {
  const { name, message } = error as Error
  if (name === 'QuotaExceededError') return translate('editor.saveState.storageFull')
  if (name === 'CorruptJsonError') return translate('app.routeError.causeDamaged')
  if (name === 'NotAllowedError') return translate('app.routeError.causePermission')
  return message
}
