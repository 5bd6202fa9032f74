/*
 * Computes the keys that make a layer follow a tracked subject. followKeys reads the tracked
 * frames, smooths their placements, finds the layer's pivot for each frame and, where asked,
 * measures corner pins against the resulting pose. changedFollowLanes then drops the lanes that
 * are stored already, and cornerPinFromKeys derives a static pin from the first keys. Nothing is
 * written to the document here. Pivots and placements count from the middle of the canvas, key
 * frames from the start of the item.
 */
import { safeAreaRect } from '@quobrix/agent-core/safe-areas'
import { type Point, pointOf, type Rect, type Size } from '@/base/geometry'
import { coversFrame, getItemIntrinsicSize } from '@/document/core/item-rules'
import type { LaneKeyframes } from '@/document/core/keyframes-store'
import type {
  Canvas,
  CornerPin,
  ItemKeyframes,
  ItemTransform,
  Keyframe,
  TimelineItem,
  TrackFollow,
  VectorKeyframe,
} from '@/document/records'
import { platformSafeArea } from '@/document/values/caption-box'
import { computeCroppedPlacement } from '@/document/values/crop'
import { textDefaults } from '@/document/values/text-spans'
import { boxMatrixOf, invert, placePoint, radians } from '../values/box-matrix'
import { fittedTransform } from '../values/fitted-transform'
import { laneIndexOf } from '../values/lane-index'
import {
  type FollowScene,
  hasSamples,
  placementOnCanvas,
  smoothPlacements,
  type TrackedFrame,
  type TrackPlacement,
  trackedFrames,
  trackedPieces,
} from './track-placements'

/** What a follow keys, in the lanes that it owns. */
export interface FollowLanes {
  /**
   * A lane that is absent is left alone: changedFollowLanes passes on nothing for it.
   */
  position?: VectorKeyframe[]
  layerScale?: Keyframe[]
  rotation?: Keyframe[]
  cornerPin?: ReadonlyMap<CornerPinProperty, Keyframe[]>
}

/** From the pivot of a layer. */
interface BoxEdges {
  left: number
  right: number
  top: number
  bottom: number
}

/** Of each property, the corner that it moves and the side of the picture from which it counts. */
export const CORNER_PIN_PROPERTIES = {
  cornerPinTopLeftX: ['topLeft', 'x', 'left'],
  cornerPinTopLeftY: ['topLeft', 'y', 'top'],
  cornerPinTopRightX: ['topRight', 'x', 'right'],
  cornerPinTopRightY: ['topRight', 'y', 'top'],
  cornerPinBottomRightX: ['bottomRight', 'x', 'right'],
  cornerPinBottomRightY: ['bottomRight', 'y', 'bottom'],
  cornerPinBottomLeftX: ['bottomLeft', 'x', 'left'],
  cornerPinBottomLeftY: ['bottomLeft', 'y', 'bottom'],
} as const

type CornerPinProperty = keyof typeof CORNER_PIN_PROPERTIES

/** In the order of a sample's corners. */
const CORNERS = ['topLeft', 'topRight', 'bottomRight', 'bottomLeft'] as const

/** Between a layer and the tracked box that it sits beside, of the canvas's height. */
const GAP = 0.02
/** Lines that a caption is taken to show. */
const CAPTION_LINES = 2

