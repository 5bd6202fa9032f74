/*
 * Plans one random edit that adds or removes time, on a clip picked from the store. The numbers
 * for all kinds of edit are drawn first, then one kind is picked and returned as an Edit; the
 * store changes only when its run is called. Ids and frames are those of the store at planning, so
 * the edit should run before anything else changes it. A ripple trim by hand also checks that the
 * places its preview showed are those that the clips got.
 */
import { expect } from 'vitest'
import { newId } from '@/base/ids'
import { itemEnd } from '@/document/core/item-rules'
import { makeClip } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { rateStretchItem } from '@/editing/clips/clip-modes'
import { followsItsClip } from '@/editing/clips/cuts'
import { isCarried } from '@/editing/clips/in-step'
import { applyPreparedSourceEdit } from '@/editing/clips/prepared-edits'
import { preparePush } from '@/editing/clips/push'
import { closeGap, rippleDeleteItems, rippleTrackIds } from '@/editing/clips/ripple'
import { rippleClamp, rippleTargets, rippleTrimItem } from '@/editing/clips/trim'
import type { Edge } from '@/editing/records'
import { removeSilenceFromItems, removeWordsFromItems } from '@/text/speech/removal'
import { agent, agentEdit, type Edit } from './edits'
import { below, pick, store } from './film'

/** By hand and by the agent: everything by which time comes or goes. */
export function planTimeEdit(): Edit {
  const clips = store().items.filter((item) => !followsItsClip(item))
  const shots = clips.filter(({ trackId }) => trackId === 'V1')
  // Favours the shots on V1, but leaves the other clips a chance; without shots it picks among
  // all.
  const item = pick(shots.length > 0 && below(3) > 0 ? shots : clips)
  const { id, from, durationInFrames, trackId } = item
  const frames = below(60) - 30
  // Where the next clip on the track begins. Behind the last clip there is none, and the minimum
  // of nothing is Infinity.
  const behind = Math.min(
    ...clips.filter((clip) => clip.trackId === trackId && clip.from > from).map((clip) => clip.from),
  )
  const second = 10 + below(3) + below(30) / 30
  const pause = { start: second, end: second + 0.3 }
  // A clip at normal speed goes to half or double, any other goes back to 1, so speeds don't pile
  // up over many edits.
  const speed = (item.speed ?? 1) === 1 ? pick([0.5, 2]) : 1
  const edge = pick(['start', 'end'] as const)
  const edit = (name: string, run: () => unknown): Edit => ({ name, scope: 'time', named: [id], run })
  // Picks among functions and calls just the picked one, so a single Edit is made.
  return pick([
    () => edit(`ripple trim ${id} ${edge} ${frames}`, () => rippleTrim(id, edge, frames)),
    () =>
      edit(`agent ripple trim ${id} ${edge} ${frames}`, () =>
        agentEdit({ type: 'trim_clip', itemId: id, edge, frames, ripple: true }),
      ),
    () =>
      edit(`push ${id} ${frames}`, () => {
        const push = preparePush(id)
        // The push is clamped to what the clips allow, and one that comes to 0 is not committed.
        if (push.ok && push.clamp(frames) !== 0) push.commit(push.clamp(frames))
      }),
    () =>
      edit(`speed of ${id} to ${speed}`, () => {
        // Keeps the same stretch of source: 90 frames at speed 1 become 45 at speed 2 and 180 at
        // 0.5. At least one frame remains.
        const length = Math.max(1, Math.round((durationInFrames * (item.speed ?? 1)) / speed))
        return rateStretchItem(id, from, length, speed)
      }),
    () => edit(`agent speed of ${id} to ${speed}`, () => agentEdit({ type: 'set_speed', itemId: id, speed })),
    () => edit(`insert at ${from}`, () => insert(from)),
    () => edit(`insert at ${from + (durationInFrames >> 1)}`, () => insert(from + (durationInFrames >> 1))),
    () => edit(`ripple delete ${id}`, () => rippleDeleteItems([id])),
    () => edit(`agent ripple delete ${id}`, () => agent('ripple_delete_clips', { itemIds: [id] })),
    () => edit(`close gap ${trackId} ${itemEnd(item)}`, () => closeGap(trackId, itemEnd(item))),
    () =>
      edit(`agent close gap ${trackId} ${itemEnd(item)}`, () =>
        agent('close_gap', { trackId, fromFrame: itemEnd(item), toFrame: behind }),
      ),
    () => edit(`pause of ${id}`, () => removeSilenceFromItems([id], { media: [pause] })),
    () => edit(`words of ${id}`, () => removeWordsFromItems(new Map([[id, [pause]]]))),
  ])()
}

/** A drag shows where the clips will lie. */
function rippleTrim(id: string, edge: Edge, wanted: number): unknown {
  // The preview must be worked out before the trim, while the store still has the old places.
  // Carried targets get no preview, so nothing is compared for them.
  const plan = isCarried(rippleTargets(id, edge), edge) ? null : rippleClamp(id, edge)
  const shown = new Map<string, number[]>()
  if (plan?.ok) {
    const gain = plan.gainAt(plan.clamp(wanted))
    // Later clips keep their length and only shift; those handled below may change both start and
    // length, and replace an entry with the same id.
    for (const clip of plan.followers.later)
      shown.set(clip.id, [clip.from + gain.frames, clip.durationInFrames])
    for (const [itemId, { from, end }] of [...gain.own, ...(plan.followers.othersAt(gain) ?? [])]) {
      shown.set(itemId, [from, end - from])
    }
  }
  const outcome = rippleTrimItem(id, edge, wanted)
  // Read again after the trim. A clip that the trim removed isn't in this list and so isn't
  // compared.
  const { items } = store()
  // Those of a film show where they follow it to.
  const done = items.filter((item) => shown.has(item.id) && item.type !== 'subtitle')
  // A refused trim is not held to its preview; the caller gets the outcome either way.
  if (outcome.ok) {
    expect(
      done.map((item) => [item.id, shown.get(item.id)]),
      'the preview',
    ).toEqual(done.map(({ id: itemId, from, durationInFrames }) => [itemId, [from, durationInFrames]]))
  }
  return outcome
}

/**
 * Puts a new clip of 45 frames on V1. At frame 100 it spans 100-145, and durationFrames has to be
 * the same 45 for the time made to fit the clip.
 */
function insert(atFrame: number): unknown {
  const id = newId()
  // The new id is also the origin, so the clip shares its origin with no earlier one.
  const source = { originId: id, mediaId: 'street' }
  const items: TimelineItem[] = [makeClip(id, 'V1', atFrame, atFrame + 45, source)]
  return applyPreparedSourceEdit({
    mode: 'insert',
    items,
    tracks: store().tracks,
    atFrame,
    durationFrames: 45,
    rippleTrackIds: rippleTrackIds(['V1']),
  })
}
