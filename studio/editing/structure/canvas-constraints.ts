import type { Size } from '@/base/geometry'
import type {
  Constraints,
  ItemKeyframes,
  ItemTransform,
  ItemType,
  KeyframeLane,
  TimelineItem,
  VectorLane,
} from '@/document/records'

/** How a place on one axis, from the centre of the canvas, and a size on it follow the canvas. */
interface AxisMapping {
  scale: number
  shift: number
  grow: number
  add: number
}

export interface CanvasMapping {
  horizontal: AxisMapping
  vertical: AxisMapping
}

export interface Growth {
  x: number
  y: number
}

const UNCHANGED: AxisMapping = { scale: 1, shift: 0, grow: 1, add: 0 }
/** px by which a box may miss the edges and still fill the canvas. */
const FILLS_WITHIN = 2
/** The share of the canvas on both sides of its middle that counts as the middle. */
const MIDDLE_SHARE = 1 / 8

/**
 * What may happen to a layer's picture: a free one is stretched, all others keep their proportions. The sides of footage
 * may be cut off, those of a design not; what carries others shrinks to fit and never grows, as they do the same.
 */
export type Proportions = 'free' | 'footage' | 'design' | 'carrier'

const PROPORTIONS: Partial<Record<ItemType, Proportions>> = {
  video: 'footage',
  image: 'footage',
  composition: 'design',
  graphic: 'design',
  lottie: 'design',
  model: 'design',
}

export function proportionsOf({ type, shapeType, constraints }: TimelineItem): Proportions {
  const isFigure = type === 'shape' && shapeType !== 'rectangle' && !constraints
  return isFigure ? 'design' : (PROPORTIONS[type] ?? 'free')
}

export function canvasMappingOf(
  constraints: Constraints | undefined,
  box: ItemTransform,
  from: Size,
  to: Size,
): CanvasMapping {
  const mapAxis = (choice: string | undefined, place: number, size: number, old: number, next: number) =>
    mapAxisBy(choice ?? inferConstraint(place, size, old, next), old, next)
  return {
    horizontal: mapAxis(constraints?.horizontal, box.x, box.width, from.width, to.width),
    vertical: mapAxis(constraints?.vertical, box.y, box.height, from.height, to.height),
  }
}

/** The factors by which a box grows. */
export function growthOf(
  proportions: Proportions,
  box: ItemTransform,
  { horizontal, vertical }: CanvasMapping,
  from: Size,
  to: Size,
): Growth {
  const factor = (size: number, { grow, add }: AxisMapping) =>
    size > 0 ? Math.max(1, size * grow + add) / size : 1
  const growth = { x: factor(box.width, horizontal), y: factor(box.height, vertical) }
  if (proportions === 'free') return growth
  const shared = sharedGrowth(proportions, box, growth, from, to)
  return { x: shared, y: shared }
}

/** What fills the canvas goes on filling it, and what lies in it still fits. */
function sharedGrowth(
  proportions: Proportions,
  box: ItemTransform,
  growth: Growth,
  from: Size,
  to: Size,
): number {
  const sharesOf = (canvas: Size) => [canvas.width / box.width, canvas.height / box.height]
  const fillsWidth = fillsAxis(box.x, box.width, from.width)
  const fillsHeight = fillsAxis(box.y, box.height, from.height)
  if (proportions === 'carrier') return fillsWidth || fillsHeight ? 1 : Math.min(1, growth.x, growth.y)
  if (fillsWidth && fillsHeight) return Math.max(...sharesOf(to)) / Math.max(...sharesOf(from))
  if (!fillsWidth && !fillsHeight) return Math.min(growth.x, growth.y)
  const filling = fillsWidth ? growth.x : growth.y
  return proportions === 'design' ? Math.min(filling, ...sharesOf(to)) : filling
}

export function mapBox(
  box: ItemTransform,
  { horizontal, vertical }: CanvasMapping,
  growth: Growth,
): ItemTransform {
  return {
    ...stretchBox(box, growth),
    x: box.x * horizontal.scale + horizontal.shift,
    y: box.y * vertical.scale + vertical.shift,
  }
}

export function stretchBox(box: ItemTransform, growth: Growth): ItemTransform {
  const { width, height, anchorX, anchorY } = box
  return {
    ...box,
    width: width * growth.x,
    height: height * growth.y,
    ...(anchorX !== undefined && { anchorX: anchorX * growth.x }),
    ...(anchorY !== undefined && { anchorY: anchorY * growth.y }),
  }
}

