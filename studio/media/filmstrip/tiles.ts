/*
 * Works out which tiles of a clip's picture row are in view and which moment of the source each
 * one shows; it only calculates and draws nothing. A stretch of pixels becomes a range of equally
 * wide tiles, a stride thins a range that is too long, and the middle of each remaining group is
 * turned into seconds of the source. Asking for frames and laying them out share the stride and
 * the time conversion, so both look at the same moments when given the same range and tile width.
 * No state is kept between calls, but the layout writes into the list it is handed.
 */
import { clamp } from '@/base/clamp'
import type { Rect } from '@/base/geometry'
import type { FilmstripFrame } from '../records'

/** Pixels are counted from the start of the clip's picture row. */
export interface TileWindow {
  paddedStartX: number
  paddedEndX: number
  startTile: number
  /** Exclusive. */
  endTile: number
}

export interface VisibleSpan {
  /** px of the whole row. */
  renderWidth: number
  visibleStartPx: number
  visibleEndPx: number
}

export interface FilmstripTile {
  /**
   * Number of the first tile in the group: from tile 0 with a stride of 3 the slots are 0, 3, 6.
   */
  slot: number
  frame: FilmstripFrame
  x: number
  width: number
}

/** What a clip shows of its source. */
interface ClipTiming {
  pixelsPerSecond: number
  /** Seconds of the source. */
  effectiveStart: number
  effectiveEnd: number
  /**
   * Seconds of the source that pass in one second of the row.
   */
  speed: number
  isReversed: boolean
}

const MAX_TILES = 120
/**
 * Keeps the time conversion from dividing by zero; a speed of 0 or less counts as this.
 */
const SLOWEST_SPEED = 0.0001

/** The tiles that are on screen, with room on both sides. */
export function computeFilmstripTileWindow({
  renderWidth,
  visibleWidth = renderWidth,
  tileWidth,
  visibleStartRatio = 0,
  visibleEndRatio = 1,
  minimumPadTiles = 0,
  minimumPadPx = 0,
  maxWindowWidth = Number.POSITIVE_INFINITY,
}: {
  renderWidth: number
  visibleWidth?: number
  tileWidth: number
  visibleStartRatio?: number
  visibleEndRatio?: number
  minimumPadTiles?: number
  minimumPadPx?: number
  maxWindowWidth?: number
}): TileWindow {
  const width = Math.max(0, renderWidth)
  const visible = clamp(visibleWidth, 0, width)
  const tile = Math.max(1, tileWidth)
  if (width === 0) return { paddedStartX: 0, paddedEndX: 0, startTile: 0, endTile: 0 }
  const startRatio = clamp(visibleStartRatio, 0, 1)
  const visibleStart = visible * startRatio
  // Held at or after the start ratio, so that swapped ratios give an empty stretch and not a
  // negative one.
  const visibleEnd = visible * clamp(visibleEndRatio, startRatio, 1)
  const padding = Math.max(minimumPadPx, tile * Math.max(0, minimumPadTiles))
  let start = Math.max(0, visibleStart - padding)
  // What the row has beyond visibleWidth is added on the right if it exceeds the padding: a row of
  // 1,000 with 800 visible and a padding of 50 gets 200 there.
  let end = Math.min(width, visibleEnd + Math.max(padding, width - visible))
  const widest = Math.max(0, maxWindowWidth)
  if (end - start > widest) {
    const narrowed = Math.min(width, widest)
    // Centred on the visible part, not on the padded one, and then moved inside the row. The width
    // stays the same when the window is pushed away from an edge.
    start = clamp((visibleStart + visibleEnd - narrowed) / 2, 0, width - narrowed)
    end = start + narrowed
  }
  // The first tile is rounded down and the last up, so tiles that are only partly inside count:
  // 250 to 610 px with tiles of 100 gives 2 to 7, the 7 excluded.
  return {
    paddedStartX: start,
    paddedEndX: end,
    startTile: Math.floor(start / tile),
    endTile: Math.min(Math.ceil(width / tile), Math.ceil(end / tile)),
  }
}

/** Adds the frames that the tiles show. */
export function collectTileFrameIndices(
  tiles: ClipTiming & { startTile: number; endTile: number; tileWidth: number; sourceDuration: number },
  indices: Set<number>,
): Set<number> {
  const { startTile, endTile, tileWidth, sourceDuration } = tiles
  const stride = tileStride(startTile, endTile)
  // At least 0, also for a source without duration; 20 s end at index 19.
  const lastIndex = Math.max(1, Math.ceil(sourceDuration)) - 1
  for (let tile = startTile; tile < endTile; tile += stride) {
    // The middle of the whole group of tiles, as in the layout; the middle of its first tile would
    // ask for frames that are not painted.
    const seconds = sourceTimeAt(tiles, tile * tileWidth + tileWidth * stride * 0.5)
    indices.add(clamp(Math.floor(seconds), 0, lastIndex))
  }
  return indices
}

