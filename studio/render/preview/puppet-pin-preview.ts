/*
 * Puts a pin's dragged place into the preview override as keyframes, leaving the stored keyframes
 * as they are.
 */
import type { Point } from '@/base/geometry'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes } from '@/document/records'
import { PreviewOverrideStore } from './preview-override-store'

/** Bends the layer as if the pin stood there; the place counts in shares of the layer's box. */
export function previewPuppetPin(itemId: string, pinId: string, place: Point): void {
  const { preview, setItemPreview } = PreviewOverrideStore.getState()
  const stored = KeyframesStore.getState().getKeyframesForItem(itemId)
  // One keyframe per lane holds the pin at the same place on every frame.
  const lanes = (['x', 'y'] as const).map((axis): ItemKeyframes['properties'][number] => ({
    property: `puppetPin:${pinId}:${axis}`,
    keyframes: [{ id: axis, frame: 0, value: place[axis], easing: 'linear' }],
  }))
  // Drops the pin's stored lanes, so that each property occurs once. Starting from the stored
  // keyframes, a repeated call replaces the earlier place.
  const others = (stored?.properties ?? []).filter(
    ({ property }) => !lanes.some((lane) => lane.property === property),
  )
  setItemPreview(itemId, {
    ...preview[itemId],
    keyframes: { itemId, ...stored, properties: [...others, ...lanes] },
  })
}
