/*
 * Moves projects to the trash and back by adding or removing a `trash.json` beside the record,
 * while the other files stay where they are. The presence of that file decides; its content only
 * gives the date and the name. The marker has to change before `refreshIndexEntry` is called,
 * because the index sorts the folder by what it finds on disk. The sweep lists the markers, picks
 * the expired ones and hands each id to a callback, which for the automatic purge removes the
 * project for good.
 */
import { isDiskFull } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { assertWorkspaceCurrent, currentWorkspace, currentWorkspaceRoot, isScopeError } from '../session'
import { permissionOf } from './handle-permission'
import { PROJECTS_FOLDER, projectPath } from './paths'
import { refreshIndexEntry } from './project-index'
import { readProjectRecord } from './project-records'
import { findUnpackedFolder, removeProject } from './projects'
import {
  CorruptJsonError,
  findFacts,
  listWorkspaceEntries,
  readJson,
  removeEntry,
  withWorkspaceLock,
  writeJsonAtomic,
  writeWorkspaceFile,
} from './workspace-files'

export interface TrashMarker {
  /**
   * Milliseconds since the epoch, compared with `Date.now()` less the time to keep.
   */
  deletedAt: number
  originalName: string
}

/**
 * Thirty days, or 2,592,000,000 ms.
 */
const KEEP_TRASH_MS = 30 * 24 * 60 * 60 * 1000

const log = createLogger('ProjectTrash')
const purgeLog = createLogger('TrashAutoPurge')

/** The folder stays as it is. Answers the marker, the first one when the project is in the trash already. */
export async function softDeleteProject(projectId: string): Promise<TrashMarker> {
  const root = currentWorkspaceRoot()
  // One lock for each project: of two calls at once, the second finds the marker of the first and
  // answers it, so the date doesn't move.
  const marker = await withWorkspaceLock(`trash:${projectId}`, async () => {
    const project = await readProjectRecord(root, projectId)
    if (!project) throw new Error(`Project not found: ${projectId}`)
    const earlier = await readTrashMarker(root, projectId)
    if (earlier) {
      log.debug(`softDeleteProject(${projectId}): already trashed`)
      return earlier
    }
    const made = { deletedAt: Date.now(), originalName: project.name || projectId }
    const path = projectPath(projectId, 'trash.json')
    // With the empty file the caller still gets the real date and name, but later reads have to
    // use the fallback of `readTrashMarker`.
    await writeJsonAtomic(root, path, made).catch(async (error) => {
      if (!isDiskFull(error)) throw error
      // An empty file finds room on a full disk.
      await writeWorkspaceFile(root, path, new Blob([]))
    })
    log.info(`Soft-deleted project ${projectId} ("${made.originalName}")`)
    return made
  })
  // Also runs for a project that was in the trash already, which brings an index that lagged
  // behind up to date.
  await refreshIndexEntry(root, projectId)
  return marker
}

export async function restoreProject(projectId: string): Promise<void> {
  const root = currentWorkspaceRoot()
  // Checked before the marker: a purged project has neither file and would otherwise pass for one
  // that was never trashed.
  if (!(await readProjectRecord(root, projectId))) {
    throw new Error(`Project not found (may have been purged): ${projectId}`)
  }
  if (!(await readTrashMarker(root, projectId))) {
    log.debug(`restoreProject(${projectId}): not trashed`)
    return
  }
  await removeEntry(root, projectPath(projectId, 'trash.json'))
  await refreshIndexEntry(root, projectId)
  log.info(`Restored project ${projectId}`)
}

/** Newest first. */
export async function listTrashedProjects(): Promise<{ id: string; marker: TrashMarker }[]> {
  const root = currentWorkspaceRoot()
  const trashed: { id: string; marker: TrashMarker }[] = []
  for (const { name, kind } of await listWorkspaceEntries(root, PROJECTS_FOLDER)) {
    const marker = kind === 'directory' ? await readTrashMarker(root, name) : null
    if (marker) trashed.push({ id: name, marker })
  }
  return trashed.sort((one, other) => other.marker.deletedAt - one.marker.deletedAt)
}

/** Answers the ids that were purged; one that fails stays in the trash. */
export async function sweepTrashOlderThan(
  ttlMs: number,
  onPurge: (projectId: string) => Promise<void>,
): Promise<string[]> {
  // Taken before the listing, so that the loop can tell whether the workspace has changed since.
  const workspace = currentWorkspace()
  const cutOff = Date.now() - ttlMs
  const expired = (await listTrashedProjects()).filter(({ marker }) => marker.deletedAt < cutOff)
  const purged: string[] = []
  for (const { id } of expired) {
    if (!workspace || workspace.account.signal.aborted) break
    // Stands outside the `try`, so that its error ends the sweep instead of counting as one failed
    // purge.
    assertWorkspaceCurrent(workspace)
    try {
      await onPurge(id)
      purged.push(id)
    } catch (error) {
      log.warn(`sweepTrashOlderThan: onPurge(${id}) failed`, error)
    }
  }
  if (purged.length > 0) log.info(`Auto-purged ${purged.length} expired trashed project(s) (TTL=${ttlMs}ms)`)
  return purged
}

/** The list of projects follows by itself. */
export async function autoPurgeExpiredTrash(ttlMs: number = KEEP_TRASH_MS): Promise<void> {
  try {
    const purged = await sweepTrashOlderThan(ttlMs, purgeProject)
    if (purged.length > 0) purgeLog.info(`Auto-purge removed ${purged.length} trashed project(s) past TTL`)
  } catch (error) {
    // A scope error is left out of the log; the next purge looks at the markers afresh.
    if (!isScopeError(error)) purgeLog.warn('autoPurgeExpiredTrash failed', error)
  }
}

/** One whose unpacked films only the person may delete stays in the trash: without it nobody would find them. */
async function purgeProject(projectId: string): Promise<void> {
  const unpacked = await findUnpackedFolder(projectId)
  // Comes before anything is removed. The sweep catches the error, logs it and goes on with the
  // next project.
  if (unpacked && (await permissionOf(unpacked, 'readwrite')) !== 'granted') {
    throw new Error(`The folder ${unpacked.name} may not be changed.`)
  }
  await removeProject(projectId, { withMedia: true, unpacked })
}

/** A damaged or empty marker still keeps its project in the trash, and from being purged. */
async function readTrashMarker(
  root: FileSystemDirectoryHandle,
  projectId: string,
): Promise<TrashMarker | null> {
  const path = projectPath(projectId, 'trash.json')
  // Settles whether the project is in the trash at all; after this, null from `readJson` means a
  // marker without content.
  if (!(await findFacts(root, path))) return null
  try {
    const marker = (await readJson(root, path)) as TrashMarker | null
    if (marker) return marker
  } catch (error) {
    if (!(error instanceof CorruptJsonError)) throw error
    log.warn(`listTrashedProjects: corrupt marker for ${projectId}, using fallback entry`)
  }
  // A record that can't be read must not hide the entry, so the folder name serves instead.
  const project = await readProjectRecord(root, projectId).catch(() => null)
  // The date is the time of this read, so such a project is never older than the limit, however
  // long it lies there.
  return { deletedAt: Date.now(), originalName: project?.name || projectId }
}
