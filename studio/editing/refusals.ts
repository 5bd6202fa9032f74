import { playInterfaceSound } from '@/base/interface-sounds'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked, lockedTrackOf } from '@/document/core/open-timeline'
import type { Track } from '@/document/records'
import type { Outcome, Refusal } from './records'

/** Nothing where these clips, and those linked with them, may be changed. */
export function lockRefusal(itemIds: readonly string[]): Refusal | undefined {
  return refusalOf(lockedTrackOf(itemIds))
}

export function trackLockRefusal(trackIds: readonly (string | undefined)[]): Refusal | undefined {
  const { tracks } = ItemsStore.getState()
  return refusalOf(tracks.find(({ id }) => trackIds.includes(id) && isTrackLocked(id)))
}

/** Tells the person why nothing happened; a cut on the edge of a clip is no mistake. */
export function tellRefusal(outcome: Outcome): void {
  if (outcome.ok) return
  const { reason, track } = outcome
  if (reason === 'outside') return
  notices.warning(translate(`timeline.refusals.${reason}`, { track }))
  playInterfaceSound('error')
}

function refusalOf(locked: Track | undefined): Refusal | undefined {
  return locked && { ok: false, reason: 'locked', track: locked.name }
}
