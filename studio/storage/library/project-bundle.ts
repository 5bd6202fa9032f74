/*
 * Packs a project with its media, fonts, graphics, presets and cover into one archive, compares a
 * saved archive with its inputs, and unpacks an archive as a new project. Export writes the
 * contents first and the manifest last, since the manifest holds the hashes and paths gathered on
 * the way. Import reads the manifest, the project, the fonts and the scenes before it creates a
 * folder. It then restores the media ahead of the project record, because the map from old to new
 * media ids is needed to rewrite the timeline. Verification needs the manifest checksum and size
 * that the export returned.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { EditGuard } from '@/base/abort-guard'
import { isAbortError } from '@/base/failures'
import { newId } from '@/base/ids'
import { firstOf, lookUp } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { assertProjectNotNewer, loadProjectDocument } from '@/document/load/read-project'
import { mediumOfStoredSound, withoutAddresses } from '@/document/load/session-addresses'
import type { Project, TimelineItem } from '@/document/records'
import type { MediaMetadata } from '../records'
import { currentWorkspaceRoot, isScopeError, workspaceFileScope } from '../session'
import { freeFileName } from '../workspace/exports'
import { getMediaForProject, updateMedia } from '../workspace/media-records'
import { cleanFileName, projectPath } from '../workspace/paths'
import { compactProjectForSave } from '../workspace/project-records'
import {
  createProjectRecord,
  getProject,
  readProjectCover,
  removeProject,
  saveProjectCover,
  updateProject,
} from '../workspace/projects'
import { replaceFile } from '../workspace/replace-file'
import { writeWorkspaceFile } from '../workspace/workspace-files'
import { computeContentHash } from './import-file'
import { importHandle } from './import-media'
import { getMediaFile } from './media-files'
import { ArchiveWriter, openArchive } from './project-bundle-archive'
import {
  BUNDLED_PRESETS_PATH,
  type BundleEntries,
  COVER_PATH,
  fontFileName,
  MANIFEST_PATH,
  manifestChecksum,
  type PackedMedium,
  PROJECT_PATH,
  type ProjectBundleManifest,
  readBundleJson,
  validateBundle,
} from './project-bundle-manifest'
import {
  graphicSceneReferences,
  missingSource,
  packFonts,
  packGraphicScenes,
  readBundledScenes,
  readUsedPresets,
  restoreFonts,
  restoreGraphicScenes,
  restorePresets,
  type SavedPresets,
} from './project-bundle-resources'

/**
 * Export and verification both take these. Verification compares them with the archive as JSON
 * text, so it must get the values that the export got.
 */
export interface BundleInputs {
  project: Project
  media: MediaMetadata[]
  /** The person's own presets that the project was animated with. */
  presets: SavedPresets
}

export interface BundleProgress {
  percent: number
  stage: 'validating' | 'media' | 'project'
}

const MIB = 1024 * 1024
/**
 * Applies to an export with a guard; without one a source of any size is packed.
 */
const MAX_STRICT_SOURCE_BYTES = 128 * MIB
/**
 * The limit for one entry equals the largest source that a guarded export accepts. The total also
 * limits the saved file itself, before it is opened.
 */
const VERIFICATION_LIMITS = { maxEntries: 4096, maxEntryBytes: 128 * MIB, maxTotalBytes: 272 * MIB }
const MAX_IMPORTED_ENTRIES = 20_000
/** How much the packed files of an imported bundle may hold beyond its own size. */
const MAX_EXPANSION_BYTES = 1024 * MIB

const SHA256 = /^[0-9a-f]{64}$/
/**
 * A string under one of these names is taken for a media id at any depth of a record.
 */
const MEDIA_FIELDS = new Set(['mediaId', 'assetId', 'textureMediaId', 'previewAssetId'])
/**
 * Lanes whose keyframe values are media ids. The set holds `unknown` so that an unchecked property
 * can be looked up.
 */
