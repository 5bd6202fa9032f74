/*
 * Turns the content of a clip into canvas calls, in pixels counted from the clip's start. A clip
 * is first reduced to the seconds of its source that it plays. The waveform painter then looks up
 * peaks for each pixel of the window, while the filmstrip painter draws tiles that were laid out
 * before. Neither keeps anything between calls.
 */
import { clipSourceSeconds, clipSourceTiming } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import { type FilmstripTile, fitPictureInTile } from '@/media/filmstrip/tiles'
import type { CachedWaveform, FilmstripFrame } from '@/media/records'
import type { CanvasWindow } from './windowed-canvas'

/** Seconds of the source that a clip plays. */
export interface PlayedSource {
  effectiveStart: number
  effectiveEnd: number
  speed: number
  isReversed: boolean
}

const TILE_ASPECT = 16 / 9
/**
 * Silence that has been read still shows as a thin line, unlike sound that hasn't been read.
 */
const SHORTEST_BAR_PX = 1
const TILE_EDGE = 'rgb(0 0 0 / 35%)'

export function playedSourceOf(item: TimelineItem, fps: number): PlayedSource {
  const { start, end } = clipSourceSeconds(item, fps)
  const { speed } = clipSourceTiming(item)
  return { effectiveStart: start, effectiveEnd: end, speed, isReversed: item.isReversed === true }
}

/**
 * A height of 90 gives 160. At least 1, because callers divide by it.
 */
export function tileWidthFor(height: number): number {
  return Math.max(1, Math.round(height * TILE_ASPECT))
}

/** One bar for each pixel, as high as the loudest moment that it stands for. What isn't read yet stays empty. */
export function paintWaveform(
  context: CanvasRenderingContext2D,
  { peaks, sampleRate, duration, stereo, maxPeak }: CachedWaveform,
  { effectiveStart, effectiveEnd, speed, isReversed }: PlayedSource,
  { visibleStartPx, visibleEndPx, height, pixelsPerSecond }: CanvasWindow,
): void {
  const width = stereo ? 2 : 1
  const secondsAPixel = speed / pixelsPerSecond
  // Samples under one pixel; zoomed in far, neighbouring pixels share one sample.
  const reach = Math.max(1, Math.ceil(secondsAPixel * sampleRate))
  context.beginPath()
  for (let x = visibleStartPx; x < visibleEndPx; x++) {
    // Played backwards, a pixel's stretch begins at its right edge, hence x + 1: with an end of 50
    // s and 0.01 s a pixel, pixel 0 reads from 49.99 s on.
    const seconds = isReversed ? effectiveEnd - (x + 1) * secondsAPixel : effectiveStart + x * secondsAPixel
    const first = Math.floor(seconds * sampleRate) * width
    // Skips instead of stopping, since a reversed clip may meet unread sound first and read sound
    // later.
    if (seconds < 0 || seconds > duration || first >= peaks.length) continue
    const end = Math.min(peaks.length, first + reach * width)
    let loudest = 0
    for (let at = first; at < end; at++) if (peaks[at]! > loudest) loudest = peaks[at]!
    const bar = Math.max(SHORTEST_BAR_PX, Math.min(1, loudest / (maxPeak || 1)) * height)
    context.rect(x, (height - bar) / 2, 1, bar)
  }
  context.fill()
}

/** A tile whose picture isn't loaded yet stays empty. */
export function paintFilmstripTiles(
  context: CanvasRenderingContext2D,
  tiles: readonly FilmstripTile[],
  height: number,
  pictureOf: (frame: FilmstripFrame) => ImageBitmap | null,
): void {
  context.imageSmoothingQuality = 'high'
  context.fillStyle = TILE_EDGE
  for (const { frame, x, width } of tiles) {
    const picture = pictureOf(frame)
    if (!picture) continue
    const place = fitPictureInTile(picture.width, picture.height, width, height)
    context.drawImage(picture, x + place.x, place.y, place.width, place.height)
    context.fillRect(x + width - 1, 0, 1, height)
  }
}
