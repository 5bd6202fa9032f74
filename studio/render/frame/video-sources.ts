import type { TimelineItem } from '@/document/records'
import { acquireSharedExtractorPool, SharedExtractorPool } from '@/media/frames/extractor-pool'
import { VideoElementPool } from '@/media/frames/video-element-pool'
import { preloadFallbackVideo } from '@/media/frames/video-layer-frame'
import type { FrameExtractor } from '@/media/records'

const MAX_SOURCES_OPENING = 8
/** An export passes many files; those that a frame shows together stay open, however many. */
const EXPORT_POOL = { maxActiveSources: 6, evictAfterIdleMs: 5_000 }

/** The decoders behind the video layers of one render, by item id or by the id of a keyed source. */
export class VideoSources {
  readonly extractors = new Map<string, FrameExtractor>()
  /** For sources that only the browser itself can play. */
  readonly elements = new Map<string, HTMLVideoElement>()
  readonly readyItems = new Set<string>()
  readonly disabledItems = new Set<string>()
  readonly failureCounts = new Map<string, number>()
  readonly items = new Map<string, TimelineItem>()
  private readonly sources = new Map<string, string>()
  private readonly pool: SharedExtractorPool
  private readonly releasePool: () => void
  private readonly elementPool = new VideoElementPool()
  private readonly ended = new AbortController()

  /** Previews share their decoders. */
  constructor(private readonly isShared: boolean) {
    if (isShared) {
      const { pool, release } = acquireSharedExtractorPool()
      this.pool = pool
      this.releasePool = release
    } else {
      const pool = new SharedExtractorPool(EXPORT_POOL)
      this.pool = pool
      this.releasePool = () => pool.dispose()
    }
  }

  sourceOf(itemId: string): string | undefined {
    return this.sources.get(itemId)
  }

  register(itemId: string, item: TimelineItem, src: string): void {
    if (this.ended.signal.aborted) return
    this.items.set(itemId, item)
    if (this.sources.get(itemId) === src) return
    this.forget(itemId)
    this.sources.set(itemId, src)
    this.extractors.set(itemId, this.pool.getOrCreateItemExtractor(itemId, src))
  }

  /** Opens the sources of these items; answers which of them can be decoded. */
  async open(itemIds: readonly string[]): Promise<Map<string, boolean>> {
    const opened = new Map<string, boolean>()
    const sources = new Set(itemIds.flatMap((itemId) => this.sources.get(itemId) ?? []))
    const waiting = sources.values()
    const openNext = async () => {
      for (const src of waiting) {
        const isReady = await this.pool.initSource(src)
        if (this.ended.signal.aborted) return
        for (const [itemId, source] of this.sources) {
          if (source !== src) continue
          if (isReady) this.readyItems.add(itemId)
          else this.readyItems.delete(itemId)
          opened.set(itemId, isReady)
        }
      }
    }
    const runners = this.isShared ? sources.size : Math.min(MAX_SOURCES_OPENING, sources.size)
    await Promise.all(Array.from({ length: runners }, openNext))
    return opened
  }

  /** Items whose decoder failed while it drew, and that no element plays yet. */
  failedItems(): string[] {
    return [...this.failureCounts].flatMap(([itemId, failures]) =>
      failures > 0 && this.sources.has(itemId) && !this.elements.has(itemId) ? itemId : [],
    )
  }

  /** Waits until each has a picture, or until none will come. */
  async playByElement(itemIds: readonly string[]): Promise<void> {
    const { signal } = this.ended
    await Promise.all(
      itemIds.map(async (itemId) => {
        const src = this.sources.get(itemId)
        if (src === undefined || this.elements.has(itemId)) return
        const video = this.elementPool.acquireForClip(itemId, src)
        this.elements.set(itemId, video)
        await preloadFallbackVideo({ video, itemId, signal, context: 'root' })
      }),
    )
  }

  dispose(): void {
    this.ended.abort()
    for (const itemId of [...this.sources.keys()]) this.forget(itemId)
    this.releasePool()
    this.elementPool.dispose()
    this.items.clear()
  }

  private forget(itemId: string): void {
    const src = this.sources.get(itemId)
    if (src === undefined) return
    this.pool.releaseItem(itemId, src)
    this.sources.delete(itemId)
    this.extractors.delete(itemId)
    this.readyItems.delete(itemId)
    this.disabledItems.delete(itemId)
    this.failureCounts.delete(itemId)
    this.elements.delete(itemId)
    this.elementPool.releaseClip(itemId)
  }
}
