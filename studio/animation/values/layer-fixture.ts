/*
 * Builds small layers, keyframe containers and an expression context for tests. The context finds
 * layers and containers in the arrays it is given, so a test passes what the other two builders
 * return.
 */
import type { ItemKeyframes, ItemTransform, Keyframe, TimelineItem } from '@/document/records'
import type { ExpressionContext } from '../records'

export const CANVAS = { width: 1000, height: 1000, fps: 30 }

/** A shape layer at frames 0 to 99, for tests alone. */
export function makeLayer(
  id: string,
  transform: Partial<ItemTransform> = {},
  fields: Record<string, unknown> = {},
): TimelineItem {
  // `transform` is merged into the defaults, while `fields` comes last and replaces whole entries.
  // The cast leaves those fields unchecked by the compiler.
  return {
    id,
    type: 'shape',
    shapeType: 'rectangle',
    trackId: 'V1',
    from: 0,
    durationInFrames: 100,
    label: id,
    transform: { x: 0, y: 0, width: 100, height: 100, rotation: 0, opacity: 1, ...transform },
    ...fields,
  } as TimelineItem
}

/** Linear keys: `{ x: [[0, 0], [10, 50]] }`. */
export function makeKeyframes(
  itemId: string,
  lanes: Record<string, [frame: number, value: number | string][]>,
  fields: Partial<ItemKeyframes> = {},
): ItemKeyframes {
  // A key's id is its frame, so ids are unique within a lane only if its frames are.
  const properties = Object.entries(lanes).map(([property, keys]) => ({
    property,
    keyframes: keys.map(([frame, value]): Keyframe => ({ id: `${frame}`, frame, value, easing: 'linear' })),
  }))
  return { itemId, properties, ...fields }
}

export function makeContext(
  items: readonly TimelineItem[],
  keyframes: readonly ItemKeyframes[],
  globalFrame = 0,
): ExpressionContext {
  return {
    globalFrame,
    canvas: CANVAS,
    // Both lookups return the first match, or undefined for an unknown id.
    getItem: (id) => items.find((item) => item.id === id),
    getItems: () => items,
    getKeyframes: (id) => keyframes.find((container) => container.itemId === id),
  }
}
