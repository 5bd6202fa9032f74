import { interpolateKeyPair } from '@/animation/values/interpolation'
import type { Point } from '@/base/geometry'
import { propertyTracks } from '@/document/core/keyframe-lanes'
import type { ItemKeyframes, Keyframe, VectorKeyframe } from '@/document/records'
import type { FrameSpan } from '../../perception/layer-motion'
import type { LayerLane } from './records'

type AnyKey = Keyframe | VectorKeyframe

const PIXEL_PROPERTIES = new Set([
  ...['x', 'y', 'position', 'width', 'height', 'anchorX', 'anchorY', 'anchor'],
])

/** px a second; slower, nobody sees a layer move. */
const VISIBLE_SPEED = 3

/** What moves the picture of a layer, numbers first. */
export function motionTracksOf(keyframes: ItemKeyframes | undefined): LayerLane[] {
  return propertyTracks(keyframes).filter(({ property }) => property !== 'volume')
}

/** Each pair of neighbouring keys that a time lies between. */
export function keyPairsOf({ keyframes }: LayerLane): [from: AnyKey, to: AnyKey][] {
  const keys: readonly AnyKey[] = keyframes
  return keys.slice(1).flatMap((key, index): [AnyKey, AnyKey][] => {
    const before = keys[index]!
    return key.frame > before.frame ? [[before, key]] : []
  })
}

/** The change between two keys; null where the values are no numbers, as of colours. */
export function changeBetween(from: AnyKey, to: AnyKey): number | Point | null {
  if (typeof from.value === 'object' && typeof to.value === 'object') {
    return { x: to.value.x - from.value.x, y: to.value.y - from.value.y }
  }
  if (typeof from.value === 'number' && typeof to.value === 'number') return to.value - from.value
  return from.value === to.value ? 0 : null
}

/** How far a change moves the picture of a layer of that size, px; infinite where only the eye can tell. */
export function pixelsOfChange(property: string, change: number | Point | null, layerSize: number): number {
  if (change === null) return Number.POSITIVE_INFINITY
  const amount = typeof change === 'number' ? Math.abs(change) : Math.hypot(change.x, change.y)
  if (amount === 0 || PIXEL_PROPERTIES.has(property)) return amount
  switch (property) {
    case 'layerScale':
      return (amount * layerSize) / 2
    case 'scale':
      return ((amount / 100) * layerSize) / 2
    case 'rotation':
    case 'skew':
      return (((amount * Math.PI) / 180) * layerSize) / 2
    case 'opacity':
      return amount * 100
    default:
      return Number.POSITIVE_INFINITY
  }
}

/** The frames behind the first key in which a move can be seen; an eased one starts late and ends early. */
export function visibleMoves(from: AnyKey, to: AnyKey, pixels: number, fps: number): FrameSpan[] {
  const progressAt = progressBetween(from, to, fps)
  const spans: FrameSpan[] = []
  for (let frame = 0; frame < to.frame - from.frame; frame++) {
    const step = Math.abs(progressAt(frame + 1) - progressAt(frame))
    if (step === 0 || step * pixels * fps < VISIBLE_SPEED) continue
    const last = spans.at(-1)
    if (last?.[1] === frame) last[1] = frame + 1
    else spans.push([frame, frame + 1])
  }
  return spans
}

/** The eased share of the way, so many frames behind the first key. */
export function progressBetween(from: AnyKey, to: AnyKey, fps: number): (frames: number) => number {
  const change = changeBetween(from, to) ?? 1
  const distance = (typeof change === 'number' ? Math.abs(change) : Math.hypot(change.x, change.y)) || 1
  const [start, end]: [Keyframe, Keyframe] = [
    { ...from, value: 0 },
    { ...to, value: distance },
  ]
  return (frames) =>
    from.frame + frames >= to.frame ? 1 : interpolateKeyPair(start, end, from.frame + frames, fps) / distance
}
