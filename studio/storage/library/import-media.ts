/*
 * Brings files into the workspace, either as a copy or as a link to where they lie, and joins them
 * to a project. Both ways validate, prepare and read the file, and both look for an equal medium
 * under a lock before they store a new one. Copies are matched by content hash, links by name,
 * size and time. Imports of one batch share a single list of known media, to which each newly
 * stored medium is added so that later files can match it. Layered documents then import their
 * layers through the same path.
 */
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import type { EditGuard } from '@/base/abort-guard'
import type { ImportedMedia, MediaMetadata } from '../records'
import { currentWorkspaceRoot } from '../session'
import { isBeingDeleted } from '../workspace/deleted-media'
import { addMediaLinks, readMediaLinks } from '../workspace/media-links'
import { readAllMediaMetadata, updateMedia } from '../workspace/media-records'
import { withWorkspaceLock } from '../workspace/workspace-files'
import { layeredPictureOf } from './convert-file'
import { encodeImageSequence, imageSequenceFps } from './image-sequences'
import { type ImportBatch, nextCreatedAt } from './import-batch'
import { MediaImportError, ofFile } from './import-errors'
import { computeContentHash, fileTypeOf, prepareImportFile, validateImportFile } from './import-file'
import { importLayeredImage } from './import-layers'
import type { MediaReading } from './media-description'
import { canLinkHandle, readPickedFile } from './media-files'
import { checkMediaHealth } from './media-health'
import { schedulePostImportWork } from './post-import'
import { readMediaFile } from './read-media-file'
import { persistGeneratedMediaAsset, replaceSource, storeMediaRecord } from './store-media'
import { tellLeftOut } from './tell-left-out'

export interface ImportOptions {
  /**
   * Tested after each long step; once it is outdated, the import rejects instead of storing.
   */
  guard?: EditGuard
  attribution?: Attribution
  /** The files that a glTF names. */
  companions?: Map<string, File>
  /** The numbered stills that become one film, the imported file among them; at `sequenceFps` or the usual rate. */
  sequenceFrames?: readonly File[]
  sequenceFps?: number
  /**
   * Pass the same object for files imported together. It carries the list of known media and the
   * order of creation times from one import to the next.
   */
  batch?: ImportBatch
  /** Its place among the newest; without one it comes behind those that the batch has begun before. */
  createdAt?: number
}

/** Copies the file into the workspace; a medium with equal content is used again. */
export async function importMediaFile(
  file: File,
  projectId: string,
  options: ImportOptions = {},
): Promise<ImportedMedia> {
  const { guard, sequenceFrames, sequenceFps } = options
  // For an image sequence this checks the file that was passed, not each of the frames.
  assertImport(file, projectId)
  guard?.assertCurrent()
  // The encoded film takes this same path, so it too is hashed and matched against known media.
  const copy = (prepared: File) => copyPreparedFile(prepared, projectId, options)
  return sequenceFrames
    ? encodeImageSequence(sequenceFrames, imageSequenceFps(sequenceFps), copy)
    : copy(await prepareImportFile(file))
}

async function copyPreparedFile(
  prepared: File,
  projectId: string,
  { guard, attribution, companions, batch = {}, createdAt = nextCreatedAt(batch) }: ImportOptions,
): Promise<ImportedMedia> {
  guard?.assertCurrent()
  const { mimeType } = fileTypeOf(prepared)
  const reading = await readMediaFile(prepared, mimeType, { companions, withKeyframes: true })
  guard?.assertCurrent()
  // The hash covers the file that the reader returns, which is what gets stored, and not the
  // prepared input. It is computed before the lock because the lock is named after it; files with
  // different content do not wait for each other.
  const contentHash = await computeContentHash(reading.file, guard?.signal)

  // Two imports of one file at the same time must not both store it.
  const imported = await withWorkspaceLock(`import:${contentHash}`, async (): Promise<ImportedMedia> => {
    guard?.assertCurrent()
    const known = await listWorkspaceMedia(batch)
    // A medium on its way out must not be reused, or the new import would lose its file along with
    // it.
    const same = known.find((media) => media.contentHash === contentHash && !isBeingDeleted(media.id))
    if (same) return reuseStoredMedia(same, reading.file, projectId, guard)
    const stored = await persistGeneratedMediaAsset({
      file: reading.file,
      projectId,
      mediaMetadata: {
        ...reading.media,
        contentHash,
        createdAt,
        ...(attribution && { attribution }),
      },
      thumbnail: reading.thumbnail,
      guard,
    })
    // Still inside the lock: the new record must be on the shared list before a waiting import of
    // the same content searches it.
    return finishImport(stored, reading, known)
  })

  // This happens outside the lock because every layer takes an import lock of its own. A layer
  // with the same bytes as the flattened picture would ask for the very lock that is held above.
  const picture = layeredPictureOf(prepared)
  if (!picture) return imported
  // Layers take the creation time of their picture instead of drawing new ones.
  const importLayer = (layer: File) => importMediaFile(layer, projectId, { guard, batch, createdAt })
  return { ...imported, ...(await importLayeredImage(prepared, picture, projectId, importLayer, guard)) }
}

