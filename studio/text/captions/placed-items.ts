/*
 * Keeps the items of each track sorted by their start and answers where captions can go. `add`
 * holds the order and widens a few facts about the track; `hasRoom` and `nearestCaption` rely on
 * that order for a binary search, then walk to neighbours. Items are held by reference, so one
 * whose start or track changes has to be removed before the change and added again after it.
 */
import { firstPlace } from '@/base/binary-search'
import { itemEnd } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { isTranscriptCaption, type TranscriptCaption } from './caption-items'
import { isCaptionLook } from './caption-looks'

export interface CaptionPlace {
  from: number
  durationInFrames: number
}

interface PlacedTrack {
  byStart: TimelineItem[]
  /** Frames; how far back an item may begin that still shows. */
  longest: number
  hasCaptions: boolean
  hasOnlyLooks: boolean
}

/** What lies on each track by its start, so that thousands of captions find their places in one edit. */
export class PlacedItems {
  private readonly tracks = new Map<string, PlacedTrack>()

  constructor(items: readonly TimelineItem[]) {
    for (const item of items) this.add(item)
  }

  add(item: TimelineItem): void {
    const track = this.tracks.get(item.trackId) ?? {
      byStart: [],
      longest: 0,
      hasCaptions: false,
      hasOnlyLooks: true,
    }
    this.tracks.set(item.trackId, track)
    // Goes in behind items with the same start, so equal starts keep the order in which they were
    // added.
    track.byStart.splice(placeAfter(track.byStart, item.from), 0, item)
    // Grows but does not shrink on removal. A value that is too large only makes `hasRoom` look
    // back further.
    track.longest = Math.max(track.longest, item.durationInFrames)
    track.hasCaptions ||= isTranscriptCaption(item)
    track.hasOnlyLooks &&= isCaptionLook(item)
  }

  remove(item: TimelineItem): void {
    const byStart = this.tracks.get(item.trackId)?.byStart ?? []
    const at = byStart.indexOf(item)
    if (at >= 0) byStart.splice(at, 1)
  }

  hasCaptions(trackId: string): boolean {
    return this.tracks.get(trackId)?.hasCaptions === true
  }

  /** Not of an empty track. */
  hasOnlyLooks(trackId: string): boolean {
    return this.tracks.get(trackId)?.hasOnlyLooks === true
  }

  hasRoom(trackId: string, { from, durationInFrames }: CaptionPlace, exceptId?: string): boolean {
    const { byStart, longest } = this.tracks.get(trackId) ?? { byStart: [], longest: 0 }
    // Ranges are half open: an item that starts right where the wanted place ends is not in the
    // way.
    const next = firstPlace(byStart.length, (at) => byStart[at]!.from >= from + durationInFrames)
    // Starts alone are sorted, not ends, so a long item may reach in from far back. The walk stops
    // once even the longest item starting there would be over by `from`.
    for (let at = next - 1; at >= 0 && byStart[at]!.from + longest > from; at--) {
      if (itemEnd(byStart[at]!) > from && byStart[at]!.id !== exceptId) return false
    }
    return true
  }

  nearestCaption(trackId: string, frame: number): TranscriptCaption | undefined {
    const track = this.tracks.get(trackId)
    if (!track?.hasCaptions) return undefined
    const next = placeAfter(track.byStart, frame)
    let before = next - 1
    let after = next
    while (before >= 0 && !isTranscriptCaption(track.byStart[before])) before--
    while (after < track.byStart.length && !isTranscriptCaption(track.byStart[after])) after++
    // With captions on one side only, the filter moves them into `earlier`, whichever side they
    // came from.
    const [earlier, later] = [track.byStart[before], track.byStart[after]].filter(isTranscriptCaption)
    if (!earlier || !later) return earlier
    // Measured from the end of the earlier captions to the start of the later; inside the earlier
    // the distance is not positive, so they win, as they do in a tie.
    return later.from - frame < frame - itemEnd(earlier) ? later : earlier
  }
}

function placeAfter(byStart: readonly TimelineItem[], frame: number): number {
  return firstPlace(byStart.length, (at) => byStart[at]!.from > frame)
}
