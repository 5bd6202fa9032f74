import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { firstOf, lookUp } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { moveItems } from '@/editing/clips/move'
import { removeTransitions } from '@/editing/clips/transition-commands'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { ToolPlan } from '../../records'
import { accepted } from '../refusals'
import {
  type BlockPosition,
  checkBlockDependencies,
  checkBlockDestinations,
  resolveAssemblyBlock,
} from './block-guards'

export async function reorderClips({ callId, args }: ToolCall<'reorder_clips'>): Promise<ToolPlan> {
  const { itemIds } = args
  const { anchors, runStart, removedTransitionIds, affectedTransitionCount, stayed } = prepareReorder(itemIds)
  const left = stayed.length > 0 ? `; what lies over them stays (${stayed.length})` : ''
  const summary = `Reorder ${anchors.length} clips from frame ${runStart}${left}`
  return {
    summary,
    details: [
      `New order: ${namesOf(anchors)}`,
      ...(stayed.length > 0 ? [`Stay where they are, over other clips than before: ${namesOf(stayed)}`] : []),
      `${affectedTransitionCount} touching transitions; ${removedTransitionIds.length} of them join clips that no longer meet and are removed.`,
      'The run keeps its start and length, and linked clips follow. One Undo step; no files, uploads or paid work.',
    ],
    commit: () =>
      runAgentEdit(callId, summary, () => {
        const { positions, removedTransitionIds: removed, stayed: over } = prepareReorder(itemIds)
        accepted(removeTransitions(removed))
        accepted(moveItems(positions))
        return {
          positions,
          removedTransitionIds: removed,
          stayedOverClips: over.map(({ id, label, from, durationInFrames }) => ({
            id,
            label,
            from,
            durationInFrames,
          })),
        }
      }),
  }
}

function namesOf(clips: readonly TimelineItem[]): string {
  return clips.map(({ label, id }) => quoteOutside(label || id)).join(', ')
}

function prepareReorder(itemIds: readonly string[]) {
  const { requested: anchors, expanded } = resolveAssemblyBlock(itemIds)
  const runStart = reorderRunStart(anchors)
  const positions = reorderPositions(anchors, runStart)
  checkBlockDestinations(expanded, positions, false)
  checkBlockDependencies(expanded, positions, 'reorder')
  return {
    anchors,
    runStart,
    positions,
    stayed: clipsLeftBehind(positions),
    ...reorderTransitions(positions),
  }
}

/** What lies over some of the clips, as their titles do, and stays where other clips come; not what covers the whole run. */
function clipsLeftBehind(positions: readonly BlockPosition[]): TimelineItem[] {
  const { items, itemById } = ItemsStore.getState()
  const places = new Map(positions.map(({ id, from }) => [id, from]))
  const clips = positions.map(({ id }) => lookUp(itemById, id))
  const start = Math.min(...clips.map(({ from }) => from))
  const end = Math.max(...clips.map(itemEnd))
  const moved = clips.filter(({ id, from }) => places.get(id) !== from)
  return items.filter(
    (item) =>
      !places.has(item.id) &&
      !followsItsClip(item) &&
      (item.from > start || itemEnd(item) < end) &&
      moved.some((clip) => item.from < itemEnd(clip) && clip.from < itemEnd(item)),
  )
}

function reorderRunStart(anchors: readonly TimelineItem[]): number {
  const inPlace = anchors.toSorted((a, b) => a.from - b.from)
  const first = firstOf(inPlace)
  if (anchors.some(({ trackId }) => trackId !== first.trackId)) {
    refuseInvalid(
      'Specify the desired order of clips on one track; synchronized linked companions follow automatically.',
    )
  }
  if (inPlace.every((clip, at) => at === 0 || clip.from === itemEnd(inPlace[at - 1]!))) return first.from
  return refuseInvalid(
    'Reordering requires a complete contiguous run with no gaps, overlaps or omitted clips.',
  )
}

function reorderPositions(anchors: readonly TimelineItem[], runStart: number): BlockPosition[] {
  const { items } = ItemsStore.getState()
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const positions = new Map<string, BlockPosition>()
  let cursor = runStart
  for (const anchor of anchors) {
    for (const { id, trackId, from, durationInFrames } of linkedSelectionEnabled
      ? linkedGroupMembers(items, anchor.id)
      : [anchor]) {
      if (from !== anchor.from || durationInFrames !== anchor.durationInFrames) {
        refuseInvalid(
          'Linked reorder companions must have matching edit points. Unlink explicitly or use the manual editor.',
        )
      }
      if (positions.has(id)) refuseInvalid('Choose one anchor per linked group in the desired order.')
      positions.set(id, { id, from: cursor, trackId })
    }
    cursor += anchor.durationInFrames
  }
  return [...positions.values()]
}

function reorderTransitions(positions: readonly BlockPosition[]): {
  removedTransitionIds: string[]
  affectedTransitionCount: number
} {
  const { itemById } = ItemsStore.getState()
  const startOf = new Map(positions.map(({ id, from }) => [id, from]))
  const isMoved = (id: string) => startOf.has(id) && startOf.get(id) !== itemById.get(id)?.from
  const touched = TransitionsStore.getState().transitions.filter(
    ({ leftClipId, rightClipId }) => isMoved(leftClipId) || isMoved(rightClipId),
  )
  const broken = touched.filter(({ leftClipId, rightClipId }) => {
    const left = itemById.get(leftClipId)
    const right = itemById.get(rightClipId)
    if (!left || !right || left.trackId !== right.trackId) return true
    const leftEnd = (startOf.get(left.id) ?? left.from) + left.durationInFrames
    return leftEnd !== (startOf.get(right.id) ?? right.from)
  })
  return { removedTransitionIds: broken.map(({ id }) => id), affectedTransitionCount: touched.length }
}
