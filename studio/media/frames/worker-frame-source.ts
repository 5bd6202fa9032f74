/*
 * Turns moments of a film into bitmaps that fit a box. A request waits its turn, moves the stream
 * to the clamped time, clones the stored picture, shrinks the clone on its planes where that is
 * possible, and draws it on a reused canvas whose contents leave as the bitmap. Stream and canvas
 * are shared between requests, so two of them must not overlap. The bitmaps belong to whoever
 * receives them.
 */
import { VideoSample } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { createTurns } from '@/base/turns'
import type { IsWanted } from '../records'
import { mediaSourceOfWorker } from '../workers/media-source'
import type { DecodedEntry } from './decode-messages'
import { drawSample } from './draw-sample'
import { isDrawnByProcessor, withExactBlue } from './exact-blue'
import { filmPlanes, frameOfPlanes } from './film-planes'
import { SampleStream, TIMESTAMP_SLACK } from './sample-stream'
import { openVideoSource, type VideoSource } from './video-source'

interface PictureOptions {
  colorSpace: PredefinedColorSpace
  /** The picture fits inside; it is never enlarged. */
  box: Size
}

/** Decodes pictures of one file in a worker, one request after the other. */
export class WorkerFrameSource {
  private readonly stream: SampleStream
  private context: OffscreenCanvasRenderingContext2D | null = null
  private readonly inTurn = createTurns()

  private constructor(
    readonly source: VideoSource,
    src: string,
  ) {
    this.stream = new SampleStream(source, src)
  }

  static async open(src: string, blob?: Blob): Promise<WorkerFrameSource> {
    const options = blob && { fallbackBlob: blob }
    return new WorkerFrameSource(await openVideoSource(mediaSourceOfWorker(src, options)), src)
  }

  /** The picture on screen at a moment; null when nobody wants it any more. */
  frameAt(timestamp: number, options: PictureOptions, isWanted: IsWanted): Promise<DecodedEntry | null> {
    return this.inTurn(async () => {
      const stored = await this.stream.advanceTo(this.clamp(timestamp), isWanted, true)
      if (!stored) return null
      // The end is state of the stream, which the next request moves on, so it has to be read
      // within this turn.
      const [start, end] = [stored.timestamp, this.stream.currentEnd]
      const size = sizeWithin(options.box, stored)
      // The clone is given away and closed on the way, while the stream keeps its own picture for
      // later requests.
      const sample = await withExactBlue(await scaledOnPlanes(stored.clone(), size))
      try {
        return { timestamp, start, end, bitmap: this.drawSampleToBitmap(sample, size, options.colorSpace) }
      } finally {
        sample.close()
      }
    })
  }

  /** Hands out the pictures of a row of ascending times as they come. */
  async decodeSamplesAtTimestamps(
    timestamps: readonly number[],
    options: PictureOptions,
    isWanted: IsWanted,
    take: (entry: DecodedEntry) => void,
  ): Promise<void> {
    for (const timestamp of timestamps) {
      const entry = await this.frameAt(timestamp, options, isWanted)
      // Interest may end while a picture is being decoded; its bitmap is then closed here, because
      // `take` will not receive it.
      if (!isWanted()) entry?.bitmap.close()
      else if (entry) take(entry)
    }
  }

  dispose(): void {
    this.stream.close()
    this.source.input.dispose()
  }

  private clamp(seconds: number): number {
    // The last moment lies just before the end, where there is still a picture. The lower bound is
    // applied last, so it wins in a film shorter than the slack.
    return Math.max(this.source.firstTimestamp, Math.min(seconds, this.source.duration - TIMESTAMP_SLACK))
  }

  private drawSampleToBitmap(
    sample: VideoSample,
    { width, height }: Size,
    colorSpace: PredefinedColorSpace,
  ): ImageBitmap {
    const context = this.contextFor(colorSpace)
    const { canvas } = context
    // Setting a canvas size clears it and resets its context, even when the size is the same.
    if (canvas.width !== width || canvas.height !== height) {
      canvas.width = width
      canvas.height = height
    }
    const rect = { x: 0, y: 0, width, height }
    drawSample(context, sample, rect, { hdr: this.source.hdr, colorSpace, keepLight: false })
    return canvas.transferToImageBitmap()
  }

  private contextFor(colorSpace: PredefinedColorSpace): OffscreenCanvasRenderingContext2D {
    const known = this.context as (CanvasRenderingContext2D & OffscreenCanvasRenderingContext2D) | null
    // A context keeps the colour space it was made with, so another one needs a new canvas. Its
    // size of 1 × 1 is corrected before drawing.
    if (known?.getContextAttributes().colorSpace === colorSpace) return known
    this.context = context2D(new OffscreenCanvas(1, 1), { colorSpace })
    return this.context
  }
}

function sizeWithin(box: Size, { displayWidth, displayHeight }: VideoSample): Size {
  // 1920 × 1080 in a box of 640 × 640 gives a scale of 1/3 and so 640 × 360. A very thin picture
  // keeps at least one pixel a side.
  const scale = Math.min(1, box.width / displayWidth, box.height / displayHeight)
  const [width, height] = mapTuple([displayWidth, displayHeight], (side) =>
    Math.max(1, Math.round(side * scale)),
  )
  return { width, height }
}

/** Takes the sample. Where the processor draws, scaling the planes takes a fraction of the time that a canvas does. */
async function scaledOnPlanes(sample: VideoSample, { width, height }: Size): Promise<VideoSample> {
  const isSmaller = width < sample.displayWidth
  if (!isSmaller || sample.format !== 'I420' || !isDrawnByProcessor()) return sample
  const { rotation, flip, timestamp, duration } = sample
  const even = (side: number) => side + (side % 2)
  const isUpright = rotation % 180 === 0
  // The planes lie as stored, before rotation: an upright 360 × 640 turned by 90 degrees needs
  // planes of 640 × 360. I420 halves its colour planes both ways, hence even sides.
  const size = { width: even(isUpright ? width : height), height: even(isUpright ? height : width) }
  const film = sample.toVideoFrame()
  sample.close()
  try {
    const picture = frameOfPlanes(await filmPlanes(film, size), size, film)
    return new VideoSample(picture, { rotation, flip, timestamp, duration })
  } finally {
    film.close()
  }
}
