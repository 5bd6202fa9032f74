import { containerDrivers } from '@/animation/drivers/dependencies'
import { worldTransformOf } from '@/animation/values/parents'
import type { Point } from '@/base/geometry'
import type {
  ItemKeyframes,
  SpatialTangents,
  TimelineItem,
  VectorKeyframe,
  VectorValue,
} from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { openLayerResolver } from './gizmo-transforms'
import { worldPointToLocalValue } from './transform-commit'

export interface MotionPathPoint extends Point {
  /** Of the timeline. */
  frame: number
  isKeyframe: boolean
  /** Of a key that holds both coordinates. */
  keyframeId?: string
  /** Offsets on the canvas. */
  spatial?: SpatialTangents
}

interface MovingLayer {
  item: TimelineItem
  /** Its own, which may not be stored yet. */
  itemKeyframes: ItemKeyframes | undefined
}

/** How the places that a layer stores lie on the canvas, px from its top left corner. */
export interface PathSpace {
  /** Of the layer at a frame of the timeline, moved in its own space as far as asked; null where it can't be seen. */
  placeAt(layer: MovingLayer, frame: number, way?: VectorValue): Point | null
  /** What a way over the canvas changes in the stored values, from a point of the path or the tip of its tangent. */
  storedWay(item: TimelineItem, point: MotionPathPoint, way: Point, tangent?: VectorValue): VectorValue
}

const PLACE_LANES: ReadonlySet<string> = new Set(['x', 'y', 'z'])
const MOST_SAMPLES = 36
/** Of more, some are left out: nobody could tell them apart on the canvas. */
const MOST_KEYS = 3000
/** px. What stays within this has no path. */
const SAME_PLACE = 0.5

/** The way of the layer over the canvas; empty for a layer that rests. */
export function sampleMotionPath(
  layer: MovingLayer,
  space: PathSpace = flatPathSpace,
  maxSamples = MOST_SAMPLES,
): MotionPathPoint[] {
  const { item, itemKeyframes } = layer
  const lastFrame = item.durationInFrames - 1
  if (lastFrame < 1 || !mayMove(layer)) return []
  const keyAt = new Map(positionKeysOf(itemKeyframes).map((key) => [key.frame, key]))
  const keyed = [...new Set(positionFramesOf(itemKeyframes))].filter(
    (frame) => frame >= 0 && frame <= lastFrame,
  )
  const stride = Math.ceil(keyed.length / MOST_KEYS)
  const keyFrames = new Set(keyed.filter((_, at) => at % stride === 0))
  const steps = Math.min(lastFrame, Math.max(2, maxSamples) - 1)
  const spread = Array.from({ length: steps + 1 }, (_, at) => Math.round((at * lastFrame) / steps))
  const frames = [...new Set([...spread, ...keyFrames])].sort((a, b) => a - b)
  const points = frames.flatMap((relativeFrame): MotionPathPoint[] => {
    const frame = item.from + relativeFrame
    const key = keyAt.get(relativeFrame)
    const place = space.placeAt(layer, frame)
    if (!place) return []
    const point = {
      frame,
      x: place.x,
      y: place.y,
      isKeyframe: keyFrames.has(relativeFrame),
      ...(key && { keyframeId: key.id }),
      ...(key?.spatial && { spatial: tangentsOnCanvas(layer, frame, place, key.spatial, space) }),
    }
    return [point]
  })
  const [first, ...others] = points
  const isMoving = first && others.some(({ x, y }) => Math.hypot(x - first.x, y - first.y) > SAME_PLACE)
  return isMoving ? points : []
}

/** Parents turn and scale the tangents as they do the path. */
function tangentsOnCanvas(
  layer: MovingLayer,
  frame: number,
  place: Point,
  { inTangent, outTangent, ...spatial }: SpatialTangents,
  space: PathSpace,
): SpatialTangents {
  const onCanvas = (tangent: VectorValue) => {
    const moved = space.placeAt(layer, frame, tangent) ?? place
    return { x: moved.x - place.x, y: moved.y - place.y }
  }
  return {
    ...spatial,
    ...(inTangent && { inTangent: onCanvas(inTangent) }),
    ...(outTangent && { outTangent: onCanvas(outTangent) }),
  }
}

