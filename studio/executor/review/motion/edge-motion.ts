/*
 * Answers whether a layer comes or goes softly, and whether its exit is hidden by another. The
 * first question is recursive: a layer's own motion or transition is enough, and otherwise its
 * matte, its content or its parent may provide it. Compound clips are entered with a timeline of
 * their own, and one visited set is handed through all these steps. The second question is one of
 * geometry, put to the last frame on which the layer shows.
 */
import { firstOf, lastOf } from '@/base/known-entries'
import { coversFrame, isGroupController, itemEnd } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { plainFillOf } from '../../perception/backdrops'
import { shownLayers } from '../../perception/drawn-layers'
import { inspectLayers, isOpaque } from '../../perception/inspected-layers'
import { bottomOf, rightOf } from '../../perception/layer-edges'
import { isRevealing } from '../../perception/layer-motion'
import type { LayerEdges } from '../../records'
import { changeBetween, keyPairsOf, motionTracksOf } from './key-moves'
import {
  EDGE_JOIN_FRAMES,
  isBackground,
  isFootage,
  nestedPace,
  nestedView,
  readMotionTimeline,
} from './motion-timeline'
import type { LayerEdge, MotionTimeline } from './records'

/** px by which a cover may miss an edge. */
const COVER_TOLERANCE = 0.5

/** Whether something brings a layer in, or takes it away. */
export function hasEdgeMotion(
  item: TimelineItem,
  edge: LayerEdge,
  timeline: MotionTimeline,
  visited = new Set<string>(),
): boolean {
  // Groups ask their parts and parts ask their parent, so the walk can come back to a layer. The
  // second visit answers no, which ends the circle and leaves the verdict to the other branches.
  // Callers outside should start with a fresh set.
  if (visited.has(item.id)) return false
  visited.add(item.id)
  const { joined, itemById } = timeline
  if (joined.has(`${edge}:${item.id}`) || hasOwnEdgeMotion(item, edge, timeline)) return true
  const matte = itemById.get(item.trackMatte?.itemId ?? '')
  if (matte && hasEdgeMotion(matte, edge, timeline, visited)) return true
  if (hasMovingContent(item, edge, timeline, visited)) return true
  const parent = itemById.get(item.transformParent?.parentItemId ?? '')
  // A parent can only bring in a child that starts about when it does. One that came in long
  // before has finished its entrance, so its motion says nothing about this edge.
  const isTogether = parent && Math.abs(edgeFrame(item, edge) - edgeFrame(parent, edge)) <= EDGE_JOIN_FRAMES
  return isTogether ? hasEdgeMotion(parent, edge, timeline, visited) : false
}

/** Whether an opaque layer above hides that this one goes. */
export function coveredAtExit(item: TimelineItem, { view, itemById, layersAt }: MotionTimeline): boolean {
  // itemEnd is the first frame without the layer, so one less is the last on which it can be
  // measured.
  const last = itemEnd(item) - 1
  // A cover that ends on the same frame would uncover the exit, so it has to last longer.
  const staysAndHides = (other: TimelineItem) => itemEnd(other) > last + 1 && mayHide(other)
  // Most layers leave where nothing could cover them, which is told without their places.
  if (!shownLayers(view, last).some(staysAndHides)) return false
  const layers = layersAt(last)
  const leaving = layers.find((layer) => layer.item.id === item.id)
  if (!leaving) return false
  // Repeats the test of time on the drawn layers and adds the order and real opacity, which
  // mayHide only guesses from the type or fill.
  const above = layers.filter(
    (layer) => layer.z > leaving.z && itemEnd(layer.item) > last + 1 && isOpaque(layer),
  )
  if (above.length === 0) return false
  // The leaving layer goes first, since the lines below take the first result as its own bounds
  // and the rest as covers.
  const inspected = inspectLayers([leaving, ...above], view, last)
  const own = firstOf(inspected)
  const radiusOf = (id: string) => cornerRadiusOf(itemById.get(id))
  // One layer has to cover it alone; two halves side by side don't count. A cover with rounder
  // corners must reach further out: radius 40 over radius 10 asks for 30 px more on each side,
  // less the tolerance.
  return inspected
    .slice(1)
    .some(({ id, bounds }) => holds(bounds, own.bounds, Math.max(0, radiusOf(id) - radiusOf(item.id))))
}

function mayHide(item: TimelineItem): boolean {
  return item.type === 'video' || item.type === 'composition' || plainFillOf(item) !== undefined
}

