import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { addItem, addItemOnNewTrack } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { createMediaClipItem, mediaDurationInFrames } from '@/document/core/new-clips'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { addOuterTrack } from '@/editing/clips/drop-tracks'
import { acceptsItemType, editableTracks, findFreeStart, findTrackForMedia } from '@/editing/clips/placement'
import type { MediaMetadata } from '../records'
import { fileTypeOf } from './import-file'
import { MediaLibraryStore } from './media-library-store'
import { resolveMediaUrl } from './media-urls'

type PlacedKind = 'video' | 'image' | 'audio'

const log = createLogger('PlaceMedia')

/** At the playhead or the given frame: on the named track, else where such media belong, else on a new one. */
export async function insertRemoteMediaAtPlayhead(
  media: MediaMetadata,
  kind: PlacedKind,
  label: string,
  options: { fromFrame?: number; trackId?: string; newTrack?: boolean } = {},
): Promise<{ itemIds: string[]; trackId: string }> {
  const projectId = openProject().id
  const blobUrl = await resolveMediaUrl(media.id)
  if (!blobUrl) throw new Error(`${media.fileName} could not be opened.`)
  const { id, metadata: canvas } = openProject()
  if (id !== projectId) throw new TextError(newReason('errors.otherProject'))

  const { fps: projectFps } = useTimelineStore.getState()
  const { tracks, items } = ItemsStore.getState()
  const from = Math.max(0, Math.round(options.fromFrame ?? PlaybackStore.getState().currentFrame))
  const durationInFrames = mediaDurationInFrames(media, kind, projectFps)
  const named = editableTracks(tracks).find(
    (track) =>
      track.id === options.trackId &&
      acceptsItemType(track, items, kind) &&
      findFreeStart(from, durationInFrames, track.id, items) === from,
  )
  const found = options.trackId === undefined ? findTrackForMedia(kind, from, durationInFrames) : named
  const free = options.newTrack ? undefined : found
  const place = free
    ? { trackId: free.id, tracks }
    : addOuterTrack(tracks, kind === 'audio' ? 'audio' : 'video')
  const clip = createMediaClipItem({
    media,
    mediaId: media.id,
    mediaType: kind,
    label,
    projectFps,
    blobUrl,
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    placement: { trackId: place.trackId, from, durationInFrames },
  })
  if (free) addItem(clip)
  else addItemOnNewTrack(clip, place.tracks)
  log.info('Inserted remote media at playhead', { mediaId: media.id, kind, from, createdTrack: !free })
  return { itemIds: [clip.id], trackId: place.trackId }
}

/** Rejects with a `TextError`. */
export async function addVideoFromUrl(url: string, label: string): Promise<void> {
  openProject()
  const { mediaLibraryService } = await import('./media-library-service')
  const file = await mediaLibraryService.fetchMediaFromUrl(url)
  if (fileTypeOf(file).kind !== 'video') throw new Error('That address does not hold a video.')
  const [media] = await MediaLibraryStore.getState().importMediaFromFile(file)
  if (media) await insertRemoteMediaAtPlayhead(media, 'video', label)
}

function openProject() {
  const { currentProject } = CurrentProjectStore.getState()
  if (!currentProject) throw new Error('No active project is open.')
  return currentProject
}
