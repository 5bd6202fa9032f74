/*
 * Turns moments of a stored asset into canvases scaled to a given long edge. The MIME type picks
 * the reader: films go through a SampleStream, GIFs through their frame cache, and other types
 * through an image element. The readers share one shape, read and dispose, and the returned object
 * wraps read with checks of the abort signal. A film keeps its stream and input open until dispose
 * is called.
 */
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { mediaSourceOfUrl } from '../workers/media-source'
import { gifFrameCache } from './animated-images'
import { drawSample } from './draw-sample'
import { SampleStream } from './sample-stream'
import { openVideoSource } from './video-source'

interface SourceStill {
  canvas: OffscreenCanvas
  /** When the source begins to show it, and for how long. */
  sampleTimeSeconds: number
  sampleDurationSeconds: number
}

export interface SourceStills {
  frame(seconds: number): Promise<SourceStill>
  series(times: readonly number[]): AsyncIterable<{ time: number; canvas: OffscreenCanvas }>
  dispose(): void
}

type ReadStill = (seconds: number) => Promise<SourceStill>

/** Pictures of an asset itself, no timeline involved. Rejects when it can't be decoded. */
export async function openSourceFrameEvidence(
  mediaId: string,
  mimeType: string,
  longEdge: number,
  signal: AbortSignal,
): Promise<SourceStills> {
  signal.throwIfAborted()
  const url = await resolveMediaUrl(mediaId)
  if (!url) throw new Error('The asset cannot be opened.')
  const { read, dispose } = mimeType.startsWith('video/')
    ? await openFilm(url, longEdge, signal)
    : await openImage(mediaId, url, mimeType, longEdge)
  const frame: ReadStill = async (seconds) => {
    signal.throwIfAborted()
    const still = await read(seconds)
    // The image readers know nothing of the signal, so an abort during their wait is noticed here.
    signal.throwIfAborted()
    return still
  }
  return {
    frame,
    async *series(times) {
      for (const time of times) yield { time, canvas: (await frame(time)).canvas }
    },
    dispose,
  }
}

async function openFilm(
  url: string,
  longEdge: number,
  signal: AbortSignal,
): Promise<{ read: ReadStill; dispose(): void }> {
  const source = await openVideoSource(mediaSourceOfUrl(url))
  const stream = new SampleStream(source, url)
  return {
    async read(seconds) {
      const { duration, firstTimestamp } = source
      // Times outside the film give its first or last picture. The end itself belongs to no
      // picture, so the limit lies a millisecond before it: in a film of 2 s that starts at 0, 99
      // becomes 1.999.
      const time = Math.max(firstTimestamp, Math.min(seconds, duration - 0.001))
      const sample = await stream.advanceTo(time, () => !signal.aborted)
      // The stream also answers null when the signal has aborted; checked first, that rejects as
      // an abort and not as a missing picture.
      signal.throwIfAborted()
      if (!sample) throw new Error('The asset has no picture at that time.')
      const { canvas, context } = makeCanvas(source.size, longEdge)
      const { width, height } = canvas
      const look = { hdr: source.hdr, colorSpace: 'srgb', keepLight: false } as const
      // The stream owns the sample and closes it when it moves on, so the picture has to be copied
      // before the next read.
      drawSample(context, sample, { x: 0, y: 0, width, height }, look)
      return { canvas, sampleTimeSeconds: sample.timestamp, sampleDurationSeconds: sample.duration }
    },
    dispose() {
      stream.close()
      source.input.dispose()
    },
  }
}

async function openImage(
  mediaId: string,
  url: string,
  mimeType: string,
  longEdge: number,
): Promise<{ read: ReadStill; dispose(): void }> {
  const dispose = () => {}
  if (mimeType !== 'image/gif') {
    const image = new Image()
    image.src = url
    await image.decode()
    const size = { width: image.naturalWidth, height: image.naturalHeight }
    // Drawn once and handed out by each read, so a caller that draws on it changes what later
    // reads give.
    const canvas = drawScaled(image, size, longEdge)
    return { read: async () => ({ canvas, sampleTimeSeconds: 0, sampleDurationSeconds: 0 }), dispose }
  }
  const animation = await gifFrameCache.getGifFrames(mediaId, url)
  return {
    async read(seconds) {
      const { frame } = gifFrameCache.getFrameAtTime(animation, seconds * 1000)
      const index = animation.frames.indexOf(frame)
      const duration = animation.durations[index]!
      return {
        canvas: drawScaled(frame, animation, longEdge),
        sampleTimeSeconds: (animation.cumulativeDelays[index]! - duration) / 1000,
        sampleDurationSeconds: duration / 1000,
      }
    },
    dispose,
  }
}

function drawScaled(picture: CanvasImageSource, size: Size, longEdge: number): OffscreenCanvas {
  const { canvas, context } = makeCanvas(size, longEdge)
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas
}

function makeCanvas(
  { width, height }: Size,
  longEdge: number,
): { canvas: OffscreenCanvas; context: OffscreenCanvasRenderingContext2D } {
  // Small pictures are not enlarged, and no side falls to zero: 1000 by 2 at a long edge of 100
  // would give 100 by 0.2, which becomes 100 by 1.
  const scale = Math.min(1, longEdge / Math.max(width, height))
  const [scaledWidth, scaledHeight] = mapTuple([width, height], (side) =>
    Math.max(1, Math.round(side * scale)),
  )
  const canvas = new OffscreenCanvas(scaledWidth, scaledHeight)
  const context = context2D(canvas)
  context.imageSmoothingQuality = 'high'
  return { canvas, context }
}
