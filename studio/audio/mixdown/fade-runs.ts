import { joinPieces } from '@/document/core/clip-pieces'
import { itemEnd } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { isContinuousSound } from './crossings'

/** Pieces that go on in their source, as the one clip that they were, for the fades that reach over their cuts. */
export interface FadeRun {
  clip: TimelineItem
  /** Its frame at which the piece begins. */
  offset: number
}

/** By piece. A fade that is no longer than its piece needs none. */
export function fadeRuns(items: readonly TimelineItem[], fps: number): Map<string, FadeRun> {
  const runs = new Map<string, FadeRun>()
  const reaching = items.filter(({ audioFadeIn = 0, audioFadeOut = 0, durationInFrames }) => {
    return Math.max(audioFadeIn, audioFadeOut) * fps > durationInFrames
  })
  if (reaching.length === 0) return runs
  const startingAt = new Map(items.map((item) => [placeOf(item, item.from), item]))
  const endingAt = new Map(items.map((item) => [placeOf(item, itemEnd(item)), item]))
  for (const item of reaching) {
    if (runs.has(item.id)) continue
    const pieces = [item]
    for (let first = item; ; pieces.unshift(first)) {
      const before = endingAt.get(placeOf(first, first.from))
      if (!before || !runsOn(before, first, fps)) break
      first = before
    }
    for (let last = item; ; pieces.push(last)) {
      const next = startingAt.get(placeOf(last, itemEnd(last)))
      if (!next || !runsOn(last, next, fps)) break
      last = next
    }
    const clip = joinPieces(pieces)
    for (const piece of pieces) runs.set(piece.id, { clip, offset: piece.from - clip.from })
  }
  return runs
}

function placeOf({ trackId, type }: TimelineItem, frame: number): string {
  return `${trackId}/${type}@${frame}`
}

function runsOn(left: TimelineItem, right: TimelineItem, fps: number): boolean {
  return !left.audioFadeOut && !right.audioFadeIn && isContinuousSound(left, right, fps)
}