/** Null for a clip or view without size. */
export function computeFilmstripVisibleSpan({
  startFrame,
  durationFrames,
  fps,
  pixelsPerSecond,
  scrollLeft,
  viewportWidth,
  overscanPx,
  contentInsetStartPx = 0,
  contentInsetEndPx = 0,
}: {
  startFrame: number
  durationFrames: number
  fps: number
  pixelsPerSecond: number
  scrollLeft: number
  viewportWidth: number
  overscanPx: number
  contentInsetStartPx?: number
  contentInsetEndPx?: number
}): VisibleSpan | null {
  // One check for all: a single NaN or infinite value makes the sum not finite.
  const sum = startFrame + durationFrames + fps + pixelsPerSecond + scrollLeft + viewportWidth + overscanPx
  const areNumbers = Number.isFinite(sum + contentInsetStartPx + contentInsetEndPx)
  const hasSize = durationFrames >= 0 && fps > 0 && pixelsPerSecond > 0 && viewportWidth > 0
  if (!areNumbers || !hasSize || contentInsetStartPx < 0 || contentInsetEndPx < 0) return null
  const clipWidth = (durationFrames / fps) * pixelsPerSecond
  const renderWidth = Math.max(0, clipWidth - contentInsetStartPx - contentInsetEndPx)
  const contentLeft = (startFrame / fps) * pixelsPerSecond + contentInsetStartPx
  const overscan = Math.max(0, overscanPx)
  const from = clamp(scrollLeft - overscan - contentLeft, 0, renderWidth)
  // Never before the start, so a clip outside the view collapses to a stretch at one of its ends
  // instead of a negative one.
  const to = Math.max(from, Math.min(renderWidth, scrollLeft + viewportWidth + overscan - contentLeft))
  return { renderWidth, visibleStartPx: Math.floor(from), visibleEndPx: Math.ceil(to) }
}

/** Which frame each visible tile shows. Painters hand their last list in again, so that painting allocates nothing. */
export function layoutFilmstripTiles(
  strip: ClipTiming & {
    /** In order of their indices. */
    frames: readonly FilmstripFrame[]
    renderWidth: number
    visibleStartPx: number
    visibleEndPx: number
    tileWidth: number
  },
  tiles: FilmstripTile[] = [],
): FilmstripTile[] {
  const { frames, renderWidth, pixelsPerSecond, speed, effectiveStart, effectiveEnd } = strip
  const left = clamp(strip.visibleStartPx, 0, renderWidth)
  const right = clamp(strip.visibleEndPx, left, renderWidth)
  const isEmpty = frames.length === 0 || strip.tileWidth <= 0 || right <= left
  let count = 0
  // Input that can't be laid out skips the loop and leaves the count at 0, which empties the list
  // below.
  if (!isEmpty && pixelsPerSecond > 0 && speed > 0 && effectiveEnd > effectiveStart) {
    const tileWidth = Math.max(1, strip.tileWidth)
    const startTile = Math.floor(left / tileWidth)
    const endTile = Math.min(Math.ceil(renderWidth / tileWidth), Math.ceil(right / tileWidth))
    const stride = tileStride(startTile, endTile)
    for (let slot = startTile; slot < endTile; slot += stride) {
      const x = slot * tileWidth
      // Not cut at the end of the row: with tiles of 80 in a row of 100 the second one reaches to
      // 160.
      const width = tileWidth * stride
      const frame = nearestFrame(frames, sourceTimeAt(strip, x + width / 2))
      const known = tiles[count]
      // Records of the last call are overwritten in place, so whoever keeps one sees it change
      // with the next layout.
      if (known) Object.assign(known, { slot, frame, x, width })
      else tiles.push({ slot, frame, x, width })
      count++
    }
  }
  // Drops what is left of a longer earlier list.
  tiles.length = count
  return tiles
}

/** The whole picture, in the middle of the tile. */
export function fitPictureInTile(
  pictureWidth: number,
  pictureHeight: number,
  tileWidth: number,
  tileHeight: number,
): Rect {
  // The smaller ratio lets both sides fit, and it may also enlarge: 40 × 20 in a tile of 80 × 60
  // becomes 80 × 40.
  const scale = Math.min(tileWidth / Math.max(1, pictureWidth), tileHeight / Math.max(1, pictureHeight))
  const width = pictureWidth * scale
  const height = pictureHeight * scale
  return { x: (tileWidth - width) / 2, y: (tileHeight - height) / 2, width, height }
}

/** So many tiles share a frame that there are never too many to draw. */
function tileStride(startTile: number, endTile: number): number {
  // 120 tiles keep a stride of 1, and 121 get 2, which leaves 61 groups. It is at least 1 even for
  // an empty range, since the loops advance by it.
  return Math.max(1, Math.ceil((endTile - startTile) / MAX_TILES))
}

function sourceTimeAt(clip: ClipTiming, x: number): number {
  // At 10 px a second and speed 2 a source second takes 5 px, so x = 25 is 5 s in. The result may
  // lie outside the source; callers have to cope with that.
  const seconds = x / (clip.pixelsPerSecond / Math.max(SLOWEST_SPEED, clip.speed))
  return clip.isReversed ? clip.effectiveEnd - seconds : clip.effectiveStart + seconds
}

/** Of two that are as near the earlier one. */
function nearestFrame(frames: readonly FilmstripFrame[], seconds: number): FilmstripFrame {
  // Halves the range until low is the first frame at or after the time, or the last frame if there
  // is none. This needs at least one frame and ascending indices.
  let low = 0
  let high = frames.length - 1
  while (low < high) {
    const middle = (low + high) >> 1
    if (frames[middle]!.index < seconds) low = middle + 1
    else high = middle
  }
  const later = frames[low]!
  // At the first frame both are the same one, so a time before it still gets a frame.
  const earlier = frames[Math.max(0, low - 1)]!
  return Math.abs(seconds - earlier.index) <= Math.abs(later.index - seconds) ? earlier : later
}
