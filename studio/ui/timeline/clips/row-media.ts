/*
 * Loads the filmstrips, waveforms and thumbnails that a canvas-drawn row shows and hands them to
 * the painter synchronously. A request waits until the view rests, drops the clips without room
 * for a picture, follows each remaining medium once and, for video, asks for the frames of the
 * tiles near the view. Results end up in the maps here or in the cache of the filmstrip service,
 * and the callback given at creation tells the row to paint again. Since the row requests at each
 * paint, the timer and the record of followed media keep repeated requests cheap.
 */
import { isAbortError } from '@/base/failures'
import { groupBy } from '@/base/group-by'
import { lastOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import { filmstripService } from '@/media/filmstrip/filmstrip-service'
import { collectTileFrameIndices, computeFilmstripTileWindow } from '@/media/filmstrip/tiles'
import type { CachedWaveform, FilmstripFrame } from '@/media/records'
import { waveformService } from '@/media/waveform/waveform-service'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { getThumbnailBlobUrl } from '@/storage/library/thumbnail-urls'
import { playedSourceOf, tileWidthFor } from '../media-visuals/clip-painting'
import { deferWhilePlaying } from '../viewport/defer-while-playing'
import { hasRoomForPicture } from './clip-details'

interface RowViewport {
  pixelsPerSecond: number
  viewportWidth: number
  scrollLeft: number
}

const OVERSCAN_PX = 600
const LEAST_PAD_TILES = 2
/** A scroll asks once, for where it ends. */
const ASK_AFTER_MS = 120

const log = createLogger('RowMedia')

/** The frames that the filmstrip of a medium needs for its clips in or near the view, in order. */
function filmstripTargetFrames(
  items: readonly TimelineItem[],
  sourceDuration: number,
  fps: number,
  { pixelsPerSecond, viewportWidth, scrollLeft }: RowViewport,
  tileWidth: number,
): number[] {
  // A set, because several clips of one medium may show the same source frames, which need to be
  // asked for only once.
  const indices = new Set<number>()
  // At scale zero each clip has no width, and without a viewport nothing is in view, so there is
  // nothing to ask for.
  if (pixelsPerSecond <= 0 || viewportWidth <= 0) return []
  for (const item of items) {
    const played = playedSourceOf(item, fps)
    const renderWidth = (item.durationInFrames / fps) * pixelsPerSecond
    if (renderWidth <= 0 || played.effectiveEnd <= played.effectiveStart) continue
    // A clip from frame 60 that lasts 90 frames, at 30 fps and 100 pixels per second, starts at
    // 200 px and is 300 px wide. With scrollLeft 350 and a viewport of 800 px, the ratios below
    // are (350 - 200) / 300 = 0.5 and (1150 - 200) / 300 = 3.17. They are not clamped here: below
    // 0 or above 1 means that the view reaches past that edge of the clip.
    const left = (item.from / fps) * pixelsPerSecond
    const { startTile, endTile } = computeFilmstripTileWindow({
      renderWidth,
      tileWidth,
      visibleStartRatio: (scrollLeft - left) / renderWidth,
      visibleEndRatio: (scrollLeft + viewportWidth - left) / renderWidth,
      minimumPadTiles: LEAST_PAD_TILES,
      minimumPadPx: OVERSCAN_PX,
      maxWindowWidth: viewportWidth + 2 * OVERSCAN_PX,
    })
    collectTileFrameIndices(
      { ...played, startTile, endTile, tileWidth, pixelsPerSecond, sourceDuration },
      indices,
    )
  }
  // The compare function is needed, as the default sort compares text and would put 10 before 9.
  return [...indices].sort((a, b) => a - b)
}

export interface RowMedia {
  framesOf(mediaId: string): readonly FilmstripFrame[]
  waveformOf(mediaId: string): CachedWaveform | undefined
  thumbnailOf(mediaId: string): HTMLImageElement | undefined
  /** Has the pictures and sounds loaded of those clips that have room for them, once the view rests. */
  request(items: readonly TimelineItem[], fps: number, view: RowViewport, pictureHeight: number): void
  dispose(): void
}

/** Pictures and sounds for a row whose clips one canvas draws; each medium is asked for once. */
export function createRowMedia(onChange: () => void): RowMedia {
  // Doubles as the record of followed media: once a medium has a key here, follow does nothing
  // more for it.
  const releases = new Map<string, () => void>()
  const waveforms = new Map<string, CachedWaveform>()
  const thumbnails = new Map<string, HTMLImageElement>()
  let asking: ReturnType<typeof setTimeout> | undefined
  let isDisposed = false

  // Both the subscription and the finished load end here, and whichever arrives last replaces the
  // one before.
  const keep = (mediaId: string, waveform: CachedWaveform) => {
    waveforms.set(mediaId, waveform)
    onChange()
  }
  const follow = (mediaId: string, type: TimelineItem['type']) => {
    if (releases.has(mediaId)) return
    if (type === 'video') releases.set(mediaId, filmstripService.subscribe(mediaId, onChange))
    else if (type === 'audio') {
      // The subscription stands before the load starts, so that whatever the service reports in
      // the meantime is shown too.
      releases.set(
        mediaId,
        waveformService.subscribe(mediaId, (waveform) => keep(mediaId, waveform)),
      )
      void load(mediaId, async (url) => keep(mediaId, await waveformService.getWaveform(mediaId, url)))
    } else if (type === 'image') {
      // An image has no service to subscribe to. Its entry still marks the medium as followed, and
      // releasing it drops the picture.
      releases.set(mediaId, () => thumbnails.delete(mediaId))
      void loadThumbnail(mediaId)
    }
  }
  const loadThumbnail = async (mediaId: string) => {
    // A failure counts as having no thumbnail, and the row goes on without that picture.
    const url = await getThumbnailBlobUrl(mediaId).catch(() => null)
    if (!url || isDisposed) return
    const picture = new Image()
    picture.src = url
    picture.onload = () => {
      // Stored only once it has loaded, so that the painter never gets an image that has no pixels
      // yet.
      thumbnails.set(mediaId, picture)
      onChange()
    }
  }
  const load = async (mediaId: string, read: (url: string) => Promise<unknown>) => {
    try {
      const url = await resolveMediaUrl(mediaId)
      // The row may have been disposed while the URL was being resolved, and then nothing is read.
      if (url && !isDisposed) await read(url)
    } catch (error) {
      // An aborted load is an expected end and is not logged. Other errors stop here too, because
      // the callers do not wait for the promise.
      if (!isAbortError(error)) log.warn(`Could not load what a row shows of ${mediaId}`, error)
    }
  }
  return {
    framesOf: (mediaId) => filmstripService.getFromCacheSync(mediaId)?.frames ?? [],
    waveformOf: (mediaId) => waveforms.get(mediaId),
    thumbnailOf: (mediaId) => thumbnails.get(mediaId),
    request(clips, fps, view, pictureHeight) {
      const ask = () => {
        // deferWhilePlaying may run this after the timer has fired, when clearing the timer in
        // dispose no longer helps.
        if (isDisposed) return
        // The test gets the width in pixels: 15 frames at 30 fps and 80 pixels per second give 40.
        const items = clips.filter(({ type, durationInFrames }) =>
          hasRoomForPicture(type, (durationInFrames / fps) * view.pixelsPerSecond),
        )
        // Clips of one medium go together, so that a video gets one filmstrip request with the
        // frames of all its clips here.
        for (const [mediaId, played] of groupBy(items, (item) => item.mediaId)) {
          if (!mediaId) continue
          const { type } = lastOf(played)
          follow(mediaId, type)
          // A video that the library does not know, or whose duration is not known, counts as 0
          // long and gets no filmstrip request.
          const duration = MediaLibraryStore.getState().mediaById[mediaId]?.duration ?? 0
          if (type !== 'video' || duration <= 0) continue
          const targetFrameIndices = filmstripTargetFrames(
            played,
            duration,
            fps,
            view,
            tileWidthFor(pictureHeight),
          )
          void load(mediaId, (url) =>
            filmstripService.getFilmstrip(mediaId, url, duration, undefined, null, { targetFrameIndices }),
          )
        }
      }
      // Each call replaces the one still waiting, so in a burst of paints only the last clips and
      // view are used.
      clearTimeout(asking)
      asking = setTimeout(() => deferWhilePlaying(ask), ASK_AFTER_MS)
    },
    dispose() {
      isDisposed = true
      clearTimeout(asking)
      for (const release of releases.values()) release()
    },
  }
}