/** The same container when no key changes. */
export function mapKeyframes(
  keyframes: ItemKeyframes,
  { horizontal, vertical }: CanvasMapping,
  growth: Growth,
): ItemKeyframes {
  const place =
    ({ scale, shift }: AxisMapping) =>
    (value: number) =>
      value * scale + shift
  const size = (factor: number) => (value: number) => value * factor
  const maps = new Map([
    ['x', place(horizontal)],
    ['y', place(vertical)],
    ['width', size(growth.x)],
    ['height', size(growth.y)],
    ['anchorX', size(growth.x)],
    ['anchorY', size(growth.y)],
  ])
  const mapScalar = (lane: KeyframeLane): KeyframeLane => {
    const map = maps.get(lane.property)
    if (!map || lane.keyframes.length === 0) return lane
    return { ...lane, keyframes: lane.keyframes.map((key) => ({ ...key, value: map(Number(key.value)) })) }
  }
  const mapVector = (lane: VectorLane): VectorLane => {
    // The scale counts in percent of the size.
    if (lane.property === 'scale' || lane.keyframes.length === 0) return lane
    const [mapX, mapY] =
      lane.property === 'position' ? [place(horizontal), place(vertical)] : [size(growth.x), size(growth.y)]
    return {
      ...lane,
      keyframes: lane.keyframes.map((key) => ({
        ...key,
        value: { ...key.value, x: mapX(key.value.x), y: mapY(key.value.y) },
      })),
    }
  }
  const properties = keyframes.properties.map(mapScalar)
  const vectorProperties = keyframes.vectorProperties?.map(mapVector)
  const isSame =
    properties.every((lane, at) => lane === keyframes.properties[at]) &&
    (vectorProperties ?? []).every((lane, at) => lane === keyframes.vectorProperties?.[at])
  return isSame ? keyframes : { ...keyframes, properties, ...(vectorProperties && { vectorProperties }) }
}

/** The way back; an axis that is not named stays as it is. */
export function reversed(
  { horizontal, vertical }: CanvasMapping,
  growth: Growth,
  axes: { x: boolean; y: boolean },
): [CanvasMapping, Growth] {
  const back = ({ scale, shift }: AxisMapping, isMoved: boolean): AxisMapping =>
    isMoved ? { ...UNCHANGED, scale: 1 / scale, shift: -shift / scale } : UNCHANGED
  return [
    { horizontal: back(horizontal, axes.x), vertical: back(vertical, axes.y) },
    { x: axes.x ? 1 / growth.x : 1, y: axes.y ? 1 / growth.y : 1 },
  ]
}

/** For a layer whose keys stay in its own space. */
export function withoutMoving({ horizontal, vertical }: CanvasMapping): CanvasMapping {
  return {
    horizontal: { ...horizontal, scale: 1, shift: 0 },
    vertical: { ...vertical, scale: 1, shift: 0 },
  }
}

function mapAxisBy(choice: string, old: number, next: number): AxisMapping {
  const difference = next - old
  switch (choice) {
    case 'left':
    case 'top':
      return { ...UNCHANGED, shift: -difference / 2 }
    case 'right':
    case 'bottom':
      return { ...UNCHANGED, shift: difference / 2 }
    case 'stretch':
      return { ...UNCHANGED, add: difference }
    case 'scale':
      return { ...UNCHANGED, scale: next / old, grow: next / old }
    default:
      return UNCHANGED
  }
}

/**
 * Read off where the box lies: what fills the canvas goes on filling it, what lies at a side stays there. What would
 * not fit any more keeps its share of the canvas.
 */
function inferConstraint(place: number, size: number, canvas: number, next: number): string {
  if (fillsAxis(place, size, canvas)) return 'scale'
  if (size <= canvas && size > next) return 'scale'
  if (Math.abs(place) <= canvas * MIDDLE_SHARE) return 'center'
  return place < 0 ? 'left' : 'right'
}

export function fillsAxis(place: number, size: number, canvas: number): boolean {
  const start = place - size / 2 + canvas / 2
  return start <= FILLS_WITHIN && start + size >= canvas - FILLS_WITHIN
}
