/*
 * Adds motion on top of a layer's own: keyed motion layers and procedural modifiers. Both are
 * first gathered as offsets, sums for position, rotation and opacity and factors for size, and
 * `applyMotionOffsets` then puts them on the transform in one step. Modifiers have no state: their
 * waves and noise are computed from the frame, the rate and the modifier's own fields, so frames
 * can be evaluated in any order.
 */
import { clamp, clampUnit } from '@/base/clamp'
import { newId } from '@/base/ids'
import type { ItemTransform, MotionLayer, MotionModifier } from '@/document/records'
import { NEUTRAL_BLEND_VALUE } from '../properties/vector-components'
import { evaluateLane } from './interpolation'
import { keepAnchorCentred } from './transform-values'
import { valueNoise } from './value-noise'

/** What lies on top of a layer's own motion. */
export interface MotionOffsets {
  dx: number
  dy: number
  dRotation: number
  dOpacity: number
  scaleWidth: number
  scaleHeight: number
}

interface ModifierMoment {
  /** The age of the layer: its pieces go on where it was cut. */
  frame: number
  fps: number
  frameWidth: number
  frameHeight: number
}

type Channel = 'x' | 'y' | 'rotation' | 'opacity' | 'width' | 'height'

/** The kinds of modifiers with what each moves. */
export const MOTION_MODIFIER_CHANNELS = {
  sway: ['x', 'y', 'rotation'],
  noise: ['x', 'y', 'rotation'],
  pulse: ['width', 'height'],
  flicker: ['opacity'],
} as const satisfies Record<string, readonly Channel[]>

export type MotionModifierType = keyof typeof MOTION_MODIFIER_CHANNELS

/**
 * Zero for what is added and one for what is multiplied. Callers spread it into a new object
 * before they accumulate, or offsets would leak into the next layer.
 */
const NO_OFFSETS: Readonly<MotionOffsets> = {
  dx: 0,
  dy: 0,
  dRotation: 0,
  dOpacity: 0,
  scaleWidth: 1,
  scaleHeight: 1,
}

/** Degrees and shares at amplitude 1. */
const ROTATION_REACH = 1.2
/**
 * At amplitude 1 and gain 1 the size swings between 0.95 and 1.05 of itself.
 */
const PULSE_REACH = 0.05
const FLICKER_REACH = 0.35

/**
 * Asks for own keys, so names that objects inherit, such as `toString`, don't pass as types.
 */
export function isMotionModifierType(type: string): type is MotionModifierType {
  return Object.hasOwn(MOTION_MODIFIER_CHANNELS, type)
}

/** The sum of the enabled motion layers at a frame of the clip. */
export function motionLayerOffsets(
  layers: readonly MotionLayer[] | undefined,
  frame: number,
  fps: number,
): MotionOffsets {
  const offsets = { ...NO_OFFSETS }
  for (const layer of layers ?? []) {
    if (!layer.enabled) continue
    for (const { property, blend, keyframes } of layer.tracks) {
      // The neutral value of the blend is the fallback, meant for a track without keys.
      const value = evaluateLane(keyframes, frame, NEUTRAL_BLEND_VALUE[blend], fps)
      // The property decides between sum and product: two layers at width 0.5 give 0.25, two at x
      // 10 give 20.
      if (property === 'x') offsets.dx += value
      else if (property === 'y') offsets.dy += value
      else if (property === 'rotation') offsets.dRotation += value
      else if (property === 'opacity') offsets.dOpacity += value
      else if (property === 'width') offsets.scaleWidth *= value
      else if (property === 'height') offsets.scaleHeight *= value
    }
  }
  return offsets
}

export function applyMotionModifiers<Transform extends ItemTransform>(
  transform: Transform,
  modifiers: readonly MotionModifier[] | undefined,
  moment: ModifierMoment,
): Transform {
  if (!modifiers?.length) return transform
  // All modifiers are gathered before they are applied, so the limits on size and opacity act once
  // on the total and not after each modifier.
  const offsets = { ...NO_OFFSETS }
  for (const modifier of modifiers) {
    if (modifier.enabled) addModifier(offsets, modifier, moment)
  }
  return applyMotionOffsets(transform, offsets)
}