const MEDIA_LANES = new Set<unknown>(['imageAssetId', 'videoAssetId'])
/** What a script holds between quotes. */
const ID_IN_SCRIPT = /(?<=(["'`]))[\w.-]+(?=\1)/g

const log = createLogger('ProjectBundle')

export async function loadBundleInputs(projectId: string, guard?: EditGuard): Promise<BundleInputs> {
  const project = await getProject(projectId)
  // The project may have been left while the record was read, so the guard is asked again after
  // the reads and nothing outdated is returned.
  guard?.assertCurrent()
  // Also catches a project that was not found, because its id is then undefined.
  if (project?.id !== projectId) throw new Error('The bundle project is unavailable.')
  const [media, presets] = [await getMediaForProject(projectId), await readUsedPresets(project)]
  guard?.assertCurrent()
  return { project, media, presets }
}

/** With a guard every source must be readable and unchanged; without one, missing files are left out and named. */
export async function exportProjectBundleStreaming(
  { project, media, presets }: BundleInputs,
  output: WritableStream<Uint8Array>,
  guard?: EditGuard,
): Promise<{ size: number; manifestChecksum: string; missing: string[] }> {
  const archive = new ArchiveWriter(output, guard)
  const add = (path: string, data: Blob) => archive.add(path, data)
  const addJson = (path: string, value: unknown) => archive.add(path, new Blob([JSON.stringify(value)]))
  try {
    const missing: string[] = []
    const packedMedia: PackedMedium[] = []
    for (const [index, medium] of media.entries()) {
      const source = await readBundleSource(medium, guard)
      if (!source) {
        // Reached only without a guard, since a guarded read throws instead of answering null.
        missing.push(medium.fileName)
        continue
      }
      // The number keeps media with equal file names apart. It follows the list of media, not of
      // packed files: if the second of three is missing, the others lie in `media/1` and
      // `media/3`.
      const relativePath = `media/${index + 1}/${cleanFileName(medium.fileName)}`
      await archive.add(relativePath, source.data)
      const { id: originalId, fileName, attribution, tags, alphaInterpretation, alphaMatteColor } = medium
      // Size and hash come from the bytes just packed, not from the library's record, which may be
      // out of date in an export without a guard.
      packedMedia.push({
        originalId,
        fileName,
        fileSize: source.data.size,
        sha256: source.hash,
        relativePath,
        attribution: attribution && { ...attribution },
        tags,
        alphaInterpretation,
        alphaMatteColor,
      })
    }
    const fonts = await packFonts(project, add, guard)
    const graphicScenes = await packGraphicScenes(project.timeline, add, guard)
    if (presets.length > 0) await addJson(BUNDLED_PRESETS_PATH, presets)
    const cover = await readProjectCover(project.id)
    if (cover) await add(COVER_PATH, cover)
    const packedProject = fonts.missing.length > 0 ? { ...project, fonts: fonts.fonts } : project
    await addJson(PROJECT_PATH, compactProjectForSave(packedProject))

    const manifest = {
      version: 1,
      createdAt: Date.now(),
      project: { id: project.id, name: project.name },
      checksum: '',
      media: packedMedia,
      ...(presets.length > 0 && { animationPresets: { relativePath: BUNDLED_PRESETS_PATH } }),
      fonts: fonts.entries,
      graphicScenes,
    }
    // A manifest cannot contain its own hash, so it is hashed with the field left empty, and the
    // result goes into the copy that is written.
    const checksum = await manifestChecksum(manifest)
    await addJson(MANIFEST_PATH, { ...manifest, checksum })
    await archive.finish()
    return { size: archive.size, manifestChecksum: checksum, missing: [...missing, ...fonts.missing] }
  } catch (error) {
    // The archive is ended with the error, not finished, before the caller hears of it.
    await archive.abort(error)
    throw error
  }
}

/** Reads a saved bundle again and compares it with what it was made from. */
export async function verifySavedBundle(
  file: File,
  { project, media, presets }: BundleInputs,
  expected: { size: number; manifestChecksum: string },
): Promise<{ verification: 'passed'; mediaCount: number; size: number; manifestChecksum: string }> {
  const { size, manifestChecksum: checksum } = expected
  // The cheapest test goes first. An empty file fails even when the expected size is zero.
  if (file.size === 0 || file.size !== size) throw new Error('Saved bundle byte count mismatch.')
  if (size > VERIFICATION_LIMITS.maxTotalBytes) throw new Error('Bundle verification size limit exceeded.')
  const entries = await openArchive(file, VERIFICATION_LIMITS).catch((error) => {
    throw new Error('Bundle contents exceed verification limits.', { cause: error })
  })
  const { manifest, errors } = await validateBundle(entries)
  // Compared ahead of the validation errors, so an archive with another manifest, or with none, is
  // reported as a mismatch.
  if (manifest?.checksum !== checksum) throw new Error('Saved bundle manifest checksum mismatch.')
  if (errors[0]) throw new TextError(errors[0])

  await assertSameJson(entries, PROJECT_PATH, compactProjectForSave(project))
  if (presets.length > 0) await assertSameJson(entries, BUNDLED_PRESETS_PATH, presets)
  if (manifest.media.length !== media.length) throw new Error('Bundle media count mismatch.')
  // Each match is taken out of the map, so a medium can count only once. With media a and b, a
  // manifest that lists a twice passes the count above but finds nothing for the second a.
  const expectedMedia = new Map(media.map((medium) => [medium.id, medium]))
  for (const packed of manifest.media) {
    const medium = expectedMedia.get(packed.originalId)
    expectedMedia.delete(packed.originalId)
    const entry = entries.get(packed.relativePath)
    // Three sizes have to agree: the library's record, the entry in the archive and the manifest.
    const isWhole = medium && entry?.size === medium.fileSize && entry.size === packed.fileSize
    if (!isWhole || !isSame(packed.attribution, medium.attribution)) {
      throw new Error('A required bundle source is missing or changed.')
    }
    // Equal sizes do not prove equal bytes, so the content is hashed as well.
    if ((await computeContentHash(await entry.read())) !== packed.sha256) {
      throw new Error('Bundle source hash mismatch.')
    }
  }
  const scenes = await readBundledScenes(manifest.graphicScenes, entries)
  const references = graphicSceneReferences(project.timeline)
  // Scenes are compared by position, so the manifest must keep the order in which the timeline
  // refers to them. This walks the references only; the length test below catches surplus scenes.
  const isEveryScene = references.every(({ projectId, revision }, index) => {
    const packed = manifest.graphicScenes[index]?.reference
    return packed?.projectId === projectId && packed.revision === revision
  })
  if (scenes.length !== references.length || !isEveryScene) throw new Error('Bundle graphics mismatch.')
  // Run here as a check: of the result only the count is used.
  const fonts = await restoreFonts(project.fonts ?? [], manifest.fonts, entries)
  if (fonts.length !== manifest.fonts.length) throw new Error('Bundle font count mismatch.')
  return { verification: 'passed', mediaCount: media.length, size, manifestChecksum: checksum }
}

/**
 * Unpacks a bundle as a new project of the workspace, its media into a folder of their own inside `folder`. A failure
 * leaves nothing behind.
 */
export async function importProjectBundle(
  file: File,
  folder: FileSystemDirectoryHandle,
  { signal }: { signal?: AbortSignal },
  onProgress: (progress: BundleProgress) => void,
): Promise<{ project: Project }> {
  onProgress({ percent: 0, stage: 'validating' })
  const guard = workspaceFileScope(currentWorkspaceRoot(), { signal })
  // Used for failures in reading the bundle, so that they name the file. Errors from writing to
  // the workspace pass through unchanged.
  const refuse = (error: Error) => {
    throw refusalOf(file, error)
  }
  const { entries, manifest, record } = await openBundle(file).catch(refuse)
  // Stands before the project is loaded and outside `refuse`, so its error reaches the caller as
  // it is. A record that is no object is left for `loadProjectDocument` to deal with.
  if (isRecord(record)) assertProjectNotNewer(record)
  const { source, fonts, scenes } = await readBundle(record, manifest, entries).catch(refuse)

  const id = newId()
  // The last step outside the `try`. Nothing has been written before it, so a failure up to here
  // needs no cleanup.
  const target = await makeFreeFolder(folder, cleanFileName(source.name))
  try {
    const readMedium = (packed: PackedMedium) => readPackedMedium(packed, entries, guard).catch(refuse)
    // Media take the first 95 percent. Each reports before it is read, so the third of four shows
    // 2/4 of 95, rounded to 48.
    const newMediaIds = await restoreMedia(manifest.media, readMedium, target, id, guard, (share) =>
      onProgress({ percent: Math.round(share * 95), stage: 'media' }),
    )
    onProgress({ percent: 95, stage: 'project' })
    for (const { font, bytes } of fonts) {
      const path = projectPath(id, 'fonts', fontFileName(font)!)
      await writeWorkspaceFile(currentWorkspaceRoot(), path, bytes, guard)
    }
    // The old cover fields belong to the source project and are dropped. The cover is stored under
    // the new id further down.
    const { thumbnailId: _cover, thumbnail: _picture, ...fields } = renameMedia(source, newMediaIds)
    // Needs the ids of the restored media, so it cannot run before `restoreMedia`.
    const timeline = await restoreGraphicScenes(id, fields.timeline, scenes, newMediaIds, guard)
    // The new id comes after the spread and so replaces the one that the source project had.
    await createProjectRecord({ ...fields, id, updatedAt: Date.now(), timeline }, guard)
    // A bundle without a cover gives undefined here, and the project then gets no `thumbnailId`.
    const cover = await entries.get(COVER_PATH)?.read().catch(refuse)
    const thumbnailId = cover && (await saveProjectCover(id, cover, guard))
    const project = await updateProject(id, { rootFolderHandle: target, thumbnailId }, guard)
    // The cleanup below takes back the project and its folder, so the presets wait until both are
    // in place.
    if (manifest.animationPresets) await restorePresets(entries, manifest.animationPresets.relativePath)
    onProgress({ percent: 100, stage: 'project' })
    return { project }
  } catch (error) {
    // Each cleanup step logs its own failure. The other step still runs, and the caller gets the
    // error that stopped the import.
    const leave = (failure: unknown) => log.error('Could not remove a half imported project', failure)
    await removeProject(id, { withMedia: true }).catch(leave)
    await folder.removeEntry(target.name, { recursive: true }).catch(leave)
    throw error
  }
}

/** The clips as a bundle holds them. */
export function toBundleItems(items: readonly TimelineItem[]): TimelineItem[] {
  return items.map(withoutAddresses)
}

/** The clips of a bundle with the media that they have in their new workspace. */
export function fromBundleItems(
  items: readonly TimelineItem[],
  newMediaIds: Readonly<Record<string, string>>,
): TimelineItem[] {
  // The renaming goes through JSON, so the clips that come back are new objects and the given ones
  // stay as they were.
  return renameMedia([...items], newMediaIds)
}

/**
 * Without a guard an unreadable file gives null and the export goes on. With one, an unreadable,
 * changed or oversized source throws. An error of the workspace scope is thrown in both cases.
 */
async function readBundleSource(
  medium: MediaMetadata,
  guard: EditGuard | undefined,
): Promise<{ data: Blob; hash: string } | null> {
  const { fileName, fileSize, storageType, fileLastModified, contentHash } = medium
  const data = await getMediaFile(medium).catch((error) => {
    if (isScopeError(error)) throw error
    log.warn(`Could not read ${fileName} for a bundle`, error)
    return null
  })
  // Nothing is compared with the record here: the file is packed as it is found, with a fresh
  // hash.
  if (!guard) return data && { data, hash: await computeContentHash(data) }
  guard.assertCurrent()
  if (!data) throw missingSource(fileName)
  if (data.size !== fileSize || data.size > MAX_STRICT_SOURCE_BYTES) {
    throw new Error(
      'A bundle source changed size or exceeds 128 MiB. Refresh the library or use the manual exporter.',
    )
  }
  const modified = data instanceof File ? data.lastModified : undefined
  // Only files read through a handle are compared by date, and only if a date was recorded. Data
  // that is no `File` has no date and then counts as changed.
  if (storageType === 'handle' && fileLastModified && modified !== fileLastModified) {
    throw new Error('A bundle source changed on disk. Refresh the library before packaging.')
  }
  const hash = await computeContentHash(data, guard.signal)
  // Hashing a large file takes time, so the guard is asked again before the result is used.
  guard.assertCurrent()
  // A recorded hash in any other form than 64 lowercase hex digits cannot be compared and is
  // skipped.
  if (contentHash && SHA256.test(contentHash) && contentHash !== hash) {
    throw new Error(
      'A bundle source no longer matches its imported hash. Refresh the source before packaging.',
    )
  }
  return { data, hash }
}

async function openBundle(file: File) {
  // Entries have no limit of their own, just a common one: a bundle of 200 MiB may unpack to 1224
  // MiB. This stops a small file from filling the memory.
  const limits = { maxEntryBytes: Number.POSITIVE_INFINITY, maxTotalBytes: file.size + MAX_EXPANSION_BYTES }
  const entries = await openArchive(file, { ...limits, maxEntries: MAX_IMPORTED_ENTRIES })
  const { valid, manifest, errors } = await validateBundle(entries)
  if (!valid || !manifest) {
    // Keeps the reason of the first error, while the message lists all of them, one on each line.
    throw new TextError({ ...firstOf(errors), message: errors.map(({ message }) => message).join('\n') })
  }
  return { entries, manifest, record: await readBundleJson(entries, PROJECT_PATH) }
}

async function readBundle(record: unknown, manifest: ProjectBundleManifest, entries: BundleEntries) {
  // The project is loaded first, because the fonts are restored against its list. Media are not
  // read here but one by one during the import, so they need not be in memory together.
  const { project: source } = loadProjectDocument(record)
  const fonts = await restoreFonts(source.fonts ?? [], manifest.fonts, entries)
  return { source, fonts, scenes: await readBundledScenes(manifest.graphicScenes, entries) }
}

async function readPackedMedium(
  { relativePath, sha256, fileName }: PackedMedium,
  entries: BundleEntries,
  { signal }: EditGuard,
): Promise<Blob> {
  const data = await lookUp(entries, relativePath).read()
  if ((await computeContentHash(data, signal)) === sha256) return data
  throw new TextError(newReason('errors.bundleCopyDamaged', { name: fileName }))
}

/** Names the file that is at fault, and what the person can do. */
function refusalOf({ name }: File, cause: Error): Error {
  // An abort stays unwrapped, so that callers can still tell a cancelled import from a damaged
  // file.
  if (isAbortError(cause)) return cause
  const reason = reasonOf(cause, 'errors.archiveDamaged')
  return new TextError(newReason('errors.bundleUnread', { name, reason }), { cause })
}

/** Answers the new id of each medium by its old one. */
async function restoreMedia(
  media: readonly PackedMedium[],
  readMedium: (packed: PackedMedium) => Promise<Blob>,
  folder: FileSystemDirectoryHandle,
  projectId: string,
  guard: EditGuard,
  onProgress: (share: number) => void,
): Promise<Record<string, string>> {
  const newIds: [string, string][] = []
  const names = new Set<string>()
  // One object shared by all `importHandle` calls of this run.
  const batch = {}
  for (const [index, packed] of media.entries()) {
    onProgress(index / media.length)
    const data = await readMedium(packed)
    // In the bundle each medium has its own numbered folder, but here they share one, so a second
    // `clip.mp4` needs another name or it would overwrite the first.
    const name = freeFileName(cleanFileName(packed.fileName), names)
    names.add(name)
    const assertCurrent = () => guard.assertCurrent()
    await replaceFile({ root: folder, folder, fileName: name, assertCurrent }, data)
    const handle = await folder.getFileHandle(name)
    const { id, isDuplicate } = await importHandle(handle, projectId, { guard, batch })
    const { attribution, tags, alphaInterpretation, alphaMatteColor } = packed
    // Only settings that the bundle holds are passed on, so absent ones do not overwrite what the
    // import recorded.
    const settings = {
      ...(attribution && { attribution }),
      ...(tags && { tags }),
      ...(alphaInterpretation && { alphaInterpretation }),
      ...(alphaMatteColor && { alphaMatteColor }),
    }
    // Others may use a medium that was there already.
    if (!isDuplicate && Object.keys(settings).length > 0) await updateMedia(id, settings, guard)
    // For a duplicate this is the id of the medium that was there already, so the clips will point
    // to that one.
    newIds.push([packed.originalId, id])
  }
  return Object.fromEntries(newIds)
}

async function makeFreeFolder(
  parent: FileSystemDirectoryHandle,
  name: string,
): Promise<FileSystemDirectoryHandle> {
  // `getDirectoryHandle` with `create` opens an existing folder without complaint. The import
  // would then mix its files with others, and a failed one would delete them all, so the name has
  // to be unused.
  const taken = new Set<string>()
  for await (const entry of parent.keys()) taken.add(entry)
  return parent.getDirectoryHandle(freeFileName(name, taken), { create: true })
}

/** Wherever a record names a medium; an id without a new one stays. */
function renameMedia<Value>(value: Value, newIds: Readonly<Record<string, string>>): Value {
  // `hasOwn` keeps an id such as `constructor` from matching something inherited.
  const rename = (id: unknown) => (typeof id === 'string' && Object.hasOwn(newIds, id) ? newIds[id] : id)
  // The reviver sees inner values before the objects around them, so a returned object already has
  // its contents renamed. Anything that JSON cannot hold is lost, so the value must be plain data.
  return JSON.parse(JSON.stringify(value), (field, content) => {
    if (MEDIA_FIELDS.has(field)) return rename(content)
    if (field === 'assetIds' && Array.isArray(content)) return content.map(rename)
    if (field === 'recipe' && isRecord(content) && typeof content.source === 'string') {
      // Only a whole quoted word is looked up: if `m1` became `x9`, then `"m1"` turns into `"x9"`,
      // while `"bg-m1"` stays.
      return { ...content, source: content.source.replace(ID_IN_SCRIPT, (word) => String(rename(word))) }
    }
    if (field === 'audioSrc') {
      const medium = mediumOfStoredSound(content)
      // The replacement is a function so that a `$` in the new id is not read as a pattern.
      return medium === undefined ? content : content.replace(medium, () => String(rename(medium)))
    }
    if (!isRecord(content) || !MEDIA_LANES.has(content.property) || !Array.isArray(content.keyframes)) {
      return content
    }
    return { ...content, keyframes: content.keyframes.map((key) => ({ ...key, value: rename(key.value) })) }
  })
}

async function assertSameJson(entries: BundleEntries, path: string, expected: unknown): Promise<void> {
  if (isSame(await readBundleJson(entries, path), expected)) return
  throw new Error(`The saved bundle holds another ${path}.`)
}

/**
 * Compares JSON text, so the order of keys counts: `{a, b}` differs from `{b, a}`. A field set to
 * undefined equals one that is absent.
 */
function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}
