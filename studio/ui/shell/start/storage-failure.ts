import { translate } from '@/base/translate'
import { CurrentProjectStore } from '@/document/core/project-store'

/** Why something could not be stored, and what to do about it. */
export function storageFailureText(error: unknown): string {
  const { name, message } = error as Error
  if (name === 'QuotaExceededError') return translate('app.storageFull')
  if (name === 'CorruptJsonError') return translate('app.routeError.causeDamaged')
  if (name === 'NotAllowedError') return translate('app.routeError.causePermission')
  if (name === 'MissingProjectError') {
    return translate('project.fileGone', { name: CurrentProjectStore.getState().currentProject?.name ?? '' })
  }
  return message
}
