/*
 * Carries out the calls that point things out: highlight, underline, click and callout. They share
 * one pattern: find the layer, work out a box, build a shape with `shapeLayer`, put it into
 * `run.layers` with `insertBeside` and key its entrance with `addMove`. Frames given to `addMove`
 * and `addKey` count from the start of the item that is animated, while an item's `from` counts in
 * the scene. Boxes have their origin at the top left of the canvas, transforms at its middle.
 */
import { IDENTITY, invert, placePoint } from '@/animation/values/box-matrix'
import type { Point, Rect } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import type { Placed, ShapeItem } from '@/document/records'
import type { SceneLayer } from '@/executor/records'
import { transformOfBox } from '@/render/layers/layer-placement'
import {
  type AnimationRun,
  addKey,
  addMove,
  callWindow,
  defaultSeconds,
  ownLayer,
  refuseCall,
  sceneTime,
  valueAt,
} from './animation-run'
import type { CallOf } from './call-schema'
import { layerOf } from './keyframe-calls'
import { cornerVertex } from './node-items'
import type { PictureRect } from './plan-fields'
import { pictureRegion } from './scene-layout'
import { findShownLayer, ownMatrix, parentMatrix, unitPointOf } from './shown-points'

const WHITE = '#ffffff'
const PRESS_SECONDS = 0.15
const RIPPLE_SECONDS = 0.5
const RIPPLE_SIZES = [12, 96] as const
/** px that a callout keeps off the boxes it joins. */
const CALLOUT_GAP = 8
/** A target at most this small is pointed at in its middle. */
const SMALL_TARGET = 48

/** A highlight behind the node, or a line under its words. */
export function markBox(run: AnimationRun, call: CallOf<'highlight'> | CallOf<'underline'>): void {
  const isHighlight = call.recipe === 'highlight'
  const layer = layerOf(run, call)
  const { item, node } = layer
  const { start, end } = callWindow(run, call, item)
  const box = call.rect ? regionOf(run, node, call.rect) : lookUp(run.boxes, node)
  // At least 3 px, so small text still gets a visible line: a font size of 100 gives 8, one of 30
  // would give 2.
  const thickness = Math.max(3, Math.round(((item.fontSize ?? box.height) as number) * 0.08))
  // The margin grows with the height but stops at 120: a box 50 high gets 4 px, and no box gets
  // more than 10.
  const grown = isHighlight ? Math.round(Math.min(box.height, 120) * 0.08) : 0
  const place: Rect = isHighlight
    ? { x: box.x - grown, y: box.y - grown, width: box.width + 2 * grown, height: box.height + 2 * grown }
    : { x: box.x, y: box.y + box.height, width: box.width, height: thickness }
  // `newItemId` gives one id per name, so marks on regions of the same picture at different times
  // carry their scene frame to stay apart.
  const id = [node, call.recipe, ...(call.rect ? [item.from + start] : [])].join('-')
  const shape = shapeLayer(run, id, place, item.from + start, item.durationInFrames - start, {
    shapeType: 'rectangle',
    label: isHighlight ? 'Highlight' : 'Underline',
    fillColor: call.color ?? (isHighlight ? '#facc15' : (item.color ?? WHITE)),
    cornerRadius: isHighlight ? Math.min(12, place.height / 4) : thickness / 2,
    strokeWidth: 0,
  })
  // A mark on a region hangs on the picture itself and follows its moves; otherwise it becomes a
  // sibling of the layer. The region's highlight also has to lie above, as the picture would cover
  // it.
  const parent = call.rect ? node : layer.parent
  insertBeside(
    run,
    { ...shape, ...(parent && { parent }) },
    layer,
    isHighlight && !call.rect ? 'below' : 'above',
  )
  // Counts from the shape's own start, which is already at `start`. The minimum of 1 keeps the
  // first and last key on different frames.
  const window = { start: 0, end: Math.max(1, end - start) }
  const centre = shape.item.transform.x
  addMove(run, shape.item, 'width', window, [1, place.width], { easing: 'ease-out' })
  // Position counts from the middle, so a growing width alone would spread both ways. Moving the
  // middle along with the same easing holds the left edge: at width 200 and centre 50, it stays at
  // about -50.
  addMove(run, shape.item, 'x', window, [centre - place.width / 2, centre], { easing: 'ease-out' })
  // Lies over the picture, so it has to let it show through.
  if (isHighlight && call.rect) shape.item.transform.opacity = 0.4
}

