/*
 * Plans the copying of a block of clips to a new start frame and makes the copies on commit.
 * Planning runs all checks and words the details without touching the timeline. Commit keeps only
 * the request and prepares it again inside the edit, so clips that changed in between are judged
 * as they are then. The copies keep their distances in time, and their tracks can be mapped to
 * others. A transition inside the block that can't be copied unchanged refuses the whole request.
 */
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { itemEnd } from '@/document/core/item-rules'
import { useTimelineStore } from '@/document/core/timeline-store'
import { maxTransitionDuration } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { duplicateItems } from '@/editing/clips/move'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { ToolPlan } from '../../records'
import { otherLayersOfGroups, trackName } from '../edit-targets'
import { type BlockPosition, checkBlockDestinations, resolveAssemblyBlock } from './block-guards'

export async function duplicateClips({ callId, args }: ToolCall<'duplicate_clips'>): Promise<ToolPlan> {
  const request = args
  const { items, copiedTransitionIds, atFrame } = prepareDuplicate(request)
  const summary = `Duplicate ${counted(items.length, 'clip')} to frame ${atFrame}`
  return {
    summary,
    details: [
      ...items.map(
        ({ label, trackId, from }) =>
          `Copy ${quoteOutside(label || 'clip')} from frame ${from} on ${trackName(trackId)}`,
      ),
      `${copiedTransitionIds.length} transitions between these clips are copied too. Source timing, captions, effects and keyframes stay as they are.`,
      'No other clip moves. One Undo step; no files, uploads or paid work.',
    ],
    commit: () =>
      runAgentEdit(callId, summary, () => {
        const { items: originals, positions } = prepareDuplicate(request)
        const copies = duplicateItems(
          originals.map(({ id }) => id),
          positions,
        )
        // Copies are matched to originals by index, so `duplicateItems` has to return them in the
        // order in which the ids were passed.
        return {
          copies: copies.map(({ id, from, trackId }, at) => ({
            originalItemId: originals[at]!.id,
            itemId: id,
            fromFrame: from,
            trackId,
          })),
        }
      }),
  }
}

function prepareDuplicate({ itemIds, atFrame, trackMap }: ToolArgs<'duplicate_clips'>): {
  items: TimelineItem[]
  positions: BlockPosition[]
  copiedTransitionIds: string[]
  atFrame: number
} {
  // The expanded block is used, so linked partners are copied even if the call names just one of
  // them.
  const { expanded: items } = resolveAssemblyBlock([
    ...itemIds,
    // A copied group without its layers would show nothing.
    ...otherLayersOfGroups(itemIds).map(({ id }) => id),
  ])
  const start = Math.min(...items.map(({ from }) => from))
  const blockTracks = new Set(items.map(({ trackId }) => trackId))
  // A source track that is named twice collapses into one entry here, which the length test below
  // then notices.
  const targetOf = new Map(
    trackMap?.map(({ sourceTrackId, targetTrackId }) => [sourceTrackId, targetTrackId]),
  )
  // Equal size, with every mapped track found in the block, means that the two sets of tracks are
  // the same.
  const coversTracks =
    targetOf.size === blockTracks.size && [...targetOf.keys()].every((id) => blockTracks.has(id))
  // Leaving the map out is allowed; each copy then stays on the track of its original.
  if (trackMap && (trackMap.length !== targetOf.size || !coversTracks)) {
    refuseInvalid(
      'trackMap must name every source track in the included block exactly once, including linked audio.',
    )
  }
  // The earliest clip lands on `atFrame` and the others keep their distance to it. Clips at 100
  // and 130, copied to 500, start at 500 and 530.
  const positions = items.map(({ id, from, trackId }) => ({
    id,
    from: atFrame + from - start,
    trackId: targetOf.get(trackId) ?? trackId,
  }))
  // The originals stay, so on the same track a copy may not run into the block it was made from.
  checkBlockDestinations(items, positions, true)
  return { items, positions, copiedTransitionIds: copiedTransitions(items, positions), atFrame }
}

/** The transitions inside the block, which go with the copies. */
function copiedTransitions(block: readonly TimelineItem[], positions: readonly BlockPosition[]): string[] {
  const { fps } = useTimelineStore.getState()
  const clipById = new Map(block.map((clip) => [clip.id, clip]))
  const trackOf = new Map(positions.map(({ id, trackId }) => [id, trackId]))
  return TransitionsStore.getState().transitions.flatMap((transition) => {
    const { id, leftClipId, rightClipId, durationInFrames, alignment } = transition
    const left = clipById.get(leftClipId)
    const right = clipById.get(rightClipId)
    // A transition with only one side in the block is left behind and doesn't refuse the copy.
    if (!left || !right) return []
    // Copies keep their distances, so whether the two clips touch is asked of the originals. The
    // tracks compared are those that the copies go to.
    const fits =
      itemEnd(left) === right.from &&
      trackOf.get(leftClipId) === trackOf.get(rightClipId) &&
      durationInFrames <= maxTransitionDuration(left, right, alignment, fps)
    if (fits) return [id]
    return refuseInvalid(
      'An internal transition cannot be copied unchanged to these destinations. Use the manual editor or choose a different block.',
    )
  })
}
