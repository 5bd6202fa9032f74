/*
 * Puts media into a workspace folder and reads them back, with every record written so that a
 * crash can't leave half of it. An import has two steps: staging checks the source and copies it
 * into a new folder that bears a mark, and committing writes the record, removes the mark and
 * links a project. The record is what makes a folder an item; a folder with a mark but no record
 * is removed by a later import once its process is gone. Links are kept per project, so the
 * projects of a medium are found by reading their lists. The atomic write beneath all this fills a
 * temporary file and renames it over the target.
 */
import { createHash, randomUUID } from 'node:crypto'
import {
  closeSync,
  constants,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { access, chmod, copyFile, lstat, mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { firstOf } from '@/base/known-entries'
import { newReason } from '@/base/text-error'
import type { Project } from '@/document/records'
import {
  kindOfMimeType,
  MIME_TYPE_BY_EXTENSION,
  unknownType,
  unreadFormat,
} from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import {
  isMediaSourceName,
  MEDIA_FOLDER,
  mediaPath,
  PROJECTS_FOLDER,
  projectPath,
  splitFileName,
  UNFINISHED_MARK,
} from '@/storage/workspace/paths'
import type { StagedMedia } from '../records'
import { readFailure, writeFailure } from './file-failures'
import { withFileLock } from './file-lock'
import { assertSinglePathComponent, HttpError, isMissingPath, resolveContained } from './http-security'
import { tellShares } from './progress'
import { isRunning } from './running'
import { readSourceLink } from './source-link'
import { isLeftBehind, markUnfinished, settleUnfinished } from './unfinished-files'

interface Resource {
  /** The parsed JSON. */
  value: unknown
  /** "sha256:" and the digest of the bytes. */
  revision: string
  /**
   * What both the value and the revision were made from, so the three belong to the same state of
   * the file.
   */
  bytes: Uint8Array
}

/**
 * Put together at each read: only the metadata are stored in the record, while the source and the
 * projects are looked up on disk.
 */
export interface MediaResource {
  id: string
  /** Of its record. */
  revision: string
  metadata: MediaMetadata
  sourceAvailable: boolean
  /** The projects that list it. */
  projectIds: string[]
}

/**
 * An entry is a bare id or an object with the time of linking. New entries are written as objects;
 * `linkedId` reads both.
 */
interface MediaLinks {
  version: string
  mediaIds: (string | { id: string; addedAt: number })[]
}

/**
 * One to 64 characters without any dot or slash, so an id can't be "..", a hidden name or a path.
 * A random UUID with its 36 characters fits.
 */
export const PORTABLE_ID = /^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$/
const MAX_MEDIA_BYTES = 20 * 1024 ** 3
const MAX_LOTTIE_BYTES = 50 * 1024 ** 2
/**
 * Counted as string length, with the extension and a "source-" prefix included.
 */
const MAX_FILE_NAME_LENGTH = 200

/** They need a drawing program, an editor or further files beside them. */
const STUDIO_ONLY_TYPES: ReadonlyMap<string, string> = new Map([
  ['image/vnd.adobe.photoshop', 'Import this file in the editor, or a PNG of it.'],
  ['application/pdf', 'Import this file in the editor, or a PNG of its page.'],
  ['application/illustrator', 'Import this file in the editor, or an SVG of it.'],
  ['model/gltf+json', 'Import this file in the editor, or the model as a .glb.'],
])

export interface AtomicWrite {
  /** A failure of it leaves the file as it was. */
  beforeCommit?(): Promise<void> | void
  /**
   * 0o600 when left out. The renamed file brings its own mode along, so that of the replaced file
   * is not kept.
   */
  mode?: number
  /**
   * Must not exist yet, and must lie on the same file system as the target, because a rename can't
   * cross to another.
   */
  temporary?: string
  /** What can be found out again need not outlast a power cut: waiting for the disk takes most of the time. */
  flush?: boolean
}

/** The file holds either all the bytes or what it held before. */
export async function atomicWriteFile(
  file: string,
  bytes: Uint8Array,
  { beforeCommit, mode, temporary = temporarySibling(file), flush = true }: AtomicWrite = {},
): Promise<void> {
  writeTemporaryFile(file, bytes, { temporary, mode, flush })
  try {
    // Runs after the bytes are written and right before the rename, which keeps the time short
    // between a check made here and the change.
    await beforeCommit?.()
    commitFile(temporary, file, flush)
  } finally {
    // After a successful rename nothing is left under this name, and `force` lets that pass.
    rmSync(temporary, { force: true })
  }
}

/** The same for a caller that can't wait. */
export function writeFileWhole(file: string, bytes: Uint8Array): void {
  const temporary = temporarySibling(file)
  writeTemporaryFile(file, bytes, { temporary })
  try {
    commitFile(temporary, file)
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** Hidden and beside the file, so that a move puts it in place. */
export function temporarySibling(file: string): string {
  // The process number tells a later write whether the writer still runs; the UUID keeps two
  // writes of one process apart.
  return join(dirname(file), `.${basename(file)}.${process.pid}.${randomUUID()}.tmp`)
}

/**
 * Leaves a complete temporary file or none. A failure is reported for the target, since the caller
 * may not know the temporary name.
 */
function writeTemporaryFile(
  file: string,
  bytes: Uint8Array,
  { temporary, mode = 0o600, flush = true }: AtomicWrite & { temporary: string },
): void {
  try {
    mkdirSync(dirname(file), { recursive: true })
    // The folder must exist before it can be listed, hence after `mkdirSync`.
    removeCutOffWrites(file, temporary)
    // "wx" fails on an existing file instead of writing into it.
    writeFileSync(temporary, bytes, { flag: 'wx', mode, flush })
  } catch (error) {
    rmSync(temporary, { force: true })
    throw writeFailure(error, file)
  }
}

/** A process that is killed leaves its temporary file, which has its number in the name. */
function removeCutOffWrites(file: string, temporary: string): void {
  const start = `.${basename(file)}.`
  if (!basename(temporary).startsWith(start)) return // others are told apart by whoever named them
  for (const name of readdirSync(dirname(file))) {
    if (!name.startsWith(start) || !name.endsWith('.tmp')) continue
    // From ".record.json.4711.ab.tmp" the part after ".record.json." begins with 4711. For a file
    // "a" the start ".a." also fits ".a.json.4711.ab.tmp", but there "json" gives NaN, which is
    // not above 0, so the other file's write is left alone.
    const writer = Number(name.slice(start.length).split('.', 1)[0])
    if (writer > 0 && !isRunning(writer)) rmSync(join(dirname(file), name), { force: true })
  }
}

function commitFile(temporary: string, file: string, flush = true): void {
  renameSync(temporary, file)
  if (!flush || process.platform === 'win32') return // it can't flush a folder
  // The new name is an entry of the folder. Flushing the file alone would secure its bytes but not
  // the rename.
  const folder = openSync(dirname(file), 'r')
  try {
    fsyncSync(folder)
  } finally {
    closeSync(folder)
  }
}

/** As all records are written. */
export function jsonBytes(value: unknown): Uint8Array {
  return Buffer.from(`${JSON.stringify(value, null, 2)}\n`)
}

/**
 * A missing file becomes a 404 with the caller's code. Other read errors and broken JSON pass
 * through unchanged.
 */
async function readResource(file: string, code: string, message: string): Promise<Resource> {
  const bytes = await readFile(file).catch((error: unknown) => {
    throw isMissingPath(error) ? new HttpError(404, code, message) : error
  })
  // Taken over the raw bytes, so a change of white space alone also gives a new revision.
  const revision = `sha256:${createHash('sha256').update(bytes).digest('hex')}`
  return { value: JSON.parse(bytes.toString('utf8')), revision, bytes }
}

function assertPortableId(id: string, label = 'id'): string {
  if (PORTABLE_ID.test(assertSinglePathComponent(id, label))) return id
  throw new HttpError(400, 'INVALID_ID', `${label} is not portable`)
}

function projectFile(workspace: string, id: string): string {
  return workspaceFile(workspace, projectPath(assertPortableId(id, 'project id'), 'project.json'))
}

async function getProjectResource(
  workspace: string,
  id: string,
): Promise<{ id: string; revision: string; project: Project }> {
  const file = projectFile(workspace, id)
  const { value, revision } = await readResource(file, 'PROJECT_NOT_FOUND', 'Project not found')
  return { id, revision, project: value as Project }
}

/** Where a path of the workspace lies, never outside the folder that it begins with. */
export function workspaceFile(workspace: string, path: readonly string[]): string {
  // For media/clip/metadata.json the limit is the media folder and the rest is resolved inside it.
  // With a single part the rest is ".", the folder itself.
  return resolveContained(join(workspace, firstOf(path)), join(...path.slice(1)))
}

/** A name under which every system keeps the file and the library finds it again. */
export function sanitizeFileName(name: string): string {
  // Forbidden and control characters are replaced before the ends are trimmed, so a leading tab
  // becomes "_" while a leading space goes. What ends up empty gets the fallback.
  const plain = name.replace(/[\p{Cc}<>:"/\\|?*]/gu, '_').replace(/^\s+|[\s.]+$/g, '') || 'source.bin'
  // Some systems take "Metadata.json" for the record itself.
  const free = isMediaSourceName(plain.toLowerCase()) ? plain : `source-${plain}`
  if (free.length <= MAX_FILE_NAME_LENGTH) return free
  const { stem, extension } = splitFileName(free)
  // Only the stem is cut, because the media type is read from the extension later on.
  return `${stem.slice(0, MAX_FILE_NAME_LENGTH - extension.length)}${extension}`
}

/** The files of a media folder that can be its source. */
export function mediaSourceNames(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && isMediaSourceName(entry.name))
    .map((entry) => entry.name)
}

/**
 * Copies a file into a new media folder. It belongs to the library once `commitStagedMedia` has written its record;
 * until then `rollbackStagedMedia` takes it away again.
 */
export async function stageLocalMedia(
  workspace: string,
  source: string,
  id: string = randomUUID(),
  { maxBytes = MAX_MEDIA_BYTES }: { maxBytes?: number } = {},
): Promise<StagedMedia> {
  const dir = workspaceFile(workspace, mediaPath(assertPortableId(id, 'media id')))
  const sourceFile = resolve(source)
  const facts = await checkSource(sourceFile, maxBytes)
  // Spares the copy in the usual case. It can't rule out a race; that is left to the `mkdir`
  // below.
  if (existsSync(dir)) throw new HttpError(409, 'ALREADY_EXISTS', 'Media already exists')
  const fileName = basename(sourceFile)
  const target = join(dir, sanitizeFileName(fileName))
  const refuse = (error: unknown): never => {
    throw writeFailure(error, target)
  }

  // Only the parent is made recursively. With that option on the media folder itself, an existing
  // one would go unnoticed.
  await mkdir(dirname(dir), { recursive: true }).catch(refuse)
  // Lists the media folder, so it has to come after the folder is made.
  removeCutOffImports(workspace)
  await mkdir(dir).catch(refuse) // fails when another import took the id meanwhile
  markUnfinished(dir)
  const staged = { id, dir, target, fileName, ...facts }
  try {
    // Written before the copy begins, so that an import killed at any point of it can be
    // recognized by its process number.
    writeFileSync(join(dir, UNFINISHED_MARK), String(process.pid), { mode: 0o600 })
    await copyMedium(sourceFile, target, facts.fileSize)
    await chmod(target, 0o600)
  } catch (error) {
    // Awaited before the error goes on, so the caller gets either a staged medium or no folder to
    // care for.
    await rollbackStagedMedia(staged)
    refuse(error)
  }
  return staged
}

/**
 * Progress is read from the size of the growing target: 5 of 20 MB give 0.25, and a target not
 * there yet gives 0. The division holds because `checkSource` refuses empty files. The copy shares
 * its blocks with the source where the file system can do that, and fails if the target exists.
 */
function copyMedium(source: string, target: string, bytes: number): Promise<void> {
  const copied = () => (statSync(target, { throwIfNoEntry: false })?.size ?? 0) / bytes
  // Some systems reserve the whole length first, which is no news.
  return tellShares(
    'copied',
    copied,
    copyFile(source, target, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE),
  )
}

/** What killed imports had copied. A medium with its record is whole. */
function removeCutOffImports(workspace: string): void {
  const media = workspaceFile(workspace, MEDIA_FOLDER)
  for (const id of readdirSync(media)) {
    const dir = join(media, id)
    const mark = join(dir, UNFINISHED_MARK)
    // A folder can hold both for a moment, as the commit writes the record before it removes the
    // mark. Folders without a mark are never touched.
    if (!existsSync(mark) || existsSync(join(dir, 'metadata.json'))) continue
    const importer = Number(readFileSync(mark, 'utf8')) // the editor page has no number
    if (importer > 0 && isLeftBehind(dir, importer)) rmSync(dir, { recursive: true, force: true })
  }
}

/**
 * Looks at the file's kind, size, extension and readability in this order, without reading its
 * content. The media type comes from the extension alone.
 */
async function checkSource(
  file: string,
  maxBytes: number,
): Promise<Pick<StagedMedia, 'fileSize' | 'fileLastModified' | 'mimeType'>> {
  const refuse = (error: unknown): never => {
    throw readFailure(error, file)
  }
  // `lstat` doesn't follow a link, so a link fails the test for a regular file even when it leads
  // to one.
  const stats = await lstat(file).catch(refuse)
  const { size } = stats
  if (!stats.isFile()) {
    throw new HttpError(400, 'INVALID_MEDIA_SOURCE', 'Media source must be a regular non-symlink file')
  }
  // The limit itself is still allowed.
  if (size === 0 || size > maxBytes) {
    const message = size === 0 ? newReason('errors.emptyFile').message : 'Media source exceeds size limits'
    throw new HttpError(413, 'MEDIA_SIZE_LIMIT', message)
  }
  const extension = splitFileName(basename(file)).extension.slice(1).toLowerCase()
  const mimeType = MIME_TYPE_BY_EXTENSION.get(extension)
  // A type can be known and yet be refused, when it stands in `STUDIO_ONLY_TYPES` or
  // `unreadFormat` has something to say. Only a known type without a message passes.
  const advice = mimeType ? STUDIO_ONLY_TYPES.get(mimeType) : unknownType(extension).message
  const message = unreadFormat(extension)?.message ?? advice
  if (!mimeType || message) throw new HttpError(415, 'UNSUPPORTED_MEDIA_TYPE', message!)
  if (mimeType === 'application/lottie+json' && size > MAX_LOTTIE_BYTES) {
    throw new HttpError(413, 'MEDIA_SIZE_LIMIT', 'Lottie source exceeds 50 MiB')
  }
  await access(file, constants.R_OK).catch(refuse) // a failed copy doesn't tell which file it was
  return { fileSize: size, fileLastModified: stats.mtime.getTime(), mimeType }
}

/** Writes the record that makes it an item of the library, and links it to a project when one is named. */
export async function commitStagedMedia(
  { id, dir, fileName, fileSize, fileLastModified }: StagedMedia,
  probe: { mimeType: string; metadata: MediaMetadata },
  options: { projectId?: string; workspace: string; attribution?: Attribution },
): Promise<MediaResource> {
  const { projectId, workspace, attribution } = options
  const now = Date.now()
  // Both flags are taken out here and put back below by kind: a video keeps both, audio keeps its
  // own, and a picture has neither.
  const { audioCodecSupported, videoCodecSupported, ...metadata } = probe.metadata
  const kind = kindOfMimeType(probe.mimeType)
  // What follows the spread wins over fields of the same name in the probe. Fields that are
  // undefined vanish when the record is written as JSON.
  const record: MediaMetadata = {
    ...metadata,
    ...(kind === 'video' && { videoCodecSupported }),
    ...((kind === 'video' || kind === 'audio') && { audioCodecSupported }),
    id,
    storageType: 'workspace',
    fileName,
    fileSize,
    fileLastModified,
    mimeType: probe.mimeType,
    tags: [],
    ...(attribution && { attribution }),
    createdAt: now,
    updatedAt: now,
  }
  // The record comes before the mark is removed. A crash in between leaves both, which counts as
  // whole; the other way round it would leave a folder with neither, and no later import would
  // clear it.
  await atomicWriteFile(join(dir, 'metadata.json'), jsonBytes(record))
  rmSync(join(dir, UNFINISHED_MARK), { force: true })
  if (projectId !== undefined) await linkMedia(workspace, projectId, id, now)
  settleUnfinished(dir)
  // Read back from disk, so that the result has the revision of the written bytes and the projects
  // as they stand now.
  return getMediaResource(workspace, id)
}

/**
 * Removes the folder without looking for a record, so it must not be called once the medium is
 * committed. A folder that is already gone is no error.
 */
export async function rollbackStagedMedia({ dir }: StagedMedia): Promise<void> {
  await rm(dir, { recursive: true, force: true })
  settleUnfinished(dir)
}

async function linkMedia(
  workspace: string,
  projectId: string,
  mediaId: string,
  addedAt: number,
): Promise<void> {
  // Called for its refusal only. Without it the write below would create the folder of a project
  // that doesn't exist.
  await getProjectResource(workspace, projectId)
  const file = workspaceFile(workspace, projectPath(projectId, 'media-links.json'))
  // The lock spans reading and writing, so imports that end together each see the entries of the
  // one before.
  await withFileLock(file, async () => {
    const links = await readMediaLinks(file)
    // A second link changes nothing and keeps the first time of linking.
    if (links.mediaIds.some((entry) => linkedId(entry) === mediaId)) return
    const mediaIds = [...links.mediaIds, { id: mediaId, addedAt }]
    await atomicWriteFile(file, jsonBytes({ ...links, mediaIds }))
  })
}

/**
 * Fails with a 404 when the record is missing, even if the folder is there. A missing source is no
 * failure and only shows in `sourceAvailable`.
 */
export async function getMediaResource(workspace: string, mediaId: string): Promise<MediaResource> {
  const id = assertPortableId(mediaId, 'media id')
  const file = workspaceFile(workspace, mediaPath(id, 'metadata.json'))
  const { value, revision } = await readResource(file, 'MEDIA_NOT_FOUND', 'Media not found')
  return {
    id,
    revision,
    metadata: value as MediaMetadata,
    sourceAvailable: hasSource(dirname(file)),
    projectIds: await projectsLinking(workspace, id),
  }
}

/**
 * A source is a file in the folder or a link that `readSourceLink` finds there.
 */
function hasSource(mediaFolder: string): boolean {
  return mediaSourceNames(mediaFolder).length > 0 || readSourceLink(mediaFolder) !== undefined
}

/**
 * Reads the list of each project at every call, so the cost grows with the number of projects.
 * Without a projects folder the answer is empty.
 */
async function projectsLinking(workspace: string, mediaId: string): Promise<string[]> {
  const folder = join(workspace, ...PROJECTS_FOLDER)
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: unknown) => {
    if (isMissingPath(error)) return []
    throw error
  })
  const projectIds = entries
    .filter((entry) => entry.isDirectory() && PORTABLE_ID.test(entry.name))
    .map(({ name }) => name)
  const areLinked = await Promise.all(
    projectIds.map(async (id) => {
      // A damaged list counts as not linking, or one broken project would make every medium
      // unreadable. `linkMedia` does let the error through, so it doesn't overwrite such a list.
      const links = await readMediaLinks(join(folder, id, 'media-links.json')).catch(() => undefined)
      return links?.mediaIds.some((entry) => linkedId(entry) === mediaId)
    }),
  )
  return projectIds.filter((_, index) => areLinked[index])
}

/**
 * A missing file means that nothing is linked yet. A file without a proper list is an error, not
 * an empty list.
 */
async function readMediaLinks(file: string): Promise<MediaLinks> {
  try {
    const links = JSON.parse(await readFile(file, 'utf8')) as MediaLinks
    if (!Array.isArray(links.mediaIds)) throw new Error(`The media list of the project is damaged: ${file}`)
    return links
  } catch (error) {
    if (isMissingPath(error)) return { version: '1.0', mediaIds: [] }
    throw error
  }
}

/**
 * An entry of null gives undefined, which equals no id.
 */
function linkedId(entry: MediaLinks['mediaIds'][number] | null): string | undefined {
  return typeof entry === 'string' ? entry : entry?.id
}