/** Moves a cursor onto its target, presses it and sends out a ripple. */
export function clickTarget(run: AnimationRun, call: CallOf<'click'>): void {
  const layer = layerOf(run, call)
  const { item: cursor } = layer
  if (cursor.type === 'controller') refuseCall(`click moves a layer, and “${call.node}” is a container.`)
  const { fps } = run.canvas
  const travel = lengthInFrames(call.duration ?? defaultSeconds('click'), fps)
  // Length of half a press; going down and coming back take two of these, 5 frames each at 30 fps.
  const press = Math.round(fps * PRESS_SECONDS)
  // `call.at` is a scene time and is turned into the cursor's own frames. Without it, the click
  // comes as soon as the travel is done.
  const click =
    call.at === undefined
      ? Math.min(travel, cursor.durationInFrames - 1)
      : secondsToFrames(call.at, fps) - cursor.from
  // The whole gesture must fit in the cursor's life. With travel 20, click 20 and press 5 it runs
  // from frame 0 to 30, so the cursor needs at least 31 frames.
  if (click - travel < 0 || click + 2 * press >= cursor.durationInFrames) {
    const told = (frame: number) => sceneTime(cursor.from + frame, fps)
    refuseCall(
      `The click at ${told(click)} needs “${cursor.label}” on screen from ${told(click - travel)} to ${told(click + 2 * press)}.`,
    )
  }
  const aim = aimOf(run, layer, call, cursor.from + click)
  // Tip and size are read before any key is added below, as they describe the cursor before this
  // click moves it.
  const { width, height } = cursor.transform
  // The tip of the cursor is its top left corner.
  const tip = placePoint(ownMatrix(run, cursor, cursor.from + click), { x: -0.5, y: -0.5 })
  for (const axis of ['x', 'y'] as const) {
    const window = { start: click - travel, end: click }
    // Shifts the cursor by what its tip still lacks: at x 0 with the tip at -20 and the aim at
    // 300, it comes to rest at 320.
    const rest = valueAt(run, cursor, axis, click) + aim[axis] - tip[axis]
    addMove(run, cursor, axis, window, [valueAt(run, cursor, axis, window.start), rest])
  }
  for (const [property, size] of [['width', width] as const, ['height', height] as const]) {
    // Down to 85% and back: a cursor 40 px wide goes 40, 34, 40 at the click, one press later and
    // two presses later.
    for (const [at, factor] of [1, 0.85, 1].entries()) {
      addKey(run, cursor, {
        property,
        frame: click + at * press,
        value: size * factor,
        easing: 'ease-in-out',
      })
    }
  }
  const [small, large] = RIPPLE_SIZES
  const length = Math.max(2, Math.round(fps * RIPPLE_SECONDS))
  const { width: canvasWidth, height: canvasHeight } = run.canvas
  // Turns the aim, counted from the canvas middle, into a top left corner: on a canvas 1920 wide,
  // an aim of 100 gives 100 + 960 - 48 = 1012.
  const box = {
    x: aim.x + canvasWidth / 2 - large / 2,
    y: aim.y + canvasHeight / 2 - large / 2,
    width: large,
    height: large,
  }
  const from = cursor.from + click
  const ripple = shapeLayer(run, [call.node, 'ripple', click].join('-'), box, from, length, {
    shapeType: 'ellipse',
    label: 'Click',
    fillEnabled: false,
    strokeEnabled: true,
    strokeColor: call.color ?? WHITE,
    strokeWidth: 4,
  })
  // Shares the cursor's parent, which it must, as `aim` is given in that parent's space.
  insertBeside(run, ripple, layer, 'below')
  // Frames count from 0, so a ripple of 15 frames has its last key on 14, where it has faded out.
  const window = { start: 0, end: length - 1 }
  addMove(run, ripple.item, 'width', window, [small, large], { easing: 'ease-out' })
  addMove(run, ripple.item, 'height', window, [small, large], { easing: 'ease-out' })
  addMove(run, ripple.item, 'opacity', window, [0.9, 0], { easing: 'ease-in' })
}

