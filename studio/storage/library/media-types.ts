/*
 * Settles what a file is by means of tables: an extension leads to a MIME type, and
 * `kindOfMimeType` leads from there to the kind of medium. Two further functions build the reasons
 * to show for files that are not imported. The tables are constants, so the answers depend on the
 * argument alone.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newReason } from '@/base/text-error'

export type MediaKind = 'video' | 'audio' | 'image' | 'lottie' | 'model' | 'environment'

/** What the studio imports, by the file's extension. */
export const MIME_TYPE_BY_EXTENSION: ReadonlyMap<string, string> = new Map([
  ['mp4', 'video/mp4'],
  ['m4v', 'video/x-m4v'],
  ['webm', 'video/webm'],
  ['mov', 'video/quicktime'],
  ['mkv', 'video/x-matroska'],
  ['avi', 'video/x-msvideo'],
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['aac', 'audio/aac'],
  ['m4a', 'audio/x-m4a'],
  ['ogg', 'audio/ogg'],
  ['opus', 'audio/ogg'],
  ['flac', 'audio/flac'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['png', 'image/png'],
  ['apng', 'image/apng'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
  ['psd', 'image/vnd.adobe.photoshop'],
  ['pdf', 'application/pdf'],
  ['ai', 'application/illustrator'],
  ['json', 'application/lottie+json'],
  ['lottie', 'application/lottie+json'],
  ['glb', 'model/gltf-binary'],
  ['gltf', 'model/gltf+json'],
  ['hdr', 'image/vnd.radiance'],
  ['exr', 'image/x-exr'],
])

/** Other names under which browsers and servers know the same types. */
export const MIME_TYPE_ALIASES: ReadonlyMap<string, string> = new Map([
  ['video/matroska', 'video/x-matroska'],
  ['video/avi', 'video/x-msvideo'],
  ['video/vnd.avi', 'video/x-msvideo'],
  ['audio/mp3', 'audio/mpeg'],
  ['audio/wave', 'audio/wav'],
  ['audio/x-wav', 'audio/wav'],
  ['audio/vnd.wave', 'audio/wav'],
  ['audio/mp4', 'audio/x-m4a'],
  ['audio/m4a', 'audio/x-m4a'],
  ['audio/opus', 'audio/ogg'],
  ['audio/x-flac', 'audio/flac'],
  ['image/jpg', 'image/jpeg'],
  ['application/postscript', 'application/illustrator'],
])

/**
 * Text for the message of `unknownType` alone; an extension that is added here does not become
 * importable by it.
 */
const EXTENSIONS: Record<MediaKind, string> = {
  video: 'mp4, m4v, webm, mov, mkv',
  audio: 'mp3, wav, aac, m4a, ogg/opus, flac',
  image: 'jpg/jpeg, png/apng, gif, webp, svg, psd, pdf/ai',
  lottie: 'json, lottie',
  model: 'glb, gltf',
  environment: 'hdr, exr',
}

/** What cameras, phones, scanners and older programs write beside that. */
const UNREAD_FORMATS = [
  ['errors.oldFilm', 'avi ts mts m2ts mpg mpeg vob wmv flv 3gp 3g2 ogv mxf dv'],
  ['errors.otherPicture', 'heic heif avif tif tiff bmp jxl jp2 tga dng cr2 cr3 nef arw raf hif'],
  ['errors.otherSound', 'aif aiff caf wma amr ac3 eac3 mka mp2 m4b oga au w64'],
] as const

/** What to save a file with this extension as; null for any other. */
export function unreadFormat(extension: string): Reason | null {
  // The extension has to come in lower case and without its dot, as it is compared with whole
  // words: 'heic' gives 'errors.otherPicture' with the format 'HEIC', while '.heic' gives null.
  const unread = UNREAD_FORMATS.find(([, extensions]) => extensions.split(' ').includes(extension))
  return unread ? newReason(unread[0], { format: extension.toUpperCase() }) : null
}

/**
 * The list of formats is a reason inside the reason, with one parameter for each kind.
 */
export function unknownType(type: string): Reason {
  return newReason('errors.fileType', { type, types: newReason('errors.fileTypes', EXTENSIONS) })
}

/** A WebP may move as well, which only the file itself tells. */
export const MOVING_PICTURES: ReadonlySet<string> = new Set(['image/gif', 'image/apng'])

/**
 * In the table the extension webm stands for video, so its sound-only type has to be added by
 * hand.
 */
const SUPPORTED_MIME_TYPES = new Set([...MIME_TYPE_BY_EXTENSION.values(), 'audio/webm'])

/**
 * Needed where the part before the slash is not the kind: 'image/x-exr' would pass for a picture,
 * and 'application/pdf' would give 'application', which is no kind at all. A new type of that sort
 * needs an entry here, because the cast below hides the mistake from the type checker.
 */
const KIND_BY_MIME_TYPE: ReadonlyMap<string, MediaKind> = new Map([
  ['application/pdf', 'image'],
  ['application/illustrator', 'image'],
  ['application/lottie+json', 'lottie'],
  ['model/gltf-binary', 'model'],
  ['model/gltf+json', 'model'],
  ['image/vnd.radiance', 'environment'],
  ['image/x-exr', 'environment'],
])

/** Null for a type that the studio does not import. */
export function kindOfMimeType(mimeType: string): MediaKind | null {
  // Comes first because the fallback below accepts any text: 'text/plain' would yield 'text'.
  // Aliases are not resolved here, so 'audio/mp3' gives null and has to be mapped to 'audio/mpeg'
  // beforehand.
  if (!SUPPORTED_MIME_TYPES.has(mimeType)) return null
  return KIND_BY_MIME_TYPE.get(mimeType) ?? (mimeType.split('/')[0] as MediaKind)
}
