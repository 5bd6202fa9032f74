/*
 * Takes stretches of speech out of the timeline and shows beforehand on the clips what would go.
 * Ranges in source seconds are turned into timeline frames per clip, merged, and checked against
 * transitions, locks and refusals, which gives a plan; removals by frame range skip the first
 * step. The plan is then carried out by one generator, either run to its end at once or handed to
 * the long command, so both ways edit alike. Sound is ramped last, since it looks for clips at the
 * places they have after the gaps are closed. The overlay store holds marks alone and is not
 * touched by a removal.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { createStore } from '@/base/store'
import { translate } from '@/base/translate'
import { captionFramesOf } from '@/document/core/caption-timing'
import { runHistoryCommand, runLongCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { expandToLinkGroups, linkedAudioItemOf } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { isCutInTransition } from '@/editing/clips/edit-checks'
import { CUT_FADE_SECONDS } from '@/editing/clips/edit-limits'
import {
  framesRemovedBefore,
  mergeFrameIntervals,
  rippledRanges,
  takeOutRefusal,
  takeOutTimeInSteps,
} from '@/editing/clips/ripple'
import { indexTransitionsByClip } from '@/editing/interaction/timeline-indexes'
import type { FrameRange, Outcome } from '@/editing/records'
import { lockRefusal } from '@/editing/refusals'
import type { SourceRange } from '@/storage/records'
import { isSpeechClip } from '../captions/caption-items'
import { keyedPositionOfSource } from '../captions/keyed-clip-times'

type RangesByMedia = Readonly<Record<string, readonly SourceRange[]>>
/**
 * Looks ranges up per clip rather than per medium, so that two clips of one medium can lose
 * different words.
 */
type RangesOf = (clip: TimelineItem & { mediaId: string }) => readonly SourceRange[]

interface Removal {
  removedRangeCount: number
  removedItemCount: number
}

/** Marks on a clip of what a removal would take. */
export interface RemovalOverlay {
  id: string
  label: string
  tone: string
  /** 0 to 1. */
  progress?: number
  /** Shares of the clip's length. */
  ranges: { startRatio: number; endRatio: number }[]
}

interface RemovalOverlays {
  overlaysByItemId: Readonly<Record<string, readonly RemovalOverlay[]>>
}

/**
 * The outcome where a plan is null: a success with zero counts, so callers need not tell it from a
 * refusal.
 */
const NOTHING = { ok: true, removedRangeCount: 0, removedItemCount: 0 } as const

/**
 * Overlays by clip id. A clip without overlays has no entry, as showRemovalOverlays deletes the
 * key instead of storing an empty list.
 */
export const useRemovalOverlayStore = createStore<RemovalOverlays>(() => ({ overlaysByItemId: {} }))

/**
 * Cuts ranges of the source out of the clips, closes the gaps and ramps the sound at each cut. Linked clips and the
 * tracks that move along lose the same time. A range that would be cut inside a transition stays.
 */
export function removeSilenceFromItems(itemIds: readonly string[], ranges: RangesByMedia): Outcome<Removal> {
  return removeRanges('REMOVE_SILENCE', itemIds, ofMedia(ranges))
}

export function removeFillerWordsFromItems(
  itemIds: readonly string[],
  ranges: RangesByMedia,
): Outcome<Removal> {
  return removeRanges('REMOVE_FILLER_WORDS', itemIds, ofMedia(ranges))
}

/** The same with ranges of single clips: another clip may play the same words and keep them. */
export function removeWordsFromItems(
  rangesByItemId: ReadonlyMap<string, readonly SourceRange[]>,
): Outcome<Removal> {
  // The keys of the map are the clips to edit. A clip that comes in by a link gets no ranges of
  // its own here, but its track still loses the same time.
  return removeRanges('REMOVE_WORDS', [...rangesByItemId.keys()], ({ id }) => rangesByItemId.get(id) ?? [])
}

/** Removes ranges of the timeline from these clips. */
export function removeRangesFromItems(
  itemIds: readonly string[],
  ranges: readonly FrameRange[],
): Outcome<Removal> {
  // These ranges are already timeline frames, so they go to planCuts without the mapping from
  // source time and without the test for speech clips.
  return runRemoval('REMOVE_WORDS', itemIds, planCuts(itemIds, ranges))
}

