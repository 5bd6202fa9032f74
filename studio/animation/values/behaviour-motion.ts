import { clampUnit } from '@/base/clamp'
import type { Point } from '@/base/geometry'
import { firstOf, lastOf } from '@/base/known-entries'
import { layerAge } from '@/document/core/later-starts'
import type { ItemKeyframes, LayerBehaviour, TimelineItem } from '@/document/records'
import type { DrivenValue, EvaluationSession } from '../records'
import { behaviourEnvelopeKey, envelopeLevelAt } from './audio-envelopes'
import { axisAmount, isDrivenValue, isSameShape, mapAxes } from './axes'
import { behaviourProgressKey, type FollowPath, followPathPoints, pointAlong } from './follow-path'
import { evaluateLane, propertyKeysOf } from './interpolation'
import { lastKeyAt } from './key-search'
import { keysMoving, laneIndexOf } from './lane-index'
import { isSettled } from './session-caches'
import { springFollowStep } from './spring-follow'
import { valueNoise } from './value-noise'

/** What the behaviours of one property read. */
export interface BehaviourContext {
  item: TimelineItem
  itemKeyframes: ItemKeyframes
  /** Of the timeline. */
  globalFrame: number
  fps: number
  getItem(itemId: string): TimelineItem | undefined
  /** The full value at a timeline frame, this one when left out. */
  resolveProperty(itemId: string, property: string, frame?: number): unknown
  /** This property before its behaviours at another timeline frame. */
  preBehaviourValueAt(frame: number): DrivenValue
  session: EvaluationSession
  springs: Map<string, unknown>
}

type Kind<Type extends LayerBehaviour['type']> = Extract<LayerBehaviour, { type: Type }>

/** Frames between the two readings of a velocity. */
const VELOCITY_STEP = 0.01

/** In list order, each on the result of the one before. */
export function moveByBehaviours(
  behaviours: readonly LayerBehaviour[],
  start: DrivenValue,
  context: BehaviourContext,
): DrivenValue {
  return behaviours.reduce((value, behaviour) => {
    const next = moveByBehaviour(behaviour, value, context)
    return isDrivenValue(next) && isSameShape(next, value) ? next : value
  }, start)
}

/** The turn that a layer takes from the path that it follows; null without one. */
export function orientationOnPath(context: BehaviourContext): number | null {
  const followed = laneIndexOf(context.itemKeyframes)
    .behaviours.get('position')
    ?.findLast((behaviour) => behaviour.type === 'follow-path')
  if (!followed?.orientToPath) return null
  const place = placeOnPath(followed, context)
  return place && place.angle + followed.angleOffset
}

function lookAtAngle<Value>(
  value: Value,
  { sourceItemId, angleOffset }: Kind<'look-at'>,
  { item, resolveProperty }: Pick<BehaviourContext, 'item' | 'resolveProperty'>,
): Value | number {
  if (typeof value !== 'number') return value
  const x = resolveProperty(item.id, 'x')
  const y = resolveProperty(item.id, 'y')
  const sourceX = resolveProperty(sourceItemId, 'x')
  const sourceY = resolveProperty(sourceItemId, 'y')
  if (![x, y, sourceX, sourceY].every((number) => typeof number === 'number')) return value
  const angle = Math.atan2(Number(sourceY) - Number(y), Number(sourceX) - Number(x))
  return (angle * 180) / Math.PI + angleOffset
}

function moveByBehaviour(
  behaviour: LayerBehaviour,
  value: DrivenValue,
  context: BehaviourContext,
): DrivenValue {
  const { item, globalFrame, fps } = context
  const frame = globalFrame - item.from
  switch (behaviour.type) {
    case 'oscillate':
      return oscillate(behaviour, value, frame, context)
    case 'wiggle':
      return wiggle(behaviour, value, layerAge(item, globalFrame) / fps)
    case 'inertia':
    case 'bounce':
      return carryOn(behaviour, value, frame, context)
    case 'spring-follow':
      return followBySpring(behaviour, value, context)
    case 'look-at':
      return lookAtAngle(value, behaviour, context)
    case 'follow-path':
      return placeOnPath(behaviour, context)?.point ?? value
    case 'audio':
      return moveBySound(behaviour, value, context)
  }
}

