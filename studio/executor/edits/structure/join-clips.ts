/*
 * Plans the joining of neighbouring source pieces into one clip and carries it out when the plan
 * is committed. The same preparation runs twice: once to word the plan, and again inside the edit,
 * so that the join works on the timeline as it then stands. It refuses in steps, from what the
 * pair is, through timing and treatment, to links and destinations, and writes nothing itself.
 * Only joinItems changes the timeline, after every check has passed.
 */
import { isSameData } from '@quobrix/agent-core/plain-data'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, Transition } from '@/document/records'
import { joinItems, planJoin } from '@/editing/clips/split'
import { captionItemOf } from '@/text/captions/caption-items'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { openAssetReadSet } from '../../media/asset-read-set'
import type { HandlerContext, ToolPlan } from '../../records'
import { accepted, refuseFor } from '../refusals'
import { checkBlockDestinations, hasConsistentTiming, resolveAssemblyBlock } from './block-guards'

/**
 * The ids are those that were requested, while the pairs and transitions take in linked companions
 * too.
 */
interface JoinPreparation {
  ids: string[]
  /** The requested pair, then that of the linked companions. */
  pairs: [left: TimelineItem, right: TimelineItem][]
  /**
   * Transitions with either end on a joined piece, the one between the two pieces included.
   */
  affectedTransitions: Transition[]
}

/** Where a clip lies and what a join works out anew; the rest must be alike in both pieces. */
const OWN_FIELDS: ReadonlySet<string> = new Set([
  ...['id', 'from', 'durationInFrames', 'offset'],
  ...['sourceStart', 'sourceEnd', 'sourceRemainder', 'trimStart', 'trimEnd'],
  ...['linkedGroupId', 'originId', 'ageAtStart', 'label', 'ownership', 'alignedTo'],
  ...['fadeIn', 'fadeOut', 'audioFadeIn', 'audioFadeOut', 'audioFadeInCurve', 'audioFadeInCurveX'],
  ...['audioFadeOutCurve', 'audioFadeOutCurveX'],
])

/**
 * Captions of two pieces naturally hold different cues, so these are left out of the comparison as
 * well; styling and the like still count.
 */
const OWN_CAPTION_FIELDS: ReadonlySet<string> = new Set([...OWN_FIELDS, 'trackId', 'cues', 'source'])

export async function joinClips(
  { callId, args: { itemIds }, scope }: ToolCall<'join_clips'>,
  { signal }: HandlerContext,
): Promise<ToolPlan> {
  const { pairs, affectedTransitions } = prepareJoin(itemIds)
  // Clips without a mediaId drop out here, since an empty list adds nothing to the flattened
  // result.
  const mediaIds = pairs.flat().flatMap(({ mediaId }) => mediaId ?? [])
  const sources = openAssetReadSet(scope, mediaIds, signal)
  const summary = `Join ${pairs.length} adjacent source pair(s)`
  return {
    summary,
    details: [
      ...pairs.map(
        ([left, right]) =>
          `${outsideText(left.label)}: join ${left.id} + ${right.id} on ${left.trackId}; retain ${left.id}, frames ${left.from}-${itemEnd(right)}.`,
      ),
      `${affectedTransitions.length} touching transitions may be remapped or repaired; internal transitions are removed. Matching source-timed captions and authored treatment remain.`,
      'Only these source-contiguous pairs join. No ripple, source files, playhead, markers, in/out points or selection changes. One undo step restores both segment IDs; no decoding or paid work.',
    ],
    // The sources are asserted before the edit begins, so a failure there leaves the timeline
    // untouched.
    commit() {
      sources.assertCurrent()
      return runAgentEdit(callId, summary, () => {
        // Read before joinItems runs, so the receipt can still name the right-hand piece and the
        // transitions as they were.
        const current = prepareJoin(itemIds)
        accepted(joinItems(current.ids))
        return {
          joins: current.pairs.map(([left, right]) => ({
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
  const ids = requested.map(({ id }) => id)
  // The cast relies on groups of two with the left piece first; the details, the receipt and
  // areTreatedAlike all unpack them that way.
  const pairs = accepted(planJoin(ids)).groups as JoinPreparation['pairs']
  const targets = pairs.flat()
  for (const { type, compositionId, isReversed, sourceStart, sourceEnd, sourceFps } of targets) {
    if ((type !== 'video' && type !== 'audio') || compositionId) {
      refuseFor({ ok: false, reason: 'other-source' })
    }
    // The bounds are held against undefined because a source start of 0 is valid, whereas a rate
    // of 0 is refused like a missing one.
    if (!isReversed && sourceStart !== undefined && sourceEnd !== undefined && sourceFps) continue
    refuseFor({ ok: false, reason: 'not-forward' })
  }
  const { fps, linkedSelectionEnabled } = useTimelineStore.getState()
  if (!targets.every((clip) => hasConsistentTiming(clip, fps))) {
    refuseInvalid('A clip has inconsistent source timing. Correct its bounds before joining.')
  }
  if (!pairs.every(areTreatedAlike)) refuseFor({ ok: false, reason: 'not-alike' })
  // Companions without a partner show up as a shortfall: two videos and one linked sound expand to
  // three clips, and if only the videos pair up, 2 is less than 3.
  if (targets.length < expanded.length) {
    refuseInvalid(
      'The linked join is not one synchronized audio/video pair. Use the manual editor for unmatched companions.',
    )
  }
  const { items } = ItemsStore.getState()
  // The group counts the clip itself, so 2 means one companion.
  if (linkedSelectionEnabled && targets.some(({ id }) => linkedGroupMembers(items, id).length > 2)) {
    refuseInvalid('Join supports a single synchronized companion per clip, not larger linked groups.')
  }
  // A join moves nothing, so the clips stand for their own destinations.
  checkBlockDestinations(targets, targets, false)
  const joined = new Set(targets.map(({ id }) => id))
  const affectedTransitions = TransitionsStore.getState().transitions.filter(
    ({ leftClipId, rightClipId }) => joined.has(leftClipId) || joined.has(rightClipId),
  )
  return { ids, pairs, affectedTransitions }
}

/**
 * Only fades at the seam forbid a join, as they would end up inside the joined clip. The left
 * piece's fade-in and the right piece's fade-out may differ, because OWN_FIELDS leaves them out. A
 * fade of 0 counts as none.
 */
function areTreatedAlike([left, right]: JoinPreparation['pairs'][number]): boolean {
  const hasInnerFade = left.fadeOut || left.audioFadeOut || right.fadeIn || right.audioFadeIn
  return !hasInnerFade && isSameData(treatmentOf(left), treatmentOf(right))
}

/** What the person or the agent gave a clip, its captions included. */
function treatmentOf(clip: TimelineItem): object[] {
  // Without a caption an empty object stands in, so a captioned piece never matches an uncaptioned
  // one: the caption's type alone sets them apart.
  const caption = captionItemOf(ItemsStore.getState().items, clip.id)
  return [withoutFields(clip, OWN_FIELDS), withoutFields(caption ?? {}, OWN_CAPTION_FIELDS)]
}

function withoutFields(item: object, omitted: ReadonlySet<string>): object {
  return Object.fromEntries(Object.entries(item).filter(([field]) => !omitted.has(field)))
}
