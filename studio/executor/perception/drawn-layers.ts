/*
 * Works out which layers are drawn at a frame and where they land on the main canvas.
 * `drawnLayersAt` takes the layers that cover the frame from a cached drawing order, evaluates
 * them, and unfolds each compound clip whose composition is found, as deep as the nesting goes. On
 * the way down a `Placement` carries corners, opacity, depth and time offset, so nested layers
 * come out in main-canvas terms. Drawing orders and composition views are cached by object
 * identity, so an edit shows only through new objects, not through changes made in place.
 */
import type { ResolvedTransform } from '@/animation/records'
import { itemSourceFrameAt } from '@/animation/values/source-time'
import { distanceBetween, type Point, type Quad, type Size } from '@/base/geometry'
import { applyCompositionControlValues } from '@/document/compositions/control-values'
import { patchItem } from '@/document/core/item-patch'
import { coversFrame, enclosingGroup, itemEnd } from '@/document/core/item-rules'
import { matteSourceIds, trackMatteSourceOf } from '@/document/core/matte-sources'
import { visibleTracks } from '@/document/core/tracks'
import type { Composition, ItemKeyframes, TimelineItem } from '@/document/records'
import { layerQuad } from '@/render/frame/layer-bounds'
import type { ReviewTimeline } from '../records'
import { evaluateFrame, type FrameEvaluation } from './frame-evaluation'
import { placeIn3D } from './layers-3d'

/** One layer that is drawn at a frame, wherever it lies. */
export interface DrawnLayer {
  /** In timeline frames. */
  item: TimelineItem
  /** The frame of the layer itself, from its start. */
  relativeFrame: number
  /** On the main canvas. */
  transform: ResolvedTransform
  /**
   * Corners on the main canvas, in the order top left, top right, bottom right, bottom left.
   */
  quad: Quad
  keyframes?: ItemKeyframes
  matte?: { item: TimelineItem; keyframes?: ItemKeyframes }
  /** A larger value is drawn in front; nested layers lie between whole numbers. */
  z: number
  /**
   * Absent for a layer that lies directly on the timeline.
   */
  nested?: {
    /** The compound clips from the timeline inward. */
    path: string[]
    /** The composition's name. */
    scope: string
    /** A compound clip around it is animated. */
    carried: boolean
  }
  /** Of a 3D layer. */
  projected?: { behindCamera: boolean; nearClipped: boolean }
}

/** Where the layers of a composition come to lie on the main canvas. */
interface Placement {
  /**
   * The clips around the one being unfolded; its own id is added once its layers are read.
   */
  path: string[]
  /** The timeline frame of its frame 0. */
  offset: number
  quad: Quad
  opacity: number
  z: number
  /** The depth that its layers share. */
  span: number
  carried: boolean
  /**
   * Ids of the compositions being unfolded around this one, which stops a loop.
   */
  open: readonly string[]
}

/**
 * Compared with the product of all opacities on the way: a layer at 0.1 in a clip at 0.05 comes to
 * 0.005 and is dropped.
 */
const MIN_OPACITY = 0.01

const OUTERMOST = { path: [], offset: 0, carried: false, open: [] }

/** The layers of a frame, the bottom one first; compound clips give way to the layers inside them. */
export function drawnLayersAt(view: ReviewTimeline, frame: number): DrawnLayer[] {
  const evaluation = evaluateFrame(view, frame)
  const { canvas } = evaluation
  return shownLayers(view, frame).flatMap((item, index): DrawnLayer[] => {
    const transform = evaluation.transformOf(item)
    // A layer at 0.8 in a group at 0.5 that is drawn as one comes to 0.4.
    const opacity = transform.opacity * groupOpacity(item, evaluation)
    if (opacity <= MIN_OPACITY) return []
    const place = placeIn3D(item, view, frame)
    const keyframes = evaluation.keyframesOf(item.id)
    const layer: DrawnLayer = {
      item,
      transform: { ...transform, opacity },
      z: index + 1,
      keyframes,
      relativeFrame: frame - item.from,
      quad: place?.quad ?? layerQuad(item, transform, canvas),
      ...matteOf(item, view.items, evaluation),
      ...(place && { projected: place.projected }),
    }
    const composition = compositionOf(item, view)
    // A compound clip whose composition can't be found stays in the list as a layer of its own.
    if (!composition) return [layer]
    // A span of 1 keeps everything inside the clip below the next layer: with z 3, its contents
    // lie between 3 and 4.
    const placement = { ...OUTERMOST, quad: layer.quad, opacity, z: layer.z, span: 1 }
    return flattenNestedEntries(item, keyframes, composition, placement, view, frame, canvas)
  })
}

