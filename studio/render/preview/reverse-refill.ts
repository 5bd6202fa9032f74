/*
 * Decodes batches of frames below the playhead while the timeline plays backwards. Each call to
 * `refill` checks the playback state, plans a batch, gathers the sources shown on its frames and
 * decodes them together. One batch runs at a time; a call that arrives meanwhile waits in
 * `pending`, where a later one replaces it. `cancel` forgets the batch and the plan, so the next
 * due call starts afresh.
 */
import { PlaybackStore } from '@/document/core/playback-store'
import { isPageDecoded } from '@/media/frames/engine-frames'
import { isFrameEngineInUse } from '@/media/frames/frame-engine'
import { decodeFrameBatch } from '@/media/frames/preview-decodes'
import type { DrawnTimeline } from './drawn-timeline'
import { requestFilmstripFallback } from './filmstrip-fallback'
import { REVERSE_BATCH_FRAMES, type ReversePlan, reversePlaybackSamplePlan } from './reverse-plan'
import { type ShownSource, shownSourcesAt } from './shown-videos'

const LONGEST_SIDE = 720
const RETRY_AFTER_MS = 120

/** Backward playing of what the frame engine leaves to the page: decoders run forward, so it comes in batches. */
export class ReverseRefill {
  private prepared: ReversePlan | null = null
  private notBefore = 0
  private batch: AbortController | null = null
  private pending: { timeline: DrawnTimeline; frame: number } | null = null

  async refill(timeline: DrawnTimeline, frame: number): Promise<void> {
    const { isPlaying, playbackRate } = PlaybackStore.getState()
    if (!isPlaying || playbackRate >= 0) return
    if (this.batch) {
      this.pending = { timeline, frame }
      return
    }
    if (performance.now() < this.notBefore || !this.isDue(frame)) return
    const plan = reversePlaybackSamplePlan({ targetFrame: frame, fps: timeline.fps, playbackRate })
    const sources = sourcesOfBatch(timeline, plan)
    // Remembering the plan even without sources spares the search on every frame until the refill
    // point.
    if (sources.length === 0) {
      this.prepared = plan
      return
    }
    const batch = new AbortController()
    this.batch = batch
    const decoded = await decodeBatch(sources, timeline, batch.signal)
    // After `cancel`, or once another batch has begun, this result is outdated and must not touch
    // the state.
    if (this.batch !== batch) return
    this.batch = null
    // If nothing was decoded, no plan is kept, so the range stays due and is tried again after the
    // wait.
    this.prepared = decoded > 0 ? plan : null
    if (decoded === 0) this.notBefore = performance.now() + RETRY_AFTER_MS
    const { pending } = this
    this.pending = null
    if (pending) await this.refill(pending.timeline, pending.frame)
  }

  cancel(): void {
    this.batch?.abort()
    this.batch = null
    this.pending = null
    this.prepared = null
  }

  /**
   * At 30 fps and rate −1, a batch from frame 100 reaches down to 73 and is due again at 84. A
   * frame above 100 means the playhead jumped out of the batch.
   */
  private isDue(frame: number): boolean {
    const { prepared } = this
    return !prepared || frame > prepared.highFrame || frame <= prepared.refillFrame
  }
}

function sourcesOfBatch(timeline: DrawnTimeline, { targetFrames }: ReversePlan): ShownSource[] {
  const batch = new Map<string, ShownSource>()
  for (const source of targetFrames.flatMap((frame) => shownSourcesAt(timeline, frame))) {
    if (isFrameEngineInUse() && !isPageDecoded(source.src)) continue
    // Merges the times of a file across frames, so each file is decoded in one call.
    const times = [...(batch.get(source.src)?.times ?? []), ...source.times]
    batch.set(source.src, { ...source, times: [...new Set(times)] })
  }
  return [...batch.values()]
}

async function decodeBatch(
  sources: readonly ShownSource[],
  { colorSpace = 'srgb' }: DrawnTimeline,
  signal: AbortSignal,
): Promise<number> {
  const options = { signal, cacheCapacity: REVERSE_BATCH_FRAMES, maxDimension: LONGEST_SIDE }
  const counts = await Promise.all(
    sources.map(async (source) => {
      // The first time belongs to the highest frame that shows the source, the one played soonest.
      void requestFilmstripFallback({ ...source, times: source.times.slice(0, 1) })
      try {
        const frames = await decodeFrameBatch(source.src, source.times, {
          ...options,
          workingColorSpace: colorSpace,
        })
        return frames.size
      } catch {
        // One failing source counts as nothing and leaves the others' results standing.
        return 0
      }
    }),
  )
  return counts.reduce((sum, count) => sum + count, 0)
}