/** A picked or dropped file; it stays where it lies unless a copy is asked for or needed. */
export async function importHandle(
  handle: FileSystemFileHandle,
  projectId: string,
  options: ImportOptions & { storageMode?: 'copy' | 'link' } = {},
): Promise<ImportedMedia> {
  const file = await readPickedFile(handle)
  if (options.sequenceFrames) return importMediaFile(file, projectId, options)
  assertImport(file, projectId)
  const prepared = await prepareImportFile(file)
  // Preparation returns the same object when there is nothing to convert, so identity is a
  // sufficient test. A converted file has to be copied, since the handle still leads to the
  // original.
  const isConverted = prepared !== file
  if (isConverted || options.storageMode === 'copy' || !canStayLinked(handle)) {
    return copyPreparedFile(prepared, projectId, options)
  }
  // Two copies of one file, from different folders, are one medium.
  return withWorkspaceLock(
    `import:${file.name}:${file.size}`,
    async () =>
      (await reuseLinkedDuplicate(handle, file, projectId, options)) ??
      linkFile(handle, file, projectId, options),
  )
}

/**
 * Stores a record that points to the handle and copies no media bytes. No content hash is
 * computed, so a later link finds this medium by name, size and time.
 */
async function linkFile(
  handle: FileSystemFileHandle,
  file: File,
  projectId: string,
  { guard, batch = {}, createdAt = nextCreatedAt(batch) }: ImportOptions,
): Promise<ImportedMedia> {
  const reading = await readMediaFile(file, fileTypeOf(file).mimeType)
  const media: MediaMetadata = { ...reading.media, createdAt, storageType: 'handle', fileHandle: handle }
  const stored = await storeMediaRecord(media, reading.thumbnail, projectId, guard)
  // Within a batch the list is already loaded by the search for duplicates that importHandle runs
  // first.
  return finishImport(stored, reading, await listWorkspaceMedia(batch))
}

function finishImport(
  stored: MediaMetadata,
  { file, hasUnsupportedCodec, leftOut = [] }: MediaReading,
  known: MediaMetadata[],
): ImportedMedia {
  // Changes the shared array in place; that is how the next import of the batch sees this medium.
  known.push(stored)
  schedulePostImportWork(file, stored)
  return { ...stored, hasUnsupportedCodec, ...tellLeftOut(stored.fileName, leftOut) }
}

/** A medium known from another project joins this one and counts as new there. */
async function reuseLinkedDuplicate(
  handle: FileSystemFileHandle,
  file: File,
  projectId: string,
  { guard, batch = {} }: ImportOptions,
): Promise<ImportedMedia | null> {
  const sameFiles = (await listWorkspaceMedia(batch)).filter(
    ({ id, fileName, fileSize }) => fileName === file.name && fileSize === file.size && !isBeingDeleted(id),
  )
  // Name, size and time together are taken as proof of the same file, whichever project the medium
  // belongs to.
  const exact = sameFiles.find(({ fileLastModified }) => fileLastModified === file.lastModified)
  if (sameFiles.length === 0) return null
  const linkedIds = await linkedMediaIds(projectId)
  // Older records lack the time.
  const legacy = sameFiles.find(({ id, fileLastModified }) => !fileLastModified && linkedIds.has(id))
  // A record without a time matches on name and size alone, which is weaker, so it has to belong
  // to this project already. The same record in another project is passed over, and the file is
  // linked as a new medium.
  const same = exact ?? legacy
  if (!same) return null

  const isLinked = same.storageType === 'handle'
  // A linked medium takes the new handle, which also helps if the file was moved. An old record
  // without a stored copy becomes linked, while one with a copy keeps it and only gains the
  // missing time. An exact match that is a copy stays untouched.
  const becomesLinked = isLinked || (!exact && !same.opfsPath)
  const media =
    isLinked || !exact
      ? await updateMedia(
          same.id,
          {
            fileLastModified: file.lastModified,
            ...(becomesLinked && { storageType: 'handle', fileHandle: handle }),
          },
          guard,
        )
      : same
  schedulePostImportWork(file, media)
  // The links were read before this one is added, so this tells whether the project had the medium
  // already.
  const isDuplicate = linkedIds.has(media.id)
  if (!isDuplicate) await addMediaLinks(projectId, [media.id], guard)
  return { ...media, isDuplicate }
}

/** Its file may be gone or moved; importing it again heals that. */
async function reuseStoredMedia(
  media: MediaMetadata,
  file: File,
  projectId: string,
  guard?: EditGuard,
): Promise<ImportedMedia> {
  // A broken medium gets its source from the file at hand but keeps its id, so whatever refers to
  // it stays valid.
  const [health] = await checkMediaHealth([media])
  const healed = health?.broken
    ? await updateMedia(media.id, await replaceSource(media, file, guard), guard)
    : media
  // Needed even for a known medium, which may so far belong only to other projects.
  await addMediaLinks(projectId, [media.id], guard)
  return { ...healed, isDuplicate: true }
}

function assertImport(file: File, projectId: string): void {
  if (!projectId) throw new Error('No project selected')
  const check = validateImportFile(file)
  // Refusals made here share one code; the reason says which file it was and why.
  if (!check.valid) throw new MediaImportError('unknown', ofFile(file, check.reason))
}

/** A 3D scene's files are packed into one. */
export function canStayLinked(handle: FileSystemFileHandle): boolean {
  // A handle has a name but no MIME type, so the extension alone decides.
  const { kind } = fileTypeOf(handle)
  return kind !== 'model' && kind !== 'environment' && canLinkHandle(handle)
}

function listWorkspaceMedia(batch: ImportBatch): Promise<MediaMetadata[]> {
  // Keeps the promise and not its result, so imports that start side by side share one reading and
  // then one array.
  batch.workspaceMedia ??= readAllMediaMetadata(currentWorkspaceRoot(), 'import')
  return batch.workspaceMedia
}

async function linkedMediaIds(projectId: string): Promise<Set<string>> {
  // Links that cannot be read count as none; the medium is then linked and reported as new.
  const links = await readMediaLinks(projectId).catch(() => [])
  return new Set(links.map(({ id }) => id))
}
