import { createLogger } from '@/base/logger'
import { seekVideo, VideoSourceElements } from './video-source-elements'

interface PoolEvents {
  onElementReady?(src: string, video: HTMLVideoElement): void
  onElementError?(src: string, error: Error): void
}

const log = createLogger('VideoElementPool')

/** Video elements of the page by address: slow to become ready, so clips share a few of them. */
export class VideoElementPool {
  private readonly sources = new Map<string, VideoSourceElements>()
  private readonly sourceByClip = new Map<string, string>()
  private readonly releaseTimers = new Map<string, ReturnType<typeof setTimeout>>()

  constructor(private readonly events: PoolEvents = {}) {}

  async preloadSource(src: string): Promise<void> {
    await this.getSource(src).ensureLoaded()
  }

  /** The element that the clip draws from until it is released. */
  acquireForClip(clipId: string, src: string): HTMLVideoElement | null {
    this.cancelRelease(clipId)
    if (this.sourceByClip.get(clipId) !== src) this.releaseNow(clipId)
    this.sourceByClip.set(clipId, src)
    return this.getSource(src).acquire(clipId)
  }

  /** With a delay a clip that comes back at once keeps its element. */
  releaseClip(clipId: string, { delayMs = 0 }: { delayMs?: number } = {}): void {
    this.cancelRelease(clipId)
    if (delayMs <= 0) this.releaseNow(clipId)
    else
      this.releaseTimers.set(
        clipId,
        setTimeout(() => this.releaseNow(clipId), delayMs),
      )
  }

  /** At least that many ready elements; the free ones are sought to the given times. */
  ensureReadyLanes(
    src: string,
    count: number,
    options: { targetTimeSeconds?: readonly number[]; warmDecode?: boolean } = {},
  ): Promise<void> {
    return this.getSource(src).ensureReadyLanes(count, options)
  }

  seekClip(clipId: string, seconds: number, options: { fast?: boolean } = {}): void {
    const video = this.getClipElement(clipId)
    if (video) seekVideo(video, seconds, options.fast)
  }

  getClipElement(clipId: string): HTMLVideoElement | null {
    const src = this.sourceByClip.get(clipId)
    return (src !== undefined && this.sources.get(src)?.getAssignedElement(clipId)) || null
  }

  /** Ends all sources but these and those that a clip holds. */
  pruneUnused(sources: ReadonlySet<string>): void {
    for (const [src, elements] of this.sources) {
      if (sources.has(src) || elements.activeCount > 0) continue
      elements.dispose()
      this.sources.delete(src)
    }
  }

  getStats(): { sourceCount: number; totalElements: number; activeClips: number } {
    const sources = [...this.sources.values()]
    return {
      sourceCount: sources.length,
      totalElements: sources.reduce((sum, { elementCount }) => sum + elementCount, 0),
      activeClips: this.sourceByClip.size,
    }
  }

  dispose(): void {
    for (const clipId of [...this.releaseTimers.keys()]) this.cancelRelease(clipId)
    for (const elements of this.sources.values()) elements.dispose()
    this.sources.clear()
    this.sourceByClip.clear()
  }

  private getSource(src: string): VideoSourceElements {
    const known = this.sources.get(src)
    if (known) return known
    const elements = new VideoSourceElements(src, {
      onReady: (video) => this.events.onElementReady?.(src, video),
      onError: (error) => this.events.onElementError?.(src, error),
      onOverflow: () => log.debug('All pooled elements in use, creating extra overflow element'),
    })
    this.sources.set(src, elements)
    return elements
  }

  private releaseNow(clipId: string): void {
    this.releaseTimers.delete(clipId)
    const src = this.sourceByClip.get(clipId)
    if (src === undefined) return
    this.sourceByClip.delete(clipId)
    this.sources.get(src)?.release(clipId)
  }

  private cancelRelease(clipId: string): void {
    clearTimeout(this.releaseTimers.get(clipId))
    this.releaseTimers.delete(clipId)
  }
}
