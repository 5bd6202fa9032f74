/*
 * Lists what takes up room in the workspace, measures the caches and clears them. The listings
 * start from the entries of the projects folder and look into each project a few at a time, and
 * what cannot be found or has no size drops out as null on the way. Exports are sized by the state
 * of each file, while unpacked folders and caches are sized by a folder walk. Roots are asked for
 * anew on each call, so nothing is kept between calls.
 */
import { currentWorkspaceRoot } from '../session'
import { removeCachesOfOthers } from './clean-up'
import { mapWithConcurrency } from './map-with-concurrency'
import { fileStateOf } from './native-storage'
import { exportsPath, PRIVATE_CACHES, PROJECTS_FOLDER } from './paths'
import { findUnpackedFolder } from './projects'
import { currentWorkspaceScope } from './storage-scope'
import { walkFolders } from './walk-folders'
import { findFolder, findWorkspaceFile, listWorkspaceEntries } from './workspace-files'

/** An exported film, or another file that was made of a project. */
export interface StoredExport {
  path: readonly string[]
  name: string
  size: number
  /** Null for one that was made without a project. */
  projectId: string | null
}

const READS_AT_ONCE = 8

/** The largest first. */
export async function listExports(): Promise<StoredExport[]> {
  const root = currentWorkspaceRoot()
  const projects = await listWorkspaceEntries(root, PROJECTS_FOLDER)
  // The leading null stands for exports made without a project, so they are found even when there
  // are no projects. Loose files in the projects folder are no project.
  const projectIds = [null, ...projects.filter(({ kind }) => kind === 'directory').map(({ name }) => name)]
  // The limit holds at both levels: 8 folders with 8 files each can mean 64 files being looked at
  // together.
  const found = await mapWithConcurrency(projectIds, READS_AT_ONCE, async (projectId) => {
    const folder = exportsPath(projectId)
    const files = (await listWorkspaceEntries(root, folder)).filter(({ kind }) => kind === 'file')
    return mapWithConcurrency(files, READS_AT_ONCE, async ({ name }): Promise<StoredExport | null> => {
      const path = [...folder, name]
      const handle = await findWorkspaceFile(root, path)
      // A file that went away after the listing has no handle; its null is filtered out before the
      // sort, which reads sizes.
      return handle && { path, name, projectId, size: (await fileStateOf(handle)).size }
    })
  })
  return found
    .flatMap((files) => files ?? [])
    .filter((file) => file !== null)
    .sort((one, other) => other.size - one.size)
}

/** Where exported projects were unpacked; their files go with the projects. */
export async function listUnpackedFolders(): Promise<{ projectId: string; name: string; size: number }[]> {
  const root = currentWorkspaceRoot()
  const projects = await listWorkspaceEntries(root, PROJECTS_FOLDER)
  const found = await mapWithConcurrency(projects, READS_AT_ONCE, async ({ name: projectId }) => {
    const folder = await findUnpackedFolder(projectId)
    const size = folder && (await walkFolders('measureFolders', { root, folders: [folder] }, 1))
    // No folder and a folder of 0 bytes both end as null, so an empty one is not listed.
    return size ? { projectId, name: folder.name, size } : null
  })
  return found.filter((folder) => folder !== null)
}

/** How many bytes are taken by what can be made again. */
export async function measureCaches(): Promise<number> {
  const root = currentWorkspaceRoot()
  const privateRoot = await currentWorkspaceScope().getRoot()
  const places = [
    ...Object.values(PRIVATE_CACHES).map((cache) => findFolder(privateRoot, [cache])),
    findFolder(root, [PRIVATE_CACHES.proxies]),
  ]
  // A cache that was not made yet has no folder and adds nothing.
  const folders = (await Promise.all(places)).filter((folder) => folder !== null)
  return walkFolders('measureFolders', { root, folders })
}

/** An open project goes on using those of its media. */
export async function clearCaches(mediaInUse: readonly string[]): Promise<void> {
  const privateRoot = await currentWorkspaceScope().getRoot()
  await removeCachesOfOthers(currentWorkspaceRoot(), privateRoot, new Set(mediaInUse))
}
