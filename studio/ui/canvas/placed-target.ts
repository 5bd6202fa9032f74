import type { Layer3D } from '@/animation/values/evaluate-item'
import { mapTuple } from '@/base/map-tuple'
import { invert4, type Matrix4, multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { anglesOf } from '@/scene3d/math/angles'
import { layerTurn3D, rotationMatrix, turnOfAxes } from '@/scene3d/math/layer-model'
import { normalize3, subtract3 } from '@/scene3d/math/vectors'
import { type AimMode, cameraKindOf, lightAimOf } from '@/scene3d/placement/layer-lookups'
import type { Scene3DResolver } from '@/scene3d/placement/scene-resolver'
import type { Axis } from './gizmo-3d'
import { axesOf } from './view-rays'

/** A thing of the scene that can be moved, turned and scaled. */
export interface PlacedTarget {
  item: TimelineItem
  /** Of its anchor, in the scene. */
  position: Vector3
  /** As stored, counted in `valueSpace`. */
  values: Vector3
  valueSpace: Matrix4
  /** The space of its point of interest. */
  parent: Matrix4
  layer3d: Layer3D
  rotation: number
  /** What its own turn starts from. */
  base: Matrix4
  box: TargetBox
  /** Of cameras and lights that aim at one, in the scene. */
  pointOfInterest: Vector3 | null
}

type TargetBox = Pick<ItemTransform, 'width' | 'height' | 'depth' | 'anchorX' | 'anchorY'>

/** px. */
const SMALLEST_SIDE = 1

export function gizmoTargetOf(scene: Scene3DResolver, item: TimelineItem): PlacedTarget {
  const { values, parent, rotation } = scene.positionInParent(item.id)
  const aimMode: AimMode =
    item.type === 'camera' ? cameraKindOf(item) : item.type === 'light' ? lightAimOf(item) : 'off'
  const target = {
    item,
    position: scene.positionInWorld(item.id),
    values,
    valueSpace: scene.valueSpace(item.id),
    parent,
    layer3d: scene.layer3DOf(item.id),
    rotation,
    box: boxOf(scene, item),
    pointOfInterest: aimMode === 'point-of-interest' ? scene.pointOfInterestOf(item) : null,
  }
  return { ...target, base: baseOf(scene, target) }
}

/** Its own axes in the scene. */
export function targetAxes(
  target: Pick<PlacedTarget, 'layer3d' | 'rotation' | 'base'>,
): readonly [Vector3, Vector3, Vector3] {
  return axesOf(multiply4(target.base, ownTurn(target)))
}

/** The values that take the target so far through the scene; what it aims at stays where it is. */
export function movedTarget({ values, valueSpace }: PlacedTarget, way: Vector3): Partial<ItemTransform> {
  const [dx, dy, dz] = intoSpace(valueSpace, way)
  return { x: values[0] + dx, y: values[1] + dy, z: values[2] + dz }
}

/** The angles of the target after a turn of the scene, the nearest ones to those that it has. */
export function turnToAngles(
  target: Pick<PlacedTarget, 'layer3d' | 'rotation' | 'base'>,
  turn: Matrix4,
  into: 'rotation' | 'orientation',
): Partial<ItemTransform> {
  const { layer3d, rotation, base } = target
  const { orientationX, orientationY, orientationZ, rotationX, rotationY } = layer3d
  const orientation = rotationMatrix(orientationX, orientationY, orientationZ)
  const seenFrom = (space: Matrix4) => multiply4(invert4(space)!, multiply4(turn, space))
  if (into === 'orientation') {
    const angles = anglesOf(multiply4(seenFrom(base), orientation))
    const [x, y, z] = nearestAngles(angles, [orientationX, orientationY, orientationZ])
    return { orientationX: x, orientationY: y, orientationZ: z }
  }
  const own = rotationMatrix(rotationX, rotationY, rotation)
  const angles = anglesOf(multiply4(seenFrom(multiply4(base, orientation)), own))
  const [x, y, z] = nearestAngles(angles, [rotationX, rotationY, rotation])
  return { rotationX: x, rotationY: y, rotation: z }
}

/** One rotation of the target alone, by degrees about that axis of its own. */
export function turnOwnAngle(
  { layer3d, rotation }: PlacedTarget,
  axis: Axis,
  angle: number,
): Partial<ItemTransform> {
  if (axis === 0) return { rotationX: layer3d.rotationX - angle }
  if (axis === 1) return { rotationY: layer3d.rotationY - angle }
  return { rotation: rotation + angle }
}

/** The changed sides of a box and its anchor, which keeps its place in it; without an axis all of them. */
export function scaleBox3D(box: TargetBox, axis: Axis | null, factor: number): Partial<TargetBox> {
  const scaled = (side: number) => Math.max(SMALLEST_SIDE, side * factor)
  const { width, height, depth, anchorX, anchorY } = box
  const changed: Partial<TargetBox> = {}
  if (axis === 0 || axis === null) {
    changed.width = scaled(width)
    if (anchorX !== undefined) changed.anchorX = (anchorX * changed.width) / width
  }
  if (axis === 1 || axis === null) {
    changed.height = scaled(height)
    if (anchorY !== undefined) changed.anchorY = (anchorY * changed.height) / height
  }
  if ((axis === 2 || axis === null) && depth !== undefined) changed.depth = scaled(depth)
  return changed
}

/** The change of stored values for a way through the scene. */
export function intoSpace(space: Matrix4, way: Vector3): Vector3 {
  const back = invert4(space)
  return back ? subtract3(placePoint4(back, way), placePoint4(back, [0, 0, 0])) : way
}

function boxOf(scene: Scene3DResolver, item: TimelineItem): TargetBox {
  const { width, height } = scene.boxSize(item.id)
  const { depth, anchorX, anchorY } = item.transform ?? {}
  return { width, height, ...(item.type === 'model' && { depth: depth ?? height }), anchorX, anchorY }
}

/** Cameras and lights may look somewhere, layers may face the camera or follow their path. */
function baseOf(scene: Scene3DResolver, target: Omit<PlacedTarget, 'base'>): Matrix4 {
  const { item, parent } = target
  if (item.type === 'camera' || item.type === 'light') {
    const standing = scene.orientedPlace(item, 'off', [0, 0, 0]).rotation
    const light = item.type === 'light' && scene.lights().find(({ id }) => id === item.id)
    const shown = item.type === 'camera' ? scene.cameraOf(item).rotation : light ? light.rotation : standing
    return multiply4(shown, invert4(ownTurn(target))!)
  }
  const aim = scene.aimOf(item)
  return aim ? multiply4(turnPart(parent), aim) : turnPart(parent)
}

function ownTurn({ layer3d, rotation }: Pick<PlacedTarget, 'layer3d' | 'rotation'>): Matrix4 {
  return multiply4(layerTurn3D(layer3d), rotationMatrix(0, 0, rotation))
}

function turnPart(matrix: Matrix4): Matrix4 {
  const axes = mapTuple(
    axesOf(matrix),
    (axis, at) => normalize3(axis) ?? axesOf(rotationMatrix(0, 0, 0))[at]!,
  )
  return turnOfAxes(...axes)
}

/** Each turn has two sets of angles, and whole turns more or less. */
function nearestAngles([x, y, z]: Vector3, current: Vector3): Vector3 {
  const near = (angles: Vector3) =>
    mapTuple(angles, (angle, at) => angle + 360 * Math.round((current[at]! - angle) / 360))
  const [first, second] = [near([x, y, z]), near([x + 180, 180 - y, z + 180])]
  const apart = (angles: Vector3) =>
    angles.reduce((sum, angle, at) => sum + Math.abs(angle - current[at]!), 0)
  return apart(second) < apart(first) - 1e-6 ? second : first
}
