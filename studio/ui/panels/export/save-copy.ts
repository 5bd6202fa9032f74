import { isAbortError } from '@/base/failures'
import { notices } from '@/base/notices'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import type { RenderQueueJob } from '@/media/records'
import { currentWorkspaceRoot } from '@/storage/session'
import { hasNativeStorage } from '@/storage/workspace/native-storage'
import { pickSavePlace, type SavePlace, writeToSavePlace } from '@/storage/workspace/system-picker'
import { readWorkspaceFile } from '@/storage/workspace/workspace-files'
import { storageFailureText } from '../../shell/start/storage-failure'

/** Hands the finished file to the browser's downloads, on the desktop to a folder; the one in the workspace stays. */
export async function saveCopyOfExport(job: RenderQueueJob): Promise<void> {
  await saveFileCopy(readExport(job), job.output?.fileName)
}

async function readExport({ savedPath = '' }: RenderQueueJob): Promise<File> {
  const file = await readWorkspaceFile(currentWorkspaceRoot(), savedPath.split('/'))
  if (!file) throw new TextError(newReason('errors.exportGone', { name: savedPath }))
  return file
}

/** False when the person changes their mind, or has been told that it failed. */
export async function saveFileCopy(source: File | Promise<File>, fileName?: string): Promise<boolean> {
  try {
    const file = await source
    const name = fileName ?? file.name
    if (!hasNativeStorage()) {
      downloadFile(file, name) // the browser tells what becomes of it
      return true
    }
    const place = await pickSavePlace({ id: 'quobrix-studio-export', suggestedName: name })
    return await copyToFolder(file, place)
  } catch (error) {
    if (!isAbortError(error)) {
      notices.error(translate('app.copyFailed'), { description: storageFailureText(error) })
    }
    return false
  }
}

async function copyToFolder(source: File, place: SavePlace): Promise<boolean> {
  const { name } = place.file
  const work = writeToSavePlace(place, async (copy) => {
    await copy.write(source)
    await copy.close()
  })
  const told = notices.promise(work, {
    loading: translate('app.copyRunning', { name }),
    success: () => translate('app.copyDone', { name, folder: place.folder?.name ?? '' }),
    error: (error) => `${translate('app.copyFailed')}: ${storageFailureText(error)}`,
  })
  return told.then(
    () => true,
    () => false,
  )
}

export function downloadFile(file: Blob, name: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = name
  link.click()
  // The browser reads the file after the click has returned.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
