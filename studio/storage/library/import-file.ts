/*
 * Decides whether a file can be imported, converts kinds that are not used as they are, and
 * fingerprints content. Validation, preparation and probing all ask fileTypeOf, so they agree on
 * what a file is. Preparation does not validate again, so callers have to do that first. Guards
 * and abort signals are tested around the slow steps, which lets an outdated import stop before
 * its result is used.
 */
import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { EditGuard } from '@/base/abort-guard'
import { askNewWorker } from '@/base/ask-worker'
import { lastOf } from '@/base/known-entries'
import { newReason } from '@/base/text-error'
import type { LeftOut } from '../intake/left-out'
import type { MediaMetadata } from '../records'
import { splitFileName } from '../workspace/paths'
import { convertHdrPlate, drawDocument, flattenPhotoshopFile, repairSvgFile } from './convert-file'
import {
  kindOfMimeType,
  type MediaKind,
  MIME_TYPE_ALIASES,
  MIME_TYPE_BY_EXTENSION,
  unknownType,
  unreadFormat,
} from './media-types'
import { readMediaFile } from './read-media-file'

/**
 * Compared with the length of the whole name, extension included.
 */
const MAX_NAME_LENGTH = 255

/** An animation announces itself before the first picture data, near the start. */
const PNG_SEARCH_BYTES = 1_048_576
const PNG_SIGNATURE_BYTES = 8
/** "acTL" and "IDAT". */
const PNG_CHUNKS = { animation: 0x6163544c, pictureData: 0x49444154 }

const LARGEST_PAGE_HASH_BYTES = 8 * 1024 * 1024
const SHA256 = /^[0-9a-f]{64}$/

/** By the extension; the given type decides where the extension is unknown or may hold sound alone. */
export function fileTypeOf(file: { name: string; type?: string }): {
  mimeType: string
  kind: MediaKind | null
} {
  // Parameters are cut off before the lookup: "audio/webm;codecs=opus" becomes "audio/webm".
  const given = (file.type ?? '').replace(/;.*/s, '').trim().toLowerCase()
  const known = MIME_TYPE_ALIASES.get(given) ?? given
  const named = MIME_TYPE_BY_EXTENSION.get(splitFileName(file.name).extension.slice(1).toLowerCase())
  // Containers such as WebM hold film or sound under one extension. For "take.webm" the extension
  // names a video type, but a given audio type overrules it.
  const isSoundInVideoFile = kindOfMimeType(known) === 'audio' && named?.startsWith('video/')
  // Without a known extension or a given type this is an empty string, and the kind is null.
  const mimeType = named && !isSoundInVideoFile ? named : known
  return { mimeType, kind: kindOfMimeType(mimeType) }
}

export function validateImportFile(
  file: Pick<File, 'name' | 'size' | 'type'>,
): { valid: true } | { valid: false; reason: Reason } {
  if (file.size === 0) return { valid: false, reason: newReason('errors.emptyFile') }
  const { mimeType, kind } = fileTypeOf(file)
  const extension = splitFileName(file.name).extension.slice(1).toLowerCase()
  // A file that only its MIME type shows to be an AVI gets the same advice as one named ".avi".
  // This runs before the check for an unknown kind, so that specific advice wins over the general
  // list of supported types.
  const unread = unreadFormat(mimeType === 'video/x-msvideo' ? 'avi' : extension)
  if (unread) return { valid: false, reason: unread }
  // Without a given type the message names what follows the last dot, or the whole name if it has
  // no dot.
  if (!kind) return { valid: false, reason: unknownType(file.type || lastOf(file.name.split('.'))) }
  if (file.name.length > MAX_NAME_LENGTH) {
    return { valid: false, reason: newReason('errors.longName') }
  }
  return { valid: true }
}

/** The file itself or, for kinds that the studio does not play, its conversion. */
export async function prepareImportFile(file: File): Promise<File> {
  const { mimeType, kind } = fileTypeOf(file)
  if (mimeType === 'application/pdf' || mimeType === 'application/illustrator') return drawDocument(file)
  if (mimeType === 'image/vnd.adobe.photoshop') return flattenPhotoshopFile(file)
  if (mimeType === 'image/svg+xml') return repairSvgFile(file)
  if (kind === 'environment') return convertHdrPlate(file)
  if (mimeType === 'image/png' && (await isAnimatedPng(file))) {
    // The name has to change along with the type, because fileTypeOf trusts a known extension
    // first and would read "logo.png" as a still again.
    const name = `${splitFileName(file.name).stem}.apng`
    return new File([file], name, { type: 'image/apng', lastModified: file.lastModified })
  }
  return file
}

/** Prepares and probes a file without storing it. */
export async function probeImportFile(
  file: File,
  options: { guard?: EditGuard } = {},
): Promise<{ metadata: MediaMetadata; leftOut?: readonly LeftOut[] }> {
  const prepared = await prepareImportFile(file)
  // Checked after each wait, so an outdated probe rejects instead of handing back metadata.
  options.guard?.assertCurrent()
  const { mimeType } = fileTypeOf(prepared)
  const { media, leftOut } = await readMediaFile(prepared, mimeType, { withThumbnail: false })
  options.guard?.assertCurrent()
  return { metadata: media, leftOut }
}

/** SHA-256 in hexadecimal digits. Large files are read as a stream in a worker. */
export async function computeContentHash(file: Blob, signal?: AbortSignal): Promise<string> {
  signal?.throwIfAborted()
  // A file of exactly 8 MiB is still hashed here, which loads it whole into memory.
  if (file.size > LARGEST_PAGE_HASH_BYTES) return hashInWorker(file, signal)
  const hash = await hashBytes(await file.arrayBuffer())
  // The hashing itself does not get the signal, so an abort in the meantime is noticed here.
  signal?.throwIfAborted()
  return hash
}

async function hashInWorker(file: Blob, signal?: AbortSignal): Promise<string> {
  const { hash } = await askNewWorker<{ hash?: unknown }>(
    () => new Worker(new URL('./content-hash.worker.ts', import.meta.url), { type: 'module' }),
    file,
    { signal, failure: 'Media fingerprint worker failed.' },
  )
  // The worker's answer is untyped; anything but 64 lower-case hexadecimal digits counts as a
  // failure and never becomes a fingerprint.
  if (typeof hash === 'string' && SHA256.test(hash)) return hash
  throw new Error('Could not fingerprint this media file.')
}

async function isAnimatedPng(file: File): Promise<boolean> {
  const view = new DataView(await file.slice(0, PNG_SEARCH_BYTES).arrayBuffer())
  // Each chunk: length, type, data, checksum.
  for (let at = PNG_SIGNATURE_BYTES; at + 8 <= view.byteLength; at += view.getUint32(at) + 12) {
    // The step adds 12 to the data length for the length, type and checksum fields. A 13-byte IHDR
    // at byte 8 therefore leads to the next chunk at byte 33. Even an empty chunk moves the search
    // on, so it ends.
    const type = view.getUint32(at + 4)
    if (type === PNG_CHUNKS.animation) return true
    if (type === PNG_CHUNKS.pictureData) return false
  }
  // Neither chunk begins within the searched part, so the file is treated as a still.
  return false
}
