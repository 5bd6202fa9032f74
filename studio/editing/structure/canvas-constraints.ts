import type { Size } from '@/base/geometry'
import type {
  Constraints,
  ItemKeyframes,
  ItemTransform,
  ItemType,
  KeyframeLane,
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

const UNCHANGED: AxisMapping = { scale: 1, shift: 0, grow: 1, add: 0 }
/** px by which a box may miss the edges and still fill the canvas. */
const FILLS_WITHIN = 2
/** The share of the canvas on both sides of its middle that counts as the middle. */
const MIDDLE_SHARE = 1 / 8

/** Pictures that would be distorted. */
const KEEPS_ASPECT: ReadonlySet<ItemType> = new Set([
  'video',
  'image',
  'composition',
  'graphic',
  'lottie',
  'model',
])

/** A layer that carries others keeps its size, which they would take on. */
export function canvasMappingOf(
  constraints: Constraints | undefined,
  box: ItemTransform,
  carriesOthers: boolean,
  from: Size,
  to: Size,
): CanvasMapping {
  const mapAxis = (choice: string | undefined, place: number, size: number, old: number, next: number) => {
    const mapping = mapAxisBy(choice ?? inferConstraint(place, size, old, next), old, next)
    return carriesOthers ? { ...mapping, grow: 1, add: 0 } : mapping
  }
  return {
    horizontal: mapAxis(constraints?.horizontal, box.x, box.width, from.width, to.width),
    vertical: mapAxis(constraints?.vertical, box.y, box.height, from.height, to.height),
  }
}

/** The factors by which a box grows. */
export function growthOf(
  type: ItemType,
  { width, height }: Size,
  { horizontal, vertical }: CanvasMapping,
): { x: number; y: number } {
  const factor = (size: number, { grow, add }: AxisMapping) =>
    size > 0 ? Math.max(1, size * grow + add) / size : 1
  const growth = { x: factor(width, horizontal), y: factor(height, vertical) }
  if (!KEEPS_ASPECT.has(type)) return growth
  const largest = Math.max(growth.x, growth.y)
  return { x: largest, y: largest }
}

export function mapBox(
  box: ItemTransform,
  { horizontal, vertical }: CanvasMapping,
  growth: { x: number; y: number },
): ItemTransform {
  return {
    ...growBox(box, growth),
    x: box.x * horizontal.scale + horizontal.shift,
    y: box.y * vertical.scale + vertical.shift,
  }
}

export function growBox(box: ItemTransform, growth: { x: number; y: number }): ItemTransform {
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
  growth: { x: number; y: number },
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
  const start = place - size / 2 + canvas / 2
  if (start <= FILLS_WITHIN && start + size >= canvas - FILLS_WITHIN) return 'scale'
  if (size <= canvas && size > next) return 'scale'
  if (Math.abs(place) <= canvas * MIDDLE_SHARE) return 'center'
  return place < 0 ? 'left' : 'right'
}
