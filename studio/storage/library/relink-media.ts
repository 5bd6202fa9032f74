/*
 * Points an existing media record at a file, either by linking its handle or by copying the
 * content into the workspace. `relinkMediaHandle` chooses by whether the file is known to be the
 * same and whether its handle can stay linked. Different footage is read anew, and what was
 * derived from the old file is deleted before the record is updated. `moveLinks` serves the
 * narrower case in which only the handle differs, and stores handles without updating records.
 */
import type { EditGuard } from '@/base/abort-guard'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { libraryPorts } from '../ports'
import type { MediaMetadata } from '../records'
import { storeMediaHandles } from '../workspace/media-handles'
import { getMedia, updateMedia, workspaceMediaFile } from '../workspace/media-records'
import { type FileState, fileStateOf } from '../workspace/native-storage'
import type { RecoveredFile } from './find-lost-files'
import { MediaImportError, ofFile } from './import-errors'
import { computeContentHash, fileTypeOf, prepareImportFile } from './import-file'
import { canStayLinked } from './import-media'
import { readPickedFile } from './media-files'
import { kindOfMimeType } from './media-types'
import { readMediaFile } from './read-media-file'
import { replaceSource, storeThumbnail } from './store-media'

/**
 * Larger files are refused by `assertContent`, not accepted without a hash.
 */
const MAX_VERIFIED_BYTES = 128 * 1024 * 1024

/** What another file may not have. */
const NO_OLD_FACTS: Partial<MediaMetadata> = {
  contentHash: undefined,
  audioCodec: undefined,
  alphaInterpretation: undefined,
  alphaMatteColor: undefined,
  keyframeTimestamps: undefined,
  gopInterval: undefined,
}

/**
 * Giving `expectedContentHash` implies `isSameFile` unless the caller sets that itself.
 */
export interface RelinkOptions {
  guard?: EditGuard
  /** The file must be the very one that has this hash. */
  expectedContentHash?: string
  /** It is known to be the one that the medium had, so all that was made of it still fits. */
  isSameFile?: boolean
}

/** Gives a medium another file, or its own one in another place. */
export async function relinkMediaHandle(
  mediaId: string,
  handle: FileSystemFileHandle,
  { guard, expectedContentHash, isSameFile = expectedContentHash !== undefined }: RelinkOptions = {},
): Promise<MediaMetadata> {
  guard?.assertCurrent()
  const staysLinked = canStayLinked(handle)
  // The short way: size and modification time are enough, and no content is read. An expected hash
  // rules it out because the content must then be checked, and so does a handle that cannot stay
  // linked.
  if (isSameFile && !expectedContentHash && staysLinked) {
    return updateMedia(mediaId, linkTo(handle, await fileStateOf(handle)), guard)
  }
  const media = await getMedia(mediaId)
  if (!media) throw new TextError(reasonOf(`Media not found: ${mediaId}`, 'errors.mediumGone'))
  const picked = await readPickedFile(handle)
  if (expectedContentHash) await assertContent(picked, media, expectedContentHash, guard)
  const { file, facts } = isSameFile ? { file: picked, facts: {} } : await readNewFile(picked, media)
  // The edit may have gone stale during the awaits above, so this is asked again before the source
  // is replaced.
  guard?.assertCurrent()
  const isCopied = !isSameFile && media.storageType === 'workspace'
  // A link will not do if the handle cannot be kept, or if preparing the file gave another `File`,
  // since the handle would still lead to the unprepared one. New footage also stays a copy where
  // the workspace holds one. That lookup comes last and runs only when the other reasons fail.
  const needsCopy = !staysLinked || file !== picked || (isCopied && (await workspaceMediaFile(mediaId)))
  const source = needsCopy ? await replaceSource(media, file, guard) : linkTo(handle, file)
  // `source` is spread last, so its name, size and storage type win over those that were read.
  return updateMedia(mediaId, { ...facts, ...source }, guard)
}

/** Links those media to their own files in other places of which nothing else is new, and answers them. */
export async function moveLinks(found: readonly RecoveredFile[]): Promise<MediaMetadata[]> {
  const moved = found.flatMap(({ mediaId, handle, ...facts }) => {
    const listed = libraryPorts.listedMedia(mediaId)
    // The handle is taken out because a new handle object is never `===` to the old one. Storage
    // type, name, size and modification time must all equal the listed ones: a clip that was also
    // renamed is left out of the answer.
    const { fileHandle, ...link } = linkTo(handle, facts)
    const isKnown =
      listed && Object.entries(link).every(([field, value]) => Reflect.get(listed, field) === value)
    return isKnown ? { ...listed, fileHandle } : []
  })
  await storeMediaHandles(moved)
  return moved
}

function linkTo(
  handle: FileSystemFileHandle,
  { size: fileSize, lastModified: fileLastModified }: Pick<FileState, 'size' | 'lastModified'>,
): Partial<MediaMetadata> {
  return { storageType: 'handle', fileName: handle.name, fileHandle: handle, fileSize, fileLastModified }
}

async function assertContent(
  file: File,
  media: MediaMetadata,
  contentHash: string,
  guard?: EditGuard,
): Promise<void> {
  // The size is compared first, so a file that cannot match is refused without being hashed.
  if (file.size !== media.fileSize || file.size > MAX_VERIFIED_BYTES) {
    throw new TextError(newReason('errors.relinkSize'))
  }
  if ((await computeContentHash(file, guard?.signal)) !== contentHash) {
    throw new TextError(newReason('errors.relinkContent'))
  }
}

/** Other footage may have another length, size or rate, and what was made of the old one no longer fits. */
async function readNewFile(
  picked: File,
  media: MediaMetadata,
): Promise<{ file: File; facts: Partial<MediaMetadata> }> {
  const prepared = await prepareImportFile(picked)
  const { mimeType } = fileTypeOf(prepared)
  const { file, media: read, thumbnail } = await readMediaFile(prepared, mimeType, { withKeyframes: true })
  // Refused before the thumbnail is stored and the derived media are deleted, so a file of the
  // wrong kind leaves the medium as it was.
  if (kindOfMimeType(read.mimeType) !== kindOfMimeType(media.mimeType)) {
    const reason = newReason('errors.otherKind', { name: media.fileName })
    throw new MediaImportError('unknown', ofFile(picked, reason))
  }
  const thumbnailId = thumbnail && (await storeThumbnail(media.id, thumbnail, 0))
  await libraryPorts.deleteDerivedMedia(media, { clearMetadata: true })
  // These three belong to the record that stays, not to the file that was read.
  const { id: _id, tags: _tags, createdAt: _createdAt, ...facts } = read
  // The order matters: old facts are reset to undefined first, then whatever the new file does
  // have overrides them. If no thumbnail was saved, the facts name none.
  return { file, facts: { ...NO_OLD_FACTS, ...facts, ...(thumbnailId && { thumbnailId }) } }
}
