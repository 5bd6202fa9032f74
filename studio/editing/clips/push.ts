/*
 * Works out what a longer or shorter gap before a clip would do, and writes it only on commit. The
 * clips, the gap and what follows it are settled once; after that clamp turns a wished number of
 * frames into a possible one, othersAt tells what that number does to other clips, and commit
 * applies it. Commit takes its number as it is, so it has to come from clamp.
 */
import { lookUp } from '@/base/known-entries'
import type { Span } from '@/document/compositions/compound-tracks'
import { runHistoryCommand } from '@/document/core/history'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import type { Outcome } from '../records'
import { lockRefusal } from '../refusals'
import { runsAcross } from './cuts'
import { largestPassing } from './edit-limits'
import { freeShift } from './free-space'
import { followersOf, isCarried, moveFollowers, shotsUnder, shownOf } from './in-step'
import { idsOf } from './item-ids'
import { moveItems } from './move'
import { rippleTargets } from './trim'

interface Push {
  pushed: readonly TimelineItem[]
  clamp(frames: number): number
  /** The clips that change otherwise than by moving along. */
  othersAt(frames: number): ReadonlyMap<string, Span>
  commit(frames: number): void
}

/** Makes the gap before a clip longer or shorter; what lies over the gap stays whole. */
export function preparePush(itemId: string): Outcome<Push> {
  const own = rippleTargets(itemId)
  const locked = lockRefusal([itemId])
  if (own.length === 0 || locked) return locked ?? { ok: false, reason: 'no-room' }
  const shown = shownOf(own)
  const shots = shotsUnder(shown)
  // Carried clips, and those that start in the middle of a shot, have no gap of their own to
  // change, so they just move by what freeShift allows.
  if (isCarried(own) || shots.some((shot) => runsAcross(shot, shown.from))) {
    return {
      ok: true,
      pushed: own,
      clamp: (frames) => freeShift(own, frames) ?? 0,
      othersAt: () => new Map(),
      commit: (frames) => void moveItems(own.map(({ id, from }) => ({ id, from: from + frames }))),
    }
  }
  const { itemById, itemsByTrackId } = ItemsStore.getState()
  // Nothing comes to lie over a shot before the gap.
  const start = [...(itemsByTrackId.get(shown.trackId) ?? []), ...shots]
    .map(itemEnd)
    .reduce((latest, end) => (end <= shown.from ? Math.max(latest, end) : latest), 0)
  const gap = { start, end: shown.from, own: [] }
  const followers = followersOf(gap)
  if (!followers.ok) return followers
  const gainAt = (frames: number) => ({ frames, own: new Map() })
  // A clip that ends by the end of the gap may not become shorter; one that reaches past it may.
  const staysWhole = ([id, span]: [string, Span]) => {
    const clip = lookUp(itemById, id)
    return itemEnd(clip) > gap.end || span.end - span.from >= clip.durationInFrames
  }
  const fits = (frames: number) => {
    const others = followers.othersAt(gainAt(frames))
    return others !== null && Array.from(others).every(staysWhole)
  }
  const othersAt = (frames: number) => followers.othersAt(gainAt(frames)) ?? new Map()
  return {
    ok: true,
    pushed: followers.later,
    // The gap can lose no more than its own length: for one from 40 to 100, a wish of -80 first
    // becomes -60, which fits may then narrow.
    clamp: (frames) => largestPassing(Math.max(frames, gap.start - gap.end), fits),
    othersAt,
    commit: (frames) =>
      runHistoryCommand(
        'MOVE_ITEMS',
        () => moveFollowers(followers, othersAt(frames), gainAt(frames), ItemsStore.getState().items),
        { ids: idsOf(own), frames },
      ),
  }
}
