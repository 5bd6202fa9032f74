import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { JoinClipsArgs } from '@quobrix/agent-core/tools/clips'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { areContiguousPieces, joinPieces } from '@/document/core/clip-pieces'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { findRollCounterparts, linkedGroupMembers } from '@/document/core/linked-clips'
import { captureEditorSnapshot } from '@/document/core/snapshots'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { EditorSnapshot, TimelineItem, Transition } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { joinItems } from '@/editing/clips/split'
import { captionItemOf } from '@/text/captions/caption-items'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { openAssetReadSet } from '../../media/asset-read-set'
import type { HandlerContext, ToolPlan } from '../../records'
import {
  carriesAnimation,
  checkBlockDependencies,
  checkBlockDestinations,
  resolveAssemblyBlock,
} from './block-guards'
import { hasConsistentTiming } from './kept-spans'
import { checkNoUnreviewedChange, deepEqualOrdered, sortedFields } from './native-edit'

interface ClipPair {
  left: TimelineItem
  right: TimelineItem
}

interface JoinPreparation {
  ids: string[]
  /** The requested pair, then that of the linked companions. */
  pairs: ClipPair[]
  targets: TimelineItem[]
  affectedTransitions: Transition[]
}

/** Where a clip lies and what a join works out anew; the rest must be alike in both pieces. */
const OWN_FIELDS: ReadonlySet<string> = new Set([
  ...['id', 'from', 'durationInFrames', 'sourceStart', 'sourceEnd', 'trimStart', 'trimEnd', 'offset'],
  ...['linkedGroupId', 'originId', 'ageAtStart', 'label', 'ownership', 'alignedTo'],
  ...['fadeIn', 'fadeOut', 'audioFadeIn', 'audioFadeOut', 'audioFadeInCurve', 'audioFadeInCurveX'],
  ...['audioFadeOutCurve', 'audioFadeOutCurveX'],
])

const OWN_CAPTION_FIELDS: ReadonlySet<string> = new Set([...OWN_FIELDS, 'trackId', 'cues', 'source'])

export async function joinClips(
  { callId, args, scope }: CapabilityCall,
  { signal, assertCurrent }: HandlerContext,
): Promise<ToolPlan> {
  const { itemIds } = args as JoinClipsArgs
  const { pairs, targets, affectedTransitions } = prepareJoin(itemIds)
  const mediaIds = targets.flatMap(({ mediaId }) => mediaId ?? [])
  const sources = openAssetReadSet(scope, mediaIds, signal)
  const summary = `Join ${pairs.length} adjacent source pair(s)`
  return {
    summary,
    details: [
      ...pairs.map(
        ({ left, right }) =>
          `${outsideText(left.label)}: join ${left.id} + ${right.id} on ${left.trackId}; retain ${left.id}, frames ${left.from}-${itemEnd(right)}.`,
      ),
      `${affectedTransitions.length} touching transitions may be remapped or repaired; internal transitions are removed. Matching source-timed captions and authored treatment remain.`,
      'Only these source-contiguous pairs join. No ripple, source files, playhead, markers, in/out points or selection changes. One undo step restores both segment IDs; no decoding or paid work.',
    ],
    commit() {
      assertCurrent()
      sources.assertCurrent()
      return runAgentEdit(callId, summary, () => {
        const current = prepareJoin(itemIds)
        const before = captureEditorSnapshot()
        joinItems(current.ids)
        readJoinBack(before, current)
        return {
          joins: current.pairs.map(({ left, right }) => ({
            retainedItemId: left.id,
            removedItemId: right.id,
            trackId: left.trackId,
          })),
          affectedTransitionIds: current.affectedTransitions.map(({ id }) => id),
        }
      })
    },
    dispose: sources.dispose,
  }
}

