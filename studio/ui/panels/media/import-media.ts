/*
 * Brings files into the library from a chooser, a drop or an address. Picked and dropped handles
 * are sorted into groups, plain files go one by one, and both pass through `importInTurn` as steps
 * of one run that is reported at the end. An import from an address skips the queue and the
 * report, and its failure goes to the caller.
 */
import { firstOf } from '@/base/known-entries'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import {
  collectDroppedFiles,
  hasMediaFilePickerSupport,
  showMediaFilePicker,
} from '@/storage/library/file-picker'
import { fileTypeOf } from '@/storage/library/import-file'
import type { ImportRun } from '@/storage/library/library-state'
import { MediaLibraryStore, reportImports, startImportRun } from '@/storage/library/media-library-store'
import type { ImportedMedia } from '@/storage/records'
import { importInTurn } from './import-queue'

/**
 * Values of `type` in the JSON that marks a drag from the library itself.
 */
const LIBRARY_DRAGS = new Set<unknown>(['media-item', 'media-items', 'composition'])

/** Files stay where they lie where that is possible. */
export async function importLinkedFiles(): Promise<void> {
  // Without that picker there are no handles to link to, so the files are copied.
  if (!hasMediaFilePickerSupport()) return importCopiedFiles()
  await importHandles(await showMediaFilePicker({ multiple: true }))
}

export async function importCopiedFiles(): Promise<void> {
  // Both choosers end in plain `File` objects here; the handles are not kept.
  const files = hasMediaFilePickerSupport()
    ? await Promise.all((await showMediaFilePicker({ multiple: true })).map((handle) => handle.getFile()))
    : await pickPlainFiles()
  const run = startImportRun()
  const importFile = async (file: File) => {
    const { importMediaFromFile } = MediaLibraryStore.getState()
    const importing = importMediaFromFile(file, { batch: run.batch }).then(firstOf)
    // Does not reject, so a failed file is noted in the run and leaves the rest of the queue
    // alone.
    const [result] = await Promise.allSettled([importing])
    run.outcomes.push({ fileName: file.name, result })
    return result.status === 'fulfilled' ? [result.value] : []
  }
  // Wrapped in functions so that the queue decides when each import begins.
  await importInTurn(files.map((file) => () => importFile(file)))
  reportImports(run)
}

/** Rejects with a `TextError`. */
export async function importFromAddress(address: string): Promise<void> {
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  const file = await mediaLibraryService.fetchMediaFromUrl(address)
  await MediaLibraryStore.getState().importMediaFromFile(file)
}

/** Reads the drop before its handler returns; what was dragged out of the library itself is no import. */
export async function importDropToLibrary(data: DataTransfer): Promise<void> {
  if (LIBRARY_DRAGS.has(draggedType(data))) return
  // Must be called before any await, as the browser empties the `DataTransfer` after the event.
  const { supported, entries, errors } = await collectDroppedFiles(data)
  if (!supported) notices.warning(translate('media.library.dragDropUnsupported'))
  // Unreadable entries are reported together, and the others are still imported.
  if (errors.length > 0) notices.error(errors.map((reason) => errorText(reason)).join('\n'))
  await importHandles(entries.map(({ handle }) => handle))
}

/** For a drop that becomes clips: the answer is what arrived, in the order of the files. */
export function importForPlacement(handles: readonly FileSystemFileHandle[]): Promise<ImportedMedia[]> {
  return importGroups(handles, MediaLibraryStore.getState().importHandlesForPlacement)
}

async function importHandles(handles: readonly FileSystemFileHandle[]): Promise<void> {
  await importGroups(handles, MediaLibraryStore.getState().importHandles)
}

/** Films and sounds come alone; numbered stills may be one film, and a model brings its pictures along. */
async function importGroups(
  handles: readonly FileSystemFileHandle[],
  importGroup: (group: readonly FileSystemFileHandle[], run: ImportRun) => Promise<ImportedMedia[]>,
): Promise<ImportedMedia[]> {
  const isAlone = (handle: FileSystemFileHandle) => /^(video|audio)$/.test(fileTypeOf(handle).kind ?? '')
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  const related = await mediaLibraryService.groupPickedFiles(handles.filter((handle) => !isAlone(handle)))
  // Keyed by the handle object itself, which the lookup below relies on.
  const groupByFirst = new Map(related.map((group) => [group.handle, group.handles]))
  // A group takes the place of its leading handle and the other members drop out. A film followed
  // by stills s1, s2 and s3, grouped under s1, gives [film] and [s1, s2, s3].
  const groups = handles.flatMap((handle) => {
    const group = isAlone(handle) ? [handle] : groupByFirst.get(handle)
    return group ? [group] : []
  })
  const run = startImportRun()
  const imported = await importInTurn(groups.map((group) => () => importGroup(group, run)))
  reportImports(run)
  return imported
}

/**
 * A drag without JSON, or with JSON that cannot be parsed, gives undefined and so counts as coming
 * from outside.
 */
function draggedType(data: DataTransfer): unknown {
  try {
    return JSON.parse(data.getData('application/json') || 'null')?.type
  } catch {
    return undefined
  }
}

/** The browser's own chooser, whose files cannot be found again later; `accept` as a file input takes it. */
export function pickPlainFiles({ accept = '', multiple = true } = {}): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple })
  // Cancelling resolves to an empty list, so that the caller does not wait forever.
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    input.addEventListener('cancel', () => resolve([]))
    input.click()
  })
}
