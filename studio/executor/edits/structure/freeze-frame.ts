import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { FreezeFrameArgs } from '@quobrix/agent-core/tools/clips'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { SelectionStore } from '@/document/core/selection-store'
import { captureEditorSnapshot } from '@/document/core/snapshots'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { EditorSnapshot, TimelineItem } from '@/document/records'
import { followsItsClip, runsAcross } from '@/editing/clips/cuts'
import { commitFreezeFrame } from '@/editing/clips/freeze-frame'
import type { PreparedFreeze } from '@/editing/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { HandlerContext, ToolPlan } from '../../records'
import { trackName } from '../edit-targets'
import { carriesAnimation, checkBlockDependencies, checkBlockDestinations } from './block-guards'
import { checkPartialCut, type KeptSpan } from './kept-spans'
import { checkNoUnreviewedChange, deepEqualOrdered, verifyNativeEdit } from './native-edit'

interface FreezePreparation {
  item: TimelineItem
  /** The clip, and those behind it on its track. */
  affected: TimelineItem[]
  spans: KeptSpan[]
}

const MAX_HOLD_SECONDS = 10
const MAX_SHIFTED = 200

export async function freezeFrame(
  { callId, args, scope }: CapabilityCall,
  { signal, assertCurrent }: HandlerContext,
): Promise<ToolPlan> {
  const request = args as FreezeFrameArgs
  const { atFrame, durationFrames } = request
  const { item, affected } = prepareFreeze(request)
  const { prepareFreezeFrame } = await import('@/media/frames/freeze-frame')
  const guard = { signal, assertCurrent }
  const still = await prepareFreezeFrame(item, atFrame, durationFrames, scope.projectId, guard)
  const summary = `Hold a frame of ${quoteOutside(item.label || 'the clip')} for ${durationFrames} frames`
  let isPlaced = false
  return {
    summary,
    details: [
      `Split ${item.id} at frame ${atFrame} and hold the source picture at ${still.sampleTimeSeconds.toFixed(3)} s as a silent still.`,
      `${affected.length - 1} later clips on ${trackName(item.trackId)} move ${durationFrames} frames right. Other tracks stay.`,
      'The still is a new image in the project library. One Undo step; no uploads or paid work.',
    ],
    commit() {
      assertCurrent()
      const result = runAgentEdit(callId, summary, () => {
        const current = prepareFreeze(request)
        const before = captureEditorSnapshot()
        const placed = commitFreezeFrame(still)
        if (!placed) return refuseInvalid('The clip changed, so the still could not be inserted. Try again.')
        readFreezeBack(before, current, still, placed)
        return placed
      })
      isPlaced = true
      MediaLibraryStore.getState().prependMediaItem(still.media)
      return result
    },
    dispose: () => (isPlaced ? undefined : still.discard()),
  }
}

