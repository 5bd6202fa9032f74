/*
 * Turns presses, arrow keys and the distribute command into new places for layers, and leaves
 * showing and storing them to LayerDrag. A pointer gesture opens a drag, notes where the press
 * lies on the canvas, and from then on works out places from the starting ones, so rounding and
 * earlier moves don't add up. Layers carried by a dragged parent are left out beforehand, except
 * where only one layer is dragged. Distribution runs in parts, with all layers measured before the
 * first one is stored.
 */
import { parentIdsOf } from '@/animation/drivers/dependencies'
import type { Point, Rect } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { runInTurn } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { type LayerBounds, layerCanvasBounds, type SnapLine } from '@/editing/interaction/layer-snapping'
import { moveBox, resizeBox, turnBox } from './box-drags'
import { distributeEvenly } from './distribute-evenly'
import { startFrameThrottledDrag } from './drag-sessions'
import { groupScaleStateOf, scaleItemGroup } from './group-scale'
import { LayerDrag } from './layer-drag'
import { type CompassSide, clientToCanvasPoint, type OverlayView, overlayViewScale } from './overlay-mapping'
import { moveBlockOf } from './shown-items'
import { openSnappedMove } from './snapped-move'

/** The overlay that a drag runs over. */
export interface GizmoStage {
  overlay: HTMLElement
  view: OverlayView
  /** Of the timeline, on the screen now. */
  frame: number
  /** All layers with a box; those that stay hold the dragged ones. */
  items: readonly TimelineItem[]
  transforms: ReadonlyMap<string, ItemTransform>
  showSnapLines(lines: readonly SnapLine[]): void
}

/** Bounds on it count from the middle of the real one, as places do. */
const CENTRED = { width: 0, height: 0 }

/** The first layer snaps to lines, the others keep their distance. Shift keeps the way straight, control lets go. */
export function beginLayerMove(press: PointerEvent, items: readonly TimelineItem[], stage: GizmoStage): void {
  const { view, overlay, showSnapLines } = stage
  // A child would otherwise go twice as far: once with its parent and once by itself.
  const moved = withoutCarried(items)
  const [leader] = moved
  const drag = new LayerDrag(moved, stage.frame, 'translate')
  const start = leader && drag.starts.get(leader.id)
  // The drag has already set the active gizmo when it was made, so it is cancelled here rather
  // than just dropped.
  if (!start) {
    drag.cancel()
    return
  }
  const from = clientToCanvasPoint(press.clientX, press.clientY, view)
  const scale = overlayViewScale(view)
  // Takes all the pressed items, not just the moved ones, so that layers carried along aren't
  // offered as something to snap to.
  const others = boundsOfOthers(stage, items)
  const wayTo = openSnappedMove({ start, strokeWidth: strokeWidthOf(leader), view, others, showSnapLines })
  // Looked up once at the press. The ids are escaped because they stand inside an attribute
  // selector.
  const elements = moved.flatMap(({ id }) => [
    ...overlay.querySelectorAll<HTMLElement>(`[data-item-id="${CSS.escape(id)}"]`),
  ])
  const leave = () => {
    for (const element of elements) element.style.translate = ''
    showSnapLines([])
  }
  startFrameThrottledDrag(press, view, {
    move(point, keys) {
      // The way counts from the press, and the snapped result goes to every moved layer alike,
      // which keeps their distances.
      const way = wayTo(wayBetween(from, point), keys)
      drag.show(
        new Map(
          Array.from(drag.starts, ([id, place]) => [
            id,
            { ...place, x: place.x + way.x, y: place.y + way.y },
          ]),
        ),
      )
      // The way is in px of the canvas, the style in px of the screen: 20 at a scale of 0.5 shifts
      // the frame by 10px.
      for (const element of elements) element.style.translate = `${way.x * scale}px ${way.y * scale}px`
    },
    commit() {
      drag.commit()
      // The shift of the overlay elements goes after the commit; left in place, it would add to
      // the position they are next drawn at.
      leave()
    },
    cancel() {
      drag.cancel()
      leave()
    },
  })
}

