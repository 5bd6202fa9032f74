/*
 * Picks a folder and scans it for media, with the outcome in `found` or `error` and the running
 * scan's AbortController in `scanning`.
 */
import { useState } from 'react'
import { isAbortError } from '@/base/failures'
import { pickMediaFolder } from '@/storage/library/file-picker'
import type { FolderScan } from '@/storage/library/folder-scan'
import { canPickFolder } from '@/storage/workspace/system-picker'

/** A folder whose media the request may use. */
export function useFolderScan() {
  const [scanning, setScanning] = useState<AbortController | null>(null)
  const [found, setFound] = useState<{ name: string; scan: FolderScan } | null>(null)
  const [error, setError] = useState<string | null>(null)

  const pick = async () => {
    const controller = new AbortController()
    setError(null)
    try {
      const folder = await pickMediaFolder()
      setScanning(controller)
      const { scanImportFolder } = await import('@/storage/library/folder-scan')
      const scan = await scanImportFolder(folder, { signal: controller.signal })
      // An earlier result stays until this point, so a failed or aborted scan leaves it in place.
      setFound({ name: folder.name, scan })
    } catch (failure) {
      if (!isAbortError(failure)) setError((failure as Error).message)
    } finally {
      // Cleared on every way out, so the controller does not outlast its scan.
      setScanning(null)
    }
  }
  return {
    canPick: canPickFolder(),
    scanning,
    found,
    error,
    pick,
    clear: () => setFound(null),
  }
}
