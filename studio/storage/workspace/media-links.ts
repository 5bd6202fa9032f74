import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { currentWorkspaceRoot, workspaceFileScope } from '../session'
import { PROJECTS_FOLDER, projectPath } from './paths'
import {
  CorruptJsonError,
  listWorkspaceEntries,
  readJson,
  withWorkspaceLock,
  writeJsonAtomic,
} from './workspace-files'

export interface MediaLink {
  id: string
  addedAt: number
}

const log = createLogger('MediaLinks')

/** The media that belong to a project, in the order they were added. */
export async function readMediaLinks(
  projectId: string,
  root: FileSystemDirectoryHandle = currentWorkspaceRoot(),
): Promise<MediaLink[]> {
  const stored = (await readJson(root, projectPath(projectId, 'media-links.json'))) as {
    mediaIds?: (string | MediaLink)[]
  } | null
  const entries = Array.isArray(stored?.mediaIds) ? stored.mediaIds : []
  return entries
    .map((entry) => (typeof entry === 'string' ? { id: entry, addedAt: 0 } : entry))
    .filter((entry) => typeof entry?.id === 'string')
}

export async function addMediaLinks(
  projectId: string,
  mediaIds: readonly string[],
  guard?: Partial<EditGuard>,
): Promise<void> {
  await changeMediaLinks(projectId, guard, (links) => {
    const linked = new Set(links.map(({ id }) => id))
    const added = [...new Set(mediaIds)].filter((id) => !linked.has(id))
    return added.length === 0 ? links : [...links, ...added.map((id) => ({ id, addedAt: Date.now() }))]
  })
}

export async function removeMediaLinks(
  projectId: string,
  mediaIds: readonly string[],
  guard?: Partial<EditGuard>,
): Promise<void> {
  const removed = new Set(mediaIds)
  await changeMediaLinks(projectId, guard, (links) =>
    links.some(({ id }) => removed.has(id)) ? links.filter(({ id }) => !removed.has(id)) : links,
  )
}

/**
 * Which of these media no project uses any more. Projects in the trash count as users, and where a list cannot
 * be read all of them stay.
 */
export async function findUnusedMedia(mediaIds: readonly string[]): Promise<string[]> {
  const root = currentWorkspaceRoot()
  const unused = new Set(mediaIds)
  for (const { name, kind } of await listWorkspaceEntries(root, PROJECTS_FOLDER)) {
    if (kind !== 'directory' || unused.size === 0) continue
    try {
      for (const { id } of await readMediaLinks(name, root)) unused.delete(id)
    } catch (error) {
      if (!(error instanceof CorruptJsonError)) throw error
      log.warn(`The media list of project ${name} is damaged; no media are removed.`, error)
      return []
    }
  }
  return [...unused]
}

async function changeMediaLinks(
  projectId: string,
  guard: Partial<EditGuard> | undefined,
  change: (links: MediaLink[]) => MediaLink[],
): Promise<void> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const update = async () => {
    const links = await readMediaLinks(projectId, root)
    const next = change(links)
    if (next === links) return
    const record = { version: '1.0', mediaIds: next }
    await writeJsonAtomic(root, projectPath(projectId, 'media-links.json'), record, scope)
  }
  await withWorkspaceLock(`media-links:${projectId}`, update, scope)
}
