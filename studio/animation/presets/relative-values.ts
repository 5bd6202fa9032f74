import type { Size } from '@/base/geometry'
import type {
  EasingConfig,
  SpatialTangents,
  TemporalEase,
  TemporalHandle,
  VectorProperty,
  VectorValue,
} from '@/document/records'
import type { PresetSlot, PresetWindow } from './records'

/** How a number stands to its layer: so many units away from where it rests. */
export interface Reading {
  rest: number
  unit: number
}

/** Places grow with the frame, sizes and opacity with the layer; everything else keeps its own measure. */
export function readingOf(property: string, rest: number, frame: Size): Reading {
  switch (property) {
    case 'x':
      return { rest, unit: frame.width }
    case 'y':
      return { rest, unit: frame.height }
    case 'width':
    case 'height':
    case 'opacity':
      return { rest, unit: rest || 1 }
    default:
      return { rest, unit: 1 }
  }
}

export function readRelative(value: number, { rest, unit }: Reading): number {
  return (value - rest) / unit
}

export function restoreRelative(relative: number, { rest, unit }: Reading, intensity: number): number {
  return rest + relative * unit * intensity
}

/** The moment of a look at which its layer stands as it does without it. */
export function restFrameOf(slot: PresetSlot, window: PresetWindow): number {
  return slot === 'in' ? window.to : window.from
}

export function scaleEaseSpeeds(ease: TemporalEase, factor: number): TemporalEase {
  const scaled = (handle: TemporalHandle) => ({ ...handle, speed: handle.speed * Math.abs(factor) })
  return { ...(ease.in && { in: scaled(ease.in) }), ...(ease.out && { out: scaled(ease.out) }) }
}

interface HeldKey<Value> {
  frame: number
  value: Value
  easing?: string
  easingConfig?: EasingConfig
}

/** Frames for which each value stands still in the window, in order of their first key. */
function heldTimes<Value>(
  keys: readonly HeldKey<Value>[],
  window: PresetWindow,
  isSame: (a: Value, b: Value) => boolean = Object.is,
): { value: Value; frames: number }[] {
  const held: { value: Value; frames: number }[] = []
  const hold = (value: Value, frames: number) => {
    const known = held.find((entry) => isSame(entry.value, value))
    if (known) known.frames += Math.max(0, frames)
    else held.push({ value, frames: Math.max(0, frames) })
  }
  for (const [at, key] of keys.entries()) {
    if (at === 0) hold(key.value, key.frame - window.from)
    const next = keys[at + 1]
    if (!next) hold(key.value, window.to - key.frame)
    else hold(key.value, key.easing === 'hold' || isSame(key.value, next.value) ? next.frame - key.frame : 0)
  }
  return held
}

/** The value that a look comes from or goes back to. */
export function restValueOf<Value>(
  keys: readonly HeldKey<Value>[],
  slot: PresetSlot,
  window: PresetWindow,
  isSame?: (a: Value, b: Value) => boolean,
): Value | undefined {
  if (slot === 'in') return keys.at(-1)?.value
  if (slot === 'out') return keys[0]?.value
  const held = heldTimes(keys, window, isSame)
  return held.reduce((longest, entry) => (entry.frames > longest.frames ? entry : longest), held[0]!)?.value
}

export interface VectorReading {
  x: Reading
  y: Reading
}

/** Points of a scale are in percent. */
export function vectorReadingOf(property: VectorProperty, rest: VectorValue, frame: Size): VectorReading {
  if (property !== 'scale') return { x: readingOf('x', rest.x, frame), y: readingOf('y', rest.y, frame) }
  return { x: { rest: rest.x, unit: rest.x || 100 }, y: { rest: rest.y, unit: rest.y || 100 } }
}

/** The depth of a position stays as it is, here and where it is restored. */
export function readVector(value: VectorValue, { x, y }: VectorReading): VectorValue {
  return { ...value, x: readRelative(value.x, x), y: readRelative(value.y, y) }
}

export function restoreVector(value: VectorValue, { x, y }: VectorReading, intensity: number): VectorValue {
  return {
    ...value,
    x: restoreRelative(value.x, x, intensity),
    y: restoreRelative(value.y, y, intensity),
  }
}

/** Handles have a direction and a length but no place. */
export function scaleTangents(spatial: SpatialTangents, factorX: number, factorY: number): SpatialTangents {
  const scaled = (handle: VectorValue) => ({ ...handle, x: handle.x * factorX, y: handle.y * factorY })
  const { inTangent, outTangent } = spatial
  return {
    ...spatial,
    ...(inTangent && { inTangent: scaled(inTangent) }),
    ...(outTangent && { outTangent: scaled(outTangent) }),
  }
}