/** A point of a box that has these corners on the canvas. */
export function placeInQuad({ x, y }: Point, { width, height }: Size, [origin, right, , down]: Quad): Point {
  // The point is measured as shares of the width and height, then walked along the top and left
  // edges. In a 100 by 100 box, (25, 50) lands a quarter along the top edge plus half of the left
  // one. The bottom right corner isn't read.
  const [across, along] = [x / width, y / height]
  return {
    x: origin.x + (right.x - origin.x) * across + (down.x - origin.x) * along,
    y: origin.y + (right.y - origin.y) * across + (down.y - origin.y) * along,
  }
}

/** A layer whose corners are known as a transform on the canvas. */
function quadToTransform(
  [topLeft, topRight, bottomRight, bottomLeft]: Quad,
  transform: ResolvedTransform,
  canvas: Size,
  opacity: number,
): ResolvedTransform {
  // Lengths are taken from the corners, so the scale of all outer clips is already in them.
  const width = distanceBetween(topLeft, topRight)
  const height = distanceBetween(topLeft, bottomLeft)
  // A layer without width or height would divide by zero, so its scale counts as 1.
  const scaleX = transform.width === 0 ? 1 : width / transform.width
  const scaleY = transform.height === 0 ? 1 : height / transform.height
  // One number for values that have no direction, such as the corner radius: 2 across and 0.5 down
  // give 1.
  const scale = Math.sqrt(scaleX * scaleY)
  const { cornerRadius, layerScale = 1, contentScaleX = 1, contentScaleY = 1 } = transform
  // The position is the middle of the diagonal, measured from the canvas centre. Skew becomes 0
  // because width, height and rotation are read anew from the corners.
  return {
    ...transform,
    x: (topLeft.x + bottomRight.x) / 2 - canvas.width / 2,
    y: (topLeft.y + bottomRight.y) / 2 - canvas.height / 2,
    width,
    height,
    anchorX: width / 2,
    anchorY: height / 2,
    opacity,
    skew: 0,
    skewAxis: 0,
    rotation: (Math.atan2(topRight.y - topLeft.y, topRight.x - topLeft.x) * 180) / Math.PI,
    ...(cornerRadius !== undefined && { cornerRadius: cornerRadius * scale }),
    layerScale: layerScale * scale,
    contentScaleX: contentScaleX * scaleX,
    contentScaleY: contentScaleY * scaleY,
  }
}

