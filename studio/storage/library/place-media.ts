/*
 * Puts a library medium on the timeline of the open project. `addVideoFromUrl` fetches and imports
 * a video first and then hands it to `insertRemoteMediaAtPlayhead`, which opens its address,
 * settles frame and track and lets `planMediaDrop` do the placing. Both throw when no project is
 * open.
 */
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { type DroppedMedia, reportPlacementResult } from '@/editing/clips/drop-planning'
import {
  type DropTarget,
  newOuterTrack,
  planMediaDrop,
  targetForMedia,
  toDropEntry,
} from '@/editing/clips/media-placement'
import { acceptsItemType, editableTracks, findFreeStart, kindOfItemType } from '@/editing/clips/placement'
import type { MediaMetadata } from '../records'
import { fileTypeOf } from './import-file'
import { MediaLibraryStore } from './media-library-store'
import { resolveMediaUrl } from './media-urls'

type PlacedKind = 'video' | 'image' | 'audio'

const log = createLogger('PlaceMedia')

/**
 * At the playhead or the given frame: where such media belong, or on the named track, in whose place a new one steps in
 * when it is taken.
 */
export async function insertRemoteMediaAtPlayhead(
  media: MediaMetadata,
  kind: PlacedKind,
  label: string,
  options: { fromFrame?: number; trackId?: string; newTrack?: boolean } = {},
): Promise<{ itemIds: string[]; trackId: string }> {
  // Remembered before the wait, since another project may be open once the medium's address is
  // there; the clip would then land in the wrong one.
  const projectId = openProject().id
  const blobUrl = await resolveMediaUrl(media.id)
  if (!blobUrl) throw new Error(`${media.fileName} could not be opened.`)
  if (openProject().id !== projectId) throw new TextError(newReason('errors.otherProject'))

  // A whole frame from 0 on: 12.6 becomes 13 and -3 becomes 0. The playhead is read after the
  // wait, so its position at that moment counts.
  const from = Math.max(0, Math.round(options.fromFrame ?? PlaybackStore.getState().currentFrame))
  const dropped = { media, mediaId: media.id, mediaType: kind, label }
  const dropResult = planMediaDrop(new Map([[dropped, blobUrl]]), from, findTarget(dropped, from, options))
  const { items, tracks } = dropResult
  // Compares identity, not content: any array other than the store's own counts as a new track.
  const createdTrack = tracks !== ItemsStore.getState().tracks
  reportPlacementResult({ dropResult, requestedCount: 1, label })
  log.info('Inserted remote media at playhead', { mediaId: media.id, kind, from, createdTrack })
  // The track's id is empty when nothing was placed.
  return { itemIds: items.map(({ id }) => id), trackId: items[0]?.trackId ?? '' }
}

/** Rejects with a `TextError`. */
export async function addVideoFromUrl(url: string, label: string): Promise<void> {
  // Called only for its error, so that nothing is downloaded without a project.
  openProject()
  const { mediaLibraryService } = await import('./media-library-service')
  const file = await mediaLibraryService.fetchMediaFromUrl(url)
  // Checked before the import, so that other files do not enter the library.
  if (fileTypeOf(file).kind !== 'video') throw new Error('That address does not hold a video.')
  const [media] = await MediaLibraryStore.getState().importMediaFromFile(file)
  if (media) await insertRemoteMediaAtPlayhead(media, 'video', label)
}

function findTarget(
  dropped: DroppedMedia,
  from: number,
  { trackId, newTrack }: { trackId?: string; newTrack?: boolean },
): DropTarget {
  if (trackId === undefined && !newTrack) return targetForMedia([dropped], from)
  const { tracks, items } = ItemsStore.getState()
  const { mediaType, durationInFrames } = toDropEntry(dropped)
  // The named track is taken only if the clip can start exactly at the wished frame: with `from`
  // at 100, an answer of 150 rules it out. With `newTrack` alone the id is undefined, no track
  // matches and a new one is made.
  const named = editableTracks(tracks).find(
    (track) =>
      track.id === trackId &&
      acceptsItemType(track, items, mediaType) &&
      findFreeStart(from, durationInFrames, track.id, items) === from,
  )
  return named ? { trackId: named.id } : newOuterTrack(kindOfItemType(mediaType))
}

function openProject() {
  const { currentProject } = CurrentProjectStore.getState()
  if (!currentProject) throw new Error('No active project is open.')
  return currentProject
}
