/*
 * Writes single fields of layers: mattes, masks, constraints, switches, HTML paint and text
 * animators. The exported setters work out a patch for each layer and hand it to one shared
 * function, which picks the layers that may be edited, applies the patches in one history step and
 * answers whether the items changed. A value that means "nothing set" is written as undefined, so
 * that an empty list or a switch turned off looks the same as a field that was not there.
 */
import { runHistoryCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import type { Constraints, Mask, ShapeItem, TextAnimator, TimelineItem, TrackMatte } from '@/document/records'
import { editableItem } from '../keys/editable-item'
import { removeOrphanedKeys } from '../keys/orphaned-keys'

interface LayerSwitches {
  threeD?: boolean
  motionBlur?: boolean
  collapseTransformations?: boolean
}

/** Each of these answers whether a layer changed. Without a matte the layers show whole again. */
export function setTrackMatte(itemIds: readonly string[], matte?: TrackMatte): boolean {
  // A matte that is no longer in the timeline is refused before a history command starts.
  if (matte && !ItemsStore.getState().itemById.has(matte.itemId)) return false
  return changeLayers('SET_TRACK_MATTE', itemIds, ({ id }) =>
    id === matte?.itemId ? {} : { trackMatte: matte },
  )
}

export function setMasks(itemId: string, masks: Mask[]): boolean {
  return changeLayers('SET_MASKS', [itemId], () => ({ masks: masks.length > 0 ? masks : undefined }))
}

export function setConstraints(itemIds: readonly string[], { horizontal, vertical }: Constraints): boolean {
  // The whole field is replaced, not merged: setting only horizontal drops a vertical constraint
  // set earlier.
  const constraints = { ...(horizontal && { horizontal }), ...(vertical && { vertical }) }
  return changeLayers('SET_CONSTRAINTS', itemIds, () => ({
    constraints: horizontal || vertical ? constraints : undefined,
  }))
}

/** Switches that are left out stay as they are. */
export function setLayerSwitches(itemIds: readonly string[], switches: LayerSwitches): boolean {
  // Off is stored as undefined, while a switch given as undefined is dropped first. So { threeD:
  // true, motionBlur: undefined } leaves motion blur alone, and { motionBlur: false } clears it.
  const patch = Object.fromEntries(
    Object.entries(switches)
      .filter(([, isOn]) => isOn !== undefined)
      .map(([name, isOn]) => [name, isOn || undefined]),
  )
  return changeLayers('SET_LAYER_SWITCHES', itemIds, () => patch)
}

/** The picture of a graphic layer fills the shape or the group; without one its own paint does. */
export function setHtmlPaint(itemId: string, paint?: ShapeItem['htmlPaint']): boolean {
  return changeLayers('SET_HTML_PAINT', [itemId], ({ type }) =>
    type === 'shape' || type === 'controller' ? { htmlPaint: paint } : {},
  )
}

export function setTextAnimators(itemId: string, animators: TextAnimator[]): boolean {
  return changeLayers('SET_TEXT_ANIMATORS', [itemId], ({ type }) =>
    type === 'text' ? { textAnimators: animators.length > 0 ? animators : undefined } : {},
  )
}

function changeLayers(
  command: StepName,
  itemIds: readonly string[],
  patchOf: (item: TimelineItem) => ItemPatch,
): boolean {
  // Ids without an editable item drop out here, as do audio items; if none are left, no command
  // runs.
  const layers = itemIds.flatMap((id) => editableItem(id) ?? []).filter((item) => item.type !== 'audio')
  if (layers.length === 0) return false
  return runHistoryCommand(
    command,
    () => {
      // The array is kept from before the update, because its identity tells below whether the
      // store changed anything; empty patches leave it the same.
      const { items, _updateItems } = ItemsStore.getState()
      _updateItems(layers.map((layer) => [layer.id, patchOf(layer)]))
      // A patch can take away what keyframes belonged to. Clearing those inside the command keeps
      // both in the same undo step.
      for (const { id } of layers) removeOrphanedKeys(id)
      return ItemsStore.getState().items !== items
    },
    { itemIds },
  )
}
