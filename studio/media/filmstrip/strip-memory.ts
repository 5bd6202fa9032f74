import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { Filmstrip, FilmstripFrame } from '../records'

export type StripListener = (strip: Filmstrip) => void

interface Entry {
  strip: Filmstrip
  bytes: number
  lastUsedAt: number
}

/** A decoded picture of 160 × 90. */
const BITMAP_BYTES = 57_600
const IDLE_MS = 30_000
const EMPTY_STRIP: Filmstrip = { frames: [], isComplete: false, isExtracting: false, progress: 0 }

/** The filmstrips that are in memory, and who looks at them. Their pictures may go and come back from storage. */
export class StripMemory {
  private readonly entries = new Map<string, Entry>()
  private readonly listeners = new Map<string, Set<StripListener>>()
  private readonly waiting = new Map<string, StripListener[]>()
  private readonly idleTimers = new Map<string, ReturnType<typeof setTimeout>>()
  private totalBytes = 0

  get bytes(): number {
    return this.totalBytes
  }

  get(mediaId: string): Filmstrip | null {
    const entry = this.entries.get(mediaId)
    if (entry) entry.lastUsedAt = performance.now()
    return entry?.strip ?? null
  }

  /** Tells everybody who looks at it. */
  put(mediaId: string, strip: Filmstrip): void {
    const bytes = strip.frames.reduce((total, frame) => total + bytesOf(frame), 0)
    this.totalBytes += bytes - (this.entries.get(mediaId)?.bytes ?? 0)
    this.entries.set(mediaId, { strip, bytes, lastUsedAt: performance.now() })
    for (const listener of this.listeners.get(mediaId) ?? []) listener(strip)
    if (strip.isExtracting) return
    const waiting = this.waiting.get(mediaId) ?? []
    this.waiting.delete(mediaId)
    for (const resolve of waiting) resolve(strip)
    this.watchIdleness(mediaId)
  }

  /** The strip once nothing is being extracted for it. */
  settled(mediaId: string): Promise<Filmstrip> {
    const strip = this.get(mediaId)
    if (strip && !strip.isExtracting) return Promise.resolve(strip)
    return new Promise((resolve) => {
      this.waiting.set(mediaId, [...(this.waiting.get(mediaId) ?? []), resolve])
    })
  }

  /** The listener is called at once when there is something. */
  subscribe(mediaId: string, listener: StripListener): () => void {
    const listeners = this.listeners.get(mediaId) ?? new Set()
    this.listeners.set(mediaId, listeners.add(listener))
    this.endIdleness(mediaId)
    const strip = this.get(mediaId)
    if (strip) listener(strip)
    return () => {
      listeners.delete(listener)
      if (listeners.size > 0 || this.listeners.get(mediaId) !== listeners) return
      this.listeners.delete(mediaId)
      this.watchIdleness(mediaId)
    }
  }

  hasSubscribers(mediaId: string): boolean {
    return this.listeners.has(mediaId)
  }

  /** Drops the decoded pictures that storage has too; false when there are none or more are on their way. */
  evictBitmaps(mediaId: string): boolean {
    this.endIdleness(mediaId)
    const strip = this.entries.get(mediaId)?.strip
    const evicted = strip?.frames.filter(({ bitmap }) => bitmap) ?? []
    if (!strip || strip.isExtracting || evicted.length === 0) return false
    const frames = strip.frames.map(({ index, picture }) => makeFrame(index, picture))
    this.put(mediaId, { ...strip, frames })
    this.endIdleness(mediaId)
    for (const { bitmap } of evicted) bitmap?.close()
    return true
  }

  /** Evicts what nobody looks at first, then what was used longest ago. */
  shrinkTo(maxBytes: number): void {
    if (this.totalBytes <= maxBytes) return
    const candidates = [...this.entries].sort(
      ([firstId, first], [secondId, second]) =>
        Number(this.hasSubscribers(firstId)) - Number(this.hasSubscribers(secondId)) ||
        first.lastUsedAt - second.lastUsedAt,
    )
    for (const [mediaId] of candidates) {
      if (this.totalBytes <= maxBytes) return
      this.evictBitmaps(mediaId)
    }
  }

  /** Whoever looks at it is told, also when its strip was still on the way. */
  delete(mediaId: string): void {
    const { strip, bytes } = this.entries.get(mediaId) ?? { strip: EMPTY_STRIP, bytes: 0 }
    this.endIdleness(mediaId)
    this.entries.delete(mediaId)
    this.totalBytes -= bytes
    for (const listener of this.listeners.get(mediaId) ?? []) listener(EMPTY_STRIP)
    for (const frame of strip.frames) releaseFrame(frame)
  }

  clear(): void {
    for (const mediaId of [...this.entries.keys()]) this.delete(mediaId)
  }

  private watchIdleness(mediaId: string): void {
    this.endIdleness(mediaId)
    if (this.hasSubscribers(mediaId)) return
    this.idleTimers.set(
      mediaId,
      setTimeout(() => this.evictBitmaps(mediaId), IDLE_MS),
    )
  }

  private endIdleness(mediaId: string): void {
    clearTimeout(this.idleTimers.get(mediaId))
    this.idleTimers.delete(mediaId)
  }
}

/** By picture: the page waits for the browser at each address, and few are ever asked for. */
const addresses = new WeakMap<Blob, string>()

export function makeFrame(index: number, picture: Blob, bitmap?: ImageBitmap): FilmstripFrame {
  return {
    index,
    picture,
    byteSize: picture.size,
    get url() {
      return addressOf(picture)
    },
    ...(bitmap && { bitmap }),
  }
}

export function releaseFrame({ picture, bitmap }: FilmstripFrame): void {
  bitmap?.close()
  const address = addresses.get(picture)
  if (address === undefined) return
  ObjectUrlRegistry.unregister(address)
  addresses.delete(picture)
}

function addressOf(picture: Blob): string {
  const known = addresses.get(picture)
  if (known !== undefined) return known
  const url = URL.createObjectURL(picture)
  ObjectUrlRegistry.register(url, picture)
  addresses.set(picture, url)
  return url
}

function bytesOf({ bitmap, byteSize = 0 }: FilmstripFrame): number {
  return bitmap ? BITMAP_BYTES : byteSize
}
