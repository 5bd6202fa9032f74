import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import {
  collectDroppedFiles,
  hasMediaFilePickerSupport,
  showMediaFilePicker,
} from '@/storage/library/file-picker'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

const LIBRARY_DRAGS = new Set<unknown>(['media-item', 'media-items', 'composition'])

/** Files stay where they lie where that is possible. */
export async function importLinkedFiles(): Promise<void> {
  if (!hasMediaFilePickerSupport()) return importCopiedFiles()
  const handles = await showMediaFilePicker({ multiple: true })
  if (handles.length > 0) await tell(MediaLibraryStore.getState().importHandles(handles))
}

export async function importCopiedFiles(): Promise<void> {
  const files = hasMediaFilePickerSupport()
    ? await Promise.all((await showMediaFilePicker({ multiple: true })).map((handle) => handle.getFile()))
    : await pickPlainFiles()
  for (const file of files) await tell(MediaLibraryStore.getState().importMediaFromFile(file))
}

/** Rejects with a sentence for the person. */
export async function importFromAddress(address: string): Promise<void> {
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  const file = await mediaLibraryService.fetchMediaFromUrl(address)
  await MediaLibraryStore.getState().importMediaFromFile(file)
}

/** Reads the drop before its handler returns; what was dragged out of the library itself is no import. */
export async function importDrop(data: DataTransfer): Promise<void> {
  if (LIBRARY_DRAGS.has(draggedType(data))) return
  const { supported, entries, errors } = await collectDroppedFiles(data)
  if (!supported) notices.warning(translate('media.library.dragDropUnsupported'))
  if (errors.length > 0) notices.error(errors.join('\n'))
  if (entries.length > 0) {
    await tell(MediaLibraryStore.getState().importHandles(entries.map(({ handle }) => handle)))
  }
}

function draggedType(data: DataTransfer): unknown {
  try {
    return JSON.parse(data.getData('application/json') || 'null')?.type
  } catch {
    return undefined
  }
}

async function tell(work: Promise<unknown>): Promise<void> {
  try {
    await work
  } catch (error) {
    notices.error((error as Error).message)
  }
}

/** Browsers without the picker hand out files, but no way to find them again. */
function pickPlainFiles(): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', multiple: true })
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    input.addEventListener('cancel', () => resolve([]))
    input.click()
  })
}
