/*
 * Lets the pointer change the length or the bend of a fade on a clip. Both drags turn the pointer
 * into a patch for the item, which is tried on while the pointer moves and written once on
 * release. The fade is the one taken at the press, so each move is reckoned from the same start
 * and nothing adds up.
 */
import type { PointerEvent } from 'react'
import { parentOf } from '@/base/known-elements'
import { updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { formatFrameDuration } from '@/document/values/timecode'
import { fadeHandleCurve } from '@/editing/interaction/pointer-intents'
import { frameToPixels } from '../viewport/scale'
import { startEditDrag } from './edit-drag'
import type { ClipFade } from './fade-shapes'
import { showFloatingLabel } from './floating-label'
import { endTrial, tryValues } from './tried-values'

/** A fade grows from its end of the clip up to where the other one begins. */
export function startFadeDrag(press: PointerEvent, fade: ClipFade): void {
  const { handle, span, longest } = fade
  const { fps } = useTimelineStore.getState()
  // Measured at the press, because React clears the current target once the handler has returned.
  const { top } = parentOf(press.currentTarget).getBoundingClientRect()
  // An outgoing fade grows to the left, against the direction of the drag.
  const direction = handle === 'in' ? 1 : -1
  startValueDrag(press, fade.clipId, (distance) => {
    // An outgoing fade of 20 frames dragged by -15 becomes 35; the result stays between 0 and the
    // longest length.
    const frames = Math.round(Math.max(0, Math.min(longest, fade.frames + direction * distance)))
    const end = handle === 'in' ? span.from + frames : itemEnd(span) - frames
    showFloatingLabel([formatFrameDuration(frames, fps)], { frame: end, top })
    // Lengths are stored in seconds, so 45 frames at 30 fps give 1.5; a fade of no frames is
    // stored as undefined rather than 0.
    return { [fade.lengthField]: frames / fps || undefined }
  })
}

/** Bends the fade towards the pointer. */
export function startFadeCurveDrag(press: PointerEvent, item: TimelineItem, fade: ClipFade): void {
  const { curveFields, span } = fade
  const row = parentOf(press.currentTarget).getBoundingClientRect()
  // Fades of pictures have no curve fields; the press is then left to propagate.
  if (!curveFields) return
  startValueDrag(press, fade.clipId, (_distance, { clientX, clientY }) => {
    // The pointer is measured within the row of this piece, but the fade may run over cuts. Adding
    // the distance from the start of the span makes the offset count from there: 50 frames more
    // for a piece at 150 in a span from 100.
    const { curve, curveX } = fadeHandleCurve({
      handle: fade.handle,
      fadePixels: frameToPixels(fade.frames),
      clipWidthPixels: frameToPixels(span.durationInFrames),
      rowHeight: row.height,
      pointerOffsetX: clientX - row.left + frameToPixels(item.from - span.from),
      pointerOffsetY: clientY - row.top,
    })
    return { [curveFields.curve]: curve, [curveFields.curveX]: curveX }
  })
}

/**
 * The patch goes to the item that owns the fade, which can be another piece than the one pressed.
 */
function startValueDrag(
  press: PointerEvent,
  itemId: string,
  patchAt: (frames: number, pointer: { clientX: number; clientY: number }) => ItemPatch,
): void {
  if (press.button !== 0) return
  press.stopPropagation()
  // Holds the patch of the latest move, so the release writes exactly what was last tried on.
  let patch: ItemPatch = {}
  startEditDrag(press, {
    show(frames, pointer) {
      patch = patchAt(frames, pointer)
      tryValues(itemId, patch)
    },
    commit: () => updateItem(itemId, patch),
    // Runs after a commit and also when the drag is broken off, so tried values do not outlive the
    // drag.
    leave: () => endTrial(itemId),
  })
}
