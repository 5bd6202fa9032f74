import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import type { EditGuard } from '@/base/abort-guard'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { nextVersion } from '@/document/load/project-versions'
import { projectMediaIds } from '@/document/load/storage-form'
import type { Project } from '@/document/records'
import {
  assertWorkspaceCurrent,
  currentWorkspace,
  currentWorkspaceRoot,
  isScopeError,
  workspaceFileScope,
} from '../session'
import { readPicture } from './binary-records'
import { deleteHandleRecord, getHandle, saveHandleRecord } from './handle-registry'
import { mapWithConcurrency } from './map-with-concurrency'
import { addMediaLinks, findUnusedMedia, readMediaLinks } from './media-links'
import { deleteMediaRecord } from './media-records'
import { isMissing } from './missing-files'
import { projectPath } from './paths'
import { readProjectFile, writeProjectFile } from './project-files'
import { listProjectSummaries, refreshIndexEntry, updateIndexEntry } from './project-index'
import { findProjectFile, readProjectRecord, versionOfRecord, writeProjectRecord } from './project-records'
import { isOutdated, renameEntry } from './replace-file'
import {
  CorruptJsonError,
  findFolder,
  readDirectoryFiles,
  readWorkspaceFile,
  removeEntry,
  withWorkspaceLock,
  writeWorkspaceFile,
} from './workspace-files'

/** `rootFolderHandle` goes into the handle registry, never into the record; null clears it. */
export type ProjectPatch = Partial<Project> & { rootFolderHandle?: FileSystemDirectoryHandle | null }

export class MissingProjectError extends TextError {
  override name = 'MissingProjectError'
  constructor(projectId: string) {
    super(reasonOf(`Project not found: ${projectId}`, 'errors.projectGone'))
  }
}

/** The project's file is there, but holds no project or can't be read. */
export class UnreadableProjectError extends TextError {
  override name = 'UnreadableProjectError'
}

/** Lies with a project and tells of the copy that was made of it before an upgrade. */
interface BackupNote {
  backupId: string
  /** Of the project as it was copied. */
  updatedAt: number
}

/** The DOM types lack it. The desktop does so by itself as it forgets the folder. */
type RemovableFolder = FileSystemDirectoryHandle & { remove?(): Promise<void> }

const BACKUP_NOTE = 'backup.json'
const READS_AT_ONCE = 8

/** How often this page has saved a project's cover, which comes after the record of the same save. */
export const CoverSaves = createStore<Record<string, number>>(() => ({}))

const log = createLogger('ProjectStore')
const coverByProject = new Map<string, { url: string; lastModified: number }>()

/** With its cue lists put back. */
export async function getProject(projectId: string): Promise<Project | null> {
  return readProjectRecord(currentWorkspaceRoot(), projectId)
}

/** Live projects; damaged ones are left out. */
export async function getAllProjects(): Promise<Project[]> {
  const workspace = currentWorkspace()
  const root = currentWorkspaceRoot()
  try {
    const summaries = await listProjectSummaries(root)
    const errors: unknown[] = []
    const projects = await mapWithConcurrency(summaries, READS_AT_ONCE, async ({ id }) => {
      try {
        return await readProjectRecord(root, id)
      } catch (error) {
        if (error instanceof CorruptJsonError) {
          log.warn(`getAllProjects: skipping corrupt project.json for ${id}`, error)
        } else errors.push(error)
        return null
      }
    })
    if (errors.length > 0) throw errors[0]
    if (workspace) assertWorkspaceCurrent(workspace)
    return projects.filter((project) => project !== null)
  } catch (error) {
    log.error('getAllProjects failed', error)
    if (isScopeError(error)) throw error
    throw new TextError(newReason('errors.projectList'), { cause: error })
  }
}

/** Refuses an id that is taken. A file that lost its content is no project, and gives way to the open one. */
export async function createProjectRecord(project: Project, guard?: Partial<EditGuard>): Promise<Project> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const create = async () => {
    const file = await findProjectFile(root, project.id)
    if (file?.size) throw new Error('A project with this id exists already.')
    return writeProjectRecord(root, project, scope, file?.version ?? null)
  }
  const written = await withWorkspaceLock(`project:${project.id}`, create, scope)
  await listProject(root, written)
  return written
}

/** Merges under the project's lock; `assertCurrent` runs right before the write. */
export async function updateProject(
  projectId: string,
  change: ProjectPatch | ((stored: Project) => Promise<ProjectPatch>),
  options: { assertCurrent?(): void } = {},
): Promise<Project> {
  const root = currentWorkspaceRoot()
  try {
    const scope = workspaceFileScope(root, { assertCurrent: options.assertCurrent })
    const update = async (): Promise<Project> => {
      const stored = await readProjectRecord(root, projectId).catch((cause: Error) => {
        scope.assertCurrent()
        throw new UnreadableProjectError(reasonOf(cause, 'errors.projectDamaged'), { cause })
      })
      scope.assertCurrent()
      if (!stored) throw new MissingProjectError(projectId)
      const patch = typeof change === 'function' ? await change(stored) : change
      const { rootFolderHandle, ...fields } = patch
      if ('rootFolderHandle' in patch) await saveRootFolder(projectId, rootFolderHandle)
      const merged = { ...stored, ...fields, id: projectId }
      const next = { ...merged, ...nextVersion(merged) }
      return writeProjectRecord(root, next, scope, versionOfRecord(stored)).catch((error) => {
        if (isOutdated(error)) return update()
        throw error
      })
    }
    const written = await withWorkspaceLock(`project:${projectId}`, update, scope)
    await listProject(root, written)
    return written
  } catch (error) {
    log.error(`updateProject(${projectId}) failed`, error)
    throw error
  }
}

