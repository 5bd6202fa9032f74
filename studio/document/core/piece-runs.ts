import { groupBy } from '@/base/group-by'
import { lastOf } from '@/base/known-entries'
import type { TimelineItem } from '../records'
import { findBreak } from './clip-pieces'
import { itemEnd } from './item-rules'
import { isLimitedBySource } from './source-window'

/** Two or more pieces of a cut layer that go on as one, in order. */
export type PieceRun = readonly TimelineItem[]

export function pieceRuns(
  items: readonly TimelineItem[],
  goesOn: (left: TimelineItem, right: TimelineItem) => boolean,
): PieceRun[] {
  const cut = items.filter(({ originId }) => originId !== undefined)
  const layers = groupBy(cut, ({ type, originId }) => `${type}/${originId}`)
  return [...layers.values()].flatMap((pieces) => {
    if (pieces.length === 1) return []
    const runs: TimelineItem[][] = []
    const runsByEnd = new Map<number, TimelineItem[][]>()
    for (const piece of pieces.toSorted((a, b) => a.from - b.from)) {
      const meeting = (runsByEnd.get(piece.from) ?? []).filter((run) => goesOn(lastOf(run), piece))
      // A copy may lie above.
      const run = meeting.find((other) => lastOf(other).trackId === piece.trackId) ?? meeting[0] ?? []
      if (run.length === 0) runs.push(run)
      run.push(piece)
      runsByEnd.set(itemEnd(piece), [...(runsByEnd.get(itemEnd(piece)) ?? []), run])
    }
    return runs.filter((run) => run.length > 1)
  })
}

type RunLookup = (
  piece: Pick<TimelineItem, 'id'>,
  items: readonly TimelineItem[],
  fps: number,
) => PieceRun | undefined

/** The run that a piece is part of. All are found at once, after an edit. */
export function runLookup(findRuns: (items: readonly TimelineItem[], fps: number) => PieceRun[]): RunLookup {
  const known = new WeakMap<readonly TimelineItem[], ReadonlyMap<string, PieceRun>>()
  return ({ id }, items, fps) => {
    let runs = known.get(items)
    if (!runs) {
      runs = new Map(findRuns(items, fps).flatMap((run) => run.map((piece) => [piece.id, run])))
      known.set(items, runs)
    }
    return runs.get(id)
  }
}

/** The pieces with which this one looks as if the layer had not been cut; a fade at a cut parts them. */
export const shownRunOf = runLookup((items, fps) =>
  pieceRuns(items, (left, right) => looksOn(left, right, fps)),
)

function looksOn(left: TimelineItem, right: TimelineItem, fps: number): boolean {
  if (left.fadeOut || right.fadeIn || !left.hidden !== !right.hidden) return false
  if (isLimitedBySource(left) && (left.compositionId ?? left.mediaId)) {
    return findBreak(left, right, fps) === undefined
  }
  const age = (left.ageAtStart ?? 0) + left.durationInFrames
  return age === (right.ageAtStart ?? 0)
}
