import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import { resolveVectorProperties } from '@/animation/values/evaluate-item'
import { fittedTransform } from '@/animation/values/fitted-transform'
import { worldToLocalTransform, worldTransformOf } from '@/animation/values/parents'
import type { Point } from '@/base/geometry'
import { toThousandths } from '@/base/rounding'
import type { ItemKeyframes, ItemTransform, Keyframe, TimelineItem, VectorProperty } from '@/document/records'
import { autoKeyframeOperation, planVectorAutoKeyframe } from '@/editing/keys/auto-keyframes'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { AutoKeyframeOperation } from '@/editing/records'
import { openLayerResolver } from './gizmo-transforms'

type DraggedField = 'x' | 'y' | 'width' | 'height' | 'anchorX' | 'anchorY' | 'rotation'

export type DraggedValues = Partial<Record<DraggedField, number>>

const DRAGGED_FIELDS: readonly DraggedField[] = [
  'x',
  'y',
  'width',
  'height',
  'anchorX',
  'anchorY',
  'rotation',
]
const SIZES: ReadonlySet<string> = new Set(['width', 'height', 'scale'])
const SHIFTED_BY_SIZE = ['x', 'y', 'anchorX', 'anchorY'] as const
/** Less has not moved. */
const SAME_PLACE = 1e-6

/**
 * The values to store so that the layer stands where it was dragged to. Motion that lies over the stored values stays as
 * it is: they change by as much as the layer has moved.
 */
export function draggedValues({
  item,
  itemKeyframes,
  frame,
  from,
  to,
}: {
  item: TimelineItem
  itemKeyframes: ItemKeyframes | undefined
  /** Of the timeline. */
  frame: number
  /** The layer by itself, before and after. */
  from: ItemTransform
  to: ItemTransform
}): DraggedValues {
  const canvas = openTimelineCanvas()
  const base = fittedTransform(item, canvas)
  const current = resolveVectorProperties(base, itemKeyframes, frame - item.from, canvas.fps)
  const values: DraggedValues = {}
  for (const field of DRAGGED_FIELDS) {
    const before = from[field] ?? 0
    const after = to[field] ?? 0
    if (Math.abs(after - before) <= SAME_PLACE) continue
    const isSize = field === 'width' || field === 'height'
    const stored = current[field] ?? 0
    values[field] = toStoredValue(isSize && before > 0 ? stored * (after / before) : stored + after - before)
  }
  // An anchor that nobody has set stays in the middle.
  if (item.transform?.anchorX === undefined && !hasVectorKeys(itemKeyframes, 'anchor')) delete values.anchorX
  if (item.transform?.anchorY === undefined && !hasVectorKeys(itemKeyframes, 'anchor')) delete values.anchorY
  return values
}

/** Without the noise of turning a point there and back: never -0, nor NaN. */
export function toStoredValue(value: number): number {
  return toThousandths(value) || 0
}

/** The stored position that takes the layer's box to a place on the canvas, px from the canvas's centre. */
export function worldPointToLocalValue({
  item,
  frame,
  worldPoint,
  currentValue,
}: {
  item: TimelineItem
  /** Of the timeline. */
  frame: number
  worldPoint: Point
  currentValue: Point
}): Point {
  const resolver = openLayerResolver(frame)
  const local = resolver.resolveLocal(item)
  const wanted = { ...worldTransformOf(item, resolver), ...worldPoint }
  const placed = worldToLocalTransform(item, wanted, resolver)
  return { x: currentValue.x + placed.x - local.x, y: currentValue.y + placed.y - local.y }
}

/** What of the new values becomes keys at the frame, and what the layer's own values. */
export function splitTransformCommit({
  transform,
  item,
  itemKeyframes,
  currentFrame,
}: {
  transform: DraggedValues
  item: TimelineItem
  itemKeyframes: ItemKeyframes | undefined
  currentFrame: number
}): { autoOps: AutoKeyframeOperation[]; transformProps: Partial<ItemTransform> } {
  const autoOps: AutoKeyframeOperation[] = []
  const handled = new Set<string>()
  const canvas = openTimelineCanvas()
  const base = fittedTransform(item, canvas)
  const current = resolveVectorProperties(base, itemKeyframes, currentFrame - item.from, canvas.fps)
  for (const property of Object.keys(VECTOR_COMPONENTS) as VectorProperty[]) {
    const [across, down] = VECTOR_COMPONENTS[property]
    const isChanged = transform[across] !== undefined || transform[down] !== undefined
    if (!isChanged || !hasVectorKeys(itemKeyframes, property)) continue
    const x = transform[across] ?? current[across] ?? 0
    const y = transform[down] ?? current[down] ?? 0
    // Sizes are keyed in percent of the layer's own.
    const value = property === 'scale' ? { x: (x / base.width) * 100, y: (y / base.height) * 100 } : { x, y }
    const operation = planVectorAutoKeyframe(item, itemKeyframes, property, value, currentFrame)
    if (!operation) continue
    autoOps.push(operation)
    handled.add(across).add(down)
  }
  const transformProps: Partial<ItemTransform> = {}
  for (const field of DRAGGED_FIELDS) {
    const value = transform[field]
    if (value === undefined || handled.has(field)) continue
    const operation = autoKeyframeOperation(item, itemKeyframes, field, value, currentFrame)
    if (operation) autoOps.push(operation)
    else transformProps[field] = value
  }
  if (!autoOps.some(({ property }) => SIZES.has(property))) return { autoOps, transformProps }
  const { kept, shifts } = shiftWithSize({ item, itemKeyframes, currentFrame, base, transformProps })
  return { autoOps: [...autoOps, ...shifts], transformProps: kept }
}

/** A box that has other sizes at other times stays where it is then: what moved with the dragged edge is keyed like them. */
function shiftWithSize({
  item,
  itemKeyframes,
  currentFrame,
  base,
  transformProps,
}: {
  item: TimelineItem
  itemKeyframes: ItemKeyframes | undefined
  currentFrame: number
  base: ItemTransform
  transformProps: DraggedValues
}): { kept: DraggedValues; shifts: AutoKeyframeOperation[] } {
  const here = currentFrame - item.from
  const lanes = [...(itemKeyframes?.properties ?? []), ...(itemKeyframes?.vectorProperties ?? [])]
  const sizeKeys = lanes.flatMap(({ property, keyframes }) => (SIZES.has(property) ? [...keyframes] : []))
  if (sizeKeys.every(({ frame }) => frame === here)) return { kept: transformProps, shifts: [] }
  const timings = new Map<number, Pick<Keyframe, 'easing' | 'easingConfig'>>([[here, { easing: 'linear' }]])
  for (const { frame, easing, easingConfig } of sizeKeys) timings.set(frame, { easing, easingConfig })
  const kept = { ...transformProps }
  const shifts = SHIFTED_BY_SIZE.flatMap((property) => {
    const shifted = kept[property]
    if (shifted === undefined) return []
    delete kept[property]
    return Array.from(timings, ([frame, timing]) => {
      const value = frame === here ? shifted : (base[property] ?? 0)
      return { type: 'add' as const, itemId: item.id, property, frame, value, ...timing }
    })
  })
  return { kept, shifts }
}

function hasVectorKeys(keyframes: ItemKeyframes | undefined, property: VectorProperty): boolean {
  return (keyframes?.vectorProperties ?? []).some(
    (lane) => lane.property === property && lane.keyframes.length > 0,
  )
}