function hasOwnEdgeMotion(
  item: TimelineItem,
  edge: LayerEdge,
  { keyframesOf, view }: MotionTimeline,
): boolean {
  const isStart = edge === 'start'
  if ((isStart ? item.fadeIn : item.fadeOut) || (isStart ? item.textMotion?.in : item.textMotion?.out))
    return true
  // An animator counts for both edges, without a look at when it runs.
  if (item.textAnimators?.some(({ enabled }) => enabled !== false)) return true
  const last = item.durationInFrames - 1
  // Frames count from the start of the layer. At the start, the change has to begin within the
  // join distance and end after frame 0; at the end, the same holds mirrored around the last
  // frame.
  const isAtEdge = (from: number, to: number) =>
    isStart ? from <= EDGE_JOIN_FRAMES && to > 0 : to >= last - EDGE_JOIN_FRAMES && from < last
  const keyframes = keyframesOf(item.id)
  // Tracks of motion layers are judged by the stretch from their first key to their last, without
  // comparing values, so they need at least two keys.
  const layered = (item.motionLayers ?? []).filter(({ enabled }) => enabled).flatMap(({ tracks }) => tracks)
  return (
    motionTracksOf(keyframes).some((track) =>
      keyPairsOf(track).some(
        ([from, to]) => isAtEdge(from.frame, to.frame) && !isStill(changeBetween(from, to)),
      ),
    ) ||
    layered.some(
      ({ keyframes: keys }) => keys.length > 1 && isAtEdge(firstOf(keys).frame, lastOf(keys).frame),
    ) ||
    isRevealing(keyframes, isStart ? 0 : last, view.fps)
  )
}

/** A group or a compound clip comes and goes softly when all that shows at its edge does. */
function hasMovingContent(
  item: TimelineItem,
  edge: LayerEdge,
  timeline: MotionTimeline,
  visited: Set<string>,
): boolean {
  // The end is looked at on the last frame shown, because the content is gone at itemEnd.
  const at = edge === 'start' ? item.from : itemEnd(item) - 1
  if (isGroupController(item)) {
    const parts = timeline.view.items.filter(
      (other) => other.transformParent?.parentItemId === item.id && !other.hidden && coversFrame(other, at),
    )
    // A fill of the group's own would appear at once however softly the parts come. With no part
    // showing at the edge, every is true and the group passes.
    return (
      !item.groupStyle?.fillColor && parts.every((part) => comesSoftly(part, edge, at, timeline, visited))
    )
  }
  const inner = nestedView(item, timeline.view)
  if (!inner) return false
  // Turns the edge into a frame of the content. With sourceStart 30 and pace 2, a point 12 frames
  // into the clip is inner frame 30 + 12 * 2 = 54.
  const innerFrame = Math.round(
    (item.sourceStart ?? 0) + (at - item.from) * nestedPace(item, inner, timeline.view),
  )
  const innerTimeline = readMotionTimeline(inner)
  // Backgrounds are left out of the verdict, and a clip that shows nothing else at this frame
  // passes.
  return innerTimeline.pictures
    .filter((layer) => coversFrame(layer, innerFrame) && !isBackground(layer, inner))
    .every((layer) => comesSoftly(layer, edge, innerFrame, innerTimeline, visited))
}

function comesSoftly(
  item: TimelineItem,
  edge: LayerEdge,
  at: number,
  timeline: MotionTimeline,
  visited: Set<string>,
): boolean {
  // Footage passes before its times are compared, so a shot that is already running doesn't spoil
  // the edge of its group. Any other part has to start or end near this edge and move there.
  if (isFootage(item, timeline.view)) return true
  return (
    Math.abs(edgeFrame(item, edge) - at) <= EDGE_JOIN_FRAMES && hasEdgeMotion(item, edge, timeline, visited)
  )
}

function edgeFrame(item: TimelineItem, edge: LayerEdge): number {
  return edge === 'start' ? item.from : itemEnd(item)
}

function isStill(change: number | { x: number; y: number } | null): boolean {
  // Null is not still: a change that can't be put in numbers counts as motion at the edge.
  return change === 0 || (typeof change === 'object' && change !== null && change.x === 0 && change.y === 0)
}

function cornerRadiusOf(item: TimelineItem | undefined): number {
  const { transform, cornerRadius, cornerTopLeft, cornerTopRight, cornerBottomRight, cornerBottomLeft } =
    item ?? {}
  const radii = [
    transform?.cornerRadius,
    cornerRadius,
    cornerTopLeft,
    cornerTopRight,
    cornerBottomRight,
    cornerBottomLeft,
  ]
  // The largest radius stands for all four corners, and a layer that isn't known counts as square.
  return Math.max(...radii.map((radius) => radius ?? 0))
}

function holds(outer: LayerEdges, inner: LayerEdges, margin: number): boolean {
  // With no margin the room is -0.5, so the cover may fall half a pixel short on each side. With a
  // margin of 30 it has to overhang by 29.5.
  const room = margin - COVER_TOLERANCE
  return (
    outer.left <= inner.left - room &&
    outer.top <= inner.top - room &&
    rightOf(outer) >= rightOf(inner) + room &&
    bottomOf(outer) >= bottomOf(inner) + room
  )
}