/** The same while the page stays free: an hour of speech has hundreds of cuts. */
export async function removeFromLongSpeech(
  kind: 'silence' | 'fillers',
  itemIds: readonly string[],
  ranges: RangesByMedia,
): Promise<Outcome<Removal>> {
  const command = kind === 'silence' ? 'REMOVE_SILENCE' : 'REMOVE_FILLER_WORDS'
  const rangesOf = ofMedia(ranges)
  const plan = planRemoval(itemIds, rangesOf)
  // A refusal is passed on as it is, and null becomes an empty success. In both cases no command
  // is started.
  if (!plan?.ok) return plan ?? NOTHING
  const removal = await runLongCommand(command, () => takeOut(plan), detailsOf(itemIds, plan))
  // Without a result from the long command the removal is done in one go. It is planned again from
  // the present state of the stores, because the earlier plan holds frames that fit only the
  // timeline it was made for.
  return removal ?? removeRanges(command, itemIds, rangesOf)
}

/** Marks the ranges on the clips that play them; linked clips count once. */
export function showRemovalOverlays(
  itemIds: readonly string[],
  rangesByMediaId: RangesByMedia,
  overlayId: string,
  noun: string,
  tone: string,
): { rangeCount: number; totalSeconds: number } {
  const { itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  // A shallow copy: the loop sets and deletes keys on it, which must not change the object the
  // store still holds.
  const overlaysByItemId = { ...useRemovalOverlayStore.getState().overlaysByItemId }
  // Length of each distinct range by its key. Its size is the count returned, and its values add
  // up to the total.
  const seconds = new Map<string, number>()
  for (const itemId of itemIds) {
    const clip = itemById.get(itemId)
    const shown = isSpeechClip(clip) ? shownRanges(clip, rangesByMediaId[clip.mediaId] ?? [], fps) : []
    // Marks with other ids survive. Earlier ones with this id are dropped even when the clip now
    // shows nothing, so calling again with empty ranges clears them.
    const others = (overlaysByItemId[itemId] ?? []).filter(({ id }) => id !== overlayId)
    if (others.length > 0) overlaysByItemId[itemId] = others
    else delete overlaysByItemId[itemId]
    if (!clip || shown.length === 0) continue
    for (const { range, start, end } of shown) {
      // Fixed to six decimals, so that tiny differences in the fractions do not make two keys of
      // one range.
      const times = [range.start, range.end].map((time) => time.toFixed(6))
      // Clips with the same originId, medium and times write to the same key. A range of 2 s on
      // two such clips therefore counts once and adds 2 s, not 4.
      seconds.set([clip.originId ?? clip.id, clip.mediaId, ...times].join(':'), (end - start) / fps)
    }
    const overlay = {
      id: overlayId,
      label: translate('timeline.removalRanges', { count: shown.length, noun }),
      tone,
      ranges: shown.map(({ start, end }) => ({
        startRatio: (start - clip.from) / clip.durationInFrames,
        endRatio: (end - clip.from) / clip.durationInFrames,
      })),
    }
    overlaysByItemId[itemId] = [...others, overlay]
  }
  useRemovalOverlayStore.setState({ overlaysByItemId })
  const totalSeconds = [...seconds.values()].reduce((sum, length) => sum + length, 0)
  return { rangeCount: seconds.size, totalSeconds }
}

interface RemovalPlan {
  /** The tracks of the clips and of what is linked with them. */
  edited: string[]
  intervals: FrameRange[]
}

function ofMedia(rangesByMediaId: RangesByMedia): RangesOf {
  return ({ mediaId }) => rangesByMediaId[mediaId] ?? []
}

function removeRanges(command: StepName, itemIds: readonly string[], rangesOf: RangesOf): Outcome<Removal> {
  return runRemoval(command, itemIds, planRemoval(itemIds, rangesOf))
}

function runRemoval(
  command: StepName,
  itemIds: readonly string[],
  plan: Outcome<RemovalPlan> | null,
): Outcome<Removal> {
  if (!plan?.ok) return plan ?? NOTHING
  // Details are made from the plan, so the count given to the command is that of the merged
  // intervals and not of the ranges asked for.
  return runHistoryCommand(command, () => runAtOnce(takeOut(plan)), detailsOf(itemIds, plan))
}

function planRemoval(itemIds: readonly string[], rangesOf: RangesOf): Outcome<RemovalPlan> | null {
  const { itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  // Ids that are no longer on the timeline fall out here. Clips without speech fall out in the
  // next step, as they have no source ranges to map.
  const clips = itemIds.flatMap((id) => itemById.get(id) ?? [])
  return planCuts(
    itemIds,
    clips.flatMap((clip) => (isSpeechClip(clip) ? shownRanges(clip, rangesOf(clip), fps) : [])),
  )
}

/** Null when nothing can go. */
function planCuts(itemIds: readonly string[], ranges: readonly FrameRange[]): Outcome<RemovalPlan> | null {
  const { items, itemById } = ItemsStore.getState()
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const locked = lockRefusal(itemIds)
  if (locked) return locked
  // With linked selection off, only the tracks of the given clips count as edited.
  const affected = linkedSelectionEnabled ? expandToLinkGroups(items, itemIds) : itemIds
  const edited = [...new Set(affected.flatMap((id) => itemById.get(id)?.trackId ?? []))]
  // Called without intervals just for its keys: the tracks that would ripple, which can be more
  // than the edited ones. Their transitions have to be respected too.
  const trackIds = [...rippledRanges(edited, []).keys()]
  const joined = clipsWithTransition(trackIds)
  // Merging comes before the filter, so an interval stays or goes as a whole. Ranges 10 to 20 and
  // 15 to 30 become 10 to 30, and if frame 30 lies inside a transition nothing of it is cut.
  const intervals = mergeFrameIntervals(ranges).filter(
    ({ start, end }) =>
      !joined.some((clip) => isCutInTransition(clip, start) || isCutInTransition(clip, end)),
  )
  if (intervals.length === 0) return null
  // The refusal is asked for with the intervals that are left, not with those the transitions have
  // already ruled out.
  return takeOutRefusal(rippledRanges(edited, intervals)) ?? { ok: true, edited, intervals }
}

/**
 * A generator, so that the same edit can be run through at once or in steps. The ramps follow the
 * last step; run earlier, they would compare cut frames with clips that have not moved yet.
 */
function* takeOut({ edited, intervals }: RemovalPlan): Generator<void, { ok: true } & Removal> {
  const { removedIds } = yield* takeOutTimeInSteps(rippledRanges(edited, intervals))
  // Each cut is moved back by what was removed before it. With 30 to 60 and 90 to 120 taken out,
  // the cuts end up at frames 30 and 60.
  rampSoundAtCuts(
    intervals.map(({ start }) => start - framesRemovedBefore(intervals, start)),
    edited,
  )
  return { ok: true, removedRangeCount: intervals.length, removedItemCount: removedIds.length }
}

function detailsOf(ids: readonly string[], { intervals }: RemovalPlan) {
  return { ids, count: intervals.length }
}

/** The frames of the timeline at which the clip plays the ranges. */
function shownRanges(
  clip: TimelineItem,
  ranges: readonly SourceRange[],
  fps: number,
): (FrameRange & { range: SourceRange })[] {
  const frameOf = keyedPositionOfSource(KeyframesStore.getState().getKeyframesForItem(clip.id))
  return ranges.flatMap((range) => {
    // A range the clip does not play yields no frames and is left out. The source range travels
    // along, as the overlays need it for their keys.
    const frames = captionFramesOf(clip, range.start, range.end, fps, frameOf)
    return frames ? [{ start: frames.from, end: frames.to, range }] : []
  })
}

function clipsWithTransition(trackIds: readonly string[]): TimelineItem[] {
  const { itemsByTrackId } = ItemsStore.getState()
  const { transitionsByClipId } = indexTransitionsByClip(TransitionsStore.getState().transitions)
  // Items that follow their clip are left out, so a transition is judged by the clip itself.
  return trackIds
    .flatMap((trackId) => itemsByTrackId.get(trackId) ?? [])
    .filter((item) => transitionsByClipId.has(item.id) && !followsItsClip(item))
}

function rampSoundAtCuts(cutFrames: readonly number[], trackIds: readonly string[]): void {
  // Reads the store afresh after the removal, so from and itemEnd are the new positions.
  const { items, itemsByTrackId, _updateItems } = ItemsStore.getState()
  const cuts = new Set(cutFrames)
  // A video with a linked audio item is passed over, because its sound is ramped on that item.
  // Without one it carries its own sound and is ramped itself.
  const sounding = trackIds
    .flatMap((trackId) => itemsByTrackId.get(trackId) ?? [])
    .filter((item) => isSpeechClip(item) && (item.type === 'audio' || !linkedAudioItemOf(items, item)))
  // A clip is matched by its exact first or end frame. A fade longer than CUT_FADE_SECONDS is
  // kept, a shorter or absent one is raised to it, and a clip that touches no cut gets an empty
  // patch.
  _updateItems(
    sounding.map((item) => [
      item.id,
      {
        ...(cuts.has(item.from) && { audioFadeIn: Math.max(item.audioFadeIn ?? 0, CUT_FADE_SECONDS) }),
        ...(cuts.has(itemEnd(item)) && { audioFadeOut: Math.max(item.audioFadeOut ?? 0, CUT_FADE_SECONDS) }),
      },
    ]),
  )
}
