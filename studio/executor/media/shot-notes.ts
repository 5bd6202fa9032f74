import type { SourceRange } from '@/storage/records'
import type { ShotRecord } from '../records'

/** Each note goes to the shot that shares most with the one that it was written for. */
export function keepNotes(shots: readonly ShotRecord[], earlier: readonly ShotRecord[]): ShotRecord[] {
  const notes = new Map<ShotRecord, string[]>()
  for (const old of earlier) {
    if (!old.note || shots.length === 0) continue
    const heir = shots.reduce((best, shot) =>
      sharedSeconds(shot, old) > sharedSeconds(best, old) ? shot : best,
    )
    notes.set(heir, [...(notes.get(heir) ?? []), old.note])
  }
  return shots.map((shot) => {
    const { note: _, ...measured } = shot
    const kept = notes.get(shot)
    return { ...measured, ...(kept && { note: kept.join('; ') }) }
  })
}

export function sharedSeconds(one: SourceRange, other: SourceRange): number {
  return Math.min(one.end, other.end) - Math.max(one.start, other.start)
}
