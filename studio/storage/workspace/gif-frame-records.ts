/*
 * Keeps the decoded frames of a GIF as numbered PNG files in the cache folder of its medium,
 * beside a `meta.json` with the other facts. Saving clears the old set, writes the frames and
 * writes `meta.json` last; reading starts from `meta.json` and gives null unless each frame is
 * there.
 */
import { createLogger } from '@/base/logger'
import type { GifFramesRecord } from '../records'
import { currentWorkspaceRoot, isScopeError } from '../session'
import { mediaPath } from './paths'
import {
  readDirectoryFiles,
  readJson,
  removeEntry,
  writeJsonAtomic,
  writeWorkspaceFile,
} from './workspace-files'

const log = createLogger('GifFrameRecords')

/** The frames first, then the record that announces them. */
export async function saveGifFrames(record: GifFramesRecord): Promise<void> {
  const root = currentWorkspaceRoot()
  const { frames, ...facts } = record
  const { mediaId } = record
  try {
    // Old frames and the old `meta.json` go first, or a failed save could leave old facts beside
    // new frames.
    await deleteGifFrames(mediaId)
    await Promise.all(
      frames.map((frame, index) => writeWorkspaceFile(root, framesPath(mediaId, frameName(index)), frame)),
    )
    await writeJsonAtomic(root, framesPath(mediaId, 'meta.json'), facts)
  } catch (error) {
    // A closed workspace is no failure of the save, so callers get that error unwrapped.
    if (isScopeError(error)) throw error
    log.error('saveGifFrames failed', error)
    throw new Error('Failed to save GIF frames', { cause: error })
  }
}

export async function readGifFrames(mediaId: string): Promise<GifFramesRecord | null> {
  const root = currentWorkspaceRoot()
  const facts = (await readJson(root, framesPath(mediaId, 'meta.json'))) as GifFramesRecord | null
  if (!facts) return null
  const files = await readDirectoryFiles(root, framesPath(mediaId))
  const blobByName = new Map(files.map(({ name, blob }) => [name, blob]))
  // The names are built from `frameCount`, so the order of the folder listing does not matter: a
  // count of 2 asks for `frame-00000.png` and `frame-00001.png`.
  const frames = Array.from({ length: facts.frameCount }, (_, index) => blobByName.get(frameName(index)))
  return frames.every((frame) => frame !== undefined) ? { ...facts, frames } : null
}

export async function deleteGifFrames(mediaId: string): Promise<void> {
  await removeEntry(currentWorkspaceRoot(), framesPath(mediaId), { recursive: true })
}

function framesPath(mediaId: string, ...names: string[]): string[] {
  return mediaPath(mediaId, 'cache', 'gif-frames', ...names)
}

function frameName(index: number): string {
  return `frame-${String(index).padStart(5, '0')}.png`
}
