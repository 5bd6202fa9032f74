import { boxMatrixOf, invert, placePoint } from '@/animation/values/box-matrix'
import { propertyKeysOf } from '@/animation/values/interpolation'
import { worldTransformOf } from '@/animation/values/parents'
import type { Point } from '@/base/geometry'
import { HistoryStore } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { holdLiveEdit } from '@/document/core/live-edits'
import { PlaybackStore } from '@/document/core/playback-store'
import type { Keyframe, TimelineItem } from '@/document/records'
import { editableItem } from '../keys/editable-item'
import { openTimelineCanvas } from '../keys/evaluation-context'
import { writeLaneKeyframe } from '../keys/property-writer'
import { openTransformResolver } from './parents'

/** A pin on its way: previews show it at `local`, keys are written when it is let go. */
export interface PuppetPinDrag {
  itemId: string
  pinId: string
  /** Shares of the layer's box. */
  local: Point
  /** The keys of the pin when the drag began. */
  before: { x: readonly Keyframe[]; y: readonly Keyframe[] }
  /** Lets go. */
  hold(): void
  wrote: boolean
}

/** The point is in canvas pixels from the top left. Undefined where there is no such pin or the layer lies flat. */
export function beginPuppetPinDrag(itemId: string, pinId: string, point: Point): PuppetPinDrag | undefined {
  const item = editableItem(itemId)
  const start = item?.puppet?.pins.some((pin) => pin.id === pinId) && pointInLayer(item, point)
  if (!item || !start) return undefined
  const keyframes = KeyframesStore.getState().getKeyframesForItem(itemId)
  const [x, y] = [`puppetPin:${pinId}:x`, `puppetPin:${pinId}:y`]
  const drag: PuppetPinDrag = {
    itemId,
    pinId,
    local: start,
    before: { x: propertyKeysOf(keyframes, x), y: propertyKeysOf(keyframes, y) },
    wrote: false,
    hold: holdLiveEdit(() => {
      const { local } = drag
      if (local === start) return
      const { currentFrame } = PlaybackStore.getState()
      HistoryStore.getState().group({ type: 'MOVE_PUPPET_PIN', payload: { itemId, pinId } }, () => {
        writeLaneKeyframe(item, x, local.x, currentFrame)
        writeLaneKeyframe(item, y, local.y, currentFrame)
      })
      drag.wrote = true
    }),
  }
  return drag
}

export function movePuppetPin(drag: PuppetPinDrag, point: Point): void {
  const item = editableItem(drag.itemId)
  drag.local = (item && pointInLayer(item, point)) ?? drag.local
}

function pointInLayer(item: TimelineItem, { x, y }: Point): Point | null {
  const canvas = openTimelineCanvas()
  const { currentFrame } = PlaybackStore.getState()
  const world = worldTransformOf(item, openTransformResolver(currentFrame, canvas))
  const intoBox = invert(boxMatrixOf(world))
  const place = intoBox && placePoint(intoBox, { x: x - canvas.width / 2, y: y - canvas.height / 2 })
  return place && { x: place.x + 0.5, y: place.y + 0.5 }
}
