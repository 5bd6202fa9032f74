import { createLogger } from '@/base/logger'
import type { MediaMetadata } from '../records'
import { mapWithConcurrency } from './map-with-concurrency'
import { nullWhenMissing } from './missing-files'
import { aiOutputPath, isMediaSourceName, mediaPath } from './paths'
import { CorruptJsonError, findFolder, findWorkspaceFile, reachFolder, readJson } from './workspace-files'

/** They are small, and a project opens once all have come: the way to the disk takes longer than the reading. */
const RECORDS_AT_ONCE = 128
const FOLDERS_AT_ONCE = 64

const log = createLogger('StoredMedia')

interface RecordsRequest {
  root: FileSystemDirectoryHandle
  mediaIds: readonly string[]
  /** Begins the warning that tells of a damaged record. */
  label: string
}

/** In the order of the ids; null where there is no record, or a damaged one. */
export async function readMediaRecords({
  root,
  mediaIds,
  label,
}: RecordsRequest): Promise<(MediaMetadata | null)[]> {
  const errors: unknown[] = []
  const records = await mapWithConcurrency(mediaIds, RECORDS_AT_ONCE, async (mediaId) => {
    try {
      return (await readJson(root, mediaPath(mediaId, 'metadata.json'))) as MediaMetadata | null
    } catch (error) {
      if (error instanceof CorruptJsonError) {
        log.warn(`${label}: skipping corrupt metadata.json for ${mediaId}`, error)
      } else errors.push(error)
      return null
    }
  })
  if (errors.length > 0) throw errors[0]
  return records
}

/** The file that was imported; null when it is not in the workspace. */
export async function findMediaSource(
  root: FileSystemDirectoryHandle,
  mediaId: string,
  fileName: string | undefined,
): Promise<FileSystemFileHandle | null> {
  const folder = await reachFolder(root, mediaPath(mediaId))
  if (!folder) return null
  if (fileName !== undefined && isMediaSourceName(fileName)) {
    // What is wrong beyond a missing file shows below. Not every name of a linked file may be asked for.
    const named = await folder.getFileHandle(fileName).catch(() => null)
    if (named) return named
  }
  return nullWhenMissing(findSourceIn(folder))
}

async function findSourceIn(folder: FileSystemDirectoryHandle): Promise<FileSystemFileHandle | null> {
  for await (const [name, handle] of folder.entries()) {
    if (handle.kind === 'file' && isMediaSourceName(name)) return handle as FileSystemFileHandle
  }
  return null
}

/** Whether each has its source in the workspace; null where looking for it failed. */
export function lookForSources({
  root,
  media,
}: {
  root: FileSystemDirectoryHandle
  media: readonly Pick<MediaMetadata, 'id' | 'fileName'>[]
}): Promise<(boolean | null)[]> {
  return mapWithConcurrency(
    media,
    FOLDERS_AT_ONCE,
    async ({ id, fileName }) => (await findMediaSource(root, id, fileName)) !== null,
  )
}

export async function findMediaWithTranscript({
  root,
  mediaIds,
}: {
  root: FileSystemDirectoryHandle
  mediaIds: readonly string[]
}): Promise<string[]> {
  const found = await Promise.all(
    mediaIds.map(async (mediaId) => {
      // Most media have none, and neither the folder for it.
      if (!(await findFolder(root, mediaPath(mediaId, 'cache')))) return false
      const path = aiOutputPath(mediaId, 'transcript')
      return (
        (await findWorkspaceFile(root, path)) ??
        (await findWorkspaceFile(root, legacyTranscriptPath(mediaId)))
      )
    }),
  )
  return mediaIds.filter((_, at) => found[at])
}

/** Where older builds kept it. */
export function legacyTranscriptPath(mediaId: string): string[] {
  return mediaPath(mediaId, 'cache', 'transcript.json')
}