/** By an arrow key, as one undo step. */
export function nudgeLayers(items: readonly TimelineItem[], way: Point, frame: number): void {
  // Opened, shown once and committed without a pause, so the arrow key takes the same path as a
  // pointer drag, keyframes included.
  const drag = new LayerDrag(withoutCarried(items), frame, 'translate')
  drag.show(new Map(Array.from(drag.starts, ([id, place]) => [id, moveBox(place, way, false)])))
  drag.commit()
}

/** With equal gaps between them, as one undo step; keyed places are keyed at the frame. */
export function distributeLayers(
  items: readonly TimelineItem[],
  axis: 'x' | 'y',
  frame: number,
): Promise<void> {
  const details = { count: items.length, operation: 'move' }
  // Carried layers are sorted out inside the callback, so parents are looked up when the work
  // runs. The count in the details still includes them.
  return runInTurn('UPDATE_TRANSFORMS', () => distributeInParts(withoutCarried(items), axis, frame), details)
}

/** Where a text stands only its layout tells, which takes a moment for thousands. */
const LAYERS_AT_ONCE = 100

/**
 * Hands back control after each part: 250 layers are opened as 100, 100 and 50. The second round
 * moves and commits them in the same parts.
 */
function* distributeInParts(
  items: readonly TimelineItem[],
  axis: 'x' | 'y',
  frame: number,
): Generator<void, void> {
  const drags: LayerDrag[] = []
  for (let at = 0; at < items.length; at += LAYERS_AT_ONCE) {
    drags.push(new LayerDrag(items.slice(at, at + LAYERS_AT_ONCE), frame, 'translate'))
    yield
  }
  // Needs the starts of all parts, since even gaps can only be worked out over the whole set.
  // Nothing has been committed yet at this point.
  const boxes = drags.flatMap(({ starts }) =>
    Array.from(starts, ([id, place]) => {
      // Distribution goes by the bounds on the canvas, which for a turned layer differ from its
      // own width and height.
      const { left, right, top, bottom, centerX: x, centerY: y } = layerCanvasBounds(place, CENTRED)
      return { id, x, y, width: right - left, height: bottom - top }
    }),
  )
  const centres = distributeEvenly(boxes, axis)
  // Kept as a way rather than a target, because the middle of the bounds needn't be the place of
  // the layer. A middle going from 40 to 55 gives 15, so a place at 10 goes to 25. A box without a
  // new middle gets 0.
  const ways = new Map(boxes.map((box) => [box.id, (centres.get(box.id) ?? box[axis]) - box[axis]]))
  for (const drag of drags) {
    drag.show(
      new Map(
        Array.from(drag.starts).flatMap(([id, place]) => {
          const way = ways.get(id)
          // A layer with a way of 0 is never shown, so commit passes over it and writes nothing
          // for it.
          return way ? [[id, { ...place, [axis]: place[axis] + way }] as const] : []
        }),
      ),
    )
    drag.commit()
    yield
  }
}

/** Shift turns the layer's habit round to keep its shape, alt keeps its middle in place. */
export function beginLayerResize(
  press: PointerEvent,
  item: TimelineItem,
  side: CompassSide,
  stage: GizmoStage,
): void {
  const isCorner = side.length === 2
  const isText = item.type === 'text'
  // Compared with shift below: a layer that keeps its shape stretches freely with shift held, and
  // one that doesn't keeps it then. Text ignores shift and keeps its shape regardless.
  const keepsShape = keepsShapeByHabit(item)
  dragOne(press, item, 'scale', stage, (start, from, point, { shiftKey, altKey }) => ({
    place: resizeBox(start, side, wayBetween(from, point), {
      keepsShape: isText || keepsShape !== shiftKey,
      fromCentre: altKey,
    }),
    scalesText: isText && isCorner,
  }))
}

/** Shift turns in steps. */
export function beginLayerTurn(press: PointerEvent, item: TimelineItem, stage: GizmoStage): void {
  dragOne(press, item, 'rotate', stage, (start, from, point, { shiftKey }) => ({
    place: turnBox(start, from, point, stage.view.projectSize, shiftKey),
  }))
}

