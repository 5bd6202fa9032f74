import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { runHistoryCommand } from '@/document/core/history'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { rippleDeleteItems, takeOutTime } from '@/editing/clips/ripple'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { ToolPlan } from '../../records'
import { trackName } from '../edit-targets'
import { carriesAnimation, isImplicitlyLinked, resolveAssemblyBlock } from './block-guards'
import {
  checkGapClosureImpact,
  checkSpeechCutImpact,
  type NamedRange,
  type RippleImpact,
} from './edit-impact'
import { changedSegments, checkPartialCut, type KeptSpan, keptSpans } from './kept-spans'

interface RippleEdit {
  summary: string
  impact: RippleImpact
  removed: TimelineItem[]
  /** What is to be left of all clips. */
  spans: KeptSpan[]
  run(): void
}

const MAX_ITEMS = 2000
const MAX_CHANGED_SPANS = 1000

export function closeGap(call: ToolCall<'close_gap'>): Promise<ToolPlan> {
  const { trackId, fromFrame, toFrame } = call.args
  return planRipple(call, () => prepareGapClosure(trackId, [{ fromFrame, toFrame }]))
}

export function closeGaps(call: ToolCall<'close_gaps'>): Promise<ToolPlan> {
  const { trackId, gaps } = call.args
  return planRipple(call, () => prepareGapClosure(trackId, gaps))
}

export function rippleDeleteClips(call: ToolCall<'ripple_delete_clips'>): Promise<ToolPlan> {
  const { itemIds } = call.args
  return planRipple(call, () => prepareRippleDelete(itemIds))
}

async function planRipple({ callId }: CapabilityCall, prepare: () => RippleEdit): Promise<ToolPlan> {
  const { summary, impact, removed, spans } = prepare()
  const moved = spans.filter(({ fromFrame, atFrame }) => atFrame !== fromFrame)
  return {
    summary,
    details: [
      ...removed.map(
        ({ label, id, from, trackId }) =>
          `Delete ${quoteOutside(label || id)} at frame ${from} on ${trackName(trackId)}`,
      ),
      `${impact.removedTimelineFrames} frames go; ${moved.length} later clip segments move left, on ${impact.trackRanges.size} tracks.`,
      `${impact.syncCutIds.length} clips are cut because their track is sync-locked; ${impact.transitionCount} touching transitions may be repaired or removed.`,
      'No media file is changed. One Undo step; no uploads or paid work.',
    ],
    commit: () =>
      runAgentEdit(callId, summary, () => {
        const edit = prepare()
        edit.run()
        return {
          segments: changedSegments(edit.spans),
          removedItemIds: edit.removed.map(({ id }) => id),
          removedTimelineFrames: edit.impact.removedTimelineFrames,
        }
      }),
  }
}

function prepareGapClosure(trackId: string, gaps: readonly NamedRange[]): RippleEdit {
  const { gapRanges, ...impact } = checkGapClosureImpact(trackId, gaps)
  return {
    summary: gapRanges.length === 1 ? 'Close a timeline gap' : `Close ${gapRanges.length} timeline gaps`,
    impact,
    removed: [],
    spans: spansAfter(impact, []),
    run: () => takeOutGaps(impact),
  }
}

function prepareRippleDelete(itemIds: readonly string[]): RippleEdit {
  const { requested, expanded } = resolveAssemblyBlock(itemIds)
  if (!expanded.every(({ type, mediaId }) => mediaId && (type === 'video' || type === 'audio'))) {
    refuseInvalid(
      'Ripple delete currently targets whole project audio/video clips. Use ordinary delete for other items.',
    )
  }
  const impact = checkSpeechCutImpact(
    requested.map((clip) => ({
      itemId: clip.id,
      ranges: [{ fromFrame: clip.from, toFrame: itemEnd(clip) }],
    })),
  )
  return {
    summary: `Ripple delete ${expanded.length} clips`,
    impact,
    removed: expanded,
    spans: spansAfter(impact, expanded),
    run: () => void rippleDeleteItems(requested.map(({ id }) => id)),
  }
}

/** What the edit leaves of all clips; refuses those that would not come out of it whole. */
function spansAfter({ trackRanges, affected }: RippleImpact, removed: readonly TimelineItem[]): KeptSpan[] {
  const { items } = ItemsStore.getState()
  const { fps, linkedSelectionEnabled } = useTimelineStore.getState()
  if (items.length > MAX_ITEMS) {
    refuseInvalid('Use the manual editor for cleanup on timelines with more than 2000 items.')
  }
  if (affected.some(({ compositionId, audioDucking }) => compositionId || audioDucking)) {
    refuseInvalid('Composition wrappers or sidechain ducking require manual ripple review.')
  }
  const { getKeyframesForItem } = KeyframesStore.getState()
  if (affected.some(({ id }) => getKeyframesForItem(id)?.expressions?.length)) {
    refuseInvalid('Procedural animation expressions need manual ripple editing.')
  }
  if (linkedSelectionEnabled && affected.some(isImplicitlyLinked)) {
    refuseInvalid('Legacy implicit clip linkage needs manual review before a ripple edit.')
  }
  const spans = items.flatMap((clip) => {
    if (removed.includes(clip)) return []
    const kept = keptSpans(clip, trackRanges.get(clip.trackId) ?? [])
    checkPartialCut(clip, kept, fps)
    if (kept.some(({ split }) => split) && carriesAnimation(clip)) {
      refuseInvalid(
        'A partial ripple cut inherits source animation. Use whole-clip boundaries or the manual editor.',
      )
    }
    return kept
  })
  if (
    spans.filter(({ split, fromFrame, atFrame }) => split || fromFrame !== atFrame).length > MAX_CHANGED_SPANS
  ) {
    refuseInvalid('This cleanup creates too many changed segments. Choose a smaller range.')
  }
  return spans
}

/** Exactly these frames, which may be a part of a longer gap. */
function takeOutGaps({ trackRanges }: RippleImpact): void {
  runHistoryCommand('CLOSE_GAPS', () => {
    const { removedIds } = takeOutTime(trackRanges)
    TransitionsStore.getState()._removeTransitionsForItems(removedIds)
  })
}
