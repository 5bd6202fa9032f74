import { createLogger } from '@/base/logger'
import { createTurns } from '@/base/turns'
import { libraryPorts } from '../ports'
import type { MediaMetadata } from '../records'
import { isScopeError } from '../session'
import { getMedia, workspaceMediaFile } from '../workspace/media-records'
import { NativeStorageFileHandle } from '../workspace/native-storage'
import { getMediaFile } from './media-files'
import { ObjectUrlRegistry, type SourceFacts } from './object-urls'

const log = createLogger('MediaUrls')

/** Addresses that a host serves with byte ranges: the desktop's own and those of the engine. */
const servedUrlByMedia = new Map<string, string>()
const blobUrlByMedia = new Map<string, { url: string; holders: number }>()
const mediaIdByUrl = new Map<string, string>()
const pendingUrls = new Map<string, Promise<string | null>>()
const listeners = new Set<() => void>()

/** The page waits for the browser at each address: thousands at once, as for an export, would hold it. */
const inTurn = createTurns(16)

let cacheVersion = 0

/** The object addresses of media. */
export const mediaBlobUrls = {
  /** Holds the address until it is released as often. */
  acquire(mediaId: string, data: Blob, facts: SourceFacts = {}): string {
    const known = blobUrlByMedia.get(mediaId)
    if (known) {
      known.holders++
      return known.url
    }
    const url = URL.createObjectURL(data)
    ObjectUrlRegistry.register(url, data, { fileSize: data.size, ...facts })
    blobUrlByMedia.set(mediaId, { url, holders: 1 })
    mediaIdByUrl.set(url, mediaId)
    return url
  },
  get: (mediaId: string): string | null =>
    servedUrlByMedia.get(mediaId) ?? blobUrlByMedia.get(mediaId)?.url ?? null,
  release(mediaId: string): void {
    const known = blobUrlByMedia.get(mediaId)
    if (known && --known.holders === 0) mediaBlobUrls.invalidate(mediaId)
  },
  /** The files behind them have changed, gone or come back. */
  invalidate(...mediaIds: readonly string[]): void {
    for (const mediaId of mediaIds) forgetAddress(mediaId)
    announceChange()
  },
  /** Grows when addresses have gone, so that views ask for new ones. */
  get version(): number {
    return cacheVersion
  },
  subscribe(listener: () => void): () => void {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}

/** An address that plays, loads as a picture and is readable by workers; null when the media cannot be opened. */
export function resolveMediaUrl(mediaId: string): Promise<string | null> {
  const known = mediaBlobUrls.get(mediaId)
  if (known) return Promise.resolve(known)
  const running = pendingUrls.get(mediaId)
  if (running) return running
  const opening = inTurn(() => openMedia(mediaId)).finally(() => {
    if (pendingUrls.get(mediaId) === opening) pendingUrls.delete(mediaId)
  })
  pendingUrls.set(mediaId, opening)
  return opening
}

/** What a worker can read a medium from: its file, or the address of one that a host serves. */
export async function resolveMediaSource(mediaId: string): Promise<Blob | string> {
  const url = await resolveMediaUrl(mediaId)
  if (!url) throw new Error('The clip’s media file cannot be opened.')
  return ObjectUrlRegistry.blobOf(url) ?? url
}

/** Leaves out what cannot be opened. */
export async function resolveMediaUrls(mediaIds: readonly string[]): Promise<Record<string, string>> {
  const urls = await Promise.all(mediaIds.map(async (id) => [id, await resolveMediaUrl(id)] as const))
  return Object.fromEntries(urls.filter((entry): entry is [string, string] => entry[1] !== null))
}

export function getMediaIdByUrl(url: string): string | undefined {
  return mediaIdByUrl.get(url)
}

/** A host serves this medium. */
export function setServedMediaUrl(mediaId: string, url: string): void {
  servedUrlByMedia.set(mediaId, url)
  mediaIdByUrl.set(url, mediaId)
}

async function openMedia(mediaId: string): Promise<string | null> {
  try {
    const listed = libraryPorts.listedMedia(mediaId)
    // Only the stored record brings the handle of a linked file.
    const media = listed && listed.storageType !== 'handle' ? listed : await getMedia(mediaId)
    if (!media) return null
    const stored = await workspaceMediaFile(mediaId, media)
    const native = stored ?? media.fileHandle
    if (native instanceof NativeStorageFileHandle) {
      const source = await native.source()
      if (source instanceof File) return mediaBlobUrls.acquire(mediaId, source, factsOf(media, stored))
      setServedMediaUrl(mediaId, source)
      return source
    }
    const isInWorkspace = stored && media.storageType === 'workspace'
    const file = isInWorkspace ? await stored.getFile() : await getMediaFile(media)
    return file && mediaBlobUrls.acquire(mediaId, file, factsOf(media, stored))
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn(`Could not open media ${mediaId}`, error)
    return null
  }
}

/** How a worker reads the file by itself. */
function factsOf(media: MediaMetadata, stored: FileSystemFileHandle | null): SourceFacts {
  const { storageType, opfsPath } = media
  if (storageType === 'opfs') return { storageType, opfsPath }
  return { storageType, fileHandle: stored ?? media.fileHandle }
}

function forgetAddress(mediaId: string): void {
  const known = blobUrlByMedia.get(mediaId)
  const served = servedUrlByMedia.get(mediaId)
  pendingUrls.delete(mediaId)
  servedUrlByMedia.delete(mediaId)
  if (served) mediaIdByUrl.delete(served)
  if (!known) return
  blobUrlByMedia.delete(mediaId)
  mediaIdByUrl.delete(known.url)
  ObjectUrlRegistry.unregister(known.url)
}

function announceChange(): void {
  cacheVersion++
  for (const listener of listeners) listener()
}