/** The folder into which an exported project was unpacked; null when it is no longer there. */
export async function findUnpackedFolder(projectId: string): Promise<FileSystemDirectoryHandle | null> {
  const picked = await getHandle('project-folder', projectId)
  if (!picked) return null
  const folder = picked.handle as FileSystemDirectoryHandle
  try {
    await folder.keys().next()
  } catch (error) {
    if (isMissing(error)) return null
    // Without a permission it may well be there.
  }
  return folder
}

/**
 * Removes the project's folder for good, on request with the media that nothing else uses. Linked files stay, but for
 * those in the folder `unpacked`.
 */
export async function removeProject(
  projectId: string,
  options: { withMedia: boolean; unpacked?: FileSystemDirectoryHandle | null },
): Promise<void> {
  const root = currentWorkspaceRoot()
  const mediaIds = options.withMedia ? await linkedMediaIds(projectId) : []
  await withWorkspaceLock(`project:${projectId}`, async () => {
    // Without its record a folder that was only half removed is no project any more.
    await removeEntry(root, projectPath(projectId, 'project.json'))
    await removeEntry(root, projectPath(projectId), { recursive: true })
  })
  await refreshIndexEntry(root, projectId)
  releaseCover(projectId)
  const warn = (mediaId: string) => (error: unknown) => {
    if (isScopeError(error)) throw error
    log.warn(`Could not remove media ${mediaId} of project ${projectId}`, error)
  }
  for (const mediaId of await findUnusedMedia(mediaIds)) {
    if (options.unpacked) await removeLinkedFile(mediaId, options.unpacked).catch(warn(mediaId))
    await deleteMediaRecord(mediaId).catch(warn(mediaId))
  }
  // With something of the person's own in it the folder stays.
  await (options.unpacked as RemovableFolder | undefined)?.remove?.().catch(() => {})
  await saveRootFolder(projectId, null)
}

async function removeLinkedFile(mediaId: string, folder: FileSystemDirectoryHandle): Promise<void> {
  const linked = await getHandle('media', mediaId)
  const path = linked && (await folder.resolve(linked.handle))
  if (path) await removeEntry(folder, path)
}

/** Never fails. */
export async function getDBStats(): Promise<{
  projectCount: number
  storageUsed: number
  storageQuota: number
}> {
  const workspace = currentWorkspace()
  try {
    const projects = await listProjectSummaries(currentWorkspaceRoot())
    const estimate = await navigator.storage?.estimate?.()
    if (workspace) assertWorkspaceCurrent(workspace)
    return {
      projectCount: projects.length,
      storageUsed: estimate?.usage ?? 0,
      storageQuota: estimate?.quota ?? 0,
    }
  } catch (error) {
    log.error('getDBStats failed', error)
    return { projectCount: 0, storageUsed: 0, storageQuota: 0 }
  }
}

/** Answers the `thumbnailId` that the caller records. */
export async function saveProjectCover(projectId: string, picture: Blob, guard?: EditGuard): Promise<string> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  await writeWorkspaceFile(root, projectPath(projectId, 'cover.jpg'), picture, scope)
  CoverSaves.setState(({ [projectId]: saves = 0 }) => ({ [projectId]: saves + 1 }))
  return `project:${projectId}:cover`
}

export function readProjectCover(projectId: string): Promise<Blob | null> {
  return readPicture(currentWorkspaceRoot(), projectPath(projectId, 'cover.jpg'))
}

/** The address of the project's picture; it lasts until the picture changes. */
export async function readProjectThumbnail(projectId: string): Promise<string | null> {
  const file = await readWorkspaceFile(currentWorkspaceRoot(), projectPath(projectId, 'cover.jpg'))
  const known = coverByProject.get(projectId)
  if (known && known.lastModified === file?.lastModified) return known.url
  const picture = file && (await readProjectCover(projectId))
  releaseCover(projectId)
  if (!picture) return null
  const url = URL.createObjectURL(picture)
  coverByProject.set(projectId, { url, lastModified: file.lastModified })
  return url
}

/** The plan of a project that is not open. */
export async function loadStoredPlan(projectId: string): Promise<ProjectPlan | null> {
  const project = await getProject(projectId)
  if (!project) throw new MissingProjectError(projectId)
  return project.timeline?.plan ?? null
}

/**
 * Puts a project whose file vanished or was damaged while it was open back into the workspace. What lies in its place
 * stays beside it.
 */
