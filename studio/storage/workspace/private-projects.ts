import { isDiskFull } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import type { Account } from '../records'
import { currentWorkspace, isScopeError, WorkspaceScopeClosedError } from '../session'
import { findPrivateWorkspace } from './active-workspace'
import { addAiContentRef } from './content-cache'
import { adoptHandleRecord } from './handle-registry'
import { mapWithConcurrency } from './map-with-concurrency'
import { readUsedMediaIds } from './media-links'
import { beginMediaFolder, endMediaFolder } from './media-records'
import {
  contentPath,
  isTemporaryFileName,
  MEDIA_FOLDER,
  mediaPath,
  PROJECTS_FOLDER,
  projectPath,
  SERIES_FOLDER,
  SERIES_RECORD,
} from './paths'
import { findPersonalWorkspace, type WorkspaceLocation } from './personal-workspace'
import { withProjectHeld } from './project-hold'
import { refreshIndexEntry } from './project-index'
import { removePrivateFiles } from './storage-scope'
import { captionIdentityOf } from './visual-captions'
import {
  findFolder,
  listWorkspaceEntries,
  readWorkspaceFile,
  removeEntry,
  withWorkspaceLock,
  writeWorkspaceFile,
} from './workspace-files'
import { mergeOwnLists } from './workspace-lists'

type Folder = FileSystemDirectoryHandle

export interface ProjectMove {
  moved: number
  /** Those that stay in the browser, and why the first of them does. */
  left: number
  failure: Error | null
}

const READS_AT_ONCE = 8
/** A tab that still shows the private workspace saves before it follows. */
const WAIT_FOR_OTHER_TABS_MS = 15_000

const log = createLogger('PrivateProjects')

/** Projects in the browser's own storage, without its trash. */
export async function countPrivateProjects(account: Account): Promise<number> {
  const { root } = await findPrivateWorkspace(account)
  const isLive = await Promise.all(
    (await projectFolders(root)).map(
      async (id) => !(await readWorkspaceFile(root, projectPath(id, 'trash.json'))),
    ),
  )
  return isLive.filter(Boolean).length
}

/**
 * Brings what the browser's own storage holds into the open workspace, one project after the other with its media.
 * A project leaves the browser only when all of it has arrived, so this may be cut off anywhere and called again.
 * `onProgress` gets the share that is done.
 */
export async function movePrivateProjects(onProgress: (share: number) => void): Promise<ProjectMove> {
  const target = currentWorkspace()
  if (!target) throw new WorkspaceScopeClosedError()
  const source = await findPrivateWorkspace(target.account)
  if (source.workspaceId === target.workspaceId) return { moved: 0, left: 0, failure: null }
  return withWorkspaceLock('private-projects', async () => {
    const result = await moveProjects(source, target.root, onProgress)
    if (result.left === 0) {
      await removePrivateFiles(target.account, source.workspaceId).catch((error) => {
        log.warn('Could not remove what was made of the media', error)
      })
    }
    return result
  })
}

/**
 * Copies the projects of a folder in which the studio of a browser keeps them: the desktop cannot take such a folder
 * as it is. Rejects with a sentence when there are none.
 */
export async function copyProjectsOfFolder(
  folder: Folder,
  onProgress: (share: number) => void,
): Promise<ProjectMove> {
  const target = currentWorkspace()
  if (!target) throw new WorkspaceScopeClosedError()
  const source = await findPersonalWorkspace(folder, target.account)
  if (!source || source.workspaceId === target.workspaceId) {
    throw new TextError(newReason('errors.workspaceNotFound', { name: folder.name }))
  }
  const copy = () => moveProjects(source, target.root, onProgress, { staysThere: true })
  return withWorkspaceLock('private-projects', copy)
}

async function moveProjects(
  source: WorkspaceLocation,
  target: Folder,
  onProgress: (share: number) => void,
  { staysThere = false } = {},
): Promise<ProjectMove> {
  await mergeOwnLists(source.root, target)
  await copySeries(source.root, target)
  const projectIds = await projectFolders(source.root)
  const mediaByProject = new Map<string, readonly string[] | null>()
  await mapWithConcurrency(projectIds, READS_AT_ONCE, async (id) => {
    mediaByProject.set(id, null)
    mediaByProject.set(id, await readUsedMediaIds(source.root, id))
  })

  const freeMedia = async () => {
    if (!staysThere) await removeMovedMedia(source.root, target, [...mediaByProject.values()])
  }
  // A move that was cut off may not have come to this.
  await freeMedia()

  let failure: Error | null = null
  for (const [at, projectId] of projectIds.entries()) {
    const move = async () => {
      const mediaIds = await readUsedMediaIds(source.root, projectId)
      for (const [number, mediaId] of mediaIds.entries()) {
        onProgress((at + number / mediaIds.length) / projectIds.length)
        await copyMedium(source, target, mediaId)
      }
      await copyProject(source, target, projectId)
      if (!staysThere) await removeProjectFolder(source.root, projectId)
    }
    try {
      await withProjectHeld(projectId, move, WAIT_FOR_OTHER_TABS_MS)
      mediaByProject.delete(projectId)
      await freeMedia()
    } catch (error) {
      if (isScopeError(error)) throw error
      log.warn(`Could not move the project ${projectId}`, error)
      failure ??= error as Error
      if (isDiskFull(error)) break
    }
  }
  return { moved: projectIds.length - mediaByProject.size, left: mediaByProject.size, failure }
}

