import { isAbortError } from '@/base/failures'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import type { RenderQueueJob } from '@/media/records'
import { currentWorkspaceRoot } from '@/storage/session'
import { hasNativeStorage } from '@/storage/workspace/native-storage'
import { pickSavePlace } from '@/storage/workspace/system-picker'
import { readWorkspaceFile } from '@/storage/workspace/workspace-files'

/** Hands the finished file to the browser's downloads, on the desktop to a folder; the one in the workspace stays. */
export async function saveCopyOfExport(job: RenderQueueJob): Promise<void> {
  try {
    await copyExport(job)
  } catch (error) {
    const title = translate('export.dialog.copyFailed', { defaultValue: 'The copy could not be saved' })
    notices.error(title, { description: (error as Error).message })
  }
}

async function copyExport({ savedPath = '', output }: RenderQueueJob): Promise<void> {
  const file = await readWorkspaceFile(currentWorkspaceRoot(), savedPath.split('/'))
  if (!file) throw new Error(`The file is no longer in the workspace: ${savedPath}`)
  await saveFileCopy(file, output?.fileName ?? file.name)
}

/** False when the person changes their mind. */
export async function saveFileCopy(file: File, name: string): Promise<boolean> {
  if (hasNativeStorage()) return copyToFolder(file, name)
  downloadFile(file, name)
  return true
}

async function copyToFolder(file: File, suggestedName: string): Promise<boolean> {
  try {
    const copy = await pickSavePlace({ id: 'quobrix-studio-export', suggestedName })
    const stream = await copy.createWritable()
    await stream.write(file)
    await stream.close()
    return true
  } catch (error) {
    if (!isAbortError(error)) throw error
    return false
  }
}

export function downloadFile(file: Blob, name: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = name
  link.click()
  // The browser reads the file after the click has returned.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
