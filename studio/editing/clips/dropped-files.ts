import type { Reason } from '@quobrix/desktop-bridge/reason'
import { notices } from '@/base/notices'
import { errorText, newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import type { MediaClipType } from '@/document/core/new-clips'
import type { PlaceableMedia } from '../records'
import type { DroppedMedia } from './drop-planning'

interface DroppedFile<Handle> {
  handle: Handle
  file: File
  mediaType: string
}

interface VideoFacts {
  mimeType: string
  width?: number
  height?: number
  fps?: number
}

/**
 * Brings files from outside into the library and answers what can be placed of them; null, with a notice, when there is
 * nothing to place.
 */
export async function importDroppedFiles<Handle, Media extends PlaceableMedia>({
  dropped,
  matchProject,
  importHandles,
  mediaTypeOf,
}: {
  /** What the drop held, read before its handler returned. */
  dropped: Promise<{ supported: boolean; entries: DroppedFile<Handle>[]; errors: Reason[] }>
  matchProject(entries: readonly DroppedFile<Handle>[]): Promise<void>
  importHandles(handles: Handle[]): Promise<Media[]>
  /** Null for what has no clip on the timeline. */
  mediaTypeOf(media: Media): MediaClipType | null
}): Promise<DroppedMedia<Media>[] | null> {
  const { supported, entries, errors } = await dropped
  if (!supported) {
    notices.warning(translate('timeline.drop.unsupported'))
    return null
  }
  if (errors.length > 0) notices.error(errors.map((reason) => errorText(reason)).join('\n'))
  if (entries.length === 0) return null

  try {
    await matchProject(entries)
  } catch (error) {
    const title = translate('timeline.drop.notInspected')
    notices.error(title, { description: errorText(error as Error, translate('common.tryAgain')) })
    return null
  }
  let imported: Media[]
  try {
    imported = await importHandles(entries.map((entry) => entry.handle))
  } catch (error) {
    const title = translate('timeline.drop.importFailed')
    notices.error(title, { description: errorText(error as Error, translate('common.tryAgain')) })
    return null
  }
  if (imported.length === 0) {
    notices.error(translate('timeline.drop.nothingImported'))
    return null
  }
  const placeable = imported.flatMap((media): DroppedMedia<Media>[] => {
    const mediaType = mediaTypeOf(media)
    return mediaType ? [{ media, mediaId: media.id, mediaType, label: media.fileName }] : []
  })
  if (placeable.length > 0) return placeable
  notices.warning(translate('timeline.drop.nonePlaceable'))
  return null
}

/** Offers a project without videos the size and rate of the first one dropped. */
export async function matchProjectToDroppedVideo({
  entries,
  libraryTypes,
  readVideo,
  offerMatch,
}: {
  entries: readonly Pick<DroppedFile<unknown>, 'file' | 'mediaType'>[]
  /** The MIME types of the open project's media; null without a project. */
  libraryTypes: readonly string[] | null
  readVideo(file: File): Promise<VideoFacts>
  offerMatch(video: { fileName: string; width: number; height: number; fps: number }): void
}): Promise<void> {
  const video = entries.find((entry) => entry.mediaType === 'video')
  if (!video || !libraryTypes || libraryTypes.some((type) => type.startsWith('video/'))) return
  const { mimeType, width, height, fps } = await readVideo(video.file)
  if (!mimeType.startsWith('video/') || !width || !height || !fps) {
    throw new TextError(newReason('errors.videoNotInspected'))
  }
  offerMatch({ fileName: video.file.name, width, height, fps })
}