/** The layers that a compound clip shows; `outer` is the clip's own place, and the way to it. */
function flattenNestedEntries(
  clip: TimelineItem,
  clipKeyframes: ItemKeyframes | undefined,
  composition: Composition,
  outer: Placement,
  outerView: ReviewTimeline,
  outerFrame: number,
  main: Size,
): DrawnLayer[] {
  // A composition that contains itself, directly or through others, ends here; without this the
  // calls would never stop.
  if (outer.open.includes(composition.id)) return []
  const view = viewOfComposition(clip, composition, outerView)
  const { fps } = composition
  const localFrame = itemSourceFrameAt(clip, outerFrame, outerView.fps, fps, undefined, clipKeyframes)
  const evaluation = evaluateFrame(view, localFrame)
  const path = [...outer.path, clip.id]
  // Frame 0 of the composition in main timeline frames. A clip from 30 with a source start of 10
  // gives 20, so an inner layer from 15 is listed at 35.
  const offset = outer.offset + clip.from - (clip.sourceStart ?? 0)
  const carried = outer.carried || isAnimated(clipKeyframes)
  // Divided by one more than the number of items, so the last layer stays below the end of the
  // outer span. Three items in a clip at z 2 get 2.25, 2.5 and 2.75.
  const span = outer.span / (Math.max(1, view.items.length) + 1)

  return shownLayers(view, localFrame).flatMap((item, index): DrawnLayer[] => {
    const transform = evaluation.transformOf(item)
    const opacity = outer.opacity * transform.opacity * groupOpacity(item, evaluation)
    if (opacity <= MIN_OPACITY) return []
    // First the corners on the composition's own canvas, then that canvas laid onto the corners of
    // the clip.
    const quad = mapQuad(layerQuad(item, transform, evaluation.canvas), evaluation.canvas, outer.quad)
    const z = outer.z + (index + 1) * span
    const keyframes = evaluation.keyframesOf(item.id)
    const nested = compositionOf(item, view)
    if (nested) {
      // Added for this branch only, so two clips side by side can show the same composition and
      // both are unfolded.
      const open = [...outer.open, composition.id]
      const placement = { path, offset, quad, opacity, z, span, carried, open }
      return flattenNestedEntries(item, keyframes, nested, placement, view, localFrame, main)
    }
    // A 3D layer inside a composition gives no entry; `placeIn3D` is asked only for layers
    // directly on the timeline. Nested compound clips have returned before this test.
    if (item.threeD) return []
    // Shifts only the listed copy into timeline frames. `relativeFrame` must be taken from the
    // unshifted item, since `localFrame` counts in the composition's time.
    const placed = (layer: TimelineItem) => patchItem(layer, { from: offset + layer.from })
    const { matte } = matteOf(item, view.items, evaluation)
    return [
      {
        item: placed(item),
        relativeFrame: localFrame - item.from,
        keyframes,
        quad,
        z,
        transform: quadToTransform(quad, transform, main, opacity),
        ...(matte && { matte: { ...matte, item: placed(matte.item) } }),
        nested: { path, scope: composition.name, carried },
      },
    ]
  })
}

/** The layers that show in each stretch of a timeline, in drawing order. */
interface DrawingOrder {
  stretchFrames: number
  stretches: TimelineItem[][]
}

/**
 * The most stretches a timeline is cut into. An end of 1000 gives stretches of 4 frames, 250 of
 * them.
 */
const STRETCHES = 256

const drawingOrders = new WeakMap<ReviewTimeline, DrawingOrder>()

/** What draws by itself at a frame, in drawing order. */
export function shownLayers(view: ReviewTimeline, frame: number): TimelineItem[] {
  const order = drawingOrders.get(view) ?? readDrawingOrder(view)
  drawingOrders.set(view, order)
  // A frame before 0 or past the last stretch finds no entry and gives an empty list.
  const near = order.stretches[Math.floor(frame / order.stretchFrames)] ?? []
  // A stretch also holds layers that touch only part of it, so the exact frame must still be
  // checked.
  return near.filter((item) => coversFrame(item, frame))
}

function readDrawingOrder(view: ReviewTimeline): DrawingOrder {
  const items = inDrawingOrder(view)
  // Starting from 1 keeps the stretch length above 0 on an empty timeline.
  const end = items.reduce((latest, item) => Math.max(latest, itemEnd(item)), 1)
  const stretchFrames = Math.ceil(end / STRETCHES)
  const stretches = Array.from({ length: Math.ceil(end / stretchFrames) }, (): TimelineItem[] => [])
  for (const item of items) {
    const last = Math.ceil(itemEnd(item) / stretchFrames)
    // A layer goes into each stretch it touches. With stretches of 4, one from 10 with its end at
    // 21 goes into numbers 2 to 5. Pushing in drawing order keeps that order within each stretch.
    for (let at = Math.max(0, Math.floor(item.from / stretchFrames)); at < last; at++)
      stretches[at]!.push(item)
  }
  return { stretchFrames, stretches }
}

