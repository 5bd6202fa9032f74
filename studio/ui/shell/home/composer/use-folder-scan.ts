import { useState } from 'react'
import { isAbortError } from '@/base/failures'
import type { FolderScan } from '@/storage/library/folder-scan'

type PickFolder = (options: { id: string; mode: 'read' }) => Promise<FileSystemDirectoryHandle>

/** A folder whose media the request may use. */
export function useFolderScan() {
  const { showDirectoryPicker } = globalThis as { showDirectoryPicker?: PickFolder }
  const [scanning, setScanning] = useState<AbortController | null>(null)
  const [found, setFound] = useState<{ name: string; scan: FolderScan } | null>(null)
  const [error, setError] = useState<string | null>(null)

  const pick = async () => {
    const controller = new AbortController()
    setError(null)
    try {
      const folder = await showDirectoryPicker!({ id: 'quobrix-studio-media', mode: 'read' })
      setScanning(controller)
      const { scanImportFolder } = await import('@/storage/library/folder-scan')
      const scan = await scanImportFolder(folder, { signal: controller.signal })
      setFound({ name: folder.name, scan })
    } catch (failure) {
      if (!isAbortError(failure)) setError((failure as Error).message)
    } finally {
      setScanning(null)
    }
  }
  return {
    canPick: showDirectoryPicker !== undefined,
    scanning,
    found,
    error,
    pick,
    clear: () => setFound(null),
  }
}
