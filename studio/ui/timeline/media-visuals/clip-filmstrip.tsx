/*
 * Shows the frames of a video clip as a row of tiles on a windowed canvas. Painting drives the
 * loading: each paint lays out tiles from the frames at hand, then works out which source frames
 * the window wants and asks the service for them after a pause. New frames come back through the
 * subscription and cause the next paint. Stored frames are loaded on their own path, which needs
 * no URL. The state of all this lives in one attachment, which is replaced when the clip or its
 * source changes.
 */
import { useEffect } from 'react'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { StudioSettingsStore } from '@/base/settings'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import type { TimelineItem } from '@/document/records'
import { filmstripService } from '@/media/filmstrip/filmstrip-service'
import { collectTileFrameIndices, type FilmstripTile, layoutFilmstripTiles } from '@/media/filmstrip/tiles'
import { resolveFilmstripSource } from '@/media/filmstrip/view-bindings'
import type { FilmstripFrame } from '@/media/records'
import { useMediaMetadataById } from '@/storage/library/media-lookup'
import { deferWhilePlaying } from '../viewport/defer-while-playing'
import { type PlayedSource, paintFilmstripTiles, playedSourceOf, tileWidthFor } from './clip-painting'
import { framePicture } from './frame-pictures'
import './media-visuals.css'
import { type CanvasWindow, registerWindowedCanvas, repaintCanvas } from './windowed-canvas'

interface FilmstripView {
  mediaId: string
  /** Null until the file can be read; stored frames show even so. */
  src: string | null
  /** Seconds of the source. */
  duration: number
  sourceIsHdr: boolean
  played: PlayedSource
}

const OVERSCAN_PX = 600
/** A scroll or zoom gesture asks once, for where it ends. */
const ASK_AFTER_MS = 120

const log = createLogger('ClipFilmstrip')

/** The pictures of a video clip over the whole of its parent, which must be positioned. */
export function ClipFilmstrip({ item, fps }: { item: TimelineItem; fps: number }) {
  const isShown = useStore(
    StudioSettingsStore,
    ({ showFilmstrips, enableFilmstripExtraction }) => showFilmstrips && enableFilmstripExtraction,
  )
  return isShown && item.mediaId ? <MediaFilmstrip item={item} fps={fps} mediaId={item.mediaId} /> : null
}

function MediaFilmstrip({ item, fps, mediaId }: { item: TimelineItem; fps: number; mediaId: string }) {
  const canvas = useElement<HTMLCanvasElement>()
  // Stays 0 while the metadata is unknown, and then no frames are asked for.
  const duration = useMediaMetadataById(mediaId)?.duration ?? 0
  const { filmstripSourceUrl: src, sourceIsHdr } = resolveFilmstripSource(mediaId, true)
  useEffect(() => {
    const played = playedSourceOf(item, fps)
    return attachFilmstrip(canvas.current, { mediaId, src, duration, sourceIsHdr, played })
  }, [item, fps, mediaId, src, duration, sourceIsHdr])
  return <canvas className="quobrix-clip-visual" ref={canvas} />
}

function attachFilmstrip(canvas: HTMLCanvasElement, view: FilmstripView): () => void {
  const { mediaId, src, duration, sourceIsHdr, played } = view
  // Filled by the layout in each paint and read right after it, so one array serves every paint.
  const tiles: FilmstripTile[] = []
  const shownIndices = new Set<number>()
  let frames: readonly FilmstripFrame[] = []
  // The frame indices of the last request as one string, such as "0 30 60", so that a repaint with
  // the same wish asks for nothing.
  let asked = ''
  let asking: ReturnType<typeof setTimeout> | undefined

  const repaint = () => repaintCanvas(canvas)
  const pictureOf = (frame: FilmstripFrame) => framePicture(frame, repaint)

  const askForFrames = (
    { visibleStartPx, visibleEndPx, pixelsPerSecond }: CanvasWindow,
    tileWidth: number,
  ) => {
    shownIndices.clear()
    // Tiles count from the clip's start, and those cut by an edge are included: with 160 px tiles,
    // a window from 700 to 1,700 gives 4 and 11.
    const startTile = Math.floor(visibleStartPx / tileWidth)
    const endTile = Math.ceil(visibleEndPx / tileWidth)
    const shown = { startTile, endTile, tileWidth, pixelsPerSecond, sourceDuration: duration, ...played }
    const targetFrameIndices = [...collectTileFrameIndices(shown, shownIndices)]
    const wish = targetFrameIndices.join(' ')
    if (!src || duration <= 0 || wish === asked) return
    // Noted before the pause, so that repaints with the same wish don't restart the timer; a
    // different wish replaces the one still waiting.
    asked = wish
    clearTimeout(asking)
    const ask = () => {
      const options = { targetFrameIndices, sourceIsHdr }
      filmstripService.getFilmstrip(mediaId, src, duration, undefined, null, options).catch((error) => {
        if (!isAbortError(error)) log.warn(`Could not load the filmstrip of ${mediaId}`, error)
      })
    }
    asking = setTimeout(() => deferWhilePlaying(ask), ASK_AFTER_MS)
  }

  const releases = [
    registerWindowedCanvas(canvas, OVERSCAN_PX, (context, window) => {
      const tileWidth = tileWidthFor(window.height)
      layoutFilmstripTiles({ ...window, ...played, frames, tileWidth }, tiles)
      paintFilmstripTiles(context, tiles, window.height, pictureOf)
      // Comes after the painting, so what is at hand shows first and the gaps are filled by a
      // later paint.
      askForFrames(window, tileWidth)
    }),
    filmstripService.subscribe(mediaId, (strip) => {
      frames = strip.frames
      // Cleared, they are asked for anew.
      if (!filmstripService.getFromCacheSync(mediaId)) asked = ''
      // Also what refills a cleared strip: the repaint runs the painter, which then finds its wish
      // not yet asked for.
      repaint()
    }),
  ]
  filmstripService
    .loadFromDisk(mediaId, duration)
    .catch((error) => log.debug(`No stored filmstrip of ${mediaId}`, error))
  return () => {
    clearTimeout(asking)
    for (const release of releases) release()
  }
}
