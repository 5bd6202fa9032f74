import type { BrokenMediaRecord, MediaMetadata } from '../records'
import { currentWorkspaceRoot } from '../session'
import { getMediaHandles, type WorkspaceHandleRecord } from '../workspace/handle-registry'
import { mapWithConcurrency } from '../workspace/map-with-concurrency'
import { validateMediaHandle } from '../workspace/media-handles'
import { readAllMediaMetadata } from '../workspace/media-records'
import { walkFolders } from '../workspace/walk-folders'
import { getMediaFile } from './media-files'

const CHECKS_AT_ONCE = 64

export interface MediaHealth {
  mediaId: string
  /** Absent for a medium whose file is there. */
  broken?: BrokenMediaRecord
}

/** Looks for every medium's file without asking the person for anything. */
export async function checkMediaHealth(items: readonly MediaMetadata[]): Promise<MediaHealth[]> {
  const request = { root: currentWorkspaceRoot(), media: items.map(({ id, fileName }) => ({ id, fileName })) }
  const hasSource = await walkFolders('lookForSources', request, items.length)
  const linked = items.filter(({ storageType }, at) => storageType === 'handle' && hasSource[at] === false)
  const handles = await getMediaHandles(linked.map(({ id }) => id))
  const handleById = new Map(linked.map(({ id }, at) => [id, handles[at]]))
  const checks = await mapWithConcurrency(items, CHECKS_AT_ONCE, async (media, at) => {
    if (hasSource[at] === null) return null
    const broken = hasSource[at] ? null : await findFault(media, handleById.get(media.id))
    return { mediaId: media.id, ...(broken && { broken }) }
  })
  return checks.filter((check) => check !== null)
}

/**
 * Those of all projects whose files are gone; `known` ones need no other look. What only waits for a permission may
 * lie where it was.
 */
export async function listLostMedia(known: readonly MediaMetadata[]): Promise<MediaMetadata[]> {
  const knownIds = new Set(known.map(({ id }) => id))
  const others = await readAllMediaMetadata(currentWorkspaceRoot(), 'listLostMedia', knownIds)
  const checks = await checkMediaHealth(others)
  const lost = new Set(
    checks.flatMap(({ mediaId, broken }) => (broken?.reason === 'file_missing' ? [mediaId] : [])),
  )
  return [...known, ...others.filter(({ id }) => lost.has(id))]
}

/** Of one that has no source in the workspace. */
async function findFault(
  media: MediaMetadata,
  handle: WorkspaceHandleRecord | null | undefined,
): Promise<BrokenMediaRecord | null> {
  if (media.storageType === 'handle') {
    const { kind } = await validateMediaHandle(media, handle)
    if (kind === 'ok') return null
    // A file of another size is not the one that was imported.
    return { reason: kind === 'permission' ? 'permission_denied' : 'file_missing' }
  }
  const isThere = media.storageType === 'opfs' && (await getMediaFile(media)) !== null
  return isThere ? null : { reason: 'file_missing' }
}
