/*
 * Finds how large each SVG image of a composition gets in the film, then draws it once at that
 * size. `largestBoxes` walks the root timeline and the played compositions, resolves each picture
 * at sampled moments and keeps one growing box per address. `drawVectorPictures` then draws them
 * side by side; a picture that fails is logged and left out of the map, so the others still
 * arrive.
 */
import { resolveItemTransform } from '@/animation/values/item-transform'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { drawVectorPicture } from '../frames/image-element'
import type { ExportComposition } from '../records'
import { playedCompositions } from './played-timelines'

/** Moments at which a layer's size is looked at, from its first frame to its last. */
const MOMENTS = 33

const log = createLogger('VectorPictures')

/** Vector pictures by their address, as large as the film shows them: a worker can't draw them. */
export async function drawVectorPictures(
  composition: ExportComposition,
  film: Size,
): Promise<Map<string, ImageBitmap>> {
  const largest = largestBoxes(composition, film)
  const drawn = new Map<string, ImageBitmap>()
  await Promise.all(
    Array.from(largest, async ([src, box]) => {
      try {
        drawn.set(src, await drawVectorPicture(src, box))
      } catch (error) {
        log.warn('A vector picture could not be drawn', { error })
      }
    }),
  )
  return drawn
}

/** At least that of the film: cameras and compound clips come closer, too. */
function largestBoxes(composition: ExportComposition, film: Size): Map<string, Size> {
  // With a composition 1920 wide and a film of 3840 the scale is 2: a layer 2500 wide needs 5000
  // pixels. Nested timelines use the same scale.
  const scale = film.width / composition.width
  const root = { ...composition, items: composition.tracks.flatMap((track) => track.items) }
  const largest = new Map<string, Size>()
  for (const timeline of [root, ...playedCompositions(composition)]) {
    const { items, keyframes = [], markers } = timeline
    const pictures = items.filter(isVector)
    if (pictures.length === 0) continue
    const itemById = new Map(items.map((item) => [item.id, item]))
    const keysById = new Map(keyframes.map((keys) => [keys.itemId, keys]))
    const source = {
      canvas: timeline,
      markers,
      getItem: (id: string) => itemById.get(id),
      getKeyframes: (id: string) => keysById.get(id),
    }
    for (const item of pictures) {
      // Starts from the box that an earlier layer with the same address left, else from the film's
      // size. Width and height grow apart, so they may come from different moments.
      const { width, height } = largest.get(item.src!) ?? film
      const boxes = momentsOf(item).map((frame) => resolveItemTransform(item, { ...source, frame }))
      largest.set(item.src!, {
        width: Math.max(width, ...boxes.map((box) => box.width * scale)),
        height: Math.max(height, ...boxes.map((box) => box.height * scale)),
      })
    }
  }
  return largest
}

function isVector({ type, src, mediaId }: TimelineItem): boolean {
  return type === 'image' && Boolean(src) && getMediaMetadataById(mediaId)?.mimeType === 'image/svg+xml'
}

function momentsOf({ from, durationInFrames }: TimelineItem): number[] {
  // Ten frames from 100 on end at 109, and the rounded moments shrink to those ten in the set. A
  // length of 0 leaves `from` alone.
  const last = Math.max(0, durationInFrames - 1)
  const frames = Array.from({ length: MOMENTS }, (_, at) => from + Math.round((last * at) / (MOMENTS - 1)))
  return [...new Set(frames)]
}
