/*
 * Finds black bars around a video by measuring a few small stills spread over its length. Each
 * still that is not wholly dark yields its dark margins, and per side the smallest margin decides,
 * as a share of the frame, so the result can be scaled to the size of the source. The answer is
 * kept as a promise per medium, which lets calls that overlap share one measurement.
 */
import { context2D } from '@/base/canvas-pool'
import { isAbortError } from '@/base/failures'
import type { Rect, Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import { openSourceFrameEvidence } from '@/media/frames/source-stills'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

/** px of black at each side of a frame. */
export interface FrameBars extends Size {
  top: number
  bottom: number
  left: number
  right: number
}

const LONG_EDGE = 320
const LOOKED_AT = 8
/** Dark frames tell nothing. */
const LEAST_MEASURED = 3
/** Of a side: less is an edge that flickers, more a picture within the picture. */
const LEAST_SHARE = 0.01
const MOST_SHARE = 0.4
/** Of 255. */
const BLACK = 24

const log = createLogger('Reframe')
const pictures = new Map<string, Promise<Rect | null>>()

/** What of the source shows a picture, between the bars that every frame has; null without bars. */
export function detectPictureBars(frames: readonly FrameBars[], { width, height }: Size): Rect | null {
  if (frames.length < LEAST_MEASURED) return null
  const shareOf = (side: 'top' | 'bottom' | 'left' | 'right', length: 'width' | 'height') => {
    // One bright frame is enough to rule out a bar: the smallest share counts, as darkness at an
    // edge may belong to a scene.
    const share = Math.min(...frames.map((frame) => frame[side] / frame[length]))
    return share >= LEAST_SHARE && share <= MOST_SHARE ? share : 0
  }
  const [top, bottom] = [shareOf('top', 'height'), shareOf('bottom', 'height')]
  const [left, right] = [shareOf('left', 'width'), shareOf('right', 'width')]
  if (top + bottom + left + right === 0) return null
  // With 22 of 180 rows black above and below and a height of 1080, `y` is 132 and `height` 816.
  return {
    x: Math.round(left * width),
    y: Math.round(top * height),
    width: Math.round((1 - left - right) * width),
    height: Math.round((1 - top - bottom) * height),
  }
}

/** The same of a clip's medium, looked at once. */
export async function pictureBarsOf(
  { type, mediaId, crop }: TimelineItem,
  signal: AbortSignal,
): Promise<Rect | null> {
  const media = mediaId === undefined ? undefined : MediaLibraryStore.getState().mediaById[mediaId]
  if (type !== 'video' || crop || !media?.duration || !media.width || !media.height) return null
  const known = pictures.get(media.id)
  if (known) return known
  const looking = measureFrames(media, signal).then((frames) => detectPictureBars(frames, media))
  pictures.set(media.id, looking)
  try {
    return await looking
  } catch (error) {
    // A failure is forgotten so that a later call measures again; a null for no bars stays.
    pictures.delete(media.id)
    if (isAbortError(error)) throw error
    log.warn('Bars in the picture could not be measured; framing the whole source', error)
    return null
  }
}

async function measureFrames(
  { id, mimeType, duration }: { id: string; mimeType: string; duration: number },
  signal: AbortSignal,
): Promise<FrameBars[]> {
  const stills = await openSourceFrameEvidence(id, mimeType, LONG_EDGE, signal)
  try {
    // Middles of eight equal parts: a duration of 80 gives 5, 15 and so on to 75, away from both
    // ends.
    const times = Array.from({ length: LOOKED_AT }, (_, index) => ((index + 0.5) / LOOKED_AT) * duration)
    const frames: FrameBars[] = []
    for await (const { canvas } of stills.series(times)) {
      const bars = measureBars(context2D(canvas).getImageData(0, 0, canvas.width, canvas.height))
      if (bars) frames.push(bars)
    }
    return frames
  } finally {
    stills.dispose()
  }
}

/** Null where the whole frame is dark. */
function measureBars({ data, width, height }: ImageData): FrameBars | null {
  const isLight = (x: number, y: number) => {
    const at = 4 * (y * width + x)
    // The brightest channel decides, so a strong blue still counts as light.
    return Math.max(data[at]!, data[at + 1]!, data[at + 2]!) > BLACK
  }
  let [left, right, top, bottom] = [width, 0, height, 0]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!isLight(x, y)) continue
      left = Math.min(left, x)
      right = Math.max(right, x + 1)
      top = Math.min(top, y)
      bottom = Math.max(bottom, y + 1)
    }
  }
  // Only a frame without a light pixel leaves `right` at 0, since each one sets it to 1 or more.
  return right === 0 ? null : { width, height, top, left, bottom: height - bottom, right: width - right }
}
