/*
 * Walks the items and the compositions inside them, and keeps the largest peak found.
 */
import type { Composition, TimelineItem } from '@/document/records'
import { HDR_PEAKS } from '@/effects/hdr-signal'
import type { HdrSourceColor } from '@/effects/records'

/** The brightest source, nested compositions included, as a multiple of reference white; 1 without HDR. */
export function hdrPeakOfItems(
  items: readonly TimelineItem[],
  compositionById: ReadonlyMap<string, Composition>,
  sourceColorOf: (mediaId: string) => HdrSourceColor | null,
): number {
  const visited = new Set<string>()
  const peakOf = (item: TimelineItem): number => {
    if (item.type !== 'composition') {
      const color = item.mediaId ? sourceColorOf(item.mediaId) : null
      return color ? HDR_PEAKS[color.transfer] : 1
    }
    if (visited.has(item.compositionId)) return 1
    // Marked before going inside, so that a composition that contains itself ends the walk.
    // Counting 1 on a second visit loses nothing, as the first one already brings its peak into
    // the maximum.
    visited.add(item.compositionId)
    // An unknown or empty composition counts as 1.
    return Math.max(1, ...(compositionById.get(item.compositionId)?.items ?? []).map(peakOf))
  }
  return Math.max(1, ...items.map(peakOf))
}
