/*
 * Inserts a still picture into a video clip at a chosen frame. A freeze prepared beforehand is
 * checked against the current stores, then one history command cuts the clip, pushes the later
 * clips of the track back and puts an image clip into the opening. The image takes over the clip's
 * look as evaluated at that frame, with animated values turned into fixed ones. That look is read
 * from the keyframe store and the expression context, so it has to be worked out before the cut.
 */
import { applyAnimatedEffectParams } from '@/animation/drivers/effect-parameters'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { resolveLocalItemTransform } from '@/animation/values/item-transform'
import { newId } from '@/base/ids'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { patchRecord } from '@/document/core/patch-record'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { frameInTransition } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ImageItem, TimelineItem } from '@/document/records'
import { markerZoomAt } from '@/document/values/marker-effects'
import { openExpressionContext } from '../keys/evaluation-context'
import type { PreparedFreeze } from '../records'
import { cutClipsAtFrame, followsItsClip, runsAcross } from './cuts'
import { idsOf } from './item-ids'

/**
 * The right piece moves as well, but is named only in rightItemId and not among the shifted ids.
 */
interface PlacedFreeze {
  leftItemId: string
  rightItemId: string
  freezeItemId: string
  shiftedItemIds: string[]
}

/** True where a picture of the clip can be held: inside it and outside its transitions. */
export function canFreezeAt(item: TimelineItem, frame: number): boolean {
  // Transitions are tested in frames counted from the clip's start: for a clip at 100, timeline
  // frame 150 is tested as 50.
  return (
    item.type === 'video' &&
    runsAcross(item, frame) &&
    !isTrackLocked(item.trackId) &&
    !frameInTransition(frame - item.from, item, TransitionsStore.getState().transitions)
  )
}

/**
 * Cuts the clip and holds the still between its pieces; the later clips of its track make room. Null when the clip or
 * the rate has changed since the still was taken.
 */
export function commitFreezeFrame(prepared: PreparedFreeze): PlacedFreeze | null {
  const { item, atFrame, durationFrames } = prepared
  // Compared by identity, so a clip record that was replaced since counts as changed even if its
  // values are equal.
  const isCurrent =
    ItemsStore.getState().itemById.get(item.id) === item && useTimelineStore.getState().fps === prepared.fps
  const isLength = Number.isSafeInteger(durationFrames) && durationFrames >= 1
  // Asked again at commit, since a track lock or a new transition leaves the clip record, and so
  // the identity check, untouched.
  if (!isCurrent || !isLength || !canFreezeAt(item, atFrame)) return null
  return runHistoryCommand(
    'INSERT_FREEZE_FRAME',
    () => {
      // Built while the stored keyframes still belong to the uncut clip that the prepared record
      // describes.
      const still = stillClip(prepared)
      const [record] = cutClipsAtFrame([item.id], atFrame)
      // Nothing has been added or moved yet when the cut yields no pieces.
      if (!record) return null
      const { rightItem } = record.result
      // Read after the cut, so the right piece is in the list and moves too. With a clip from 100
      // to 200 frozen at 150 for 60 frames, the left piece ends at 150, the still fills 150 to 210
      // and the right piece starts at 210.
      const { itemsByTrackId, _addItem, _moveItems } = ItemsStore.getState()
      const later = (itemsByTrackId.get(item.trackId) ?? []).filter(
        (other) => other.from >= atFrame && !followsItsClip(other),
      )
      _moveItems(later.map((other) => ({ id: other.id, from: other.from + durationFrames })))
      _addItem(still)
      SelectionStore.getState().selectItems([still.id])
      return {
        leftItemId: item.id,
        rightItemId: rightItem.id,
        freezeItemId: still.id,
        shiftedItemIds: idsOf(later).filter((id) => id !== rightItem.id),
      }
    },
    { itemId: item.id, playheadFrame: atFrame, freezeDurationFrames: durationFrames },
  )
}

/** What makes a picture look as it does, where the clip has it. */
const HELD_FIELDS = [
  ...(['blendMode', 'transformParent', 'rig', 'constraints', 'threeD', 'crop', 'cornerPin'] as const),
  ...(['masks', 'trackMatte', 'occlusion', 'layerStyles', 'material'] as const),
] satisfies readonly (keyof TimelineItem)[]

function stillClip({ item, atFrame, durationFrames, media, src }: PreparedFreeze): TimelineItem {
  // Transform and effects are taken out because they need handling of their own; the held fields
  // share no name with those set below, so spreading them late overwrites nothing.
  const { transform, effects, ...held } = heldLook(item, atFrame)
  const still: ImageItem = {
    id: newId(),
    type: 'image',
    trackId: item.trackId,
    from: atFrame,
    durationInFrames: durationFrames,
    label: media.fileName,
    mediaId: media.id,
    src,
    sourceStart: 0,
    ...(media.width && { sourceWidth: media.width }),
    ...(media.height && { sourceHeight: media.height }),
    ...(transform && { transform: { ...transform } }),
    captionAutoAttach: false,
    ...held,
    ...(effects && { effects }),
  }
  return still
}

/** The look and the pose of the clip at a frame, with nothing left that moves by itself. */
function heldLook(clip: TimelineItem, frame: number): Partial<ImageItem> {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  const context = openExpressionContext(frame)
  const { canvas, markers = [] } = context
  // Keyframes count from the clip's start, whereas the expression context and the marker zoom take
  // the timeline frame.
  const relativeFrame = frame - clip.from
  const shown = evaluateItemAtFrame(clip, keyframes, relativeFrame, canvas.fps, context)
  const effects = applyAnimatedEffectParams(clip.effects ?? [], keyframes, relativeFrame, canvas.fps, context)
  const markerZoom = markerZoomAt(markers, clip.id, frame, canvas.fps, clip.originId)
  // Without any of these the clip's own transform is already the pose, and a clip that has none
  // gives a still without one.
  const isMoved = keyframes || clip.motionLayers?.length || clip.motionModifiers?.length || markerZoom !== 1
  const moment = { canvas, relativeFrame, keyframes, markerZoom, expressionContext: context }
  // Fields without a value are left out instead of being set to undefined. The pose stays local
  // because transformParent is held as well, and the parent would otherwise count twice. Clearing
  // audioPulse keeps the effects at their values for this frame.
  return {
    ...Object.fromEntries(
      HELD_FIELDS.flatMap((field) => (shown[field] === undefined ? [] : [[field, shown[field]]])),
    ),
    transform: isMoved ? resolveLocalItemTransform(clip, moment) : clip.transform,
    ...(effects.length > 0 && {
      effects: effects.map((entry) => patchRecord(entry, { audioPulse: undefined })),
    }),
  }
}
