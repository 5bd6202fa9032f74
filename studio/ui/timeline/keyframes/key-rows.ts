import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import { visibleAnimatableProperties } from '@/animation/properties/animatable-properties'
import {
  isVectorProperty,
  VECTOR_COMPONENTS,
  vectorPropertyOf,
} from '@/animation/properties/vector-components'
import { fittedTransform } from '@/animation/values/fitted-transform'
import { areColorKeys, propertyKeysOf, retimeRovingKeys } from '@/animation/values/interpolation'
import type {
  Canvas,
  DiscreteValue,
  EasingConfig,
  ItemKeyframes,
  Keyframe,
  TemporalEase,
  TimelineItem,
  VectorProperty,
} from '@/document/records'
import { findKeyframeLane } from '@/editing/keys/lanes'

/** A key as its row shows it. */
export interface RowKey {
  /** On the row of a vector's second axis, the stored id with `:y` behind it. */
  id: string
  /** Between two frames where a roving key takes its time from its path. */
  frame: number
  value: number | string
  /** Of a property that holds each value. */
  discreteValue?: DiscreteValue
  easing: EasingId
  easingConfig?: EasingConfig
  temporalEase?: TemporalEase
  roving?: boolean
}

export interface KeyRow {
  property: string
  kind: 'number' | 'color' | 'stepped'
  keys: readonly RowKey[]
}

/** The row of an axis stands for one number of a vector. */
interface AxisProxy {
  property: VectorProperty
  axis: 'x' | 'y'
  /** The other number of the same vector. */
  partner: string
}

/** All that the clip can animate, and what it has keys of. */
export function keyRowsOf(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  canvas: Canvas,
): KeyRow[] {
  return rowPropertiesOf(item, keyframes).map((property) => keyRowOf(item, keyframes, property, canvas))
}

export function rowPropertiesOf(item: TimelineItem, keyframes: ItemKeyframes | undefined): string[] {
  const listed = visibleAnimatableProperties(item, keyframes).flatMap((property) =>
    isVectorProperty(property) ? VECTOR_COMPONENTS[property] : property,
  )
  return [...new Set(listed)]
}

export function keyRowOf(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  property: string,
  canvas: Canvas,
): KeyRow {
  const lane = findKeyframeLane(keyframes, property)
  if (!lane) return { property, kind: 'number', keys: [] }
  if (lane.kind === 'scalar') {
    return { property, kind: areColorKeys(lane.keyframes) ? 'color' : 'number', keys: lane.keyframes }
  }
  if (lane.kind === 'discrete') {
    const keys = lane.keyframes.map(
      ({ id, frame, value }): RowKey => ({ id, frame, value: 0, discreteValue: value, easing: 'hold' }),
    )
    return { property, kind: 'stepped', keys }
  }
  const axis = axisOf(lane.property, property)
  const unit = axisUnit(item, property, canvas)
  const keys = retimeRovingKeys(lane.property, lane.keyframes, canvas.fps).map(
    ({ value, id, ...key }): RowKey => ({
      ...key,
      id: axis === 'y' ? `${id}:y` : id,
      value: value[axis] * unit,
    }),
  )
  return { property, kind: 'number', keys }
}

export function axisProxyOf(property: string): AxisProxy | undefined {
  const vector = vectorPropertyOf(property)
  if (!vector) return undefined
  const axis = axisOf(vector, property)
  return { property: vector, axis, partner: VECTOR_COMPONENTS[vector][axis === 'x' ? 1 : 0] }
}

export function axisOf(vector: VectorProperty, property: string): 'x' | 'y' {
  return VECTOR_COMPONENTS[vector][0] === property ? 'x' : 'y'
}

/** What a row shows over what its lane stores: sizes are read in px and keyed in percent. */
export function axisUnit(item: TimelineItem, property: string, canvas: Canvas): number {
  if (property !== 'width' && property !== 'height') return 1
  return fittedTransform(item, canvas)[property] / 100 || 1
}

/** Whether both axes of a vector are keyed each by itself; otherwise a key of one is a key of both. */
export function isVectorSeparated(keyframes: ItemKeyframes | undefined, property: VectorProperty): boolean {
  if (!keyframes) return false
  const components: readonly string[] = VECTOR_COMPONENTS[property]
  const drivers = [...(keyframes.propertyLinks ?? []), ...(keyframes.expressions ?? [])]
  if (keyframes.separatedVectorProperties?.includes(property)) return true
  if (drivers.some(({ targetProperty }) => components.includes(targetProperty))) return true
  const [x = [], y = []] = components.map((component) => propertyKeysOf(keyframes, component))
  return x.length > 0 && y.length > 0 && !canBeJoined(x, y)
}

function canBeJoined(x: readonly Keyframe[], y: readonly Keyframe[]): boolean {
  const timingOf = ({ frame, easing, easingConfig, temporalEase }: Keyframe) =>
    JSON.stringify([frame, easing, easingConfig ?? null, temporalEase ?? null])
  return x.length === y.length && x.every((key, at) => timingOf(key) === timingOf(y[at]!))
}