/** The same transform when the offsets are neutral. */
export function applyMotionOffsets<Transform extends ItemTransform>(
  transform: Transform,
  { dx, dy, dRotation, dOpacity, scaleWidth, scaleHeight }: MotionOffsets,
): Transform {
  const isNeutral =
    dx === 0 && dy === 0 && dRotation === 0 && dOpacity === 0 && scaleWidth === 1 && scaleHeight === 1
  if (isNeutral) return transform
  // Width and height stop at 1 px, even for a factor of zero or below.
  const moved = {
    ...transform,
    x: transform.x + dx,
    y: transform.y + dy,
    rotation: transform.rotation + dRotation,
    width: Math.max(1, transform.width * scaleWidth),
    height: Math.max(1, transform.height * scaleHeight),
    opacity: clampUnit(transform.opacity + dOpacity),
  }
  return keepAnchorCentred(moved, transform)
}

/**
 * The intensity is held between 0 and 2. The type isn't checked here; one that is unknown adds
 * nothing when evaluated.
 */
export function createMotionModifier(type: string, id: string, intensity = 1): MotionModifier {
  return {
    id,
    type,
    enabled: true,
    amplitude: Math.min(2, Math.max(0, intensity)),
    frequency: 1,
    phaseFrames: 0,
    seed: 0,
  }
}

/** With ids of its own. */
export function cloneMotionLayer(layer: MotionLayer): MotionLayer {
  // Keys need new ids as well as the layer, or the copy would share them with the original.
  const tracks = layer.tracks.map((track) => ({
    ...track,
    keyframes: track.keyframes.map((key) => ({ ...key, id: newId() })),
  }))
  return { ...layer, id: newId(), tracks }
}

function addModifier(offsets: MotionOffsets, modifier: MotionModifier, moment: ModifierMoment): void {
  if (!isMotionModifierType(modifier.type)) return
  const { amplitude, frequency, phaseFrames, seed } = modifier
  // At least 1, so the divisions below can't be by zero.
  const fps = Math.max(1, moment.fps)
  // A missing gain counts as 1; a gain of 0 silences that channel alone.
  const gain = (channel: Channel) => modifier.channelGains?.[channel] ?? 1
  const cycle = 2 * Math.PI * frequency
  // At 30 fps and frequency 1, frame 15 is half a cycle, an angle of π.
  const angle = cycle * (moment.frame / fps)
  const phase = cycle * (phaseFrames / fps)
  // The reach grows with the frame within limits: a width of 1000 gives 8 px and a height of 1000
  // gives 14 px, before the amplitude.
  const reachX = clamp(moment.frameWidth * 0.008, 4, 18) * amplitude
  const reachY = clamp(moment.frameHeight * 0.014, 6, 28) * amplitude
  const turn = ROTATION_REACH * amplitude
  // Each channel gets a seed of its own, so x, y, rotation and opacity don't draw from the same
  // noise.
  const noise = (channel: number) =>
    valueNoise(seed + channel * 7919, ((moment.frame + phaseFrames) / fps) * frequency)

  switch (modifier.type) {
    case 'sway':
      // x runs a quarter cycle ahead of y, so the layer sways in an ellipse. Without a phase it
      // starts at full reach in x and at none in y.
      offsets.dx += gain('x') * reachX * Math.sin(angle + phase + Math.PI / 2)
      offsets.dy += gain('y') * reachY * Math.sin(angle + phase)
      // Half the angle makes the turn take two cycles of the position.
      offsets.dRotation += gain('rotation') * turn * Math.sin(angle / 2 + phase + Math.PI)
      break
    case 'noise':
      offsets.dx += gain('x') * reachX * noise(1)
      offsets.dy += gain('y') * reachY * noise(2)
      offsets.dRotation += gain('rotation') * turn * noise(3)
      break
    case 'pulse': {
      const swell = PULSE_REACH * amplitude * Math.sin(angle + phase)
      offsets.scaleWidth *= 1 + gain('width') * swell
      offsets.scaleHeight *= 1 + gain('height') * swell
      break
    }
    case 'flicker':
      // The absolute value is subtracted, so with amplitude and gain at or above 0 the flicker can
      // dim the layer but not brighten it.
      offsets.dOpacity -= gain('opacity') * FLICKER_REACH * amplitude * Math.abs(noise(4))
      break
  }
}