/** Without a start of its own its waves count from the first frame of the layer, cut off or not. */
function oscillate(
  behaviour: Kind<'oscillate'>,
  value: DrivenValue,
  frame: number,
  { item, fps }: BehaviourContext,
): DrivenValue {
  const { amplitude, frequency, phase, decay, start, end } = behaviour
  if ((start !== undefined && frame < start) || (end !== undefined && frame > end)) return value
  const seconds = (frame - (start ?? -(item.ageAtStart ?? 0))) / fps
  const fading = Math.exp(-decay * Math.max(0, seconds))
  const swing = waveAt(behaviour.wave, frequency * seconds + phase / 360) * fading
  return mapAxes(value, (component, axis) => component + axisAmount(amplitude, axis) * swing)
}

/** −1 to 1; every wave starts at 0 and rises. */
function waveAt(wave: Kind<'oscillate'>['wave'], turns: number): number {
  const share = turns - Math.floor(turns)
  switch (wave) {
    case 'sine':
      return Math.sin(2 * Math.PI * share)
    case 'triangle':
      return share < 0.25 ? 4 * share : share < 0.75 ? 2 - 4 * share : 4 * share - 4
    case 'square':
      return share < 0.5 ? 1 : -1
    case 'sawtooth':
      return share < 0.5 ? 2 * share : 2 * share - 2
  }
}

function wiggle(behaviour: Kind<'wiggle'>, value: DrivenValue, seconds: number): DrivenValue {
  const octaves = Math.min(10, Math.max(1, Math.round(behaviour.octaves)))
  return mapAxes(value, (component, axis) => {
    let amplitude = axisAmount(behaviour.amplitude, axis)
    let frequency = behaviour.frequency
    let offset = 0
    for (let octave = 0; octave < octaves; octave++) {
      const seed = (behaviour.seed + (axis === 'x' ? 1 : 2) * 7919 + octave * 104_729) >>> 0
      offset += amplitude * valueNoise(seed, seconds * frequency)
      amplitude *= behaviour.octaveMultiplier
      frequency *= 2
    }
    return component + offset
  })
}

/** Goes on with the speed at which the last key was reached: swinging out, or thrown back by a wall. */
function carryOn(
  behaviour: Kind<'inertia' | 'bounce'>,
  value: DrivenValue,
  frame: number,
  context: BehaviourContext,
): DrivenValue {
  const keyFrame = lastKeyFrame(context.itemKeyframes, behaviour.targetProperty, frame)
  if (keyFrame === null || frame <= keyFrame) return value
  const { fps, item } = context
  const at = item.from + keyFrame
  const before = context.preBehaviourValueAt(at - 2 * VELOCITY_STEP)
  const reached = context.preBehaviourValueAt(at - VELOCITY_STEP)
  const seconds = (frame - keyFrame) / fps
  return mapAxes(value, (component, axis) => {
    const speed = ((axisAmount(reached, axis) - axisAmount(before, axis)) / VELOCITY_STEP) * fps
    const offset =
      behaviour.type === 'inertia'
        ? speed *
          behaviour.amplitude *
          Math.sin(2 * Math.PI * behaviour.frequency * seconds) *
          Math.exp(-behaviour.decay * seconds)
        : -Math.sign(speed) * bounceHeight(behaviour, Math.abs(speed), seconds)
    return component + offset
  })
}

/** How far a thing that hit a wall at that speed is from it again. */
function bounceHeight(
  { elasticity, gravity, maxBounces }: Kind<'bounce'>,
  hitSpeed: number,
  seconds: number,
): number {
  if (gravity <= 0) return 0
  let speed = hitSpeed * elasticity
  let elapsed = seconds
  for (let bounce = 0; bounce < maxBounces && speed > 0; bounce++) {
    const duration = (2 * speed) / gravity
    if (elapsed < duration) return elapsed * (speed - (gravity * elapsed) / 2)
    elapsed -= duration
    speed *= elasticity
  }
  return 0
}

