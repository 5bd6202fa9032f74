/*
 * Gives layers new tracks on which later ones stay in front of the earlier ones they overlap.
 * Layers are first packed into numbered lanes, and then each lane becomes a track. Lane numbers
 * run against the track order: the last lane gets order 0, in front, and the existing top-level
 * tracks move behind the new ones.
 */
import type { Size } from '@/base/geometry'
import { itemEnd } from '@/document/core/item-rules'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem, Track } from '@/document/records'
import type { SceneLayer } from '../../records'

interface Lane {
  /** Layers with one key share a lane. */
  key?: string
  guide: boolean
  spans: { from: number; end: number }[]
}

const BACKGROUND = 'Background'
const MAX_NAME = 60

/** A lane for each layer, later lanes in front: every layer stays above each earlier one that it overlaps. */
function packLanes(layers: readonly SceneLayer[]): number[] {
  const lanes: Lane[] = []
  return layers.map(({ item, guide = false, track: key }) => {
    const span = { from: item.from, end: itemEnd(item) }
    let found = -1
    // Goes from the front lane backwards and keeps the lowest one that fits. The first overlap
    // ends the search, since any lane further back would put the layer behind the one it overlaps.
    // A guide skips the search and gets a lane to itself.
    for (let at = lanes.length - 1; at >= 0 && !guide; at--) {
      const lane = lanes[at]!
      // The end is exclusive: 0 to 9 and 9 to 20 can share a lane.
      if (lane.spans.some(({ from, end }) => from < span.end && end > span.from)) break
      if (!lane.guide && lane.key === key) found = at
    }
    if (found < 0) found = lanes.push({ key, guide, spans: [] }) - 1
    lanes[found]!.spans.push(span)
    return found
  })
}

/** The layers' new tracks above those that are there, and the track of each layer. */
export function scriptTracks(
  layers: readonly SceneLayer[],
  tracks: readonly Track[],
  canvas: Size,
): { tracks: Track[]; trackOf: ReadonlyMap<SceneLayer, string> } {
  const laneOf = packLanes(layers)
  const count = Math.max(0, ...laneOf.map((lane) => lane + 1))
  const topLevel = tracks.filter(({ parentTrackId }) => parentTrackId === undefined)
  const lowest = Math.min(0, ...topLevel.map(({ order }) => order))
  const made: Track[] = []
  for (let lane = count - 1; lane >= 0; lane--) {
    // A lane exists only because a layer opened it, so there is a first layer, and that one names
    // the track.
    const { item, guide } = layers[laneOf.indexOf(lane)]!
    const name = trackNameOf(item, canvas, made)
    const track = createTrack({ tracks: [...tracks, ...made], kind: 'video', order: count - 1 - lane, name })
    made.push({ ...track, ...(guide && { guide }) })
  }
  // The tracks were made from the last lane down, so of two lanes, lane 0 is at index 1.
  const trackOf = new Map(layers.map((layer, at) => [layer, made[count - 1 - laneOf[at]!]!.id]))
  // Only top-level tracks move; a track with a parent keeps its order.
  const moved = tracks.map((track) =>
    track.parentTrackId === undefined ? { ...track, order: track.order - lowest + count } : track,
  )
  return { tracks: [...made, ...moved], trackOf }
}

/** What fills the canvas is a background. */
export function trackNameOf(item: TimelineItem, canvas: Size, made: readonly Track[] = []): string {
  const { width = 0, height = 0 } = item.transform ?? {}
  const isFlat = item.type === 'image' || item.type === 'video' || item.type === 'shape'
  const fills = isFlat && width >= canvas.width && height >= canvas.height
  // Only one of the new tracks takes this name for filling the canvas; existing tracks are not
  // looked at.
  const isTaken = made.some(({ name }) => name === BACKGROUND)
  return fills && !isTaken ? BACKGROUND : (item.label || BACKGROUND).slice(0, MAX_NAME)
}