function prepareFreeze({ itemId, atFrame, durationFrames }: FreezeFrameArgs): FreezePreparation {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const item = findEditableClips([itemId], { compound: true })[0]!
  if (item.type !== 'video') refuseInvalid('Choose one video clip for a source-frame hold.')
  if (!runsAcross(item, atFrame)) refuseInvalid('Freeze a frame inside the clip, after its first frame.')
  if (durationFrames > MAX_HOLD_SECONDS * fps) refuseInvalid('Hold a frame for at most 10 seconds.')
  const { crop, cornerPin, fadeIn, fadeOut, transformParent, blendMode = 'normal' } = item
  const lists = [item.effects, item.motionLayers, item.motionModifiers]
  const isTreated =
    crop || cornerPin || fadeIn || fadeOut || transformParent || lists.some((list) => list?.length)
  if (isTreated || blendMode !== 'normal') {
    refuseInvalid(
      'Cropped, effected, animated or faded footage needs manual freeze review. A base transform is supported.',
    )
  }
  if (carriesAnimation(item)) {
    refuseInvalid('A freeze inside animated footage needs manual review to preserve its timing.')
  }
  const behind = (itemsByTrackId.get(item.trackId) ?? []).filter(
    (clip) => itemEnd(clip) > atFrame && !followsItsClip(clip),
  )
  if (behind.length > MAX_SHIFTED) {
    refuseInvalid('This freeze shifts too many clips. Use a smaller timeline section.')
  }
  const affected = findEditableClips(
    behind.map(({ id }) => id),
    { compound: true },
  )
  if (affected.some(({ id }) => linkedGroupMembers(items, id).length > 1)) {
    refuseInvalid(
      'Freeze shifts one track only. Review and unlink affected groups separately to avoid sync drift.',
    )
  }
  const positions = affected.map(({ id, from, trackId }) => ({
    id,
    trackId,
    from: id === item.id ? from : from + durationFrames,
  }))
  checkBlockDependencies(affected, positions, 'reorder')
  const lengthened = affected.map((clip) =>
    clip === item ? { ...clip, durationInFrames: clip.durationInFrames + durationFrames } : clip,
  )
  checkBlockDestinations(lengthened, positions, false)
  const isTouched = TransitionsStore.getState().transitions.some(
    ({ leftClipId, rightClipId }) => leftClipId === item.id || rightClipId === item.id,
  )
  if (isTouched) {
    refuseInvalid('Remove or adjust the selected clip transition separately before inserting a freeze.')
  }
  const spans = items
    .filter((clip) => !followsItsClip(clip))
    .flatMap((clip) => spansAround(clip, item, atFrame, durationFrames))
  checkPartialCut(
    item,
    spans.filter(({ original }) => original === item),
    fps,
  )
  return { item, affected, spans }
}

function spansAround(clip: TimelineItem, frozen: TimelineItem, atFrame: number, hold: number): KeptSpan[] {
  const { from, trackId } = clip
  const end = itemEnd(clip)
  if (clip === frozen) {
    return [
      { original: clip, fromFrame: from, toFrame: atFrame, atFrame: from, split: true },
      { original: clip, fromFrame: atFrame, toFrame: end, atFrame: atFrame + hold, split: true },
    ]
  }
  const shift = trackId === frozen.trackId && from > atFrame ? hold : 0
  return [{ original: clip, fromFrame: from, toFrame: end, atFrame: from + shift, split: false }]
}

function readFreezeBack(
  before: EditorSnapshot,
  { item, affected, spans }: FreezePreparation,
  { media, src, atFrame, durationFrames }: PreparedFreeze,
  { freezeItemId, leftItemId, rightItemId }: NonNullable<ReturnType<typeof commitFreezeFrame>>,
): void {
  const after = captureEditorSnapshot()
  const others = after.items.filter(({ id }) => id !== freezeItemId)
  verifyNativeEdit(spans, others, after.fps)
  const still = after.items.find(({ id }) => id === freezeItemId)
  if (still?.type !== 'image') refuseInvalid('The prepared freeze image was not inserted.')
  const isAsReviewed =
    still.mediaId === media.id &&
    still.src === src &&
    still.from === atFrame &&
    still.durationInFrames === durationFrames &&
    still.trackId === item.trackId &&
    still.sourceWidth === media.width &&
    still.sourceHeight === media.height &&
    deepEqualOrdered(still.transform, item.transform) &&
    still.captionAutoAttach === false
  if (!isAsReviewed) {
    refuseInvalid(
      'The inserted still did not match the reviewed frame and placement. The edit was rolled back.',
    )
  }
  const pieces = others.filter(({ id }) => id === leftItemId || id === rightItemId)
  if (pieces.some(({ id }) => linkedGroupMembers(after.items, id).length > 1)) {
    refuseInvalid('The freeze left linked split segments. The edit was rolled back.')
  }
  checkNoUnreviewedChange(before, after, new Set(affected.map(({ id }) => id)))
  const isSameView =
    before.currentFrame === after.currentFrame &&
    before.markers === after.markers &&
    before.inPoint === after.inPoint &&
    before.outPoint === after.outPoint
  if (!isSameView) refuseInvalid('The freeze changed unreviewed navigation or marker state.')
  const { selectedItemIds } = SelectionStore.getState()
  if (selectedItemIds.length === 1 && selectedItemIds[0] === freezeItemId) return
  refuseInvalid('The freeze did not select the expected still.')
}
