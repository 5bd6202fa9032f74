/*
 * Turns what a person picks or drops into file handles that can be imported. The pickers share one
 * remembered folder, yet cancelling gives an empty list for files and a rejection for a folder.
 * Dropped items are judged one by one, so an unreadable one becomes a reason among the errors
 * while the rest still come through. Grouping is a separate step for the caller: it parts the
 * entries to import from the files that a glTF among them names.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { collectGltfCompanions } from '@/assets/gltf-companions'
import { lookUp } from '@/base/known-entries'
import { newReason, reasonOf } from '@/base/text-error'
import { translate } from '@/base/translate'
import { canPickFiles, pickFiles, pickFolder, readDroppedHandles } from '../workspace/system-picker'
import { ofFile } from './import-errors'
import { fileTypeOf, validateImportFile } from './import-file'
import { type MediaKind, MIME_TYPE_BY_EXTENSION } from './media-types'

export interface DroppedEntry {
  handle: FileSystemFileHandle
  file: File
  mediaType: MediaKind
}

/** The browser remembers the last folder under this name. */
const PICKER_ID = 'quobrix-studio-media'
/** What a glTF mostly names; no import of its own. */
const MODEL_BUFFER = '.bin'

export function hasMediaFilePickerSupport(): boolean {
  return canPickFiles()
}

/** Nothing when the person cancels. */
export async function showMediaFilePicker({ multiple = false } = {}): Promise<FileSystemFileHandle[]> {
  const accept: Record<string, string[]> = {}
  for (const [extension, mimeType] of MIME_TYPE_BY_EXTENSION) {
    // Several extensions may share a MIME type, so each is added to the list instead of replacing
    // it.
    accept[mimeType] = [...(accept[mimeType] ?? []), `.${extension}`]
  }
  // Lets the person select the buffer together with its glTF. This sets the whole list for the
  // type, so it has to follow the loop.
  accept['application/octet-stream'] = [MODEL_BUFFER]
  return showFilePicker(accept, { multiple })
}

/** Extensions by MIME type. */
export async function showFilePicker(
  accept: Record<string, string[]>,
  { multiple }: { multiple: boolean },
): Promise<FileSystemFileHandle[]> {
  const title = translate('media.picker.mediaFiles')
  try {
    return await pickFiles({ id: PICKER_ID, title, multiple, accept })
  } catch (error) {
    if ((error as Error).name === 'AbortError') return []
    throw error
  }
}

/** For the media in it; rejects with an `AbortError` when the person cancels. */
export function pickMediaFolder(): Promise<FileSystemDirectoryHandle> {
  return pickFolder({ id: PICKER_ID, mode: 'read', title: translate('media.intake.folder') })
}

/** Joins each glTF with the files that it names; those are no imports of their own. */
export async function groupModelFiles<Entry>(
  entries: readonly Entry[],
  fileOf: (entry: Entry) => Promise<File>,
): Promise<{ primary: Entry[]; companions: Map<Entry, Map<string, Entry>> }> {
  // The companions come back as `File` objects, and this map leads from each, by identity, to the
  // entry it was read from.
  const entryByFile = new Map<File, Entry>()
  const { primary, companions } = await collectGltfCompanions(entries, async (entry) => {
    const file = await fileOf(entry)
    entryByFile.set(file, entry)
    return file
  })
  const entriesOf = (files: ReadonlyMap<string, File>) =>
    new Map(Array.from(files, ([uri, file]) => [uri, lookUp(entryByFile, file)]))
  return {
    primary,
    companions: new Map(Array.from(companions, ([entry, files]) => [entry, entriesOf(files)])),
  }
}

/** Call it before the drop handler returns: the data is empty afterwards. */
export async function collectDroppedFiles(
  data: DataTransfer,
): Promise<{ supported: boolean; entries: DroppedEntry[]; errors: Reason[] }> {
  const entries: DroppedEntry[] = []
  const errors: Reason[] = []
  // Nothing may be awaited before this call: up to here the code still runs inside the drop event.
  const settled = await readDroppedHandles(data)
  if (!settled) return { supported: false, entries, errors }
  const hasName = (result: (typeof settled)[number], ending: string) =>
    result.status === 'fulfilled' && result.value?.name.toLowerCase().endsWith(ending)
  // Settled before the loop, because `cube.bin` may come ahead of `cube.gltf` in the same drop.
  const hasModel = settled.some((result) => hasName(result, '.gltf'))
  for (const result of settled) {
    try {
      if (result.status === 'rejected') throw result.reason
      const handle = result.value
      // A null handle fits neither branch and is passed over without an error.
      if (handle?.kind === 'directory') {
        errors.push(ofFile(handle, newReason('errors.droppedFolder')))
      } else if (handle) {
        const file = await (handle as FileSystemFileHandle).getFile()
        const check = validateImportFile(file)
        // A `.bin` that fails the check is let in beside a glTF; dropped alone it is reported with
        // the reason of the check.
        if (check.valid || (hasModel && hasName(result, MODEL_BUFFER))) {
          const mediaType = fileTypeOf(file).kind ?? 'model'
          entries.push({ handle: handle as FileSystemFileHandle, file, mediaType })
        } else errors.push(ofFile(file, check.reason))
      }
    } catch (error) {
      errors.push(reasonOf(error, 'errors.unreadable'))
    }
  }
  return { supported: true, entries, errors }
}
