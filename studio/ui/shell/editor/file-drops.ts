import { useEffect } from 'react'
import { importDrop } from '@/ui/panels/media/import-media'
import { catchFileDrops } from '../start/file-drops'

/** Files that no panel takes, as on the picture, become assets of the open project. */
export function useFileDrops(isTaking: boolean): void {
  useEffect(() => (isTaking ? catchFileDrops(document, 'copy', importDrop) : undefined), [isTaking])
}
