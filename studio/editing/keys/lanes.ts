import { vectorPropertyOf } from '@/animation/properties/vector-components'
import type { Lane } from '@/animation/records'
import type { ItemKeyframes, TimelineItem } from '@/document/records'

/** The first lane with keys that moves the property: its own numbers, its vector (`x` finds `position`), its steps. */
export function findKeyframeLane(keyframes: ItemKeyframes | undefined, property: string): Lane | null {
  if (!keyframes) return null
  const vector = vectorPropertyOf(property) ?? property
  const scalar = keyedLane(keyframes.properties, property)
  if (scalar) return { kind: 'scalar', property, keyframes: scalar.keyframes }
  const pair = keyedLane(keyframes.vectorProperties, vector)
  if (pair) return { kind: 'vector', property: pair.property, keyframes: pair.keyframes }
  const steps = keyedLane(keyframes.discreteProperties, property)
  return steps ? { kind: 'discrete', property, keyframes: steps.keyframes } : null
}

/** Keys name list entries by their place: a list that loses or gains one would leave them on the wrong ones. */
export function isShapeListLocked(
  shapes: readonly TimelineItem[],
  keyframesByItemId: ReadonlyMap<string, ItemKeyframes>,
  prefix: 'shapeOperator' | 'shapeBoolean',
  newLength: number,
): boolean {
  return shapes.some((shape) => {
    if (shape.type !== 'shape' || (shape[`${prefix}s`]?.length ?? 0) === newLength) return false
    const container = keyframesByItemId.get(shape.id)
    if (!container) return false
    const driven = [container.propertyLinks, container.expressions, container.behaviours]
    return [
      ...container.properties.flatMap((lane) => (lane.keyframes.length > 0 ? lane.property : [])),
      ...driven.flatMap((drivers) => drivers?.map((driver) => driver.targetProperty) ?? []),
    ].some((property) => property.startsWith(`${prefix}:`))
  })
}

function keyedLane<Entry extends { property: string; keyframes: unknown[] }>(
  lanes: readonly Entry[] | undefined,
  property: string,
): Entry | undefined {
  return lanes?.find((lane) => lane.property === property && lane.keyframes.length > 0)
}