/** With the styles that were read from their videos. */
async function copySeries(from: Folder, to: Folder): Promise<void> {
  for (const { name, kind } of await listWorkspaceEntries(from, [SERIES_FOLDER])) {
    const folder = [SERIES_FOLDER, name]
    if (kind !== 'directory' || (await readWorkspaceFile(to, [...folder, SERIES_RECORD]))) continue
    await copyFolder(from, to, folder, SERIES_RECORD)
  }
}

async function copyProject(source: WorkspaceLocation, target: Folder, projectId: string): Promise<void> {
  const recordPath = projectPath(projectId, 'project.json')
  if (await readWorkspaceFile(target, recordPath)) {
    await assertSameFile(source.root, target, recordPath)
  } else {
    await copyFolder(source.root, target, projectPath(projectId), 'project.json')
    await adoptHandleRecord('project-folder', projectId, source.workspaceId)
  }
  await refreshIndexEntry(target, projectId)
}

/** Without its record a folder that was only half removed is no project any more. */
async function removeProjectFolder(root: Folder, projectId: string): Promise<void> {
  await removeEntry(root, projectPath(projectId, 'project.json'))
  await removeEntry(root, projectPath(projectId), { recursive: true })
}

async function copyMedium(source: WorkspaceLocation, target: Folder, mediaId: string): Promise<void> {
  if ((await hasMedium(target, mediaId)) || !(await findFolder(source.root, mediaPath(mediaId)))) return
  await beginMediaFolder(mediaId)
  await adoptHandleRecord('media', mediaId, source.workspaceId)
  await copyFolder(source.root, target, mediaPath(mediaId), 'metadata.json')
  await endMediaFolder(mediaId)

  const { contentHash, sampleIntervalSec } = await captionIdentityOf(mediaId)
  if (!contentHash) return
  const shared = contentPath(contentHash, sampleIntervalSec)
  if (!(await findFolder(target, shared))) await copyFolder(source.root, target, shared)
  await addAiContentRef(contentHash, mediaId, sampleIntervalSec)
}

/** `lastName` is the file that makes the folder count. */
async function copyFolder(
  from: Folder,
  to: Folder,
  path: readonly string[],
  lastName?: string,
): Promise<void> {
  const entries = await listWorkspaceEntries(from, path)
  for (const { name, kind } of entries) {
    if (name === lastName || isTemporaryFileName(name)) continue
    await (kind === 'directory' ? copyFolder : copyFile)(from, to, [...path, name])
  }
  if (lastName) await copyFile(from, to, [...path, lastName])
}

/** A copy of an earlier try is not made again. */
async function copyFile(from: Folder, to: Folder, path: readonly string[]): Promise<void> {
  const file = await readWorkspaceFile(from, path)
  if (!file) return
  const copy = await readWorkspaceFile(to, path)
  if (copy?.size === file.size && copy.lastModified >= file.lastModified) return
  await writeWorkspaceFile(to, path, file)
}

/** The move was cut off between the copy and the removal, or both were edited since then. */
async function assertSameFile(from: Folder, to: Folder, path: readonly string[]): Promise<void> {
  const [one, other] = await Promise.all([from, to].map((root) => readWorkspaceFile(root, path)))
  if ((await one?.text()) !== (await other?.text())) {
    throw new TextError(newReason('errors.newerWorkspace'))
  }
}

/** Those that no project needs there any more. While one that stays cannot be read, all media stay with it. */
async function removeMovedMedia(
  root: Folder,
  target: Folder,
  mediaOfProjects: readonly (readonly string[] | null)[],
): Promise<void> {
  if (mediaOfProjects.includes(null)) return
  const used = new Set(mediaOfProjects.flat())
  for (const { name } of await listWorkspaceEntries(root, MEDIA_FOLDER)) {
    if (!used.has(name) && (await hasMedium(target, name))) {
      await removeEntry(root, mediaPath(name), { recursive: true })
    }
  }
}

async function hasMedium(root: Folder, mediaId: string): Promise<boolean> {
  return (await readWorkspaceFile(root, mediaPath(mediaId, 'metadata.json'))) !== null
}

async function projectFolders(root: Folder): Promise<string[]> {
  const entries = await listWorkspaceEntries(root, PROJECTS_FOLDER)
  const areProjects = await Promise.all(
    entries.map(
      async ({ name }) => (await readWorkspaceFile(root, projectPath(name, 'project.json'))) !== null,
    ),
  )
  return entries.filter((_, at) => areProjects[at]).map(({ name }) => name)
}
