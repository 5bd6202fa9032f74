import { createLogger } from '@/base/logger'
import { currentWorkspaceRoot } from '@/storage/session'
import { checkStoragePath, projectPath, SERIES_FOLDER, SERIES_RECORD } from '@/storage/workspace/paths'
import {
  CorruptJsonError,
  findFolder,
  listWorkspaceEntries,
  readJson,
  removeEntry,
  writeJsonAtomic,
  writeWorkspaceFile,
} from '@/storage/workspace/workspace-files'
import { type SeriesRecord, seriesRecordSchema } from './series-record'

/** A file of a style; `path` lies inside the style's folder. */
export interface StyleFile {
  path: string
  data: Blob
}

/** Where the records are kept. */
export interface SeriesFiles {
  list(): Promise<SeriesRecord[]>
  write(record: SeriesRecord): Promise<void>
  /** With everything that was read from its videos. */
  remove(seriesId: string): Promise<void>
}

/** Where the agent finds the style of an episode, inside the project's folder. */
export const EPISODE_STYLE_PATH = 'authoring/series'

const log = createLogger('SeriesFiles')

export const seriesFiles: SeriesFiles = {
  list: listSeries,
  async write(record) {
    await writeJsonAtomic(currentWorkspaceRoot(), [SERIES_FOLDER, record.id, SERIES_RECORD], record)
  },
  async remove(seriesId) {
    await removeEntry(currentWorkspaceRoot(), [SERIES_FOLDER, seriesId], { recursive: true })
  },
}

/** The series of the workspace; a folder that holds none is left out. */
export async function listSeries(): Promise<SeriesRecord[]> {
  const root = currentWorkspaceRoot()
  const entries = await listWorkspaceEntries(root, [SERIES_FOLDER])
  const folders = entries.filter(({ kind }) => kind === 'directory')
  const records = await Promise.all(folders.map(({ name }) => readRecord(root, name)))
  return records.filter((record) => record !== null)
}

async function readRecord(root: FileSystemDirectoryHandle, folder: string): Promise<SeriesRecord | null> {
  try {
    const read = seriesRecordSchema.safeParse(await readJson(root, [SERIES_FOLDER, folder, SERIES_RECORD]))
    if (read.success && read.data.id === folder) return read.data
    log.warn(`Skipping series folder ${folder}: its record does not read`)
  } catch (error) {
    if (!(error instanceof CorruptJsonError)) throw error
    log.warn(`Skipping series folder ${folder}: its record is corrupt`, error)
  }
  return null
}

export async function writeStyleFolder(
  seriesId: string,
  folder: string,
  files: readonly StyleFile[],
): Promise<void> {
  await writeFiles([SERIES_FOLDER, seriesId, folder], files)
}

export async function removeStyleFolder(seriesId: string, folder: string): Promise<void> {
  await removeEntry(currentWorkspaceRoot(), [SERIES_FOLDER, seriesId, folder], { recursive: true })
}

/** Gives an episode what it is to follow. */
export async function copyStyleToProject(
  { id, style }: SeriesRecord,
  projectId: string,
  extra: readonly StyleFile[],
): Promise<void> {
  const folder = await findFolder(currentWorkspaceRoot(), [SERIES_FOLDER, id, style.folder])
  const files = folder ? await filesBelow(folder) : []
  await writeFiles(projectPath(projectId, ...checkStoragePath(EPISODE_STYLE_PATH)), [...files, ...extra])
}

async function writeFiles(folder: readonly string[], files: readonly StyleFile[]): Promise<void> {
  const root = currentWorkspaceRoot()
  for (const { path, data } of files) {
    await writeWorkspaceFile(root, [...folder, ...checkStoragePath(path)], data)
  }
}

async function filesBelow(folder: FileSystemDirectoryHandle, path = ''): Promise<StyleFile[]> {
  const files: StyleFile[] = []
  for await (const [name, handle] of folder.entries()) {
    if (handle.kind === 'file') {
      files.push({ path: path + name, data: await (handle as FileSystemFileHandle).getFile() })
    } else {
      files.push(...(await filesBelow(handle as FileSystemDirectoryHandle, `${path}${name}/`)))
    }
  }
  return files
}
