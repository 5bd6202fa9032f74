import { boxMatrixOf, IDENTITY, invert, multiply, radians } from '@/animation/values/box-matrix'
import type { Layer3D } from '@/animation/values/evaluate-item'
import type { Matrix2D, Point, Size } from '@/base/geometry'
import { type Matrix4, multiply4, type Vector3 } from '@/base/matrix4'
import type { ItemTransform, LightType, TransformParent } from '@/document/records'
import type { CameraRecord } from '../records'
import { cross3, normalize3, subtract3 } from './vectors'

/** A 50 mm lens on film 36 mm wide. */
const DEFAULT_ZOOM = 50 / 36

/** About x, y and z: the top tips away, the right edge turns away, the layer turns clockwise. */
export function rotationMatrix(x: number, y: number, z: number): Matrix4 {
  return multiply4(turnX(x), multiply4(turnY(y), turnZ(z)))
}

export function translation4(x: number, y: number, z: number): Matrix4 {
  return [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1]
}

/** Stands a layer up about its anchor on the canvas; `aim` turns it towards something first. */
export function placeLayer3D(anchor: Point, values: Layer3D, aim?: Matrix4): Matrix4 {
  const { z, anchorZ } = values
  const turn = layerTurn3D(values)
  const aimed = aim ? multiply4(aim, turn) : turn
  const about = multiply4(aimed, translation4(-anchor.x, -anchor.y, -anchorZ))
  return multiply4(translation4(anchor.x, anchor.y, z + anchorZ), about)
}

/** Orientation, then rotation; the turn about z by `rotation` belongs to the flat box. */
export function layerTurn3D(values: Layer3D): Matrix4 {
  const { orientationX, orientationY, orientationZ, rotationX, rotationY } = values
  return multiply4(
    rotationMatrix(orientationX, orientationY, orientationZ),
    rotationMatrix(rotationX, rotationY, 0),
  )
}

/** A flat mapping that counts from the centre, as one of the scene, which counts from the top left. */
export function liftFlat({ a, b, c, d, e, f }: Matrix2D, centre: Point): Matrix4 {
  const x = e + centre.x - a * centre.x - c * centre.y
  const y = f + centre.y - b * centre.x - d * centre.y
  return [a, b, 0, 0, c, d, 0, 0, 0, 0, 1, 0, x, y, 0, 1]
}

/** What carries a box from one pose into another. */
function flatBoxMapping(from: ItemTransform, to: ItemTransform): Matrix2D {
  return multiply(boxMatrixOf(to), invert(boxMatrixOf(from)) ?? IDENTITY)
}

/** Carries a child from its own space to where it stood in the canvas when it was bound. */
export function bindingBasis({ childLocalReference, childWorldReference }: TransformParent): Matrix2D {
  return flatBoxMapping(childLocalReference, childWorldReference)
}

/** The turn that faces the point, without any roll. */
export function lookAt(eye: Vector3, point: Vector3): Matrix4 {
  const forward = normalize3(subtract3(point, eye)) ?? [0, 0, 1]
  const right = normalize3(cross3([0, 1, 0], forward)) ?? [1, 0, 0]
  return turnOfAxes(right, cross3(forward, right), forward)
}

export function turnOfAxes(right: Vector3, down: Vector3, forward: Vector3): Matrix4 {
  return [...right, 0, ...down, 0, ...forward, 0, 0, 0, 0, 1]
}

/** Whether a light of that type shines towards a point. */
export function lightAims(type: LightType): boolean {
  return type === 'directional' || type === 'spot'
}

export function cameraFor(eye: Vector3, rotation: Matrix4, zoom: number, canvas: Size): CameraRecord {
  return { eye, rotation, zoom, centre: { x: canvas.width / 2, y: canvas.height / 2 } }
}

/** Shows the canvas plane at full size. */
export function defaultCamera(canvas: Size): CameraRecord {
  const zoom = defaultZoom(canvas.width)
  return cameraFor([canvas.width / 2, canvas.height / 2, -zoom], rotationMatrix(0, 0, 0), zoom, canvas)
}

export function defaultZoom(canvasWidth: number): number {
  return canvasWidth * DEFAULT_ZOOM
}

function turnX(angle: number): Matrix4 {
  const [cos, sin] = [Math.cos(radians(angle)), Math.sin(radians(angle))]
  return [1, 0, 0, 0, 0, cos, -sin, 0, 0, sin, cos, 0, 0, 0, 0, 1]
}

function turnY(angle: number): Matrix4 {
  const [cos, sin] = [Math.cos(radians(angle)), Math.sin(radians(angle))]
  return [cos, 0, sin, 0, 0, 1, 0, 0, -sin, 0, cos, 0, 0, 0, 0, 1]
}

function turnZ(angle: number): Matrix4 {
  const [cos, sin] = [Math.cos(radians(angle)), Math.sin(radians(angle))]
  return [cos, sin, 0, 0, -sin, cos, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]
}
