/*
 * Decodes the video frames that the trim panels show, and then those a drag is likely to reach.
 * The hook turns the panels into times for each source address, starts one batch per source and
 * counts the batches that have come, so that the caller draws again and finds the pictures in the
 * cache. The last frame of each panel is kept between runs, because the direction of the drag is
 * read from it.
 */
import { useEffect, useRef, useState } from 'react'
import { lookUp } from '@/base/known-entries'
import { patchItem } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'
import { sourceUrlOfItem } from '@/media/frames/item-sources'
import { hasDecodedFrame } from '@/media/frames/predecoded-frames'
import { decodeFrameBatch } from '@/media/frames/preview-decodes'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { onQuantum, trimPanelLookahead } from './trim-lookahead'
import type { TrimPanel } from './trim-preview'

const USUAL_SOURCE_FPS = 60

/** Decodes what the panels show and what they are about to show; the answer grows with what has come. */
export function useTrimPanelPrefetch(panels: readonly TrimPanel[]): number {
  const [decoded, setDecoded] = useState(0)
  /** By panel. */
  const lastFrames = useRef(new Map<string, number>())
  // The effect hangs on this text, not on the `panels` array: a redraw with the same clips and
  // times, to the millisecond, leaves the running decodes alone.
  const shown = panels.map(({ item, sourceTime }) => `${item.id}@${onQuantum(sourceTime)}`).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the panels are made anew with each draw
  useEffect(() => {
    // When the shown times change or the panels go away, the batches still running are aborted.
    const ending = new AbortController()
    for (const [src, times] of timesBySource(panels, lastFrames.current)) {
      decodeFrameBatch(src, [...times], { signal: ending.signal }).then(
        () => setDecoded((count) => count + 1),
        // The pictures that are there stay.
        () => {},
      )
    }
    return () => ending.abort()
  }, [shown])
  return decoded
}

/** Stored addresses are those of an earlier session. */
export function trimmedSourceUrl(item: TimelineItem): string | null {
  // The address held for this session goes before the one in the item, which is used when the
  // media has none.
  const src = item.mediaId ? mediaBlobUrls.get(item.mediaId) : null
  return sourceUrlOfItem(src ? patchItem(item, { src }) : item, { useProxy: true })
}

/** What is shown first, then what may follow. */
function timesBySource(
  panels: readonly TrimPanel[],
  lastFrames: Map<string, number>,
): Map<string, Set<number>> {
  const sources = new Map<string, Set<number>>()
  const ahead: { src: string; times: number[] }[] = []
  // The panels of this run; history of others is dropped below.
  const shownKeys = new Set<string>()
  for (const [at, { item, sourceTime }] of panels.entries()) {
    const src = item.type === 'video' ? trimmedSourceUrl(item) : null
    if (!src || item.type !== 'video') continue
    const targetTime = Math.max(0, sourceTime)
    // A set keeps the order of insertion, so the shown times must go in before any time that is
    // only guessed.
    sources.set(src, (sources.get(src) ?? new Set()).add(onQuantum(targetTime)))
    // The position is part of the key because a slip shows the same clip in four panels, each with
    // its own last frame.
    const key = `${at}:${item.id}:${item.mediaId}`
    const fps = Math.max(1, Math.round(item.sourceFps ?? USUAL_SOURCE_FPS))
    // `sourceDuration` counts frames: 90 at 30 a second are 3 seconds. Where it is unknown, the
    // source is taken to reach one second past the target.
    const duration = item.sourceDuration === undefined ? targetTime + 1 : item.sourceDuration / fps
    const { targetFrame, times } = trimPanelLookahead({
      targetTime,
      duration,
      fps,
      previousFrame: lastFrames.get(key),
      isCached: (seconds) => hasDecodedFrame(src, seconds),
    })
    shownKeys.add(key)
    lastFrames.set(key, targetFrame)
    ahead.push({ src, times })
  }
  for (const key of lastFrames.keys()) if (!shownKeys.has(key)) lastFrames.delete(key)
  // A second pass, so that the shown times of all panels come first. Each `src` here got its set
  // in the loop above.
  for (const { src, times } of ahead) for (const seconds of times) lookUp(sources, src).add(seconds)
  return sources
}
