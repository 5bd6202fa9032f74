import { useEffect } from 'react'
import { importDrop } from '@/ui/panels/media/import-media'
import { bringsFiles } from '../start/file-drops'

/** Files that no panel takes, as on the picture, become assets of the open project. */
export function useFileDrops(isTaking: boolean): void {
  useEffect(() => {
    if (!isTaking) return
    const stop = new AbortController()
    const { signal } = stop
    const accept = (event: DragEvent) => {
      if (event.defaultPrevented || !bringsFiles(event)) return
      event.preventDefault()
      if (event.type === 'drop') void importDrop(event.dataTransfer!)
      else event.dataTransfer!.dropEffect = 'copy'
    }
    document.addEventListener('dragover', accept, { signal })
    document.addEventListener('drop', accept, { signal })
    return () => stop.abort()
  }, [isTaking])
}
