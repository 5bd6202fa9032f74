import { playInterfaceSound } from '@/base/interface-sounds'
import { firstOf } from '@/base/known-entries'
import { findJoinObstacle } from '@/document/core/clip-pieces'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { joinItemKeyframes } from '@/document/core/keyframe-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { findRollCounterparts } from '@/document/core/linked-clips'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { frameInTransition } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { findStoryTrackId } from '../interaction/clip-at-playhead'
import type { Outcome, Refusal, SplitResult } from '../records'
import { lockRefusal, tellRefusal } from '../refusals'
import { cutClipsAtFrame, followsItsClip, runsAcross } from './cuts'
import { collectLinkedTargets } from './edit-limits'
import { idsOf } from './item-ids'
import { rebindLayers } from './layer-bonds'

interface JoinPlan {
  /** The pieces in order, then those of their linked companions. */
  groups: TimelineItem[][]
}

/** Cuts a clip and its linked companions, and selects the left pieces. */
export function splitItem(itemId: string, splitFrame: number): Outcome<SplitResult> {
  const frame = Math.round(splitFrame)
  const refusal = splitRefusal(itemId, frame)
  if (refusal) return refusal
  return runHistoryCommand(
    'SPLIT_ITEM',
    () => {
      const targets = collectLinkedTargets(ItemsStore.getState().items, itemId)
      const records = cutClipsAtFrame(idsOf(targets), frame)
      SelectionStore.getState().selectItems(records.map((record) => record.originalId))
      return { ok: true, ...firstOf(records).result }
    },
    { id: itemId, splitFrame: frame },
  )
}

/** Why the clip and its linked companions cannot be cut there. */
export function splitRefusal(itemId: string, frame: number): Refusal | undefined {
  return cutRefusal(collectLinkedTargets(ItemsStore.getState().items, itemId), frame)
}

/** A cut that the person makes: they hear it, or are told why there is none. */
export function splitItemByHand(itemId: string, splitFrame: number): void {
  const outcome = splitItem(itemId, splitFrame)
  if (outcome.ok) playInterfaceSound('confirm')
  else tellRefusal(outcome)
}

/** Cuts every clip under the frame that can be cut there. Answers the number of link groups cut. */
export function splitAllItemsAtFrame(splitFrame: number, storyTrackId?: string): number {
  return splitGroupsAtFrame(ItemsStore.getState().items, Math.round(splitFrame), storyTrackId)
}

/** Cuts the selected clips under the playhead alone, else every clip there, and selects the footage among them. */
export function splitAtPlayhead(): number {
  const { currentFrame } = PlaybackStore.getState()
  const { selectedItemIdSet } = SelectionStore.getState()
  const selected = ItemsStore.getState().items.filter(
    (item) => selectedItemIdSet.has(item.id) && runsAcross(item, currentFrame),
  )
  return selected.length > 0
    ? splitGroupsAtFrame(selected, currentFrame)
    : splitAllItemsAtFrame(currentFrame, findStoryTrackId())
}

/** Selects the left pieces of the last group, or of the one on `storyTrackId`. */
function splitGroupsAtFrame(
  candidates: readonly TimelineItem[],
  frame: number,
  storyTrackId?: string,
): number {
  const { items, itemById } = ItemsStore.getState()
  const grouped = new Set<string>()
  const refusals: Refusal[] = []
  const groups = candidates.flatMap((item) => {
    if (grouped.has(item.id) || !runsAcross(item, frame) || followsItsClip(item)) return []
    const targets = collectLinkedTargets(items, item.id)
    for (const target of targets) grouped.add(target.id)
    const refusal = cutRefusal(targets, frame)
    if (refusal) refusals.push(refusal)
    return refusal ? [] : [idsOf(targets)]
  })
  const isOfStory = (ids: string[]) => ids.some((id) => itemById.get(id)?.trackId === storyTrackId)
  const chosen = groups.find(isOfStory) ?? groups.at(-1)
  // What is locked stays whole as it is meant to, unless there is nothing else.
  const told = refusals.find(({ reason }) => reason === 'in-transition') ?? (chosen ? undefined : refusals[0])
  if (told) tellRefusal(told)
  if (!chosen) return 0
  runHistoryCommand(
    'SPLIT_ALL_ITEMS_AT_FRAME',
    () => {
      cutClipsAtFrame(groups.flat(), frame)
      SelectionStore.getState().selectItems(chosen)
    },
    { ids: groups.map(([id]) => id), splitFrame: frame },
  )
  playInterfaceSound('confirm')
  return groups.length
}

/** Several cuts of one clip and its companions in one step. Answers the cuts made; frames that take none are left out. */
export function splitItemMulti(itemId: string, frames: readonly number[]): number {
  const splitFrames = [...new Set(frames.map(Math.round))].sort((a, b) => b - a)
  const targets = collectLinkedTargets(ItemsStore.getState().items, itemId)
  return runHistoryCommand(
    'SPLIT_ITEM_MULTI',
    () => {
      const cuts = splitFrames.filter((frame) => {
        // The left pieces keep their ids, so each earlier frame cuts what is left of them.
        const left = targets.flatMap(({ id }) => ItemsStore.getState().itemById.get(id) ?? [])
        if (cutRefusal(left, frame)) return false
        cutClipsAtFrame(idsOf(left), frame)
        return true
      })
      return cuts.length
    },
    { id: itemId, splitFrames },
  )
}

