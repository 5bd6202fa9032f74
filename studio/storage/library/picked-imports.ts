import { lookUp } from '@/base/known-entries'
import { groupModelFiles } from './file-picker'
import { groupWantedSequences } from './image-sequences'
import type { ImportOptions } from './import-media'

export interface PickedImport {
  handle: FileSystemFileHandle
  /** With those that come along. */
  handles: readonly FileSystemFileHandle[]
  options: Pick<ImportOptions, 'companions' | 'sequenceFrames'>
}

/** Files that were picked together: a glTF takes the files that it names along, numbered stills become one film. */
export async function groupPickedFiles(handles: readonly FileSystemFileHandle[]): Promise<PickedImport[]> {
  const files = new Map<FileSystemFileHandle, File>()
  await Promise.all(handles.map(async (handle) => files.set(handle, await openFile(handle))))
  const fileOf = (handle: FileSystemFileHandle) => lookUp(files, handle)
  const models = await groupModelFiles(handles, async (handle) => fileOf(handle))
  const { primary, sequences } = groupWantedSequences(models.primary, ({ name }) => name)
  return primary.map((handle) => {
    const named = models.companions.get(handle)
    const companions = named && new Map(Array.from(named, ([uri, companion]) => [uri, fileOf(companion)]))
    const frames = sequences.get(handle)
    const handles = [...new Set([handle, ...(named?.values() ?? []), ...(frames ?? [])])]
    return { handle, handles, options: { companions, sequenceFrames: frames?.map(fileOf) } }
  })
}

/** Of one that cannot be opened the import itself tells why. */
function openFile(handle: FileSystemFileHandle): Promise<File> {
  return handle.getFile().catch(() => new File([], handle.name))
}
