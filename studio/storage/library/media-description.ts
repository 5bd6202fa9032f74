import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { Size } from '@/base/geometry'
import { newId } from '@/base/ids'
import type { LeftOut } from '../intake/left-out'
import type { ProbedMedia } from '../ports'
import type { MediaMetadata } from '../records'
import { fitThumbnailSize, THUMBNAIL_SIDE } from './thumbnail-size'

export interface MediaThumbnail extends Size {
  blob: Blob
}

/** What a file holds, as a record that is not stored yet. */
export interface MediaReading {
  media: MediaMetadata
  /** The bytes to store: the file itself, or a model packed into one. */
  file: File
  thumbnail?: MediaThumbnail
  hasUnsupportedCodec?: boolean
  /** What will look different here. */
  leftOut?: readonly LeftOut[]
}

export interface ReadOptions {
  /** On unless false. */
  withThumbnail?: boolean
  /** Also looks for the times of the key frames, which takes longer. */
  withKeyframes?: boolean
  /** The files that a glTF names. */
  companions?: Map<string, File>
}

export type FileFacts = Pick<File, 'name' | 'size' | 'type' | 'lastModified'>

/** The record that every import begins with. */
export function describeFile(file: FileFacts, mimeType: string): MediaMetadata {
  const now = Date.now()
  return {
    id: newId(),
    fileName: file.name,
    fileSize: file.size,
    fileLastModified: file.lastModified,
    mimeType,
    storageType: 'workspace',
    duration: 0,
    width: 0,
    height: 0,
    fps: 0,
    codec: 'unknown',
    bitrate: 0,
    audioCodecSupported: true,
    videoCodecSupported: true,
    tags: [],
    createdAt: now,
    updatedAt: now,
  }
}

export function describeProbedFile(file: FileFacts, mimeType: string, probed: ProbedMedia): MediaMetadata {
  const { type, ...facts } = probed
  const known = withoutGaps(facts)
  if (type === 'video') return { ...describeFile(file, mimeType), ...known, fpsMeasured: true }
  const { duration = 0, width = 0, height = 0, codec = 'unknown', bitrate = 0 } = facts
  const { audioCodecSupported = true, sourceColor } = facts
  // A WebM file may turn out to hold sound alone.
  const heldType = type === 'audio' ? mimeType.replace('video/', 'audio/') : mimeType
  const described = describeFile(file, heldType)
  return {
    ...described,
    duration,
    width,
    height,
    codec,
    bitrate,
    audioCodecSupported,
    ...(sourceColor && { sourceColor }),
  }
}

/** A sound has no picture; its card is wide. */
export function thumbnailSizeOf({ width, height }: Size, maxSide = THUMBNAIL_SIDE): Size {
  return width > 0 && height > 0
    ? fitThumbnailSize(width, height, maxSide)
    : { width: maxSide, height: Math.max(1, Math.round((maxSide * 9) / 16)) }
}