export async function restoreLostProject(
  project: Project,
  options: { assertCurrent?(): void } = {},
): Promise<Project> {
  await setDamagedFileAside(project.id)
  const restored = await createProjectRecord(project, options)
  await addMediaLinks(project.id, projectMediaIds(project))
  return restored
}

async function setDamagedFileAside(projectId: string): Promise<void> {
  const root = currentWorkspaceRoot()
  const folder = await findFolder(root, projectPath(projectId))
  const isWhole = await readProjectRecord(root, projectId).then(Boolean, () => false)
  const isEmpty = (await findProjectFile(root, projectId))?.size === 0
  if (folder && !isWhole && !isEmpty) {
    await renameEntry(folder, 'project.json', `project.damaged-${Date.now()}.json`)
  }
}

export async function copyProject(projectId: string, nameCopy: (name: string) => string): Promise<Project> {
  const source = await getProject(projectId)
  if (!source) throw new MissingProjectError(projectId)
  return copyProjectRecord(source, nameCopy(source.name))
}

/** With the media, fonts and scenes of its project. A copy that fails leaves nothing behind. */
export async function copyProjectRecord(source: Project, name: string): Promise<Project> {
  const { id: projectId } = source
  const id = newId()
  const now = Date.now()
  const { thumbnailId: _cover, thumbnail: _picture, timeline, ...fields } = source
  const { adoptForeignGraphicScenes } = await import('./scene-revisions')
  try {
    const copy = await createProjectRecord({
      ...fields,
      id,
      name,
      createdAt: now,
      updatedAt: now,
      ...(timeline && { timeline: await adoptForeignGraphicScenes(id, timeline) }),
    })
    await addMediaLinks(id, await linkedMediaIds(projectId))
    await copyProjectFonts(projectId, id)
    return await copyCover(projectId, copy)
  } catch (error) {
    await removeProject(id, { withMedia: false }).catch((failure) => {
      log.error(`Failed to roll back the copy ${id} of a project`, failure)
    })
    throw error
  }
}

/** For the way back from an upgrade. A project that has not changed since its last copy keeps that one. */
export async function createBackupProject(
  projectId: string,
  request: { backupName?: string; fromVersion: number; toVersion: number },
): Promise<Project> {
  const { backupName, fromVersion, toVersion } = request
  const source = await getProject(projectId)
  if (!source) throw new MissingProjectError(projectId)
  const earlier = await findBackup(source)
  if (earlier) return earlier
  const backup = await copyProject(
    projectId,
    (name) => backupName ?? `${name} (version ${fromVersion}, before ${toVersion})`,
  )
  const note: BackupNote = { backupId: backup.id, updatedAt: source.updatedAt }
  await writeProjectFile(projectId, BACKUP_NOTE, note).catch((error) => {
    log.warn(`Could not note the backup ${backup.id} of project ${projectId}`, error)
  })
  return backup
}

/** A copy that was upgraded itself is no way back any more. */
async function findBackup({ id, updatedAt, schemaVersion }: Project): Promise<Project | null> {
  try {
    const note = (await readProjectFile(id, BACKUP_NOTE)) as BackupNote | null
    if (note?.updatedAt !== updatedAt) return null
    const backup = await getProject(note.backupId)
    return backup?.schemaVersion === schemaVersion ? backup : null
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn(`Could not look for the backup of project ${id}`, error)
    return null
  }
}

async function copyProjectFonts(fromId: string, toId: string): Promise<void> {
  const root = currentWorkspaceRoot()
  for (const { name, blob } of await readDirectoryFiles(root, projectPath(fromId, 'fonts'))) {
    await writeWorkspaceFile(root, projectPath(toId, 'fonts', name), blob)
  }
}

async function copyCover(fromId: string, copy: Project): Promise<Project> {
  try {
    const picture = await readProjectCover(fromId)
    if (!picture) return copy
    return await updateProject(copy.id, { thumbnailId: await saveProjectCover(copy.id, picture) })
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn(`Failed to copy thumbnail for backup project ${copy.id}`, error)
    return copy
  }
}

/** The record is safe by now: a stale index entry is no reason to call the save failed. */
async function listProject(root: FileSystemDirectoryHandle, project: Project): Promise<void> {
  try {
    await updateIndexEntry(root, project)
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn(`Could not update the index entry of ${project.id}`, error)
  }
}

async function saveRootFolder(
  projectId: string,
  handle: FileSystemDirectoryHandle | null | undefined,
): Promise<void> {
  if (handle) {
    const record = { kind: 'project-folder', id: projectId, handle, name: handle.name } as const
    await saveHandleRecord({ ...record, pickedAt: Date.now() })
    return
  }
  try {
    await deleteHandleRecord('project-folder', projectId)
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn(`Failed to clean project-folder handle for ${projectId}`, error)
  }
}

async function linkedMediaIds(projectId: string): Promise<string[]> {
  return (await readMediaLinks(projectId)).map(({ id }) => id)
}

function releaseCover(projectId: string): void {
  const known = coverByProject.get(projectId)
  if (known) URL.revokeObjectURL(known.url)
  coverByProject.delete(projectId)
}
