import type { ItemKeyframes, Keyframe, KeyframeLane, LayerBehaviour, VectorLane } from '../records'
import { scaleLane } from './keyframe-edits'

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
    ...(behaviours && { behaviours: moveSpans(behaviours, (frame) => frame - frames) }),
  }
}

/**
 * The animation of a clip that runs on into the next piece, which begins `frames` later in it. Each piece gives the
 * keys of its own time: what it holds beyond is left from the cut.
 */
export function joinItemKeyframes(first: ItemKeyframes, next: ItemKeyframes, frames: number): ItemKeyframes {
  const later = shiftItemKeyframes(next, first.itemId, -frames)
  const joinLanes = <Lane extends { property: string; keyframes: { frame: number }[] }>(
    lanes: readonly Lane[] = [],
    laterLanes: readonly Lane[] = [],
  ): Lane[] => {
    const laneOf = new Map(laterLanes.map((lane) => [lane.property, lane]))
    const joined = lanes.map((lane) => {
      const other = laneOf.get(lane.property)
      laneOf.delete(lane.property)
      if (!other?.keyframes.length) return lane
      if (lane.keyframes.length === 0) return other
      const before = lane.keyframes.filter((key) => key.frame < frames)
      return { ...lane, keyframes: [...before, ...other.keyframes.filter((key) => key.frame >= frames)] }
    })
    return [...joined, ...laneOf.values()]
  }
  const vectorProperties = joinLanes(first.vectorProperties, later.vectorProperties)
  const discreteProperties = joinLanes(first.discreteProperties, later.discreteProperties)
  return {
    ...later,
    ...first,
    properties: joinLanes(first.properties, later.properties),
    ...(vectorProperties.length > 0 && { vectorProperties }),
    ...(discreteProperties.length > 0 && { discreteProperties }),
  }
}

/** Spread with the length of the clip. */
export function scaleItemKeyframes(
  container: ItemKeyframes,
  oldDuration: number,
  newDuration: number,
): ItemKeyframes {
  const scaled = <Key extends { id: string; frame: number }, Lane extends { keyframes: Key[] }>(
    lane: Lane,
  ) => ({
    ...lane,
    keyframes: scaleLane(lane.keyframes, oldDuration, newDuration),
  })
  return {
    ...container,
    properties: container.properties.map(scaled),
    ...(container.vectorProperties && { vectorProperties: container.vectorProperties.map(scaled) }),
    ...(container.discreteProperties && { discreteProperties: container.discreteProperties.map(scaled) }),
    ...(container.behaviours && {
      behaviours: moveSpans(container.behaviours, (frame) => (frame * newDuration) / oldDuration),
    }),
  }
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

/** Oscillations with a stretch of their own, at other frames of the clip. */
export function moveSpans(
  behaviours: readonly LayerBehaviour[],
  placeOf: (frame: number) => number,
): LayerBehaviour[] {
  return behaviours.map((behaviour) => {
    if (behaviour.type !== 'oscillate') return behaviour
    const { start, end } = behaviour
    return {
      ...behaviour,
      ...(start !== undefined && { start: placeOf(start) }),
      ...(end !== undefined && { end: placeOf(end) }),
    }
  })
}
