/*
 * Takes media that the studio made or recorded into the library of a project. Each import checks
 * the project and the type, builds the record from the file and what a probe or decoder tells, and
 * hands record, file and thumbnail to the same storing call. Generated video and audio share one
 * probe that rejects a wrong type. Images measure themselves unless a size is given, and
 * recordings go through several fallbacks for their length.
 */
import type { EditGuard } from '@/base/abort-guard'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { assertDrawable } from '../intake/svg-uses'
import { libraryPorts, type ProbedMedia } from '../ports'
import type { MediaMetadata } from '../records'
import { computeContentHash, fileTypeOf } from './import-file'
import { describeFile, describeProbedFile, type MediaThumbnail, thumbnailSizeOf } from './media-description'
import { schedulePostImportWork } from './post-import'
import { probeMediaFile } from './read-media-file'
import { persistGeneratedMediaAsset } from './store-media'

export interface GeneratedMediaOptions {
  width?: number
  height?: number
  codec?: string
  tags?: string[]
  fps?: number
  guard?: EditGuard
}

const RECORDING_TYPE = 'audio/webm'

const log = createLogger('MediaLibraryService')

/** Stores a still that the studio made. */
export async function importGeneratedImage(
  file: File,
  projectId: string,
  options: GeneratedMediaOptions = {},
): Promise<MediaMetadata> {
  const { guard, codec, tags = [] } = options
  // Checked before any work; the guard goes along to the storing call as well.
  guard?.assertCurrent()
  assertProject(projectId)
  const mimeType = file.type || fileTypeOf(file).mimeType
  if (!mimeType.startsWith('image/')) {
    throw new Error(`Generated file must be an image. Received "${mimeType}".`)
  }
  // A given size counts only when both sides are usable; otherwise the picture is decoded to
  // measure it.
  const size = givenSize(options) ?? (await readImageSize(file))
  // Later spreads win over the file's description. Without a given codec, the part after the slash
  // serves, so `image/png` gives `png`. The content is hashed here only when there is a guard,
  // whose signal is passed to the hashing.
  const media: MediaMetadata = {
    ...describeFile(file, mimeType),
    ...size,
    codec: codec ?? (mimeType.split('/')[1] || 'unknown'),
    tags,
    ...(guard && { contentHash: await computeContentHash(file, guard.signal) }),
  }
  const thumbnail = await drawThumbnail(file, size)
  return persistGeneratedMediaAsset({ file, projectId, mediaMetadata: media, thumbnail, guard })
}

export async function importGeneratedVideo(
  file: File,
  projectId: string,
  options: GeneratedMediaOptions = {},
): Promise<MediaMetadata> {
  const { fps, tags = [], guard } = options
  const { mimeType, metadata, thumbnail } = await probeGenerated(file, projectId, 'video/', 'a video')
  // The check in the probe helper covers the declared type only; this one covers what was really
  // found in the file.
  if (metadata.type !== 'video') {
    throw new Error(`Generated file did not probe as video (got "${metadata.type}").`)
  }
  // A usable `fps` replaces the probed one; zero, NaN or no value leaves it. Width, height and
  // codec from the options are not used for video.
  const media: MediaMetadata = {
    ...describeProbedFile(file, mimeType, metadata),
    ...(isPositive(fps) && { fps }),
    tags,
  }
  return persistGeneratedMediaAsset({
    file,
    projectId,
    mediaMetadata: media,
    thumbnail: withSize(thumbnail, media),
    guard,
  })
}

export async function importGeneratedAudio(
  file: File,
  projectId: string,
  options: GeneratedMediaOptions = {},
): Promise<MediaMetadata> {
  const { codec, tags = [], guard } = options
  const { mimeType, metadata, thumbnail } = await probeGenerated(file, projectId, 'audio/', 'audio')
  if (metadata.type !== 'audio') {
    throw new Error(`Expected generated audio metadata, received "${metadata.type}".`)
  }
  const probed = describeProbedFile(file, mimeType, metadata)
  // `tags` is set last, so with no tags given the record gets an empty list.
  const media: MediaMetadata = { ...probed, codec: codec ?? probed.codec, tags }
  return persistGeneratedMediaAsset({
    file,
    projectId,
    mediaMetadata: media,
    thumbnail: withSize(thumbnail, media),
    guard,
  })
}