function prepareJoin(itemIds: readonly string[]): JoinPreparation {
  const { requested, expanded } = resolveAssemblyBlock(itemIds)
  const { items } = ItemsStore.getState()
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const [left, right] = requested.toSorted((a, b) => a.from - b.from)
  const first = checkPair(left!, right!)
  const companions = linkedSelectionEnabled ? findRollCounterparts(items, first.left, first.right) : null
  const pairs = companions
    ? [first, checkPair(companions.leftCounterpart, companions.rightCounterpart)]
    : [first]
  const targets = pairs.flatMap((pair) => [pair.left, pair.right])
  const ids = new Set(targets.map(({ id }) => id))
  if (ids.size < targets.length || ids.size !== expanded.length || !expanded.every(({ id }) => ids.has(id))) {
    refuseInvalid(
      'The linked join is not one synchronized audio/video pair. Use the manual editor for unmatched companions.',
    )
  }
  if (linkedSelectionEnabled && targets.some(({ id }) => linkedGroupMembers(items, id).length > 2)) {
    refuseInvalid('Join supports a single synchronized companion per clip, not larger linked groups.')
  }
  const positions = targets.map(({ id, from, trackId }) => ({ id, from, trackId }))
  checkBlockDestinations(targets, positions, false)
  checkBlockDependencies(targets, positions, 'reorder')
  if (targets.some(carriesAnimation)) {
    refuseInvalid(
      'Keyframed clips cannot be joined without losing segment-relative animation. Use the manual editor.',
    )
  }
  const affectedTransitions = TransitionsStore.getState().transitions.filter(
    ({ leftClipId, rightClipId }) => ids.has(leftClipId) || ids.has(rightClipId),
  )
  return { ids: requested.map(({ id }) => id), pairs, targets, affectedTransitions }
}

function checkPair(left: TimelineItem, right: TimelineItem): ClipPair {
  const { fps } = useTimelineStore.getState()
  if (left.id === right.id || left.trackId !== right.trackId || left.type !== right.type) {
    refuseInvalid('Join two different audio/video segments on the same track.')
  }
  const isMedia = left.type === 'video' || left.type === 'audio'
  if (!left.mediaId || left.mediaId !== right.mediaId || !isMedia || left.compositionId) {
    refuseInvalid(
      'Join segments from the same project audio/video source, not different footage or composition wrappers.',
    )
  }
  if (itemEnd(left) !== right.from || left.sourceEnd !== right.sourceStart) {
    refuseInvalid(
      'Join needs adjoining timeline edges and continuous original-source frames, with no gap or omitted source time.',
    )
  }
  for (const { isReversed, sourceStart, sourceEnd, sourceFps } of [left, right]) {
    if (!isReversed && sourceStart !== undefined && sourceEnd !== undefined && sourceFps) continue
    refuseInvalid('Joining requires forward clips with explicit source bounds and FPS.')
  }
  if (!hasConsistentTiming(left, fps) || !hasConsistentTiming(right, fps)) {
    refuseInvalid('A clip has inconsistent source timing. Correct its bounds before joining.')
  }
  const hasInnerFade = left.fadeOut || left.audioFadeOut || right.fadeIn || right.audioFadeIn
  if (hasInnerFade || !deepEqualOrdered(treatmentOf(left), treatmentOf(right))) {
    refuseInvalid(
      'These clips have different authored properties or captions. Joining would discard the right clip treatment.',
    )
  }
  if (!areContiguousPieces(left, right, fps)) {
    refuseInvalid('Join only pieces that were split from one clip. These two were placed separately.')
  }
  return { left, right }
}

function readJoinBack(before: EditorSnapshot, { pairs, targets }: JoinPreparation): void {
  const after = captureEditorSnapshot()
  const clipsOf = ({ items }: EditorSnapshot) => items.filter((item) => !followsItsClip(item))
  if (clipsOf(before).length - clipsOf(after).length !== pairs.length) {
    refuseInvalid('Join did not produce the reviewed number of clips. The batch was rolled back.')
  }
  const now = new Map(after.items.map((item) => [item.id, item]))
  for (const { left, right } of pairs) {
    const joined = now.get(left.id)
    if (!joined || now.has(right.id)) refuseInvalid('The join did not retain the expected clip ID.')
    if (deepEqualOrdered(sortedFields(joined), sortedFields(joinPieces([left, right])))) continue
    refuseInvalid(
      'The join did not retain the reviewed source and clip properties. The batch was rolled back.',
    )
  }
  const touched = new Set(targets.map(({ id }) => id))
  const isOtherKept = (item: TimelineItem) => touched.has(item.id) || now.get(item.id) === item
  if (!clipsOf(before).every(isOtherKept)) {
    refuseInvalid('Joining would modify an unrelated clip. The batch was rolled back.')
  }
  checkNoUnreviewedChange(before, after, touched)
}

/** What the person or the agent gave a clip, its captions included. */
function treatmentOf(clip: TimelineItem): unknown {
  const caption = captionItemOf(ItemsStore.getState().items, clip.id)
  return {
    clip: sortedFields(clip, OWN_FIELDS),
    caption: caption && sortedFields(caption, OWN_CAPTION_FIELDS),
  }
}
