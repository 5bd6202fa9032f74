import { joinPieces } from '@/document/core/clip-pieces'
import { type PieceRun, pieceRuns, runLookup } from '@/document/core/piece-runs'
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
  return new Map(
    runsUnderFades(items, fps).flatMap((run) => {
      const clip = joinPieces(run)
      return run.map((piece) => [piece.id, { clip, offset: piece.from - clip.from }])
    }),
  )
}

/** The pieces over whose cuts a fade of the sound reaches. */
export const soundRunOf = runLookup(runsUnderFades)

function runsUnderFades(items: readonly TimelineItem[], fps: number): PieceRun[] {
  const reachesOver = (item: TimelineItem) =>
    item.originId !== undefined &&
    Math.max(item.audioFadeIn ?? 0, item.audioFadeOut ?? 0) * fps > item.durationInFrames
  if (!items.some(reachesOver)) return []
  const goesOn = (left: TimelineItem, right: TimelineItem) =>
    !left.audioFadeOut && !right.audioFadeIn && isContinuousSound(left, right, fps)
  return pieceRuns(items, goesOn).filter((run) => run.some(reachesOver))
}