/** The last key at or before the frame on any lane that moves the property; null when none is passed. */
function lastKeyFrame(keyframes: ItemKeyframes, property: string, frame: number): number | null {
  let last: number | null = null
  for (const keys of keysMoving(laneIndexOf(keyframes), property)) {
    const key = keys[lastKeyAt(keys, frame)]
    if (key && (last === null || key.frame > last)) last = key.frame
  }
  return last
}

interface SpringState {
  value: DrivenValue
  velocity: DrivenValue
}

/** Stepped once a frame from the layer's first one; the frames behind it are kept in the context's springs. */
function followBySpring(
  behaviour: Kind<'spring-follow'>,
  value: DrivenValue,
  context: BehaviourContext,
): DrivenValue {
  const { item, session, springs, fps, globalFrame } = context
  const first = item.from - (item.ageAtStart ?? 0)
  const property = behaviour.sourceProperty ?? behaviour.targetProperty
  const targetAt = (elapsed: number) => {
    const target = context.resolveProperty(behaviour.sourceItemId, property, first + elapsed)
    if (!isDrivenValue(target) || !isSameShape(target, value)) return null
    return mapAxes(target, (component, axis) => component + axisAmount(behaviour.offset ?? 0, axis))
  }
  const stepTo = (state: SpringState, elapsed: number, frames: number): SpringState | null => {
    const target = targetAt(elapsed)
    if (target === null) return null
    const [next, velocity] = springFollowStep(state.value, state.velocity, target, frames / fps, behaviour)
    return { value: next, velocity }
  }

  const key = `${item.id}:${behaviour.id}`
  const cuts = session.loops.cut
  const stored = springs.get(key) as SpringState[] | undefined
  const states = stored ?? [{ value: context.preBehaviourValueAt(first), velocity: 0 }]
  const known = states.length
  const frame = globalFrame - first
  if (frame < 0) {
    // Drawn out before its first frame, it keeps until then the distance that it begins with.
    const [now, later] = [targetAt(frame), targetAt(0)]
    if (now === null || later === null) return value
    const start = firstOf(states).value
    return mapAxes(start, (own, axis) => own + axisAmount(now, axis) - axisAmount(later, axis))
  }
  const wholeFrame = Math.floor(frame)
  while (states.length <= wholeFrame) {
    const next = stepTo(lastOf(states), states.length, 1)
    if (!next) return value
    states.push(next)
  }
  const state = states[wholeFrame]!
  const rest = frame - wholeFrame
  const shown = rest > 0 ? stepTo(state, frame, rest) : state
  // What was worked out while a loop was cut short holds for this visit alone.
  if (!isSettled(session, cuts)) states.length = known
  else if (!stored) springs.set(key, states)
  return shown?.value ?? value
}

function placeOnPath(
  behaviour: FollowPath,
  context: BehaviourContext,
): { point: Point; angle: number } | null {
  const shape = context.getItem(behaviour.pathItemId)
  if (!shape) return null
  const points = followPathPoints(shape, (itemId, property) =>
    Number(context.resolveProperty(itemId, property)),
  )
  const keys = propertyKeysOf(context.itemKeyframes, behaviourProgressKey(behaviour.id))
  const frame = context.globalFrame - context.item.from
  return pointAlong(points, evaluateLane(keys, frame, behaviour.progress, context.fps) / 100)
}

/** From `min` at the low level to `max` at the high one, on top of the value. */
function moveBySound(behaviour: Kind<'audio'>, value: DrivenValue, context: BehaviourContext): DrivenValue {
  const envelope = context.session.audioBehaviourEnvelopes?.get(
    behaviourEnvelopeKey(context.item.id, behaviour.id),
  )
  const { lowDb, highDb, min, max } = behaviour
  const level = envelopeLevelAt(envelope, context.globalFrame)
  const span = highDb - lowDb
  const share = span === 0 ? (level >= highDb ? 1 : 0) : clampUnit((level - lowDb) / span)
  return mapAxes(value, (component, axis) => {
    const low = axisAmount(min, axis)
    return component + low + (axisAmount(max, axis) - low) * share
  })
}
