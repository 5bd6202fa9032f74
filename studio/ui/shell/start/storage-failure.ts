import { isDiskFull } from '@/base/failures'
import { errorText } from '@/base/text-error'
import { type TextKey, translate } from '@/base/translate'
import { CurrentProjectStore } from '@/document/core/project-store'

const LOST_FILES: ReadonlyMap<string, TextKey> = new Map([
  ['MissingProjectError', 'project.fileGone'],
  ['UnreadableProjectError', 'project.fileDamaged'],
])

/** The open project can't be saved into its file any more, but be written anew. */
export function isFileLost(error: unknown): boolean {
  return LOST_FILES.has((error as Error).name)
}

/** Why something could not be stored, and what to do about it. */
export function storageFailureText(error: unknown): string {
  const { name } = error as Error
  if (isDiskFull(error)) return translate('app.storageFull')
  if (name === 'CorruptJsonError') return translate('app.routeError.causeDamaged')
  if (name === 'NotAllowedError') return translate('app.routeError.causePermission')
  const lost = LOST_FILES.get(name)
  if (lost) return translate(lost, { name: CurrentProjectStore.getState().currentProject?.name ?? '' })
  return errorText(error as Error)
}