function inDrawingOrder({ tracks, items }: ReviewTimeline): TimelineItem[] {
  // A layer that serves as a matte source isn't drawn by itself; it comes along in the `matte` of
  // the layer that uses it.
  const consumed = matteSourceIds(items)
  const drawn = items.filter((item) => !item.hidden && hasPicture(item) && !consumed.has(item.id))
  // Tracks with a higher `order` come first and so lie behind; within a track the order of the
  // items stands.
  return visibleTracks(tracks)
    .filter((track) => !track.guide)
    .toSorted((a, b) => b.order - a.order)
    .flatMap(({ id }) => drawn.filter(({ trackId }) => trackId === id))
}

export function hasPicture({ type, isMask, groupStyle }: TimelineItem): boolean {
  // A controller has a picture only when its group style gives it a fill or a stroke colour.
  if (type === 'controller') return Boolean(groupStyle?.fillColor || groupStyle?.strokeColor)
  return !isMask && !['audio', 'adjustment', 'camera', 'light'].includes(type)
}

/** A group that is drawn as one fades with all that is in it. */
function groupOpacity(item: TimelineItem, evaluation: FrameEvaluation): number {
  const { itemById, transformOf } = evaluation
  // Groups that aren't drawn as one are passed over, and the search goes on from each group found,
  // so 0.5 within 0.5 gives 0.25.
  const group = enclosingGroup(item, itemById, ({ groupStyle }) => groupStyle?.compositeAsOne === true)
  return group ? transformOf(group).opacity * groupOpacity(group, evaluation) : 1
}

function matteOf(
  item: TimelineItem,
  items: readonly TimelineItem[],
  { keyframesOf }: FrameEvaluation,
): Pick<DrawnLayer, 'matte'> {
  const source = trackMatteSourceOf(item, items)
  // The empty object lets callers spread the result without adding a `matte` key.
  return source ? { matte: { item: source, keyframes: keyframesOf(source.id) } } : {}
}

function compositionOf(item: TimelineItem, { compositionById }: ReviewTimeline): Composition | undefined {
  return item.type === 'composition' ? compositionById.get(item.compositionId) : undefined
}

const compositionViews = new WeakMap<ReviewTimeline['compositionById'], Map<Composition, ReviewTimeline>>()

/** With the texts and colours that the compound clip sets for itself. */
export function viewOfComposition(
  { compositionControlOverrides }: Pick<TimelineItem, 'compositionControlOverrides'>,
  composition: Composition,
  { compositionById, textParentScale, width: outerWidth, height: outerHeight }: ReviewTimeline,
): ReviewTimeline {
  const known = compositionViews.get(compositionById) ?? new Map<Composition, ReviewTimeline>()
  compositionViews.set(compositionById, known)
  const { items: stored, tracks, keyframes = [], transitions = [], fps, compositionControls } = composition
  // The same view object is handed out again for a composition, because the drawing order and
  // frame caches are keyed by it.
  const shared = known.get(composition) ?? {
    items: stored,
    tracks,
    keyframes,
    transitions,
    fps,
    textParentScale,
    compositionById,
    startFrame: composition.startFrame,
    width: composition.width || outerWidth,
    height: composition.height || outerHeight,
  }
  known.set(composition, shared)
  const controls = compositionControls?.controls ?? []
  const items = applyCompositionControlValues(shared.items, controls, compositionControlOverrides)
  // Only a clip whose own values change the items gets a view of its own, made anew at each call.
  return items === shared.items ? shared : { ...shared, items }
}

function mapQuad([a, b, c, d]: Quad, size: Size, outer: Quad): Quad {
  const place = (corner: Point) => placeInQuad(corner, size, outer)
  return [place(a), place(b), place(c), place(d)]
}

function isAnimated(keyframes: ItemKeyframes | undefined): boolean {
  if (!keyframes) return false
  const { properties, vectorProperties = [], behaviours = [], expressions = [] } = keyframes
  const lanes = [...properties, ...vectorProperties]
  // A single keyframe holds one value and moves nothing, so a lane needs two; one behaviour or
  // expression is enough.
  return lanes.some((lane) => lane.keyframes.length > 1) || behaviours.length > 0 || expressions.length > 0
}