/** The keys that put a layer on its track; null when clip or track are gone. */
export function followKeys(item: TimelineItem, scene: FollowScene): FollowLanes | null {
  const follow = item.trackFollow
  // Null differs from the empty result further down: here no piece of the track has samples, there
  // the track exists but no tracked frame falls within the layer.
  if (!follow || !trackedPieces(follow, scene.items).some((clip) => hasSamples(clip, follow.trackId))) {
    return null
  }
  // What is averaged reaches beyond the layer, or a cut through it would show.
  const { smoothing = 0 } = follow
  const near = { from: item.from - smoothing, durationInFrames: item.durationInFrames + 2 * smoothing }
  const nearFrames = trackedFrames(follow, near, scene)
  // Works by position in nearFrames, and the placements are filtered with it too. So smoothFrames
  // has to return one placement for each near frame, in the same order, or frames and placements
  // would drift apart.
  const isShown = (at: number) => coversFrame(item, nearFrames[at]!.frame)
  const frames = nearFrames.filter((_, at) => isShown(at))
  // The layer has left the time of its subject, perhaps for a moment: its keys stay.
  if (frames.length === 0) return {}
  const placements = smoothFrames(nearFrames, smoothing).filter((_, at) => isShown(at))
  const base = fittedTransform(item, scene.canvas)
  const channels = new Set(follow.channels)
  const lanes = { position: [] as VectorKeyframe[], layerScale: [] as Keyframe[], rotation: [] as Keyframe[] }
  const poses: ItemTransform[] = []
  // Without a stored reference the first shown placement counts as unturned, so the layer starts
  // at its own rotation.
  const referenceRotation = follow.referenceRotation ?? placements[0]?.rotation ?? 0
  for (const [at, { frame }] of frames.entries()) {
    const placement = placements[at]!
    // Growth is relative to the width at reference: a subject 300 wide against a reference of 200
    // gives 1.5. A missing or zero width on either side leaves the layer at its size.
    const growth =
      channels.has('scale') && follow.referenceWidth && placement.sourceWidth
        ? placement.sourceWidth / follow.referenceWidth
        : 1
    const turn = channels.has('rotation') ? (placement.rotation ?? referenceRotation) - referenceRotation : 0
    const pivot = pivotFor(item, base, follow, placement, { growth, turn, canvas: scene.canvas })
    // The id depends on property and relative frame alone, so computing the follow again gives the
    // same ids.
    const key = <Value>(property: string, value: Value) => ({
      id: `follow-${property}-${frame - item.from}`,
      frame: frame - item.from,
      value,
      easing: 'linear' as const,
    })
    // The position lane holds the middle of the box, not the pivot. With width 400, anchorX 100
    // and the pivot at 50, x is 50 + 200 - 100 = 150; with a central anchor both are the same.
    const x = rounded(pivot.x + base.width / 2 - (base.anchorX ?? base.width / 2))
    const y = rounded(pivot.y + base.height / 2 - (base.anchorY ?? base.height / 2))
    const rotation = rounded(base.rotation + turn)
    lanes.position.push(key('position', { x, y }))
    lanes.layerScale.push(key('layerScale', rounded((base.layerScale ?? 1) * growth, 4)))
    lanes.rotation.push(key('rotation', rotation))
    // Corner pins are measured against this pose, so x and y change only if the position is keyed
    // as well. Rotation needs no such check, as turn is 0 without its channel.
    poses.push({ ...base, ...(channels.has('position') && { x, y }), rotation })
  }
  return {
    ...(channels.has('position') && { position: lanes.position }),
    ...(channels.has('scale') && { layerScale: lanes.layerScale }),
    ...(channels.has('rotation') && { rotation: lanes.rotation }),
    ...(channels.has('cornerPin') && { cornerPin: cornerPinKeys(item, poses, frames) }),
  }
}

/** The edges of the layer's box, those of the lines for captions. */
function followBox(
  item: TimelineItem,
  { width, height, anchorX = width / 2, anchorY = height / 2 }: ItemTransform,
  scale: number,
  canvas: Size,
): BoxEdges {
  // Edges are distances from the pivot, negative to the left and above. Width 400, anchorX 100 and
  // scale 1.5 give -150 and 450.
  if (item.type !== 'subtitle' || !item.captionPresentation) {
    return {
      left: -anchorX * scale,
      right: (width - anchorX) * scale,
      top: -anchorY * scale,
      bottom: (height - anchorY) * scale,
    }
  }
  const { position, canvasScale = 1 } = item.captionPresentation
  // 50 and 75 percent are where the box itself puts the lines.
  const centreX = (width / 2 - anchorX) * scale + (((position?.xPercent ?? 50) - 50) / 100) * canvas.width
  // The percentages shift the lines by a share of the canvas, not of the box: 80 percent on a
  // height of 1080 moves them 54 px down.
  const centreY = (height / 2 - anchorY) * scale + (((position?.yPercent ?? 75) - 75) / 100) * canvas.height
  const { fontSize = textDefaults.fontSize, lineHeight = textDefaults.lineHeight } = item
  const halfWidth = (width / 2) * scale * canvasScale
  const halfHeight = Math.min(height / 2, (CAPTION_LINES * fontSize * lineHeight) / 2) * scale * canvasScale
  return {
    left: centreX - halfWidth,
    right: centreX + halfWidth,
    top: centreY - halfHeight,
    bottom: centreY + halfHeight,
  }
}

