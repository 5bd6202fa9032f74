import { firstOf } from '@/base/known-entries'
import { LruCache } from '@/base/lru-cache'

/** A picture that was decoded ahead. */
export interface PredecodedFrame {
  /** The moment that it was asked for, seconds of the source. */
  timestamp: number
  /** When the source shows it. */
  start: number
  end: number
  bitmap: ImageBitmap
  colorSpace: PredefinedColorSpace
}

interface StandIn {
  timestamp: number
  bitmap: ImageBitmap
}

interface InflightDecode {
  timestamp: number
  done: Promise<unknown>
}

export interface PreviewSource {
  src: string
  /** Seconds of the source. */
  times: readonly number[]
}

/** Times this close show one frame. */
export const SAME_FRAME_SECONDS = 0.008
const MAX_SOURCES = 8
const MAX_BYTES = 512 * 1024 * 1024
/** Of one source: as many frames as fit, within these bounds. */
const SOURCE_BYTES = MAX_BYTES / 2
const FEWEST_FRAMES = 12
const MOST_FRAMES = 120
const DEFAULT_WAIT_MS = 12

type Picture = { bitmap: ImageBitmap }

const cacheOptions = {
  maxEntries: MAX_SOURCES,
  maxBytes: MAX_BYTES,
  sizeOf: (frames: Picture[]) => frames.reduce((sum, frame) => sum + bytesOf(frame), 0),
  onEvict(frames: Picture[]) {
    for (const { bitmap } of frames) bitmap.close()
  },
}

/** By source, oldest first. */
const decodedBySource = new LruCache<string, PredecodedFrame[]>(cacheOptions)
const standInsBySource = new LruCache<string, StandIn[]>(cacheOptions)
const inflightBySource = new Map<string, InflightDecode[]>()

/** How often drawing waited for a decode on its way, and what came of it. */
const predecodeWaits = { waitRequests: 0, waitMatches: 0, waitResolved: 0, waitTimeouts: 0 }

let activeTarget: { frame: number; sources: readonly PreviewSource[] } | null = null
let publishedSources: readonly PreviewSource[] = []

/** The frame that the preview wants to show next, and what it needs. */
export function setActivePreviewTarget(frame: number, sources: readonly PreviewSource[]): void {
  activeTarget = { frame, sources }
}

export function clearActivePreviewTarget(): void {
  activeTarget = null
}

/** The sources on screen: their frames stay longest. */
export function publishActivePreviewSources(sources: readonly PreviewSource[]): void {
  publishedSources = sources
  for (const { src } of sources) touchSource(src)
}

export function isActivePreviewSourceTarget(src: string, seconds: number, tolerance: number): boolean {
  return wantedTimes(src).some((time) => Math.abs(time - seconds) <= tolerance)
}

/** The preview has gone on to another moment of this source. */
export function isActivePreviewTargetSuperseded(src: string, seconds: number, tolerance: number): boolean {
  return wantedTimes(src).length > 0 && !isActivePreviewSourceTarget(src, seconds, tolerance)
}

export function isActivePreviewFrameCurrent(frame: number): boolean {
  return activeTarget?.frame === frame
}

export function isActivePreviewFrameSuperseded(frame: number): boolean {
  return activeTarget !== null && activeTarget.frame !== frame
}

/** The frame on screen at that time, or the nearest within the tolerance. */
export function getCachedPredecodedBitmap(
  src: string,
  seconds: number,
  tolerance: number,
  colorSpace?: PredefinedColorSpace,
): ImageBitmap | null {
  return findFrame(src, seconds, tolerance, colorSpace)?.bitmap ?? null
}

/** A picture that stands in, mostly a smaller one. */
export function getCachedActivePreviewFallbackBitmap(
  src: string,
  seconds: number,
  tolerance: number,
): ImageBitmap | null {
  const standIns = standInsBySource.get(src) ?? []
  return nearest(standIns, ({ timestamp }) => Math.abs(timestamp - seconds), tolerance)?.bitmap ?? null
}

/** This frame or one that stands in for it. */
export function hasDecodedFrame(src: string, seconds: number): boolean {
  const standIn = getCachedActivePreviewFallbackBitmap(src, seconds, SAME_FRAME_SECONDS)
  return standIn !== null || hasExactDecodedFrame(src, seconds)
}

export function hasExactDecodedFrame(src: string, seconds: number): boolean {
  return findFrame(src, seconds, SAME_FRAME_SECONDS) !== null
}

/** Takes the bitmap. */
export function storeFallbackFrame(src: string, seconds: number, bitmap: ImageBitmap): void {
  addFrame(standInsBySource, src, { timestamp: seconds, bitmap }, FEWEST_FRAMES, () => true)
}

