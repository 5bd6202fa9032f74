import type { VideoCodec } from 'mediabunny'
import type { StorageScope } from '@/storage/records'
import { PRIVATE_CACHES } from '@/storage/workspace/paths'
import {
  assertStorageSegment,
  createCacheFileAccess,
  readScopedFile,
  removeScopedFile,
  withScopedLock,
  workspaceBindingOf,
  writeScopedFile,
} from '@/storage/workspace/storage-scope'
import { listWorkspaceEntries } from '@/storage/workspace/workspace-files'

/** Where a scope keeps a proxy, and the workspace folder its copy: `proxies/<key>/proxy.mp4`. */
const PROXY_FOLDER = PRIVATE_CACHES.proxies
export const PROXY_VIDEO_FILE = 'proxy.mp4'
const PROXY_META_FILE = 'meta.json'

/** The best first. */
export const PROXY_CODECS: readonly VideoCodec[] = ['avc', 'vp9', 'vp8', 'av1']

/** Proxies of another version are made anew. */
const PROXY_VERSION = 5

interface ProxyMeta {
  status: 'ready'
  version: typeof PROXY_VERSION
  codec: VideoCodec
  width: number
  height: number
  createdAt: number
}

export function proxyPath(key: string, ...names: string[]): string {
  return [PROXY_FOLDER, assertStorageSegment(key), ...names].join('/')
}

/** A proxy is made, loaded and deleted by one at a time. */
export function withProxyLock<T>(scope: StorageScope, key: string, task: () => Promise<T>): Promise<T> {
  return withScopedLock(scope, proxyPath(key), task)
}

/** After its video: a proxy without this record was never finished. */
export async function finishProxy(
  scope: StorageScope,
  key: string,
  facts: Pick<ProxyMeta, 'codec' | 'width' | 'height'>,
): Promise<void> {
  const meta: ProxyMeta = { status: 'ready', version: PROXY_VERSION, ...facts, createdAt: Date.now() }
  await writeScopedFile(scope, proxyPath(key, PROXY_META_FILE), new Blob([JSON.stringify(meta)]))
}

/** Of all that may be there, in private storage or the workspace: asking for each medium by itself takes seconds. */
export async function findProxyKeys(scope: StorageScope): Promise<Set<string>> {
  const roots = [await scope.getRoot(), workspaceBindingOf(scope)?.root]
  const folders = await Promise.all(
    roots.map((root) => (root ? listWorkspaceEntries(root, [PROXY_FOLDER]) : [])),
  )
  return new Set(folders.flat().map(({ name }) => name))
}

export async function readStoredProxy(scope: StorageScope, key: string): Promise<File | null> {
  const meta = await readScopedFile(scope, proxyPath(key, PROXY_META_FILE))
  if (!meta || !isUsable(await meta.text())) return null
  const video = await readScopedFile(scope, proxyPath(key, PROXY_VIDEO_FILE))
  return video?.size ? video : null
}

/** The copy outlives the browser's private storage. */
export async function copyProxyToWorkspace(scope: StorageScope, key: string, video: File): Promise<void> {
  const meta = await readScopedFile(scope, proxyPath(key, PROXY_META_FILE))
  if (!meta) return
  const workspace = createCacheFileAccess(scope)
  await workspace.write([PROXY_FOLDER, key, PROXY_VIDEO_FILE], video)
  await workspace.write([PROXY_FOLDER, key, PROXY_META_FILE], meta)
}

/** Null when the workspace has no usable copy. */
export async function hydrateProxyFromWorkspace(scope: StorageScope, key: string): Promise<File | null> {
  const workspace = createCacheFileAccess(scope)
  const video = await workspace.read([PROXY_FOLDER, key, PROXY_VIDEO_FILE])
  const meta = video?.size ? await workspace.read([PROXY_FOLDER, key, PROXY_META_FILE]) : null
  if (!video || !meta || !isUsable(await meta.text())) return null
  await writeScopedFile(scope, proxyPath(key, PROXY_VIDEO_FILE), video)
  await writeScopedFile(scope, proxyPath(key, PROXY_META_FILE), meta)
  return readStoredProxy(scope, key)
}

export async function deleteStoredProxy(scope: StorageScope, key: string): Promise<void> {
  await removeScopedFile(scope, proxyPath(key))
  await createCacheFileAccess(scope).remove([PROXY_FOLDER, key], true)
}

function isUsable(text: string): boolean {
  try {
    const { status, version, codec } = JSON.parse(text) as Partial<ProxyMeta>
    return status === 'ready' && version === PROXY_VERSION && PROXY_CODECS.some((known) => known === codec)
  } catch {
    return false
  }
}
