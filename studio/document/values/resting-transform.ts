import type { Size } from '@/base/geometry'
import type { ItemTransform } from '../records'

/** Beside the size of the canvas; all else is 0 then. */
const AT_REST: Partial<ItemTransform> = { opacity: 1, layerScale: 1 }
/** These tell where a layer turns and how it is edited. */
const WITHOUT_LOOK = new Set(['anchorX', 'anchorY', 'anchorZ', 'aspectRatioLocked'])

/** A layer of the canvas's size shows on it as it is. */
export function isAtRest(transform: ItemTransform, { width, height }: Size): boolean {
  const still: Partial<ItemTransform> = { ...AT_REST, width, height }
  return Object.entries(transform).every(
    ([field, value]) =>
      WITHOUT_LOOK.has(field) || (value || 0) === (still[field as keyof ItemTransform] ?? 0),
  )
}