/** A voice-over take. What the recorder wrote may not tell its own length. */
export async function importRecordedAudio(
  file: File,
  projectId: string,
  options: { fallbackDurationMs?: number } = {},
): Promise<MediaMetadata> {
  assertProject(projectId)
  const mimeType = recordedType(file)
  // A failed probe must not lose the take, so it becomes null and the values below fall back.
  const probed = await libraryPorts.processMedia(file, mimeType, { fastMetadata: true }).catch((error) => {
    log.warn('Failed to probe recorded audio; deriving duration by decoding', error)
    return null
  })
  // A probe that calls the take something other than audio is not used for length, codec or
  // bitrate, though its thumbnail still is.
  const metadata = probed?.metadata.type === 'audio' ? probed.metadata : undefined
  // The probed length comes first, then the decoded one, then the caller's in milliseconds: 2500
  // becomes 2.5 seconds, a negative or missing value 0. Decoding reads the whole file, so it runs
  // only when the probe gave no usable length.
  const duration = isPositive(metadata?.duration)
    ? metadata.duration
    : ((await decodedDuration(file)) ?? Math.max(0, options.fallbackDurationMs ?? 0) / 1000)
  const media: MediaMetadata = {
    ...describeFile(file, mimeType),
    duration,
    codec: metadata?.codec ?? 'opus',
    bitrate: metadata?.bitrate ?? 0,
    tags: ['voiceover'],
  }
  const stored = await persistGeneratedMediaAsset({
    file,
    projectId,
    mediaMetadata: media,
    thumbnail: withSize(probed?.thumbnail, media),
  })
  // Needs the stored record, so it can only follow the storing.
  schedulePostImportWork(file, stored)
  return stored
}

async function probeGenerated(
  file: File,
  projectId: string,
  prefix: string,
  kind: string,
): Promise<{ mimeType: string; metadata: ProbedMedia; thumbnail?: Blob }> {
  assertProject(projectId)
  // Parameters are cut off, so `video/webm;codecs=vp9` becomes `video/webm`. A file without a type
  // is judged by `fileTypeOf`.
  const mimeType = file.type.split(';')[0] || fileTypeOf(file).mimeType
  if (!mimeType.startsWith(prefix)) {
    throw new Error(`Generated file must be ${kind}. Received "${mimeType}".`)
  }
  return { mimeType, ...(await probeMediaFile(file, mimeType, { withKeyframes: true })) }
}

async function readImageSize(file: Blob): Promise<Size> {
  try {
    const picture = await createImageBitmap(file)
    // Read before closing, since a closed bitmap reports a size of 0 by 0.
    const { width, height } = picture
    picture.close()
    return { width, height }
  } catch {
    return readImageSizeFromElement(file)
  }
}

/** Also reads an SVG, which `createImageBitmap` refuses. */
async function readImageSizeFromElement(file: Blob): Promise<Size> {
  // Stands before the `try`, so its error reaches the caller as it is, and no object URL exists
  // yet that would need release.
  assertDrawable(await file.text())
  const picture = new Image()
  picture.src = URL.createObjectURL(file)
  try {
    await picture.decode()
    return { width: picture.naturalWidth, height: picture.naturalHeight }
  } catch (error) {
    throw new Error('Failed to load generated image', { cause: error })
  } finally {
    // An object URL keeps its blob alive until it is revoked, so this runs after success and
    // failure alike.
    URL.revokeObjectURL(picture.src)
  }
}

async function drawThumbnail(file: File, size: Size): Promise<MediaThumbnail | undefined> {
  try {
    // The port may answer null, which becomes undefined and so no thumbnail. An error is logged
    // and ends the same way: an image is stored even without its thumbnail.
    return withSize((await libraryPorts.generateThumbnail(file)) ?? undefined, size)
  } catch (error) {
    log.warn(`Failed to save generated image thumbnail for ${file.name}:`, error)
    return undefined
  }
}

async function decodedDuration(file: Blob): Promise<number | null> {
  try {
    // The context is there only to decode and is not rendered, so one channel and one frame are
    // enough. The length comes from the decoded samples and not from the file's header.
    const context = new OfflineAudioContext(1, 1, 48_000)
    const { duration } = await context.decodeAudioData(await file.arrayBuffer())
    return duration > 0 ? duration : null
  } catch (error) {
    log.warn('decodeAudioData failed; using recorder timer duration', error)
    return null
  }
}

function recordedType(file: File): string {
  const type = (file.type || fileTypeOf(file).mimeType).replace(/;.*/s, '').trim()
  // A sound-only take may be labelled as video: `video/webm;codecs=opus` is first cut to
  // `video/webm`, then stored as `audio/webm`. An empty type gets the same.
  return type === '' || type === 'video/webm' ? RECORDING_TYPE : type
}

function givenSize({ width, height }: GeneratedMediaOptions): Size | null {
  // One side alone is not enough and gives null. Fractions are rounded, so 1919.6 by 1080 becomes
  // 1920 by 1080.
  return isPositive(width) && isPositive(height)
    ? { width: Math.round(width), height: Math.round(height) }
    : null
}

function withSize(blob: Blob | undefined, media: Size): MediaThumbnail | undefined {
  return blob && { blob, ...thumbnailSizeOf(media) }
}

function isPositive(value: number | undefined): value is number {
  // Infinity and NaN fail as well, which matters for recordings whose header holds no length. The
  // type guard lets callers use the value without a further check.
  return value !== undefined && Number.isFinite(value) && value > 0
}

function assertProject(projectId: string): void {
  if (!projectId) throw new Error('No project selected')
}