/** The lanes that are not keyed so yet. */
export function changedFollowLanes(
  lanes: FollowLanes,
  keyframes: ItemKeyframes | undefined,
): LaneKeyframes[] {
  // Without stored keyframes there is no index, and each lane that has keys counts as changed.
  const index = keyframes && laneIndexOf(keyframes)
  const all: LaneKeyframes[] = [
    ...(lanes.position
      ? [{ kind: 'vector' as const, property: 'position' as const, keyframes: lanes.position }]
      : []),
    ...(['layerScale', 'rotation'] as const).flatMap((property) => {
      const keys = lanes[property]
      return keys ? [{ kind: 'scalar' as const, property, keyframes: keys }] : []
    }),
    ...[...(lanes.cornerPin ?? [])].map(([property, keys]) => ({
      kind: 'scalar' as const,
      property,
      keyframes: keys,
    })),
  ]
  return all.filter((lane) => {
    const stored =
      lane.kind === 'vector' ? index?.vectors.get(lane.property) : index?.lanes.get(lane.property)
    return !hasSameKeys(stored?.keyframes ?? [], lane.keyframes)
  })
}

/** The pin at the first tracked frame; nothing when the layer has it already. */
export function cornerPinFromKeys(lanes: FollowLanes, current: CornerPin | undefined): CornerPin | undefined {
  if (!lanes.cornerPin) return undefined
  const pin: CornerPin = {
    topLeft: { x: 0, y: 0 },
    topRight: { x: 0, y: 0 },
    bottomRight: { x: 0, y: 0 },
    bottomLeft: { x: 0, y: 0 },
    // Without a size of reference the offsets are px as they stand.
    referenceWidth: 0,
    referenceHeight: 0,
  }
  for (const [property, keys] of lanes.cornerPin) {
    const [corner, axis] = CORNER_PIN_PROPERTIES[property]
    // Only the first key of a lane counts; corners without a lane keep their offset of 0.
    pin[corner][axis] = Number(keys[0]?.value ?? 0)
  }
  // The reference sizes have to be 0 as well, since equal offsets under another reference size
  // would not mean the same pin.
  const isSame =
    current?.referenceWidth === 0 &&
    current.referenceHeight === 0 &&
    CORNERS.every((corner) => current[corner].x === pin[corner].x && current[corner].y === pin[corner].y)
  return isSame ? undefined : pin
}

/** Averages reach over tracked frames that stand side by side, never over a gap. */
function smoothFrames(frames: readonly TrackedFrame[], smoothing: number | undefined): TrackPlacement[] {
  const first = frames[0]?.frame ?? 0
  // Slots stand for frames, so gaps stay visible: frames 10, 11 and 14 fill slots 0, 1 and 4.
  // Array.from turns the holes into real undefined entries, which array methods would otherwise
  // skip, and the filter removes them after averaging.
  const byFrame: (TrackPlacement | undefined)[] = []
  for (const { frame, sample, toCanvas } of frames)
    byFrame[frame - first] = placementOnCanvas(sample, toCanvas)
  return smoothPlacements(Array.from(byFrame), smoothing).filter((placement) => placement !== undefined)
}

function pivotFor(
  item: TimelineItem,
  base: ItemTransform,
  { place, offset, keepInFrame }: TrackFollow,
  placement: TrackPlacement,
  { growth, turn, canvas }: { growth: number; turn: number; canvas: Canvas },
): Point {
  const box = followBox(item, base, growth, canvas)
  const beside = besideTrackedBox(place, box, placement, canvas.height * GAP)
  // The user's offset grows with the subject and then turns with it, so the layer keeps its place
  // relative to the subject. At a turn of 90 degrees a shift of 10 to the right becomes 10
  // downwards.
  const shift = { x: beside.x + offset.x * growth, y: beside.y + offset.y * growth }
  const cos = Math.cos(radians(turn))
  const sin = Math.sin(radians(turn))
  const pivot = {
    x: placement.x + shift.x * cos - shift.y * sin,
    y: placement.y + shift.x * sin + shift.y * cos,
  }
  if (!keepInFrame) return pivot
  const { left, top, ...size } =
    item.type === 'subtitle' ? platformSafeArea(canvas.width, canvas.height) : safeAreaRect('title', canvas)
  // Clamping comes last, on the finished pivot, so neither offset nor turn can push the box out
  // again. The box is taken unturned.
  return keepInside(pivot, box, { x: left, y: top, ...size }, canvas)
}

function besideTrackedBox(
  place: TrackFollow['place'],
  box: BoxEdges,
  { boxWidth, boxHeight }: TrackPlacement,
  gap: number,
): Point {
  // Cancels an anchor that is off centre, so that the middle of the box, not its pivot, lines up
  // with the subject.
  const centred = { x: -(box.left + box.right) / 2, y: -(box.top + box.bottom) / 2 }
  switch (place) {
    case 'above':
      // On a canvas 1080 high the gap is 21.6. With a tracked box 200 high and a bottom edge of 50
      // the pivot goes to -171.6, which leaves the layer's bottom 21.6 above the subject.
      return { x: centred.x, y: -boxHeight / 2 - gap - box.bottom }
    case 'below':
      return { x: centred.x, y: boxHeight / 2 + gap - box.top }
    case 'left':
      return { x: -boxWidth / 2 - gap - box.right, y: centred.y }
    case 'right':
      return { x: boxWidth / 2 + gap - box.left, y: centred.y }
    default:
      return { x: 0, y: 0 }
  }
}

