/*
 * Turns the camera calls of a scene script, and the turntable of a layer, into keyframes on the
 * shared run. Start values are read with the keys that the run holds by then, so a call continues
 * from where earlier ones left the camera and the order of calls matters. Each function settles
 * its window, values and refusals before it adds its first key, so a refused call leaves no
 * half-made move behind. Focus pulls and turntables also replace the layer's item to switch on
 * what their keys need; the keys still fit, since they refer to the item by id.
 */
import { mapTuple } from '@/base/map-tuple'
import type { Vector3 } from '@/base/matrix4'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import type { CameraItem, ItemTransform, Placed } from '@/document/records'
import { presetLensZoom } from '@/scene3d/math/lens'
import {
  type AnimationRun,
  addMove,
  callWindow,
  defaultSeconds,
  ownLayer,
  refuseCall,
  valueAt,
} from './animation-run'
import type { CallOf } from './call-schema'
import { easingOf, layerOf } from './keyframe-calls'

const PLACE = ['x', 'y', 'z'] as const
const AIM = ['pointOfInterestX', 'pointOfInterestY', 'pointOfInterestZ'] as const
const TURNS = ['rotation', 'rotationX', 'rotationY', 'orientationX', 'orientationY', 'orientationZ'] as const
/** Keys of a round trip, so that it stays round. */
const DEGREES_A_KEY = 15

const TURN_PROPERTIES = { x: 'rotationX', y: 'rotationY', z: 'rotation' } as const

/** Flies the camera to another place, aim or lens. */
export function cameraFlight(run: AnimationRun, call: CallOf<'cameraFlight'>): void {
  const { position, pointOfInterest, zoom } = call
  if (!position && !pointOfInterest && zoom === undefined) {
    refuseCall('cameraFlight needs a position, a pointOfInterest or a zoom to fly to.')
  }
  const { item } = layerOf(run, call)
  const window = callWindow(run, call, item)
  // Starts from the value at the window's start, not the resting one, so a second flight doesn't
  // jump back.
  const move = (property: string, to: number) =>
    addMove(run, item, property, window, [valueAt(run, item, property, window.start), to], easingOf(call))
  for (const [at, property] of PLACE.entries()) if (position) move(property, position[at]!)
  for (const [at, property] of AIM.entries()) if (pointOfInterest) move(property, pointOfInterest[at]!)
  if (zoom !== undefined) move('zoom', zoom)
}

/** Around what the camera aims at; `settle: 'front'` ends in front of it. */
export function orbitCamera(run: AnimationRun, call: CallOf<'orbit'>): void {
  const { item } = layerOf(run, call)
  const { start, end } = callWindow(run, call, item)
  const [x, , z] = mapTuple(PLACE, (property) => valueAt(run, item, property, start))
  const [aimX, , aimZ] = mapTuple(AIM, (property) => valueAt(run, item, property, start))
  const radius = Math.hypot(x - aimX, z - aimZ)
  if (radius === 0) refuseCall(`orbit needs “${item.label}” to stand away from its point of interest.`)
  // Angle 0 is straight in front of the aim, at a smaller z: a camera at z -1000 that aims at z 0
  // gives atan2(0, 1000) = 0. The keys below use the same convention.
  const first = Math.atan2(x - aimX, aimZ - z)
  const turn = (call.degrees * Math.PI) / 180
  // To settle in front, the path is laid backwards from angle 0, so it starts `degrees` before the
  // front wherever the camera stood.
  const [from, to] = call.settle ? [-turn, 0] : [first, first + turn]
  // A turn of 90 degrees takes 6 steps and so 7 keys. There are never more steps than frames in
  // the window, and at least one.
  const steps = Math.max(1, Math.min(end - start, Math.ceil(Math.abs(call.degrees) / DEGREES_A_KEY)))
  for (let step = 0; step <= steps; step++) {
    const share = step / steps
    // Eases in and out within the angles themselves, which is why the keys are linear: a quarter
    // of the time covers about 0.16 of the turn.
    const eased = share * share * (3 - 2 * share)
    const angle = from + (to - from) * eased
    const frame = start + (end - start) * share
    const key = { itemId: item.id, frame, easing: 'linear' as const }
    run.keyframes.push({ ...key, property: 'x', value: aimX + Math.sin(angle) * radius })
    run.keyframes.push({ ...key, property: 'z', value: aimZ - Math.cos(angle) * radius })
  }
}

