import { LruCache } from '@/base/lru-cache'
import type { DecodedFrame, VideoLayerContext } from '@/media/records'

const MAX_FRAMES_AN_ITEM = 4
const MAX_FRAME_BYTES = 256 * 1024 * 1024
const MAX_RASTER_BYTES = 128 * 1024 * 1024
const MAX_SEEN_PLACEMENTS = 4096
const SAME_TIME_SECONDS = 2 ** -52

export interface DecodedFrameEntry {
  frame: DecodedFrame
  /** Seconds of the source. */
  sourceTime: number
  bytes: number
}

/** Decoded frames by item, which it owns and closes; those last asked for stay longest. */
export class DecodedFrameCache {
  /** Least recently used first, as the frames of each. */
  private readonly entries = new Map<string, DecodedFrameEntry[]>()
  private bytes = 0

  constructor(
    private readonly maxEntriesPerItem = MAX_FRAMES_AN_ITEM,
    private readonly maxBytes = MAX_FRAME_BYTES,
  ) {}

  /** Frames, of all items. */
  get size(): number {
    let count = 0
    for (const frames of this.entries.values()) count += frames.length
    return count
  }

  get byteSize(): number {
    return this.bytes
  }

  has(key: string): boolean {
    return this.entries.has(key)
  }

  /** The nearest frame within the tolerance, the older one of two as near; without a time the latest. */
  get(key: string, sourceTime?: number, tolerance = Number.POSITIVE_INFINITY): DecodedFrameEntry | undefined {
    const frames = this.entries.get(key)
    if (!frames) return undefined
    this.touch(key, frames)
    if (sourceTime === undefined) return frames.at(-1)
    const distanceOf = (entry: DecodedFrameEntry) => Math.abs(entry.sourceTime - sourceTime)
    const nearest = frames.reduce((best, entry) => (distanceOf(entry) < distanceOf(best) ? entry : best))
    if (distanceOf(nearest) > tolerance) return undefined
    frames.splice(frames.indexOf(nearest), 1)
    frames.push(nearest)
    return nearest
  }

  put(key: string, frame: DecodedFrame, sourceTime: number): void {
    const frames = this.entries.get(key) ?? []
    const same = frames.findIndex((entry) => Math.abs(entry.sourceTime - sourceTime) <= SAME_TIME_SECONDS)
    if (same >= 0) for (const old of frames.splice(same, 1)) this.close(old, frame)
    const bytes = byteSizeOf(frame)
    frames.push({ frame, sourceTime, bytes })
    this.bytes += bytes
    for (const old of frames.splice(0, frames.length - this.maxEntriesPerItem)) this.close(old)
    this.touch(key, frames)
    this.dropOldest(key)
  }

  clear(): void {
    for (const frames of this.entries.values()) for (const entry of frames) this.close(entry)
    this.entries.clear()
  }

  private touch(key: string, frames: DecodedFrameEntry[]): void {
    this.entries.delete(key)
    this.entries.set(key, frames)
  }

  /** The newest frame of the key that was just written always stays. */
  private dropOldest(writtenKey: string): void {
    for (const [key, frames] of this.entries) {
      const kept = key === writtenKey ? 1 : 0
      while (this.bytes > this.maxBytes && frames.length > kept) this.close(frames.shift()!)
      if (frames.length === 0) this.entries.delete(key)
      if (this.bytes <= this.maxBytes) return
    }
  }

  /** A frame that is stored again stays open. */
  private close({ frame, bytes }: DecodedFrameEntry, next?: DecodedFrame): void {
    this.bytes -= bytes
    if (frame !== next) frame.close()
  }
}

/** Drawn layers by item; each is good for the one place that it was drawn at. */
export class LayerRasterCache {
  private readonly rasters: LruCache<string, { placement: string; raster: OffscreenCanvas }>
  private readonly seen = new LruCache<string, string>({ maxEntries: MAX_SEEN_PLACEMENTS })

  constructor(private readonly budgetBytes = MAX_RASTER_BYTES) {
    this.rasters = new LruCache({
      maxBytes: budgetBytes,
      sizeOf: ({ raster }) => raster.width * raster.height * 4,
    })
  }

  get(key: string, placement: string): OffscreenCanvas | undefined {
    const held = this.rasters.get(key)
    return held?.placement === placement ? held.raster : undefined
  }

  /** False when it is larger than the whole budget. */
  set(key: string, placement: string, raster: OffscreenCanvas): boolean {
    this.rasters.delete(key)
    if (raster.width * raster.height * 4 > this.budgetBytes) return false
    this.rasters.set(key, { placement, raster })
    return true
  }

  /** Notes where a layer lies in this frame; one that moves on every frame isn't worth keeping. */
  see(key: string, placement: string): void {
    this.seen.set(key, placement)
  }

  repeatsLastFrame(key: string, placement: string): boolean {
    return this.seen.get(key) === placement
  }

  remove(key: string): void {
    this.rasters.delete(key)
    this.seen.delete(key)
  }

  clear(): void {
    this.rasters.clear()
    this.seen.clear()
  }
}

/** What a preview last showed of each video, so that scrubbing has a picture before the decoder answers. */
export class ScrubbingCache implements NonNullable<VideoLayerContext['scrubbingCache']> {
  private readonly frames = new DecodedFrameCache()

  getVideoFrameEntry(itemId: string, sourceTime?: number, tolerance?: number): DecodedFrameEntry | undefined {
    return this.frames.get(itemId, sourceTime, tolerance)
  }

  putVideoFrame(itemId: string, frame: DecodedFrame, sourceTime: number): void {
    this.frames.put(itemId, frame, sourceTime)
  }

  getStats(): { tier2Size: number; tier2Bytes: number } {
    return { tier2Size: this.frames.size, tier2Bytes: this.frames.byteSize }
  }

  clear(): void {
    this.frames.clear()
  }
}

function byteSizeOf(frame: DecodedFrame): number {
  if (!('displayWidth' in frame)) return frame.width * frame.height * 4
  return frame.format ? frame.allocationSize() : frame.displayWidth * frame.displayHeight * 4
}