/** A box that is too large for the area is centred in it. */
function keepInside(pivot: Point, box: BoxEdges, area: Rect, canvas: Size): Point {
  // Least and most are the pivots at which the box touches either side of the area. With an area
  // from -768, 1536 long, and edges at -100 and 100 they are -668 and 668. Edges at -1000 and 1000
  // give 232 and -232, so the box is centred at 0.
  const hold = (at: number, low: number, high: number, start: number, length: number) => {
    const least = start - low
    const most = start + length - high
    return least > most ? (least + most) / 2 : Math.min(most, Math.max(least, at))
  }
  // The area counts from the corner of the canvas and the pivot from its middle, hence half the
  // canvas comes off.
  return {
    x: hold(pivot.x, box.left, box.right, area.x - canvas.width / 2, area.width),
    y: hold(pivot.y, box.top, box.bottom, area.y - canvas.height / 2, area.height),
  }
}

function cornerPinKeys(
  item: TimelineItem,
  poses: readonly ItemTransform[],
  frames: readonly TrackedFrame[],
): Map<CornerPinProperty, Keyframe[]> {
  const { width, height } = poses[0] ?? { width: 1, height: 1 }
  const source = getItemIntrinsicSize(item) ?? { width, height }
  // Pins count from the visible picture, which can be smaller than the box after fitting and
  // cropping.
  const { cropViewportRect: picture } = computeCroppedPlacement(
    source.width,
    source.height,
    width,
    height,
    item.crop,
  )
  const edges = {
    left: picture.x,
    right: picture.x + picture.width,
    top: picture.y,
    bottom: picture.y + picture.height,
  }
  const lanes = new Map<CornerPinProperty, Keyframe[]>()
  for (const [at, { frame, sample, toCanvas }] of frames.entries()) {
    // The pins come on top of where the follow has put the layer.
    const toBox = invert(boxMatrixOf(poses[at]!))
    // A frame without corners, or a pose that cannot be inverted, gets no pin keys; the lanes run
    // on between its neighbours.
    if (!sample.corners || !toBox) continue
    const corners = sample.corners.map((corner) => {
      // Takes a corner from the source to the canvas and on into the box, where the middle is 0
      // and the sides are at -0.5 and 0.5. Adding 0.5 makes it px from the top left: 0.25 in a
      // width of 400 is 300.
      const unit = placePoint(toBox, placePoint(toCanvas, pointOf(corner)))
      return { x: (unit.x + 0.5) * width, y: (unit.y + 0.5) * height }
    })
    for (const property of Object.keys(CORNER_PIN_PROPERTIES) as CornerPinProperty[]) {
      const [corner, axis, side] = CORNER_PIN_PROPERTIES[property]
      const place = corners[CORNERS.indexOf(corner)]!
      // A lane enters the map along with its first key, so no lane in it is empty.
      const keys = lanes.get(property) ?? []
      lanes.set(property, keys)
      keys.push({
        id: `follow-${property}-${frame - item.from}`,
        frame: frame - item.from,
        value: rounded(place[axis] - edges[side]),
        easing: 'linear',
      })
    }
  }
  return lanes
}

type AnyValue = LaneKeyframes['keyframes'][number]['value']

/**
 * Compares frames and values in order; ids and easings do not count, so a lane that differs only
 * in those is not written again.
 */
function hasSameKeys(stored: LaneKeyframes['keyframes'], next: LaneKeyframes['keyframes']): boolean {
  const isSameValue = (a: AnyValue, b: AnyValue) =>
    typeof a === 'object' && typeof b === 'object' ? a.x === b.x && a.y === b.y : a === b
  return (
    stored.length === next.length &&
    stored.every((key, at) => key.frame === next[at]!.frame && isSameValue(key.value, next[at]!.value))
  )
}

/**
 * Rounding also steadies the comparison in hasSameKeys, which is exact: tiny differences in the
 * arithmetic mostly vanish before it. Scale takes 4 digits as its steps are far smaller than a px.
 */
function rounded(value: number, digits = 2): number {
  return Number(value.toFixed(digits))
}
