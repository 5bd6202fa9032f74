/*
 * Decodes video frames before they are drawn, so that the decoders' caches already hold them. Both
 * exported functions drop items without a usable decoder, open the sources that aren't ready and
 * then pass each item to decodeAhead. That one tries a batch first and falls back to single
 * frames. The sets and counts in VideoSources are shared with the caller: failures add up there
 * across calls, and an item that fails too often is shut out.
 */
import { itemPictureTimeAt } from '@/animation/values/source-time'
import { createLogger } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import type { CompositionRenderData } from '../records'
import { renderPlanOf } from './nested-compositions'
import { isShownAt } from './render-plan'
import type { VideoSources } from './video-sources'

/** Then the item's decoder is left alone for the rest of the render. */
const MAX_FAILURES = 3
/** So that a source still has a picture at its end. */
const END_MARGIN_SECONDS = 0.01

const log = createLogger('RenderOrchestrator')

/** Decodes what the videos of the composition show at these frames. */
export async function prewarmFrames(
  frames: readonly number[],
  data: CompositionRenderData,
  videos: VideoSources,
  signal?: AbortSignal,
): Promise<void> {
  // Each video keeps only the frames at which it is shown; those left with none aren't opened.
  const wanted = renderPlanOf(data)
    .videoItems.map((item) => ({ item, frames: frames.filter((frame) => isShownAt(item, frame)) }))
    .filter((entry) => entry.frames.length > 0 && canDecode(entry.item.id, videos))
  await openMissing(
    wanted.map(({ item }) => item.id),
    videos,
  )
  await Promise.all(wanted.map((entry) => decodeAhead(entry.item, entry.frames, data, videos, signal)))
}

/** Opens the decoders of these items, and with a frame decodes what they show there. */
export async function prewarmItems(
  itemIds: readonly string[],
  frame: number | undefined,
  data: CompositionRenderData,
  videos: VideoSources,
): Promise<void> {
  const wanted = itemIds.filter((itemId) => canDecode(itemId, videos))
  await openMissing(wanted, videos)
  if (frame === undefined) return
  await Promise.all(
    wanted.map(async (itemId) => {
      const item = videos.items.get(itemId)
      // Only the end is checked, so an item that starts after this frame is decoded too, at a time
      // clamped to its source.
      if (item && frame < item.from + item.durationInFrames) await decodeAhead(item, [frame], data, videos)
    }),
  )
}

function canDecode(itemId: string, videos: VideoSources): boolean {
  return videos.extractors.has(itemId) && !videos.disabledItems.has(itemId)
}

async function openMissing(itemIds: readonly string[], videos: VideoSources): Promise<void> {
  await videos.open(itemIds.filter((itemId) => !videos.readyItems.has(itemId)))
}

/** Decoders fill their caches while they draw, however small the canvas is. */
let scratch: OffscreenCanvasRenderingContext2D | null = null

async function decodeAhead(
  item: TimelineItem,
  frames: readonly number[],
  { fps, keyframesMap }: CompositionRenderData,
  { extractors, readyItems, disabledItems, failureCounts }: VideoSources,
  signal?: AbortSignal,
): Promise<void> {
  scratch ??= new OffscreenCanvas(1, 1).getContext('2d')
  const extractor = extractors.get(item.id)
  // Opening may have failed for this item, in which case it isn't in readyItems.
  if (!scratch || !extractor || !readyItems.has(item.id)) return
  const isWanted = () => !signal?.aborted
  // A source of 5 seconds ends at 4.99; one shorter than the margin ends at 0, not below.
  const end = Math.max(0, extractor.getDuration() - END_MARGIN_SECONDS)
  const keyframes = keyframesMap.get(item.id)
  // Sorted by source time, not by frame, because a reversed or retimed clip may run through its
  // source in another order, and decoders work best going forward.
  const moments = frames
    .map((frame) => ({
      frame,
      seconds: Math.min(end, Math.max(0, itemPictureTimeAt(item, frame, fps, { keyframes }))),
    }))
    .sort((a, b) => a.seconds - b.seconds)

  if (moments.length > 1 && extractor.isBatchPrewarmAvailable()) {
    const times = moments.map(({ seconds }) => seconds)
    const decoded = await extractor.prewarmBatch(scratch, times, 0, 0, 1, 1, isWanted)
    // A negative result means that the batch didn't work, and the frames are then tried one by
    // one.
    if (decoded >= 0) {
      failureCounts.set(item.id, 0)
      return
    }
  }
  for (const { frame, seconds } of moments) {
    if (!isWanted()) return
    if (await extractor.drawFrame(scratch, seconds, 0, 0, 1, 1, isWanted)) {
      failureCounts.set(item.id, 0)
      continue
    }
    const error = extractor.getLastFailureKind()
    // Neither a cancelled draw nor a moment without a sample speaks against the decoder, so they
    // don't count as failures.
    if (!isWanted() || error === 'no-sample') continue
    const failures = (failureCounts.get(item.id) ?? 0) + 1
    failureCounts.set(item.id, failures)
    log.warn('Prewarm decode failed', { itemId: item.id, frame, failures, error })
    // A success sets the count back to 0, so only failures in a row add up: the third one disables
    // the item.
    if (failures < MAX_FAILURES) continue
    disabledItems.add(item.id)
    // Taken out of both uses: canDecode now refuses the item, and decodeAhead no longer finds it
    // ready.
    readyItems.delete(item.id)
    return
  }
}
