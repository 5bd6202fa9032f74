import type { EditGuard } from '@/base/abort-guard'
import { projectMediaIds } from '@/document/load/storage-form'
import { currentWorkspaceRoot, workspaceFileScope } from '../session'
import { mapWithConcurrency } from './map-with-concurrency'
import { PROJECTS_FOLDER, projectPath } from './paths'
import { readProjectRecord } from './project-records'
import { isOutdated } from './replace-file'
import {
  CorruptJsonError,
  findFacts,
  listWorkspaceEntries,
  readJson,
  readWorkspaceFile,
  withWorkspaceLock,
  writeWorkspaceFile,
} from './workspace-files'

export interface MediaLink {
  id: string
  addedAt: number
}

const READS_AT_ONCE = 8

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

/** Media that wait to join a project: imports bring thousands, and one write of its list does for many. */
const joining = new Map<string, Set<string>>()

export async function addMediaLinks(
  projectId: string,
  mediaIds: readonly string[],
  guard?: Partial<EditGuard>,
): Promise<void> {
  const waiting = joining.get(projectId) ?? new Set()
  joining.set(projectId, waiting)
  for (const id of mediaIds) waiting.add(id)
  let taken: string[] = []
  try {
    await changeMediaLinks(projectId, guard, (links) => {
      taken = [...waiting]
      const linked = new Set(links.map(({ id }) => id))
      const added = taken.filter((id) => !linked.has(id))
      return added.length === 0 ? links : [...links, ...added.map((id) => ({ id, addedAt: Date.now() }))]
    })
    for (const id of taken) waiting.delete(id)
  } finally {
    for (const id of mediaIds) waiting.delete(id)
  }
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
 * Which of these media no project uses any more, by its list or on its timeline. Projects in the trash count as
 * users, and where one cannot be read all media stay. `formerUserId` is giving the media up: its record follows with
 * the next save.
 */
export async function findUnusedMedia(mediaIds: readonly string[], formerUserId?: string): Promise<string[]> {
  if (mediaIds.length === 0) return []
  const root = currentWorkspaceRoot()
  const entries = await listWorkspaceEntries(root, PROJECTS_FOLDER)
  const projectIds = entries
    .filter(({ name, kind }) => kind === 'directory' && name !== formerUserId)
    .map(({ name }) => name)
  const usedByProject = await mapWithConcurrency(projectIds, READS_AT_ONCE, (projectId) =>
    readUsedMediaIds(root, projectId),
  )
  if (usedByProject.includes(null)) return []
  const used = new Set(usedByProject.flat())
  return mediaIds.filter((id) => !used.has(id))
}

/** By the project's list or on its timeline. */
export async function readUsedMediaIds(
  root: FileSystemDirectoryHandle,
  projectId: string,
): Promise<string[]> {
  for (const name of ['project.json', 'media-links.json']) {
    const path = projectPath(projectId, name)
    // A crash of the machine can take a file's content, and with it what the project used.
    if ((await readWorkspaceFile(root, path))?.size === 0) throw new CorruptJsonError(path, 'It is empty.')
  }
  const linked = (await readMediaLinks(projectId, root)).map(({ id }) => id)
  const project = await readProjectRecord(root, projectId)
  return [...linked, ...(project ? projectMediaIds(project) : [])]
}

async function changeMediaLinks(
  projectId: string,
  guard: Partial<EditGuard> | undefined,
  change: (links: MediaLink[]) => MediaLink[],
): Promise<void> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const path = projectPath(projectId, 'media-links.json')
  const update = async (): Promise<void> => {
    // Taken before the list is read, so that a write of a command in between shows.
    const basis = await findFacts(root, path)
    const links = await readMediaLinks(projectId, root)
    const next = change(links)
    if (next === links) return
    const text = JSON.stringify({ version: '1.0', mediaIds: next }, null, 2)
    try {
      await writeWorkspaceFile(root, path, new Blob([text]), scope, basis?.version ?? null)
    } catch (error) {
      if (!isOutdated(error)) throw error
      await update()
    }
  }
  await withWorkspaceLock(`media-links:${projectId}`, update, scope)
}
