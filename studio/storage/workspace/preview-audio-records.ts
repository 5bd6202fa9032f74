/*
 * Stores two kinds of derived sound in a media item's `cache` folder: decoded channels under
 * `decoded-audio`, and one conformed file, `preview-audio.wav`. A decoded record is either the
 * item's `meta.json` or a bin, which is split into two raw channel files and a JSON with the rest.
 * Reading and writing agree through the file names alone, so a change to a name on one side needs
 * the same change on the other. Most calls look up the open workspace's root themselves; the
 * exported write takes it as an argument.
 */
import { createLogger } from '@/base/logger'
import type { DecodedPreviewAudioRecord } from '../records'
import { currentWorkspaceRoot } from '../session'
import { parseBinId, readBytes } from './binary-records'
import { mediaPath } from './paths'
import type { FileContent } from './replace-file'
import {
  readJson,
  readWorkspaceFile,
  removeEntry,
  writeJsonAtomic,
  writeWorkspaceFile,
} from './workspace-files'

const log = createLogger('PreviewAudioRecords')

/** Sound that the studio decoded itself, kept for the next start. */
export const decodedPreviewAudioStore = {
  async get(id: string): Promise<DecodedPreviewAudioRecord | null> {
    const root = currentWorkspaceRoot()
    const bin = parseBinId(id)
    // An id that does not parse as a bin is used whole as the media id.
    if (!bin) return (await readJson(root, decodedPath(id, 'meta.json'))) as DecodedPreviewAudioRecord | null
    const name = `bin-${bin.binIndex}`
    const facts = await readJson(root, decodedPath(bin.mediaId, `${name}.json`))
    // A first write that was cut off can leave channels without their JSON; such a bin reads as
    // null.
    if (!facts) return null
    const left = await readBytes(root, decodedPath(bin.mediaId, `${name}-left.pcm`))
    const right = await readBytes(root, decodedPath(bin.mediaId, `${name}-right.pcm`))
    // One lost channel makes the whole bin null, so callers never get half of the sound.
    return left && right ? ({ ...facts, left, right } as DecodedPreviewAudioRecord) : null
  },
  save: (record: DecodedPreviewAudioRecord): Promise<void> =>
    writeDecodedPreviewAudioToRoot(currentWorkspaceRoot(), record),
}

/** The same write for a worker that was given the root. The record of a bin comes after its channels. */
export async function writeDecodedPreviewAudioToRoot(
  root: FileSystemDirectoryHandle,
  record: DecodedPreviewAudioRecord,
): Promise<void> {
  const { mediaId } = record
  try {
    if (record.kind === 'meta') {
      await writeJsonAtomic(root, decodedPath(mediaId, 'meta.json'), record)
      return
    }
    // `id` and `kind` stay among the facts, so reading only has to add the channels. Bin 2 becomes
    // `bin-2-left.pcm`, `bin-2-right.pcm` and `bin-2.json`.
    const { left, right, ...facts } = record
    const name = `bin-${record.binIndex}`
    await writeWorkspaceFile(root, decodedPath(mediaId, `${name}-left.pcm`), left)
    await writeWorkspaceFile(root, decodedPath(mediaId, `${name}-right.pcm`), right)
    await writeJsonAtomic(root, decodedPath(mediaId, `${name}.json`), facts)
  } catch (error) {
    log.error(`writeDecodedPreviewAudioToRoot(${record.id}) failed`, error)
    // Thrown on after logging, so the caller learns that the record was not stored.
    throw error
  }
}

/** Removes all of an item's records. */
export async function deleteDecodedPreviewAudio(mediaId: string): Promise<void> {
  await removeEntry(currentWorkspaceRoot(), decodedPath(mediaId), { recursive: true })
}

/** The conformed sound: a copy that every browser plays. */
export const previewAudioFile = {
  read: (mediaId: string): Promise<File | null> =>
    readWorkspaceFile(currentWorkspaceRoot(), conformedPath(mediaId)),
  async exists(mediaId: string): Promise<boolean> {
    return (await readWorkspaceFile(currentWorkspaceRoot(), conformedPath(mediaId))) !== null
  },
  async write(mediaId: string, sound: FileContent): Promise<void> {
    await writeWorkspaceFile(currentWorkspaceRoot(), conformedPath(mediaId), sound)
  },
  remove: (mediaId: string): Promise<void> => removeEntry(currentWorkspaceRoot(), conformedPath(mediaId)),
}

/**
 * Without names this is the folder itself, which the removal of all records relies on.
 */
function decodedPath(mediaId: string, ...names: string[]): string[] {
  return mediaPath(mediaId, 'cache', 'decoded-audio', ...names)
}

function conformedPath(mediaId: string): string[] {
  return mediaPath(mediaId, 'cache', 'preview-audio.wav')
}
