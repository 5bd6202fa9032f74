/*
 * Stores each picture of a filmstrip as its own file in a folder per medium, beside a small JSON
 * file with the number of frames that makes the strip whole. Pictures can therefore be read back
 * while a strip is only partly there. Writes and deletions take turns under one lock per medium,
 * and writes report their failures to the log instead of to the caller.
 */
import { createLogger } from '@/base/logger'
import type { StorageScope } from '@/storage/records'
import { PRIVATE_CACHES } from '@/storage/workspace/paths'
import {
  assertStorageSegment,
  currentWorkspaceScope,
  readScopedFile,
  removeScopedFile,
  withScopedLock,
  writeScopedFile,
} from '@/storage/workspace/storage-scope'
import { readDirectoryFiles } from '@/storage/workspace/workspace-files'

export interface StripPicture {
  index: number
  picture: Blob
}

const FOLDER = PRIVATE_CACHES.filmstrips
const STATE_FILE = 'strip.json'
/**
 * The group is the frame's index; the state file does not match and so is never taken for a
 * picture.
 */
const PICTURE_NAME = /^(\d+)\.jpg$/

const log = createLogger('StoredFilmstrips')

/** Null when nothing is stored. */
export async function readStoredStrip(
  mediaId: string,
): Promise<{ isComplete: boolean; pictures: StripPicture[] } | null> {
  const scope = currentWorkspaceScope()
  const files = await readDirectoryFiles(await scope.getRoot(), [FOLDER, assertStorageSegment(mediaId)])
  scope.assertCurrent()
  const pictures = files.flatMap(({ name, blob }) => {
    const index = PICTURE_NAME.exec(name)?.[1]
    // The index is still text here, so frame 0 passes as '0'; as a number it would be dropped.
    // Empty files count as missing.
    return index && blob.size > 0 ? [{ index: Number(index), picture: blob }] : []
  })
  if (pictures.length === 0) return null
  const state = files.find(({ name }) => name === STATE_FILE)
  const frameCount: unknown = state && JSON.parse(await state.blob.text()).frameCount
  // Without a state file the count is undefined and the strip is incomplete, however many pictures
  // there are.
  return { isComplete: typeof frameCount === 'number' && pictures.length >= frameCount, pictures }
}

export async function readStoredPicture(mediaId: string, index: number): Promise<Blob | null> {
  return readScopedFile(currentWorkspaceScope(), pathOf(mediaId, `${index}.jpg`))
}

/** In the background; nothing once the signal has aborted. */
export function storePicture(mediaId: string, { index, picture }: StripPicture, signal: AbortSignal): void {
  write(mediaId, signal, (scope) => writeScopedFile(scope, pathOf(mediaId, `${index}.jpg`), picture))
}

/** From now on the strip counts as whole when it has as many pictures. */
export function storeCompletion(mediaId: string, frameCount: number, signal: AbortSignal): void {
  const state = new Blob([JSON.stringify({ frameCount })])
  write(mediaId, signal, (scope) => writeScopedFile(scope, pathOf(mediaId, STATE_FILE), state))
}

/** After whatever is being written. */
export async function deleteStoredStrip(mediaId: string): Promise<void> {
  const scope = currentWorkspaceScope()
  await inTurn(scope, mediaId, () => removeScopedFile(scope, pathOf(mediaId)))
}

function write(mediaId: string, signal: AbortSignal, save: (scope: StorageScope) => Promise<void>): void {
  const run = async () => {
    // Taken inside the async function, so that an error thrown here ends in the catch below and
    // not at the caller.
    const scope = currentWorkspaceScope()
    await inTurn(scope, mediaId, async () => {
      // Asked only once the lock is held: a write that was queued before the abort must not bring
      // files back after a deletion.
      if (!signal.aborted) await save(scope)
    })
  }
  run().catch((error) => {
    if (!signal.aborted) log.warn(`Failed to persist the filmstrip of ${mediaId}:`, error)
  })
}

function inTurn(scope: StorageScope, mediaId: string, task: () => Promise<void>): Promise<void> {
  return withScopedLock(scope, `filmstrip:${mediaId}`, task)
}

function pathOf(mediaId: string, ...names: string[]): string {
  // Without names this is the medium's whole folder, which is what a deletion removes.
  return [FOLDER, mediaId, ...names].map(assertStorageSegment).join('/')
}
