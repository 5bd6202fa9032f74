/*
 * Keeps a small JSON index of the live project summaries and the trashed folder names, so that a
 * list of projects rarely needs the records themselves. A listing reads the index without the
 * lock, hands its projects on at once and then compares it with the folder names on disk; a
 * difference leads to a merge. Changes go through `changeIndex`, which reads the index again under
 * one lock, applies the change, writes the result and tells the listeners. The folders are the
 * truth: an index that is missing, damaged or of another version is built from them again.
 */
import { isDiskFull } from '@/base/failures'
import { createLogger } from '@/base/logger'
import type { Project } from '@/document/records'
import type { ProjectSummary } from '../records'
import { workspaceFileScope } from '../session'
import { mapWithConcurrency } from './map-with-concurrency'
import { PROJECT_INDEX_PATH, PROJECTS_FOLDER, projectPath } from './paths'
import {
  CorruptJsonError,
  listWorkspaceEntries,
  readJson,
  readWorkspaceFile,
  removeEntry,
  withWorkspaceLock,
  writeJsonAtomic,
} from './workspace-files'

/** What the projects page shows, so that it need not read whole projects. */
interface ProjectIndex {
  version: 1
  projects: ProjectSummary[]
  /** Folders of the trash; with `projects` they are all that the index knows. */
  trashed: string[]
}

const INDEX_LOCK = 'project-index'
const READS_AT_ONCE = 8

const log = createLogger('ProjectIndex')
/**
 * Of this page alone; other tabs hear of a change through the channel in `followListInOtherTabs`.
 */
const listeners = new Set<(projects: readonly ProjectSummary[]) => void>()

/**
 * Live projects. `onIndexed` gets those of the index at once; the answer also knows the folders that came or went
 * without the studio, as by the engine.
 */
export async function listProjectSummaries(
  root: FileSystemDirectoryHandle,
  onIndexed: (projects: readonly ProjectSummary[]) => void = () => {},
): Promise<readonly ProjectSummary[]> {
  const index = await readIndex(root)
  if (!index) return rebuildAndWriteIndex(root)
  onIndexed(index.projects)
  if (knowsExactly(index, await projectFolders(root))) return index.projects
  // Starts from the index as it is under the lock, since another change may have replaced the one
  // read above.
  return changeIndex(root, async (stored) => mergeFolders(root, stored ?? emptyIndex()))
}

