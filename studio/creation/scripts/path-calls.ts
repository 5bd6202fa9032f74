/*
 * Carries out an “along” call in one of two ways. With a path, the points become position
 * keyframes for the node's own layer, with curve handles and an even pace between the ends.
 * Without one, the words of an item that has a text path slide along it by a move of
 * textPathOffset. Either way the result is added to the run, and a call that does not fit is
 * refused with advice on how to change it.
 */
import { spatialTangentsFor } from '@/animation/drivers/spatial-tangents'
import { retimeRovingKeys } from '@/animation/values/interpolation'
import type { SpatialTangents, TimelineItem, VectorKeyframe } from '@/document/records'
import { tangentRequest } from '@/executor/edits/finishing/keyframe-checks'
import { type AnimationRun, addMove, callWindow, ownLayer, refuseCall, valueAt } from './animation-run'
import type { CallOf } from './call-schema'
import { easingOf, layerOf } from './keyframe-calls'

type Along = CallOf<'along'>

const MAX_POINTS = 200

/** Runs a layer along a path of points, or a text's words along the text's own path. */
export function moveAlong(run: AnimationRun, call: Along): void {
  if (!call.path) {
    slideWords(run, call, layerOf(run, call).item)
    return
  }
  const layer = ownLayer(run, call.node)
  if (!layer) {
    refuseCall(
      `along moves one layer, and “${call.node}” has none of its own; put its nodes in a group and run the group along the path.`,
    )
  }
  if (call.from !== undefined || call.to !== undefined) {
    refuseCall(
      'along runs a layer along the whole of its path; give the points it passes instead of from and to.',
    )
  }
  const { item } = layer
  // A stop is either a bare point or an object with its own spatial settings; both become the
  // object form here.
  const stops = call.path.map((stop) => (Array.isArray(stop) ? { point: stop, spatial: undefined } : stop))
  const points = stops.map(({ point: [x, y] }) => ({ x, y }))
  checkPoints(points)
  const { start, end } = callWindow(run, call, item)
  const last = points.length - 1
  const keys = stops.map(({ spatial }, at): VectorKeyframe => {
    const request = spatial === undefined ? {} : tangentRequest(spatial)
    // The first point has no previous and the last no next, so those neighbours are undefined.
    const places = { previous: points[at - 1], current: points[at]!, next: points[at + 1] }
    const handles = spatialTangentsFor(request, places)
    if ('field' in handles) refuseCall(`along path point ${at + 1} ${handles.field}: ${handles.message}`)
    // Frames start out evenly spaced by index: four points over frames 0 to 90 fall at 0, 30, 60
    // and 90. The inner keys are marked roving, so retimeRovingKeys can move them, while the two
    // ends stay fixed to the window. The call's easing sits on the first key; the later ones are
    // linear.
    return {
      id: String(at),
      frame: start + ((end - start) * at) / last,
      value: points[at]!,
      ...(at === 0 ? easingOf(call) : { easing: 'linear' as const }),
      spatial: handles as SpatialTangents,
      ...(at > 0 && at < last && { roving: true }),
    }
  })
  // The ids are just indexes for the retiming and are dropped before the keys join the run.
  for (const { id: _id, ...key } of retimeRovingKeys('position', keys, run.canvas.fps)) {
    run.vectorKeyframes.push({ itemId: item.id, property: 'position', ...key })
  }
}

function checkPoints(points: readonly { x: number; y: number }[]): void {
  if (points.length > MAX_POINTS) {
    refuseCall(
      `along takes at most ${MAX_POINTS} points (this one has ${points.length}): keep every few points of a dense line, or leave out points on its straight runs; the layer still moves at an even pace through the ones you keep.`,
    )
  }
  // Only neighbours are compared, so a path may cross itself or end where it began.
  const twice = points.findIndex(
    ({ x, y }, at) => at > 0 && points[at - 1]!.x === x && points[at - 1]!.y === y,
  )
  if (twice < 0) return
  refuseCall(
    `along path point ${twice + 1} is the point before it again; a layer passes no place twice in a row, so leave it out.`,
  )
}

function slideWords(run: AnimationRun, call: Along, item: TimelineItem): void {
  if (!item.textPath) {
    const more =
      item.type === 'text' ? `, or give “${item.label}” a path in text() to run its words along` : ''
    refuseCall(`along runs a layer along a path: give it one (path: [[x, y], …])${more}.`)
  }
  if (call.to === undefined) {
    refuseCall(`along runs “${item.label}”’s words along its path to to (percent of the path); give to.`)
  }
  const window = callWindow(run, call, item)
  // Without a from, the slide starts at the offset the text has at the window's first frame, which
  // avoids a jump there.
  const from = call.from ?? valueAt(run, item, 'textPathOffset', window.start)
  addMove(run, item, 'textPathOffset', window, [from, call.to], easingOf(call))
}
