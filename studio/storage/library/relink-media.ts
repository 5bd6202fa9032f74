import type { EditGuard } from '@/base/abort-guard'
import { libraryPorts } from '../ports'
import type { MediaMetadata } from '../records'
import { currentWorkspaceRoot } from '../session'
import { getMedia, updateMedia, workspaceMediaFile, writeMediaSource } from '../workspace/media-records'
import { mediaPath } from '../workspace/paths'
import { removeEntry } from '../workspace/workspace-files'
import { MediaImportError } from './import-errors'
import { computeContentHash, fileTypeOf, prepareImportFile } from './import-file'
import { canStayLinked } from './import-media'
import { readPickedFile } from './media-files'
import { kindOfMimeType } from './media-types'
import { readMediaFile } from './read-media-file'
import { sourceNameOf, storeThumbnail } from './store-media'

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

/** Gives a medium another file. With a hash it must be the very same one. */
export async function relinkMediaHandle(
  mediaId: string,
  handle: FileSystemFileHandle,
  options: { guard?: EditGuard; expectedContentHash?: string } = {},
): Promise<MediaMetadata> {
  const { guard, expectedContentHash } = options
  guard?.assertCurrent()
  const media = await getMedia(mediaId)
  if (!media) throw new Error(`Media not found: ${mediaId}`)
  const picked = await readPickedFile(handle)
  const { file, facts } = expectedContentHash
    ? { file: picked, facts: await verifySameFile(picked, media, expectedContentHash, guard) }
    : await readNewFile(picked, media)
  guard?.assertCurrent()
  const isCopied = !expectedContentHash && media.storageType === 'workspace'
  const staysLinked = file === picked && canStayLinked(handle, picked)
  const source =
    !staysLinked || (isCopied && (await workspaceMediaFile(mediaId)))
      ? await replaceSource(media, file, guard)
      : ({ storageType: 'handle', fileName: file.name, fileHandle: handle } as const)
  const { size: fileSize, lastModified: fileLastModified } = file
  return updateMedia(mediaId, { ...facts, ...source, fileSize, fileLastModified }, guard)
}

async function verifySameFile(
  file: File,
  media: MediaMetadata,
  contentHash: string,
  guard?: EditGuard,
): Promise<Partial<MediaMetadata>> {
  if (file.size !== media.fileSize || file.size > MAX_VERIFIED_BYTES) {
    throw new Error(
      'The selected file size does not match the original source or exceeds the verified relink limit.',
    )
  }
  if ((await computeContentHash(file, guard?.signal)) !== contentHash) {
    throw new Error(
      'The selected file does not match the original source. Import different footage as a new asset.',
    )
  }
  return { contentHash }
}

/** Other footage may have another length, size or rate, and what was made of the old one no longer fits. */
async function readNewFile(
  picked: File,
  media: MediaMetadata,
): Promise<{ file: File; facts: Partial<MediaMetadata> }> {
  const prepared = await prepareImportFile(picked)
  const { mimeType } = fileTypeOf(prepared)
  const { file, media: read, thumbnail } = await readMediaFile(prepared, mimeType, { withKeyframes: true })
  if (kindOfMimeType(read.mimeType) !== kindOfMimeType(media.mimeType)) {
    throw new MediaImportError(
      'unknown',
      `${picked.name}: This is another kind of media than "${media.fileName}".`,
    )
  }
  const thumbnailId = thumbnail && (await storeThumbnail(media.id, thumbnail, 0))
  await libraryPorts.deleteDerivedMedia(media, { clearMetadata: true })
  const { id: _id, tags: _tags, createdAt: _createdAt, ...facts } = read
  return { file, facts: { ...NO_OLD_FACTS, ...facts, ...(thumbnailId && { thumbnailId }) } }
}

/** The copy in the workspace takes the new file's content. */
async function replaceSource(
  media: MediaMetadata,
  file: File,
  guard?: EditGuard,
): Promise<Partial<MediaMetadata>> {
  const fileName = sourceNameOf(file.name)
  const old = await workspaceMediaFile(media.id)
  await writeMediaSource(media.id, fileName, file, guard)
  if (old && old.name !== fileName) {
    await removeEntry(currentWorkspaceRoot(), mediaPath(media.id, old.name))
  }
  return { storageType: 'workspace', fileName, fileHandle: undefined }
}
