import type { RenderQueueJob } from '@/media/records'
import { currentWorkspaceRoot } from '@/storage/session'
import { readWorkspaceFile } from '@/storage/workspace/workspace-files'

/** Hands the finished file to the browser's downloads; the one in the workspace stays. */
export async function saveCopyOfExport({ savedPath = '', output }: RenderQueueJob): Promise<void> {
  const file = await readWorkspaceFile(currentWorkspaceRoot(), savedPath.split('/'))
  if (!file) throw new Error(`The file is no longer in the workspace: ${savedPath}`)
  downloadFile(file, output?.fileName ?? file.name)
}

export function downloadFile(file: Blob, name: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = name
  link.click()
  // The browser reads the file after the click has returned.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
