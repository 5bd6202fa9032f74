import { ALL_FORMATS, CanvasSink, Input } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import { secondsToFrames } from '@/base/seconds-to-frames'
import '@/base/reader-worker'
import { mediaStartOf } from '@/assets/media-start'
import type { Size } from '@/base/geometry'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { type GreyPicture, greyPictureOf } from './grey-picture'

/** What of a film is looked at. */
export interface FilmRange {
  /** The film itself, or an address that serves it. */
  film: Blob | string
  sourceFps: number
  /** Source frames, as `toFrame`, which is the first one left out. */
  fromFrame: number
  toFrame: number
  /** From the last frame to the first. */
  isBackwards?: boolean
}

interface FilmFrame {
  /** Of the source. */
  frame: number
  picture: GreyPicture
}

/** The frames are smaller than the source; places in them are px of their own. */
export interface TrackingFilm extends Size {
  sourceWidth: number
  sourceHeight: number
  frames: AsyncIterable<FilmFrame>
}

const LONGEST_SIDE = 640
const SHORTEST_SIDE = 16
/** Of a frame: times in files are rounded, and must not give the frame before. */
const FRAME_INSET = 0.25
/** Backwards, this many are decoded in a row and kept. */
const BACKWARDS_AT_ONCE = 24

/** Opens the film for as long as the consumer reads its frames. */
export async function openTrackingFrames<Result>(
  { film, sourceFps, fromFrame, toFrame, isBackwards = false }: FilmRange,
  consume: (film: TrackingFilm) => Promise<Result>,
): Promise<Result> {
  const input = new Input({ source: mediaSourceOfWorker(film), formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryVideoTrack()
    if (!track) throw new Error('This media has no video to track')
    if (!(await track.canDecode())) throw new Error('This browser cannot decode the video')
    const [sourceWidth, sourceHeight] = await Promise.all([track.getDisplayWidth(), track.getDisplayHeight()])
    const scale = Math.min(1, LONGEST_SIDE / Math.max(sourceWidth, sourceHeight))
    const width = Math.max(SHORTEST_SIDE, Math.round(sourceWidth * scale))
    const height = Math.max(SHORTEST_SIDE, Math.round(sourceHeight * scale))
    const delay = await mediaStartOf(input)
    const sink = new CanvasSink(track, { width, height, fit: 'fill', poolSize: 2 })
    async function* readFrames(from: number, to: number): AsyncGenerator<FilmFrame> {
      let last = -1
      const pictures = sink.canvases(
        (from + FRAME_INSET) / sourceFps + delay,
        (to - FRAME_INSET) / sourceFps + delay,
      )
      for await (const { canvas, timestamp } of pictures) {
        const frame = secondsToFrames(timestamp - delay, sourceFps)
        // A film of changing rate can show two pictures within one frame.
        if (frame === last) continue
        last = frame
        const context = context2D(canvas)
        const { data } = context.getImageData(0, 0, width, height)
        yield { frame, picture: greyPictureOf(data, width, height) }
      }
    }
    async function* readBackwards(): AsyncGenerator<FilmFrame> {
      for (let to = toFrame; to > fromFrame; to -= BACKWARDS_AT_ONCE) {
        const kept: FilmFrame[] = []
        for await (const frame of readFrames(Math.max(fromFrame, to - BACKWARDS_AT_ONCE), to))
          kept.push(frame)
        yield* kept.reverse()
      }
    }
    const frames = isBackwards ? readBackwards() : readFrames(fromFrame, toFrame)
    return await consume({ width, height, sourceWidth, sourceHeight, frames })
  } finally {
    input.dispose()
  }
}