/** A line from a label to what it speaks of. */
export function callout(run: AnimationRun, call: CallOf<'callout'>): void {
  const layer = ownLayer(run, call.node)
  const label = run.boxes.get(call.node)
  if (!layer || !label) refuseCall(`“${call.node}” draws nothing to attach a callout to.`)
  // These are boxes of the layout, not places at a given frame, so unlike a click the line does
  // not take account of motion.
  const target = call.targetRect ? regionOf(run, call.target, call.targetRect) : run.boxes.get(call.target)
  if (!target) refuseCall(`“${call.target}” draws nothing to point a callout at.`)
  const { start, end } = callWindow(run, call, layer.item)
  // The start is found first, heading for the target's middle; the end then looks back at that
  // start, which keeps both ends on facing sides.
  const from = edgePoint(label, centreOf(target))
  const isSmall = Math.min(target.width, target.height) <= SMALL_TARGET
  const to = isSmall ? centreOf(target) : edgePoint(target, from)
  const { thickness } = call
  // Padding by the thickness makes room for the stroke and, while that is above 0, keeps a level
  // or upright line from having a side of 0, by which `corner` divides.
  const box: Rect = {
    x: Math.min(from.x, to.x) - thickness,
    y: Math.min(from.y, to.y) - thickness,
    width: Math.abs(from.x - to.x) + 2 * thickness,
    height: Math.abs(from.y - to.y) + 2 * thickness,
  }
  // Vertices are shares of the box: from x 100 to 300 with thickness 4, the box starts at 96 and
  // is 208 wide, so the ends lie at about 0.02 and 0.98.
  const corner = ({ x, y }: Point) => cornerVertex([(x - box.x) / box.width, (y - box.y) / box.height])
  const { item } = layer
  const line = shapeLayer(
    run,
    `${call.node}-callout`,
    box,
    item.from + start,
    item.durationInFrames - start,
    {
      shapeType: 'path',
      label: 'Callout',
      pathVertices: [corner(from), corner(to)],
      pathClosed: false,
      fillEnabled: false,
      strokeEnabled: true,
      strokeColor: call.color ?? WHITE,
      strokeWidth: thickness,
      strokeLineCap: 'round',
    },
  )
  insertBeside(run, line, layer, 'below')
  // Draws the line from the label towards the target, following the order of the vertices.
  addMove(run, line.item, 'trimPathEnd', { start: 0, end: Math.max(1, end - start) }, [0, 100])
}

function shapeLayer(
  run: AnimationRun,
  node: string,
  box: Rect,
  from: number,
  durationInFrames: number,
  look: Partial<ShapeItem> & Pick<ShapeItem, 'shapeType' | 'label'>,
): SceneLayer {
  const item = {
    type: 'shape',
    id: run.newItemId(node),
    trackId: '',
    from,
    durationInFrames,
    transform: transformOfBox(box, run.canvas),
    ...look,
  } as Placed<ShapeItem>
  return { node, item }
}

/** With the parent of the layer that it serves, unless it has one already. */
function insertBeside(
  run: AnimationRun,
  added: SceneLayer,
  beside: SceneLayer,
  side: 'below' | 'above',
): void {
  // Later layers lie above earlier ones: inserting at the index goes below the neighbour, one
  // further goes above. The neighbour must be in `run.layers` itself, since it is found by
  // identity.
  const at = run.layers.indexOf(beside) + (side === 'above' ? 1 : 0)
  run.layers.splice(at, 0, { ...(beside.parent && { parent: beside.parent }), ...added })
}

function regionOf(run: AnimationRun, node: string, rect: PictureRect): Rect {
  const { item } = ownLayer(run, node) ?? refuseCall(`“${node}” draws no picture with such a region.`)
  const { sourceWidth: width = 1, sourceHeight: height = 1 } = item
  const picture = run.nodeById.get(node)
  // A picture that covers its box is cropped, so the region has to be worked out differently from
  // one that fits inside.
  const fit = picture && 'fit' in picture ? picture.fit : undefined
  return pictureRegion(lookUp(run.boxes, node), rect, { width, height }, fit === 'cover')
}

/** The middle of the target as it shows at the frame, in the space in which the cursor is placed. */
function aimOf(
  run: AnimationRun,
  cursor: SceneLayer,
  { target, targetRect }: Pick<CallOf<'click'>, 'target' | 'targetRect'>,
  frame: number,
): Point {
  const shown = findShownLayer(run, target)
  if (!shown) refuseCall(`“${target}” draws nothing to click on.`)
  const onCanvas = placePoint(shown.matrixAt(frame), unitPointOf(shown.item, targetRect))
  // Undoes the parent's placement, so the cursor lands right inside a moved or turned group. If
  // that matrix has no inverse, the canvas point is used as it is.
  return placePoint(invert(parentMatrix(run, cursor, frame)) ?? IDENTITY, onCanvas)
}

function centreOf({ x, y, width, height }: Rect): Point {
  return { x: x + width / 2, y: y + height / 2 }
}

/** Where the way from the box's middle to the point leaves the box, a little off it. */
function edgePoint(box: Rect, towards: Point): Point {
  const { x, y } = centreOf(box)
  const [dx, dy] = [towards.x - x, towards.y - y]
  const length = Math.hypot(dx, dy)
  // Both points coincide, so there is no direction, and the gap below would be divided by 0.
  if (length === 0) return { x, y }
  // The side reached first decides. An axis without movement gives Infinity and so leaves the
  // choice to the other.
  const reach = Math.min(
    dx === 0 ? Infinity : box.width / 2 / Math.abs(dx),
    dy === 0 ? Infinity : box.height / 2 / Math.abs(dy),
  )
  // For a box 200 wide and a point 400 px to the right, 0.25 + 8 / 400 = 0.27, which is 108 px: 8
  // beyond the edge. The cap of 1 keeps a near point from being overshot.
  const share = Math.min(1, reach + CALLOUT_GAP / length)
  return { x: x + dx * share, y: y + dy * share }
}