/** Takes the bitmap. A row that is decoded at once may be longer than what is kept otherwise. */
export function storePredecodedFrame(src: string, frame: PredecodedFrame, capacity = FEWEST_FRAMES): void {
  const isSameColor = (other: PredecodedFrame) => other.colorSpace === frame.colorSpace
  const fitting = Math.min(MOST_FRAMES, Math.floor(SOURCE_BYTES / bytesOf(frame)))
  addFrame(decodedBySource, src, frame, Math.max(capacity, FEWEST_FRAMES, fitting), isSameColor)
  for (const { src: published } of publishedSources) touchSource(published)
}

/** Whoever wants a frame near that time may wait for it. */
export function trackInflightDecode<T>(src: string, timestamp: number, done: Promise<T>): Promise<T> {
  const decode = { timestamp, done }
  inflightBySource.set(src, [...(inflightBySource.get(src) ?? []), decode])
  const forget = () => {
    const others = (inflightBySource.get(src) ?? []).filter((other) => other !== decode)
    if (others.length > 0) inflightBySource.set(src, others)
    else inflightBySource.delete(src)
  }
  done.then(forget, forget)
  return done
}

/** Waits at most `waitMs` for a decode that is on its way, without end when that is 0. */
export async function waitForInflightPredecodedBitmap(
  src: string,
  seconds: number,
  tolerance = 0.5,
  waitMs = DEFAULT_WAIT_MS,
  colorSpace: PredefinedColorSpace = 'srgb',
): Promise<ImageBitmap | null> {
  predecodeWaits.waitRequests++
  const decodes = inflightBySource.get(src) ?? []
  const decode = nearest(decodes, ({ timestamp }) => Math.abs(timestamp - seconds), tolerance)
  if (!decode) return null
  predecodeWaits.waitMatches++
  let timer: ReturnType<typeof setTimeout> | undefined
  const outcomes: Promise<'done' | 'failed' | 'late'>[] = [
    decode.done.then(
      (result) => (result ? 'done' : 'failed'),
      () => 'failed',
    ),
  ]
  if (waitMs > 0) {
    outcomes.push(
      new Promise((resolve) => {
        timer = setTimeout(() => resolve('late'), waitMs)
      }),
    )
  }
  const outcome = await Promise.race(outcomes)
  clearTimeout(timer)
  if (outcome === 'done') predecodeWaits.waitResolved++
  if (outcome === 'late') predecodeWaits.waitTimeouts++
  return getCachedPredecodedBitmap(src, seconds, tolerance, colorSpace)
}

/** Of one source, or of all. */
export function releasePredecodedBitmaps(src?: string): void {
  for (const cache of [decodedBySource, standInsBySource]) {
    if (src === undefined) cache.clear()
    else cache.delete(src)
  }
}

function bytesOf({ bitmap }: Picture): number {
  return bitmap.width * bitmap.height * 4
}

function wantedTimes(src: string): readonly number[] {
  return activeTarget?.sources.filter((source) => source.src === src).flatMap(({ times }) => times) ?? []
}

function touchSource(src: string): void {
  decodedBySource.get(src)
  standInsBySource.get(src)
}

function findFrame(
  src: string,
  seconds: number,
  tolerance: number,
  colorSpace?: PredefinedColorSpace,
): PredecodedFrame | null {
  const frames = (decodedBySource.get(src) ?? []).filter(
    (frame) => colorSpace === undefined || frame.colorSpace === colorSpace,
  )
  const distance = ({ timestamp, start, end }: PredecodedFrame) =>
    seconds >= start - 0.001 && seconds < end - 0.001 ? 0 : Math.abs(timestamp - seconds)
  return nearest(frames, distance, tolerance)
}

function nearest<T>(values: readonly T[], distanceOf: (value: T) => number, limit: number): T | null {
  let best: T | null = null
  let shortest = limit
  for (const value of values) {
    const distance = distanceOf(value)
    if (distance > shortest || (best && distance === shortest)) continue
    best = value
    shortest = distance
  }
  return best
}

/** Changes the source's own list, as another list would close the pictures of the old one. */
function addFrame<T extends Picture & { timestamp: number }>(
  cache: LruCache<string, T[]>,
  src: string,
  added: T,
  capacity: number,
  canReplace: (other: T) => boolean,
): void {
  const frames = cache.get(src) ?? []
  const same = frames.findIndex(
    (other) => canReplace(other) && Math.abs(other.timestamp - added.timestamp) <= SAME_FRAME_SECONDS,
  )
  if (same >= 0) firstOf(frames.splice(same, 1)).bitmap.close()
  frames.push(added)
  for (const { bitmap } of frames.splice(0, Math.max(0, frames.length - capacity))) bitmap.close()
  cache.set(src, frames)
}