export function rackFocus(run: AnimationRun, call: CallOf<'rackFocus'>): void {
  const layer = layerOf(run, call)
  const item = layer.item as Placed<CameraItem>
  const { camera } = item
  const window = callWindow(run, call, item)
  // An unset lock counts as locked. The focus then sits at the zoom distance, so the pull has to
  // start from there.
  const isLocked = camera.lockFocusToZoom !== false
  const focus = valueAt(run, item, isLocked ? 'zoom' : 'focusDistance', window.start)
  // Measured at the end of the window, when the focus arrives, with camera and node where their
  // keys put them by then. A node wins over a plain distance.
  const to =
    call.toNode === undefined
      ? call.to
      : distanceTo(run, 'rackFocus', cameraAt(run, item, window.end), call.toNode, window.end)
  if (to === undefined) refuseCall('rackFocus needs a distance (to) or a node (toNode) to focus on.')
  // Unlocks the focus, as it would otherwise keep following the zoom instead of the keys added
  // below.
  layer.item = {
    ...item,
    camera: {
      ...camera,
      depthOfField: true,
      lockFocusToZoom: false,
      focusDistance: isLocked ? focus : camera.focusDistance,
    },
  }
  addMove(run, item, 'focusDistance', window, [focus, to], easingOf(call))
}

/** Changes the lens while the camera moves, so that the subject keeps its size. */
export function dollyZoom(run: AnimationRun, call: CallOf<'dollyZoom'>): void {
  const item = layerOf(run, call).item as Placed<CameraItem>
  const window = callWindow(run, call, item)
  const camera = cameraAt(run, item, window.start)
  const { zoom: before = 0, filmSize = 36, measureFilmSize = 'horizontal' } = camera.camera
  const after =
    call.zoom ??
    (call.preset === undefined
      ? undefined
      : presetLensZoom(call.preset, filmSize, measureFilmSize, run.canvas))
  if (after === undefined) refuseCall('dollyZoom needs the zoom (or a preset lens) to end on.')
  const distance =
    call.subjectNode === undefined
      ? (call.subject ?? aimDistance(camera) ?? before)
      : distanceTo(run, 'dollyZoom', camera, call.subjectNode, window.start)
  // Apparent size goes with zoom / distance. From zoom 800 to 1200 at distance 1000 the travel is
  // 1000 - 1500 = -500: the camera backs off to 1500, and both ratios are 0.8.
  const travel = distance - (distance * after) / before
  const direction = directionOf('dollyZoom', camera)
  const easing = easingOf(call)
  // Zoom and position must share window and easing; then their ratio, and with it the subject's
  // size, holds between the two keys as well.
  addMove(run, item, 'zoom', window, [before, after], easing)
  for (const [at, property] of PLACE.entries()) {
    // Axes without movement get no keys; an unturned camera that looks along z leaves x and y
    // alone.
    if (direction[at] === 0) continue
    const place = camera.transform[property] ?? 0
    addMove(run, item, property, window, [place, place + direction[at]! * travel], easing)
  }
}

