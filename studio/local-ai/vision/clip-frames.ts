import { ALL_FORMATS, BlobSource, CanvasSink, Input } from 'mediabunny'
import { newReason, TextError } from '@/base/text-error'
import '@/base/reader-worker'
import { mediaStartOf } from '@/assets/media-start'
import type { Rect, Size } from '@/base/geometry'

/** Into the frame, so that rounding does not read the one before. */
const FRAME_INSET = 0.01
/** Backwards, this many are decoded in a row and kept. */
const REVERSED_AT_ONCE = 30

export interface ClipFrames {
  size: Size
  /** The pictures at these seconds, squeezed to the size; of a part of them where `crop` is given. */
  read(seconds: readonly number[], size: Size, crop?: Rect): AsyncGenerator<Uint8ClampedArray>
  dispose(): void
}

/** Where in its source a frame of a result lies. */
function resultFrameSeconds({ start, fps }: { start: number; fps: number }, frame: number): number {
  return start + (frame + FRAME_INSET) / fps
}

/** Decodes footage for a model. */
export async function openClipFrames(file: Blob): Promise<ClipFrames> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryVideoTrack()
    if (!track) throw new TextError(newReason('errors.clipWithoutVideo'))
    const [width, height, delay] = await Promise.all([
      track.getDisplayWidth(),
      track.getDisplayHeight(),
      mediaStartOf(input),
    ])
    return {
      size: { width, height },
      async *read(seconds, size, crop = { x: 0, y: 0, ...size }) {
        const sink = new CanvasSink(track, { ...size, fit: 'fill', poolSize: 2 })
        let last: Uint8ClampedArray | null = null
        for await (const frame of sink.canvasesAtTimestamps(seconds.map((time) => time + delay))) {
          const context = frame?.canvas.getContext('2d') as
            | OffscreenCanvasRenderingContext2D
            | null
            | undefined
          last = context?.getImageData(crop.x, crop.y, crop.width, crop.height).data ?? last
          if (!last) throw new TextError(newReason('errors.frameUndecoded'))
          yield last
        }
      },
      dispose: () => input.dispose(),
    }
  } catch (error) {
    input.dispose()
    throw error
  }
}

/** The frames of a result from `first` down to 0. */
export async function* readBackwards(
  clip: ClipFrames,
  range: { start: number; fps: number },
  first: number,
  size: Size,
): AsyncGenerator<Uint8ClampedArray> {
  for (let end = first + 1; end > 0; end -= REVERSED_AT_ONCE) {
    const begin = Math.max(0, end - REVERSED_AT_ONCE)
    const pictures: Uint8ClampedArray[] = []
    for await (const picture of clip.read(frameTimes(range, begin, end), size)) pictures.push(picture)
    for (let picture = pictures.pop(); picture; picture = pictures.pop()) yield picture
  }
}

export function frameTimes(range: { start: number; fps: number }, begin: number, end: number): number[] {
  return Array.from({ length: end - begin }, (_, index) => resultFrameSeconds(range, begin + index))
}
