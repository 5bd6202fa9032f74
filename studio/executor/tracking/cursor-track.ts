import type { Point, Size } from '@/base/geometry'
import type { GreyPicture } from './grey-picture'
import type { TrackingFilm } from './tracking-frames'

interface CursorSample extends Point {
  frame: number
  /** Whether the cursor was found on this frame; else it rests where it was. */
  seen: boolean
}

/** Places are px of a picture of this size. */
export interface CursorTrack extends Size {
  samples: CursorSample[]
  /** Source frames. */
  clicks: number[]
}

/** A patch of the picture that changed as one. */
interface Change extends Point {
  /** px. */
  area: number
}

/** Of 255: less is noise of the encoder. */
const LEAST_CHANGE = 24
/** Of the picture's long side: how far the cursor gets in a frame, and how near a click acts. */
const SEARCH_SHARE = 1 / 6
/** Of the picture: a window that moves is no cursor. */
const LARGEST_CURSOR_SHARE = 0.004
const LEAST_AREA = 3
/** Frames for which the cursor rests before what it does counts as a click. */
const REST_FRAMES = 2

/** Finds the pointer of a screen recording by its moves, and its clicks by what changes under it while it rests. */
export async function trackCursor(
  { width, height, frames }: Pick<TrackingFilm, 'width' | 'height' | 'frames'>,
  onFrame: (frame: number) => void,
): Promise<CursorTrack> {
  const samples: CursorSample[] = []
  const clicks: number[] = []
  const reach = SEARCH_SHARE * Math.max(width, height)
  let place: Point | null = null
  let restedFrames = 0
  let hasClicked = true
  let earlier: GreyPicture | undefined
  let middle: { frame: number; picture: GreyPicture } | undefined

  const record = (frame: number, seen: boolean) => {
    samples.push({ frame, x: place?.x ?? Number.NaN, y: place?.y ?? Number.NaN, seen })
    onFrame(frame)
  }

  for await (const later of frames) {
    if (!middle) {
      record(later.frame, false)
    } else if (earlier) {
      const { picture, frame } = middle
      const cursor: Change | null = nearestCursor(
        changesOf(earlier, picture, later.picture, 'passing'),
        place,
        reach,
        picture,
      )
      const settled = cursor ? [] : changesOf(earlier, picture, later.picture, 'lasting')
      const arrival: Change | null =
        restedFrames === 0 && place ? nearestCursor(settled, place, reach, picture, reach / 10) : null
      const found: Change | null = cursor ?? arrival
      if (found) {
        place = { x: found.x, y: found.y }
        restedFrames = 0
        hasClicked = false
      } else {
        restedFrames++
        const acts = restedFrames > REST_FRAMES && settled.some((change) => isNear(change, place, reach))
        if (acts && !hasClicked) {
          clicks.push(frame)
          hasClicked = true
        }
      }
      record(frame, found !== null)
    }
    earlier = middle?.picture
    middle = later
  }
  if (middle && earlier) record(middle.frame, false)
  return { width, height, clicks, samples: fillStart(samples, { x: width / 2, y: height / 2 }) }
}

/** Before its first move the cursor was where that began. */
function fillStart(samples: readonly CursorSample[], centre: Point): CursorSample[] {
  const { x, y } = samples.find(({ seen }) => seen) ?? centre
  return samples.map((sample) => (Number.isNaN(sample.x) ? { ...sample, x, y } : sample))
}

/** The likeliest change: near the last place, where that is known, and no larger than a cursor. */
function nearestCursor(
  changes: readonly Change[],
  place: Point | null,
  reach: number,
  { width, height }: Size,
  leastDistance = 0,
): Change | null {
  const largest = Math.max(LEAST_AREA, LARGEST_CURSOR_SHARE * width * height)
  const distanceTo = (change: Change) => (place ? Math.hypot(change.x - place.x, change.y - place.y) : 0)
  const candidates = changes.filter(
    (change) => change.area <= largest && distanceTo(change) <= reach && distanceTo(change) >= leastDistance,
  )
  // Many small changes at once are text that scrolls or a film that plays.
  if (!place && candidates.length > 2) return null
  return candidates.toSorted((a, b) => distanceTo(a) - distanceTo(b) || b.area - a.area)[0] ?? null
}

function isNear({ x, y }: Point, place: Point | null, reach: number): boolean {
  return place !== null && Math.hypot(x - place.x, y - place.y) <= reach
}

/** What the middle picture alone shows, as a cursor that passes; or what came with it and stays. */
function changesOf(
  earlier: GreyPicture,
  { width, height, values }: GreyPicture,
  later: GreyPicture,
  kind: 'passing' | 'lasting',
): Change[] {
  const changed = new Uint8Array(values.length)
  for (let at = 0; at < values.length; at++) {
    const isNew = Math.abs(values[at]! - earlier.values[at]!) > LEAST_CHANGE
    if (!isNew) continue
    const goes = Math.abs(later.values[at]! - values[at]!) > LEAST_CHANGE
    changed[at] = goes === (kind === 'passing') ? 1 : 0
  }
  return patchesOf(changed, width, height)
}

/** Joins changed pixels that lie within two of each other. */
function patchesOf(changed: Uint8Array, width: number, height: number): Change[] {
  const patches: Change[] = []
  const waiting: number[] = []
  for (let first = 0; first < changed.length; first++) {
    if (!changed[first]) continue
    changed[first] = 0
    waiting.push(first)
    let [area, sumX, sumY] = [0, 0, 0]
    for (let at = waiting.pop(); at !== undefined; at = waiting.pop()) {
      const x = at % width
      const y = Math.floor(at / width)
      area++
      sumX += x
      sumY += y
      for (let row = Math.max(0, y - 2); row <= Math.min(height - 1, y + 2); row++) {
        for (let column = Math.max(0, x - 2); column <= Math.min(width - 1, x + 2); column++) {
          const neighbour = row * width + column
          if (!changed[neighbour]) continue
          changed[neighbour] = 0
          waiting.push(neighbour)
        }
      }
    }
    if (area >= LEAST_AREA) patches.push({ x: sumX / area, y: sumY / area, area })
  }
  return patches
}