export function turntable(run: AnimationRun, call: CallOf<'turntable'>): void {
  const layer = ownLayer(run, call.node)
  if (!layer) refuseCall(`turntable turns a layer; “${call.node}” draws none.`)
  const { item } = layer
  const { fps } = run.canvas
  const last = item.durationInFrames - 1
  // Scene seconds become frames of the layer: 2 s at 30 fps on a layer that starts at frame 30
  // gives 30.
  const start = call.at === undefined ? 0 : secondsToFrames(call.at, fps) - item.from
  if (start < 0 || start >= last) refuseCall(`turntable at ${call.at} s is outside “${item.label}”.`)
  const length = lengthInFrames(call.duration ?? defaultSeconds('turntable'), fps)
  const property = TURN_PROPERTIES[call.axis]
  const from = valueAt(run, item, property, start)
  // Cut off at the layer's last frame. The full turns still fit in, only faster.
  const window = { start, end: Math.min(last, start + length) }
  addMove(run, item, property, window, [from, from + 360 * call.turns], { easing: 'linear' })
  // Turning about z stays in the plane of the picture; x and y need the layer in 3D.
  if (call.axis !== 'z') layer.item = { ...item, threeD: true } as typeof item
}

/** As the calls so far have moved it. */
function cameraAt(run: AnimationRun, item: Placed<CameraItem>, frame: number): Placed<CameraItem> {
  // A copy with the keyed values filled in, so the helpers below can read place, aim and turns as
  // plain fields. The item in the run is untouched.
  const moved = [...PLACE, ...AIM, ...TURNS].map((property) => [
    property,
    valueAt(run, item, property, frame),
  ])
  return {
    ...item,
    transform: { ...item.transform, ...Object.fromEntries(moved) },
    camera: { ...item.camera, zoom: valueAt(run, item, 'zoom', frame) },
  }
}

/** The way that the camera looks, as a unit vector. */
function directionOf(recipe: string, { camera, transform }: Placed<CameraItem>): Vector3 {
  if (camera.kind === 'two-node') {
    const way = aimWay(transform)
    const length = Math.hypot(...way)
    // A camera that stands on its aim has no direction of its own, and dividing by 0 would give
    // NaN.
    return length === 0 ? [0, 0, 1] : mapTuple(way, (part) => part / length)
  }
  // Without an aim, only an unturned camera has a known direction here, straight along z; a turned
  // one is refused.
  if (TURNS.every((turn) => !transform?.[turn])) return [0, 0, 1]
  return refuseCall(
    `${recipe} needs a camera that aims at its point of interest, or is not turned; give a distance in pixels instead of a node.`,
  )
}

function aimWay(transform: ItemTransform): Vector3 {
  const { x, y, z = 0, pointOfInterestX = 0, pointOfInterestY = 0, pointOfInterestZ = 0 } = transform
  return [pointOfInterestX - x, pointOfInterestY - y, pointOfInterestZ - z]
}

function aimDistance({ camera, transform }: Placed<CameraItem>): number | undefined {
  // Both a camera without an aim and a distance of 0 become undefined, so that `??` in `dollyZoom`
  // falls through to the zoom.
  return (camera.kind === 'two-node' && Math.hypot(...aimWay(transform))) || undefined
}

/** Along the way that the camera looks. */
function distanceTo(
  run: AnimationRun,
  recipe: string,
  camera: Placed<CameraItem>,
  node: string,
  frame: number,
): number {
  const { item } = ownLayer(run, node) ?? refuseCall(`${recipe} has no layer named “${node}”.`)
  const direction = directionOf(recipe, camera)
  // Converts a frame of the camera's layer into one of the node's: frame 45 of a camera from 30 is
  // frame 15 of a layer from 60.
  const there = frame + camera.from - item.from
  const way = PLACE.map((axis) => valueAt(run, item, axis, there) - (camera.transform[axis] ?? 0))
  // Counts only the depth along the view: a node 300 to the side and 400 ahead is 400 away, not
  // 500.
  const distance = way.reduce((sum, part, at) => sum + part * direction[at]!, 0)
  // Refuses 0 as well, so callers get a distance above zero.
  return distance > 0 ? distance : refuseCall(`“${node}” lies behind “${camera.label}”.`)
}