/** Called with the live projects after each change of the index. */
export function onProjectIndexChange(listener: (projects: readonly ProjectSummary[]) => void): () => void {
  // A set keeps the same function once, however often it is added, and the first removal ends it.
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export async function updateIndexEntry(root: FileSystemDirectoryHandle, project: Project): Promise<void> {
  await changeIndex(root, async (stored) => {
    // Without a stored index the other folders are read first, or the new file would list this
    // project alone.
    const index = stored ?? (await mergeFolders(root, emptyIndex()))
    // A save that ends after the project went to the trash must not bring it back into the list.
    if (index.trashed.includes(project.id)) return index
    const entry = summarizeProject(project)
    const isListed = index.projects.some(({ id }) => id === project.id)
    const projects = isListed
      ? index.projects.map((other) => (other.id === project.id ? entry : other))
      : [...index.projects, entry]
    return { ...index, projects }
  })
}

/** After a project went to the trash, came back or was removed for good. */
export async function refreshIndexEntry(root: FileSystemDirectoryHandle, projectId: string): Promise<void> {
  await changeIndex(root, async (stored) => {
    const { projects, trashed } = stored ?? emptyIndex()
    // With its id taken out of both lists the folder counts as unknown, so the merge reads it
    // again and sorts it by its `trash.json`. A folder that is gone stays out. The object is new,
    // so the result is written and told even when nothing differs.
    return mergeFolders(root, {
      version: 1,
      projects: projects.filter(({ id }) => id !== projectId),
      trashed: trashed.filter((id) => id !== projectId),
    })
  })
}

async function rebuildAndWriteIndex(root: FileSystemDirectoryHandle): Promise<ProjectSummary[]> {
  return changeIndex(root, () => mergeFolders(root, emptyIndex()))
}

async function changeIndex(
  root: FileSystemDirectoryHandle,
  change: (stored: ProjectIndex | null) => Promise<ProjectIndex>,
): Promise<ProjectSummary[]> {
  const scope = workspaceFileScope(root)
  const update = async () => {
    // Read inside the lock, so that the second of two changes builds on the result of the first.
    const index = await readIndex(root)
    const next = await change(index)
    // The same object means no news. Telling the listeners here would make two tabs answer each
    // other's messages without end.
    if (next === index) return next
    await writeJsonAtomic(root, PROJECT_INDEX_PATH, next, scope, 0).catch(async (error) => {
      if (!isDiskFull(error)) throw error
      // An outdated list would bring back what was deleted; a missing one is made again.
      await removeEntry(root, PROJECT_INDEX_PATH)
    })
    // Also reached when the disk was full and the index was removed, so views get the new list
    // although no file holds it.
    for (const listener of listeners) listener(next.projects)
    return next
  }
  return (await withWorkspaceLock(INDEX_LOCK, update, scope)).projects
}

async function readIndex(root: FileSystemDirectoryHandle): Promise<ProjectIndex | null> {
  try {
    const index = (await readJson(root, PROJECT_INDEX_PATH)) as ProjectIndex | null
    return index?.version === 1 ? index : null
  } catch (error) {
    // A failed read is no proof of damage, so other errors end the call instead of causing a
    // rebuild.
    if (!(error instanceof CorruptJsonError)) throw error
    log.warn('The project index is damaged and will be made anew.', error)
    return null
  }
}

/** Keeps the entries whose folders are there and reads the records of the others; the same index without news. */
async function mergeFolders(root: FileSystemDirectoryHandle, index: ProjectIndex): Promise<ProjectIndex> {
  const folders = await projectFolders(root)
  // With projects a and b, c in the trash and the folders a, c and d, this keeps a and c, drops b
  // and reads d.
  const present = new Set(folders)
  const projects = index.projects.filter(({ id }) => present.has(id))
  const trashed = index.trashed.filter((id) => present.has(id))
  const known = new Set([...projects.map(({ id }) => id), ...trashed])
  const unknown = folders.filter((folder) => !known.has(folder))
  const errors: unknown[] = []

  const found = await mapWithConcurrency(unknown, READS_AT_ONCE, async (folder) => {
    try {
      // Looked for before the record. Its presence decides, so an empty marker counts too.
      if (await readWorkspaceFile(root, projectPath(folder, 'trash.json'))) return { trashed: folder }
      const record = (await readJson(root, projectPath(folder, 'project.json'))) as Project | null
      // The folder name replaces the id in the record, because known entries are compared with
      // folder names.
      return record && { project: summarizeProject({ ...record, id: folder }) }
    } catch (error) {
      // The folder stays unknown to the index, so each later listing tries it again and finds it
      // once it is repaired.
      if (error instanceof CorruptJsonError) {
        log.warn(`rebuildIndex: skipping corrupt project.json for ${folder}`, error)
      } else errors.push(error)
      return null
    }
  })
  // Thrown before anything is written, so that a passing read error can't leave a project out of
  // the stored index.
  if (errors.length > 0) throw errors[0]
  const news = found.filter((entry) => entry !== null)
  // Fewer known ids than entries means that a folder has gone or that an id was listed twice.
  const isUnchanged = known.size === index.projects.length + index.trashed.length && news.length === 0
  if (isUnchanged) return index
  for (const entry of news) {
    if (entry.project) projects.push(entry.project)
    else trashed.push(entry.trashed)
  }
  return { version: 1, projects, trashed }
}

function knowsExactly(index: ProjectIndex, folders: readonly string[]): boolean {
  // Equal counts are not enough: a and b against the folders a and c pass here and fail below.
  if (index.projects.length + index.trashed.length !== folders.length) return false
  const known = new Set([...index.projects.map(({ id }) => id), ...index.trashed])
  return folders.every((folder) => known.has(folder))
}

async function projectFolders(root: FileSystemDirectoryHandle): Promise<string[]> {
  const entries = await listWorkspaceEntries(root, PROJECTS_FOLDER)
  return entries.filter((entry) => entry.kind === 'directory').map((entry) => entry.name)
}

/** One odd record must not keep the others from the list. */
function summarizeProject(project: Project): ProjectSummary {
  // Defaults stand in for missing fields, so `{}` in the folder `odd` is listed as "odd", with
  // both times 0 and 1920 by 1080 at 30 fps.
  const { id, name = id, description = '', createdAt = 0, updatedAt = createdAt } = project
  const { metadata, thumbnail, thumbnailId } = project
  const { width = 1920, height = 1080, fps = 30 } = metadata ?? {}
  return {
    id,
    name,
    description,
    createdAt,
    updatedAt,
    metadata: { width, height, fps },
    ...(thumbnail !== undefined && { thumbnail }),
    ...(thumbnailId !== undefined && { thumbnailId }),
  }
}

function emptyIndex(): ProjectIndex {
  // A new object each time. With no folders the merge returns this very one, which differs from
  // the stored index and is therefore written.
  return { version: 1, projects: [], trashed: [] }
}
