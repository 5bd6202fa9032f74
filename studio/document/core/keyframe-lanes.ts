import type { ItemKeyframes, Keyframe, KeyframeLane, LayerBehaviour, VectorLane } from '../records'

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