/** Merges pieces that run on into the earliest, with their linked counterparts. */
export function joinItems(itemIds: readonly string[]): Outcome<JoinPlan> {
  const plan = planJoin(itemIds)
  const refusal = plan.ok ? lockRefusal(itemIds) : plan
  if (!plan.ok || refusal) return refusal ?? plan
  runHistoryCommand('JOIN_ITEMS', () => plan.groups.forEach(mergePieces), { itemIds })
  return plan
}

export function planJoin(itemIds: readonly string[]): Outcome<JoinPlan> {
  const { items, itemById } = ItemsStore.getState()
  const { fps, linkedSelectionEnabled } = useTimelineStore.getState()
  const pieces = [...new Set(itemIds)].flatMap((id) => itemById.get(id) ?? []).sort((a, b) => a.from - b.from)
  const counterparts = linkedSelectionEnabled ? counterpartsOf(items, pieces) : []
  const groups = counterparts.length > 0 ? [pieces, counterparts] : [pieces]
  const obstacles = groups.flatMap((group) =>
    group.slice(1).flatMap((piece, at) => findJoinObstacle(group[at]!, piece, fps) ?? []),
  )
  const reason = pieces.length < 2 ? 'other-track' : obstacles[0]
  return reason ? { ok: false, reason } : { ok: true, groups }
}

/** The companions that meet at each of the cuts, when there are some at all of them. */
function counterpartsOf(items: readonly TimelineItem[], pieces: readonly TimelineItem[]): TimelineItem[] {
  const found = pieces.slice(1).map((piece, at) => findRollCounterparts(items, pieces[at]!, piece))
  const first = found[0]?.leftCounterpart
  const others = found.flatMap((pair) => pair?.rightCounterpart ?? [])
  return first && others.length === found.length ? [first, ...others] : []
}

function mergePieces(pieces: readonly TimelineItem[]): void {
  const first = firstOf(pieces)
  const removed = pieces.slice(1)
  const gone = new Set(idsOf(removed))
  const heir = (id: string) => (gone.has(id) ? first.id : id)
  ItemsStore.getState()._joinItems(idsOf(pieces))
  rebindLayers(heir)
  keepSubtitlesLinked(first, removed)
  joinKeyframes(first, removed)
  const { transitions, setTransitions } = TransitionsStore.getState()
  if (!transitions.some(({ leftClipId, rightClipId }) => gone.has(leftClipId) || gone.has(rightClipId)))
    return
  const renamed = transitions.map((transition) => ({
    ...transition,
    leftClipId: heir(transition.leftClipId),
    rightClipId: heir(transition.rightClipId),
  }))
  setTransitions(renamed.filter(({ leftClipId, rightClipId }) => leftClipId !== rightClipId))
}

/** Those that came with a film are not joined: they go on with all of it. */
function keepSubtitlesLinked({ linkedGroupId }: TimelineItem, removed: readonly TimelineItem[]): void {
  const { items, _updateItems } = ItemsStore.getState()
  const groups = new Set(removed.map((piece) => piece.linkedGroupId))
  const subtitles = items.filter(
    (item) => item.type === 'subtitle' && item.linkedGroupId && groups.has(item.linkedGroupId),
  )
  _updateItems(subtitles.map(({ id }) => [id, { linkedGroupId }]))
}

function joinKeyframes(first: TimelineItem, removed: readonly TimelineItem[]): void {
  const { keyframesByItemId, setItemKeyframes, _removeKeyframesForItems } = KeyframesStore.getState()
  const own = keyframesByItemId.get(first.id)
  const joined = removed.reduce((container, { id, from }) => {
    const next = keyframesByItemId.get(id)
    const before = container ?? { itemId: first.id, properties: [] }
    return next ? joinItemKeyframes(before, next, from - first.from) : container
  }, own)
  if (joined && joined !== own) setItemKeyframes(joined)
  _removeKeyframesForItems(idsOf(removed))
}

function cutRefusal(targets: readonly TimelineItem[], frame: number): Refusal | undefined {
  const { transitions } = TransitionsStore.getState()
  // Subtitles may begin behind the cut, or end before it.
  const cut = targets.filter((item, at) => at === 0 || item.type !== 'subtitle' || runsAcross(item, frame))
  const isInside = cut.length > 0 && cut.every((item) => runsAcross(item, frame))
  if (!isInside) return { ok: false, reason: 'outside' }
  if (cut.every(followsItsClip)) return { ok: false, reason: 'captions' }
  const isInTransition = cut.some((item) => frameInTransition(frame - item.from, item, transitions))
  const refusal = isInTransition ? ({ ok: false, reason: 'in-transition' } as const) : undefined
  return lockRefusal(idsOf(cut)) ?? refusal
}