/** All layers that can be moved, about the middle of their common box. */
export function beginGroupScale(
  press: PointerEvent,
  items: readonly TimelineItem[],
  group: Rect,
  stage: GizmoStage,
): void {
  const { view } = stage
  const { width, height } = view.projectSize
  // Done before carried layers are left out, so a free child of a blocked parent is still scaled
  // by itself.
  const free = items.filter((item) => moveBlockOf(item) === undefined)
  // Returns before a drag is opened, so there is no preview state to take back.
  if (free.length === 0) return
  const drag = new LayerDrag(withoutCarried(free), stage.frame, 'scale')
  const centre = { x: group.x + group.width / 2, y: group.y + group.height / 2 }
  const state = groupScaleStateOf(drag.starts, centre, view.projectSize)
  const distance = (point: Point) => Math.hypot(point.x - centre.x, point.y - centre.y)
  const from = distance(clientToCanvasPoint(press.clientX, press.clientY, view))
  startFrameThrottledDrag(press, view, {
    move(point) {
      // The factor is the pointer's distance from the middle over that of the press: 150 over 100
      // gives 1.5. The lower bound of 1 keeps a press right on the middle from dividing by zero.
      const factor = distance(point) / Math.max(1, from)
      // The same factor serves both axes, so the group keeps its proportions.
      drag.show(scaleItemGroup(state, factor, factor, width, height), { scalesText: true })
    },
    commit: () => drag.commit(),
    cancel: () => drag.cancel(),
  })
}

/** Where several layers lie together, px of the canvas. */
export function groupBoxOf(transforms: readonly ItemTransform[], { projectSize }: OverlayView): Rect {
  // Needs at least one transform, as the smallest of no numbers is Infinity. Bounds from 10 to 50
  // and from 30 to 90 give an x of 10 and a width of 80.
  const bounds = transforms.map((transform) => layerCanvasBounds(transform, projectSize))
  const x = Math.min(...bounds.map(({ left }) => left))
  const y = Math.min(...bounds.map(({ top }) => top))
  return {
    x,
    y,
    width: Math.max(...bounds.map(({ right }) => right)) - x,
    height: Math.max(...bounds.map(({ bottom }) => bottom)) - y,
  }
}

/**
 * Gets the starting place each time, so the result depends only on the pointer and the keys held
 * now; letting go of a key undoes its effect at the next move.
 */
type PlaceAt = (
  start: ItemTransform,
  from: Point,
  point: Point,
  keys: { shiftKey: boolean; altKey: boolean },
) => { place: ItemTransform; scalesText?: boolean }

function dragOne(
  press: PointerEvent,
  item: TimelineItem,
  mode: 'scale' | 'rotate',
  { view, frame }: GizmoStage,
  placeAt: PlaceAt,
): void {
  const drag = new LayerDrag([item], frame, mode)
  const start = lookUp(drag.starts, item.id)
  const from = clientToCanvasPoint(press.clientX, press.clientY, view)
  startFrameThrottledDrag(press, view, {
    move(point, keys) {
      const { place, scalesText } = placeAt(start, from, point, keys)
      drag.show(new Map([[item.id, place]]), { scalesText })
    },
    commit: () => drag.commit(),
    cancel: () => drag.cancel(),
  })
}

/** A layer whose parent is dragged too goes along with it. */
function withoutCarried(items: readonly TimelineItem[]): TimelineItem[] {
  const { itemById } = ItemsStore.getState()
  const getItem = (id: string) => itemById.get(id)
  const ids = new Set(items.map(({ id }) => id))
  // Checks every parent id found for the item, not only whether the item itself is selected. Order
  // is kept, so the first one left leads.
  return items.filter(({ id }) => ![...parentIdsOf(id, getItem)].some((parentId) => ids.has(parentId)))
}

function boundsOfOthers(
  { items, transforms, view }: GizmoStage,
  dragged: readonly TimelineItem[],
): LayerBounds[] {
  // Compares by identity, so the dragged items have to be the same objects as those of the stage.
  return items
    .filter((item) => !dragged.includes(item))
    .map((item) => layerCanvasBounds(lookUp(transforms, item.id), view.projectSize, strokeWidthOf(item)))
}

function strokeWidthOf(item: TimelineItem): number {
  return item.type === 'shape' ? (item.strokeWidth ?? 0) : 0
}

function keepsShapeByHabit({ type, transform }: TimelineItem): boolean {
  // A stored lock wins even when it is false; the type decides only where none is set.
  return transform?.aspectRatioLocked ?? (type !== 'shape' && type !== 'controller')
}

function wayBetween(from: Point, to: Point): Point {
  return { x: to.x - from.x, y: to.y - from.y }
}
