import type {
  ItemKeyframes,
  Keyframe,
  KeyframeLane,
  LayerBehaviour,
  TimelineItem,
  VectorLane,
} from '../records'
import { clipSourceTiming, sourceFramesToTimelineFrames } from './source-window'

/** Lanes that belong to one clip alone: pieces without keys do not borrow them. */
const UNSHARED_LANES = new Set(['opacity', 'timeRemap', 'speedRamp'])

/** Scalar lanes, then vector lanes. */
export function propertyTracks(container?: ItemKeyframes): (KeyframeLane | VectorLane)[] {
  return [...(container?.properties ?? []), ...(container?.vectorProperties ?? [])]
}

/**
 * The animation of an item for another that begins `frames` later in it. Keys from before its start stay, below
 * frame 0: easing, loops and time lanes still read them.
 */
export function shiftItemKeyframes(container: ItemKeyframes, itemId: string, frames: number): ItemKeyframes {
  const shiftKeys = <Lane extends { keyframes: { frame: number }[] }>(lane: Lane): Lane => ({
    ...lane,
    keyframes: lane.keyframes.map((key) => ({ ...key, frame: key.frame - frames })),
  })
  const { vectorProperties, discreteProperties, behaviours } = container
  return {
    ...container,
    itemId,
    properties: container.properties.map(shiftKeys),
    ...(vectorProperties && { vectorProperties: vectorProperties.map(shiftKeys) }),
    ...(discreteProperties && { discreteProperties: discreteProperties.map(shiftKeys) }),
    ...(behaviours && { behaviours: behaviours.map((behaviour) => shiftSpan(behaviour, frames)) }),
  }
}

/**
 * The containers of copied or split items. A piece without keys borrows those of its origin, from where it begins
 * in the shared source; `keepIds` are taken as they are when there is nothing to shift.
 */
export function carryKeyframesToCopies(
  containers: readonly ItemKeyframes[],
  copies: readonly TimelineItem[],
  items: readonly TimelineItem[],
  extraOffsets: ReadonlyMap<string, number> | undefined,
  keepIds: readonly string[],
  fps: number,
): ItemKeyframes[] {
  if (!extraOffsets && copies.every((copy) => !copy.originId)) {
    const kept = new Set(keepIds)
    return containers.filter((container) => kept.has(container.itemId))
  }
  const containerOf = new Map(containers.map((container) => [container.itemId, container]))
  const allIds = new Set(items.map((item) => item.id))
  return copies.flatMap((copy) => {
    const own = containerOf.get(copy.id)
    const container = own ?? borrowedKeyframes(containerOf.get(copy.originId ?? ''))
    if (!container) return []
    const sourceOffset = !own && allIds.has(copy.id) ? offsetInOrigin(copy, items, fps) : 0
    const offset = sourceOffset + (extraOffsets?.get(copy.id) ?? 0)
    return [offset > 0 ? shiftItemKeyframes(container, copy.id, offset) : { ...container, itemId: copy.id }]
  })
}

function borrowedKeyframes(container: ItemKeyframes | undefined): ItemKeyframes | undefined {
  const properties = container?.properties.filter(
    (lane) => lane.keyframes.length > 0 && !UNSHARED_LANES.has(lane.property),
  )
  if (!container || !properties?.length) return undefined
  return { itemId: container.itemId, animationVersion: container.animationVersion, properties }
}

/** Timeline frames from the earliest piece of the same source to where this one begins in it. */
function offsetInOrigin(item: TimelineItem, items: readonly TimelineItem[], fps: number): number {
  if (!item.originId || (item.type !== 'video' && item.type !== 'audio')) return 0
  const pieces = items.filter(
    (other) =>
      (other.type === 'video' || other.type === 'audio') &&
      (other.originId === item.originId || other.id === item.originId),
  )
  const { sourceStart, sourceFps = fps, speed } = clipSourceTiming(item)
  const first = Math.min(sourceStart, ...pieces.map((piece) => clipSourceTiming(piece).sourceStart))
  return Math.round(sourceFramesToTimelineFrames(sourceStart - first, speed, sourceFps, fps))
}

/** Speed keys stand in place of the clip's speed, so they change with it. */
export function withScaledSpeed(container: ItemKeyframes, factor: number): ItemKeyframes {
  if (factor === 1 || !container.properties.some((lane) => lane.property === 'speedRamp')) return container
  const scale = (key: Keyframe) => ({ ...key, value: Number(key.value) * factor })
  return {
    ...container,
    properties: container.properties.map((lane) =>
      lane.property === 'speedRamp' ? { ...lane, keyframes: lane.keyframes.map(scale) } : lane,
    ),
  }
}

/** An oscillation's own stretch of the clip. */
function shiftSpan(behaviour: LayerBehaviour, frames: number): LayerBehaviour {
  if (behaviour.type !== 'oscillate') return behaviour
  const { start, end } = behaviour
  return {
    ...behaviour,
    ...(start !== undefined && { start: start - frames }),
    ...(end !== undefined && { end: end - frames }),
  }
}
