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

const shownRuns = new WeakMap<readonly TimelineItem[], ReadonlyMap<string, PieceRun>>()

/** The pieces with which this one looks as if the layer had not been cut; a fade at a cut parts them. */
export function shownRunOf(
  { id }: Pick<TimelineItem, 'id'>,
  items: readonly TimelineItem[],
  fps: number,
): PieceRun | undefined {
  let runs = shownRuns.get(items)
  if (!runs) {
    const found = pieceRuns(items, (left, right) => looksOn(left, right, fps))
    runs = new Map(found.flatMap((run) => run.map((piece) => [piece.id, run])))
    shownRuns.set(items, runs)
  }
  return runs.get(id)
}

function looksOn(left: TimelineItem, right: TimelineItem, fps: number): boolean {
  if (left.fadeOut || right.fadeIn || !left.hidden !== !right.hidden) return false
  if (isLimitedBySource(left) && (left.compositionId ?? left.mediaId)) {
    return findBreak(left, right, fps) === undefined
  }
  const age = (left.ageAtStart ?? 0) + left.durationInFrames
  return age === (right.ageAtStart ?? 0)
}