/** Of layers in the picture plane: the middle of their box. */
export const flatPathSpace: PathSpace = {
  placeAt({ item, itemKeyframes }, frame, way) {
    const { width, height } = openTimelineCanvas()
    const own = { itemId: item.id, ...(itemKeyframes && { keyframes: itemKeyframes }) }
    let resolver = openLayerResolver(frame, {}, own)
    if (way) {
      const { x: left, y: top } = resolver.resolveLocal(item)
      const previewTransform = { x: left + way.x, y: top + way.y }
      resolver = openLayerResolver(frame, {}, { ...own, previewTransform })
    }
    const { x, y } = worldTransformOf(item, resolver)
    return { x: width / 2 + x, y: height / 2 + y }
  },
  storedWay(item, { frame, x, y }, way) {
    const { width, height } = openTimelineCanvas()
    const worldPoint = { x: x + way.x - width / 2, y: y + way.y - height / 2 }
    return worldPointToLocalValue({ item, frame, worldPoint, currentValue: { x: 0, y: 0 } })
  },
}

export function positionKeysOf(keyframes: ItemKeyframes | undefined): readonly VectorKeyframe[] {
  return keyframes?.vectorProperties?.find(({ property }) => property === 'position')?.keyframes ?? []
}

/** Tangents that lead smoothly through a key of a lane in order; null when the lane has no such key. */
export function autoSmoothTangents(
  keys: readonly VectorKeyframe[],
  keyframeId: string,
): SpatialTangents | null {
  const at = keys.findIndex(({ id }) => id === keyframeId)
  const key = keys[at]
  if (!key) return null
  const [previous, next] = [keys[at - 1], keys[at + 1]]
  const share = previous && next ? 1 / 6 : 1 / 3
  const from = (previous ?? key).value
  const to = (next ?? key).value
  const outTangent: VectorValue = { x: (to.x - from.x) * share, y: (to.y - from.y) * share }
  if (from.z !== undefined || to.z !== undefined || key.value.z !== undefined) {
    outTangent.z = ((to.z ?? 0) - (from.z ?? 0)) * share
  }
  return { inTangent: reversed(outTangent), outTangent, continuous: true, tangentMode: 'smooth' }
}

/** One tangent drawn elsewhere; the other follows as the key's mode has it. */
export function withTangent(
  spatial: SpatialTangents,
  side: 'in' | 'out',
  tangent: VectorValue,
): SpatialTangents {
  const [own, other] =
    side === 'in' ? (['inTangent', 'outTangent'] as const) : (['outTangent', 'inTangent'] as const)
  const mode = spatial.tangentMode ?? (spatial.continuous ? 'continuous' : 'corner')
  const changed = { ...spatial, [own]: tangent }
  if (mode === 'smooth') return { ...changed, [other]: reversed(tangent) }
  const length = lengthOf(tangent)
  if (mode !== 'continuous' || length === 0) return changed
  const kept = spatial[other] ? lengthOf(spatial[other]) : 0
  return { ...changed, [other]: reversed(tangent, kept / length) }
}

function reversed({ x, y, z }: VectorValue, factor = 1): VectorValue {
  return { x: -x * factor || 0, y: -y * factor || 0, ...(z !== undefined && { z: -z * factor || 0 }) }
}

function lengthOf({ x, y, z = 0 }: VectorValue): number {
  return Math.hypot(x, y, z)
}

/** Frames of the clip. */
function positionFramesOf(keyframes: ItemKeyframes | undefined): number[] {
  const scalars = (keyframes?.properties ?? []).filter(({ property }) => PLACE_LANES.has(property))
  return [positionKeysOf(keyframes), ...scalars.map((lane) => lane.keyframes)].flatMap((keys) =>
    keys.map(({ frame }) => frame),
  )
}

function mayMove({ item, itemKeyframes }: MovingLayer): boolean {
  if (positionFramesOf(itemKeyframes).length > 1) return true
  const drivers = itemKeyframes && containerDrivers(itemKeyframes)
  const isDriven = drivers && drivers.expressions.length + drivers.links.length > 0
  return Boolean(
    isDriven ||
      itemKeyframes?.behaviours?.length ||
      item.motionLayers?.length ||
      item.motionModifiers?.length ||
      item.transformParent,
  )
}
