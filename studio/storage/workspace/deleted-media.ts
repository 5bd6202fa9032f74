import { isDiskFull } from '@/base/failures'
import { currentWorkspaceRoot } from '../session'
import { DELETED_MEDIA_PATH } from './paths'
import { readJson, removeEntry, withWorkspaceLock, writeJsonAtomic } from './workspace-files'

/** Of media that a project has given up, and whose files have still to go. Nobody takes these media up again. */
const leaving = new Set<string>()

export function isBeingDeleted(mediaId: string): boolean {
  return leaving.has(mediaId)
}

/** So that a later start deletes the files when this page ends before. */
export async function noteDeletedMedia(mediaIds: readonly string[]): Promise<void> {
  for (const id of mediaIds) leaving.add(id)
  await changeNote((noted) => new Set([...noted, ...mediaIds])).catch((error) => {
    // They make room themselves, and go at once.
    if (!isDiskFull(error)) throw error
  })
}

export async function forgetDeletedMedia(mediaIds: readonly string[]): Promise<void> {
  const gone = new Set(mediaIds)
  await changeNote((noted) => new Set([...noted].filter((id) => !gone.has(id))))
  for (const id of mediaIds) leaving.delete(id)
}

export async function readDeletedMedia(): Promise<string[]> {
  const noted = await readJson(currentWorkspaceRoot(), DELETED_MEDIA_PATH).catch(() => null)
  return Array.isArray(noted) ? noted.filter((id) => typeof id === 'string') : []
}

async function changeNote(change: (noted: readonly string[]) => Set<string>): Promise<void> {
  const root = currentWorkspaceRoot()
  await withWorkspaceLock(DELETED_MEDIA_PATH.join('/'), async () => {
    const next = [...change(await readDeletedMedia())]
    if (next.length > 0) await writeJsonAtomic(root, DELETED_MEDIA_PATH, next)
    else await removeEntry(root, DELETED_MEDIA_PATH)
  })
}
