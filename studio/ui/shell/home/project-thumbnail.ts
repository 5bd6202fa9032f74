/*
 * Gives a card the address of its project's picture, read from storage through a cache of one
 * entry per project. Until a read ends, or when it finds nothing, the card shows the last known
 * address or the summary's own thumbnail.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { useStore } from '@/base/use-store'
import type { ProjectSummary } from '@/storage/records'
import { CoverSaves, readProjectThumbnail } from '@/storage/workspace/projects'

const MAX_CACHED = 200

const log = createLogger('ProjectThumbnail')
const readById = new LruCache<
  string,
  { key: string; address: Promise<string | null>; known?: string | null }
>({
  maxEntries: MAX_CACHED,
})

/** The address of the picture to show for a project; all its cards share one read. */
export function useProjectThumbnail(project: ProjectSummary): string | undefined {
  const { id, thumbnail, thumbnailId, updatedAt } = project
  // A change in any of the three parts makes a new key, and with it a new read.
  const key = `${thumbnailId} ${updatedAt} ${useStore(CoverSaves, (saves) => saves[id])}`
  const [address, setAddress] = useState(() => readById.get(id)?.known ?? thumbnail)

  useEffect(() => {
    if (!thumbnailId) {
      setAddress(thumbnail)
      return
    }
    // Keeps a late answer for an earlier key from replacing the newer picture.
    let isCurrent = true
    readShared(id, key)
      .catch((error: unknown) => {
        log.warn('Failed to load thumbnail from workspace storage:', error)
        return null
      })
      .then((read) => isCurrent && setAddress(read ?? thumbnail))
    return () => {
      isCurrent = false
    }
  }, [id, key, thumbnail, thumbnailId])
  return address
}

function readShared(projectId: string, key: string): Promise<string | null> {
  const cached = readById.get(projectId)
  if (cached?.key === key) return cached.address
  // The previous address is carried over, so a card mounted during the new read has a picture to
  // start with.
  const entry = { key, address: readProjectThumbnail(projectId), known: cached?.known }
  readById.set(projectId, entry)
  entry.address.then(
    (address) => {
      entry.known = address
    },
    () => readById.delete(projectId),
  )
  return entry.address
}
