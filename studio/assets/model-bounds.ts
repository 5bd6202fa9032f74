/*
 * Works out the box around a model by walking its default scene, placing each primitive's own box
 * in the scene and joining the results. A primitive's box comes from the recorded limits of its
 * positions or, without them, from the points themselves. Matrices are lists of 16 numbers, column
 * by column, and a parent is multiplied from the left. The model must have passed the structure
 * check, since indices are followed here without looking.
 */
import { IDENTITY4, type Matrix4, multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import { childNodesOf, sceneRoots } from './gltf-nodes'
import { type AccessorRecord, COMPONENT_BYTES, type ValidatedModel, type ViewRecord } from './gltf-records'
import type { JsonObject } from './json-fields'
import type { ModelSummary } from './records'

type Bounds = ModelSummary['bounds']

/** Of a model without a known size. */
const UNIT_BOX: Bounds = { min: [-0.5, -0.5, -0.5], max: [0.5, 0.5, 0.5] }

/** The box around what the default scene draws, in units of the model. */
export function modelBounds(model: ValidatedModel, warnings: string[]): Bounds {
  // Starts inside out, so that the first point sets both ends. If nothing is drawn it stays that
  // way, which the last line of the method recognises.
  const min: Three = [Infinity, Infinity, Infinity]
  const max: Three = [-Infinity, -Infinity, -Infinity]
  const add = (matrix: Matrix4, box: Bounds) => {
    // All eight corners are needed: after a rotation any of them can be the outermost.
    for (const corner of cornersOf(box)) {
      placePoint4(matrix, corner).forEach((value, axis) => {
        min[axis] = Math.min(min[axis]!, value)
        max[axis] = Math.max(max[axis]!, value)
      })
    }
  }
  // Nothing here stops a cycle, so the walk relies on the nodes forming a tree.
  const visit = (index: number, parent: Matrix4) => {
    const node = model.nodes[index]!
    const world = multiply4(parent, nodeLocalMatrix(node))
    const primitives = typeof node.mesh === 'number' ? model.meshes[node.mesh]!.primitives : []
    for (const { position } of primitives) {
      if (position === undefined) continue
      const box = accessorBox(model.accessors[position]!, model.views)
      // A skinned mesh ignores the matrix of its own node, parents included.
      if (box) add(node.skin === undefined ? world : boundSkinMatrix(model, node.skin as number), box)
      else warnings.push('A compressed mesh has no recorded size; its bounds are estimated.')
    }
    for (const child of childNodesOf(node)) visit(child, world)
  }
  for (const root of sceneRoots(model)) visit(root, IDENTITY4)
  // One infinite or NaN side is enough to give up the whole box for the unit box.
  return min[0] <= max[0] && [...min, ...max].every(Number.isFinite) ? { min, max } : UNIT_BOX
}

type Three = [number, number, number]

/**
 * Joints place the vertices of a skin, whatever node holds it. While it is not bent they all do the same,
 * such as bringing centimetres to metres.
 */
function boundSkinMatrix({ doc, nodes, parents, accessors, views }: ValidatedModel, index: number): Matrix4 {
  const { joints, inverseBindMatrices } = (doc.skins as { joints: number[]; inverseBindMatrices?: number }[])[
    index
  ]!
  let place = IDENTITY4
  // Climbs from the first joint to its root, where the parent is negative. Each ancestor goes to
  // the left of what is gathered so far, so the result equals root × … × joint.
  for (let node = joints[0]!; node >= 0; node = parents[node]!) {
    place = multiply4(nodeLocalMatrix(nodes[node]!), place)
  }
  if (inverseBindMatrices === undefined) return place
  const { bufferView, sparse, byteOffset } = accessors[inverseBindMatrices]!
  const data = bufferView === undefined || sparse ? null : views[bufferView]!.data
  // `place` alone would be half of the product and could move the mesh far off, so it is dropped
  // as well.
  if (!data) return IDENTITY4
  // Reads the first matrix of the accessor, the one that belongs to `joints[0]`.
  const view = new DataView(data.buffer, data.byteOffset + byteOffset)
  return multiply4(
    place,
    IDENTITY4.map((_, at) => view.getFloat32(at * 4, true)),
  )
}

function cornersOf({ min, max }: Bounds): Vector3[] {
  // Each bit picks the end of one axis: corner 5 is binary 101, so max x, min y and max z.
  return [0, 1, 2, 3, 4, 5, 6, 7].map((corner) => [
    corner & 1 ? max[0] : min[0],
    corner & 2 ? max[1] : min[1],
    corner & 4 ? max[2] : min[2],
  ])
}

function nodeLocalMatrix(node: JsonObject): Matrix4 {
  if (Array.isArray(node.matrix)) return node.matrix
  const {
    translation = [0, 0, 0],
    rotation = [0, 0, 0, 1],
    scale = [1, 1, 1],
  } = node as { translation?: Three; rotation?: [...Three, number]; scale?: Three }
  // Brings the quaternion to length 1. One of only zeros would divide by 0; with 1 instead it
  // gives no rotation.
  const length = Math.hypot(...rotation) || 1
  const [x, y, z, w] = rotation.map((value) => value / length) as [...Three, number]
  const [sx, sy, sz] = scale
  // Each group of four is a column: a rotated axis times its scale, then the translation. Thus
  // scale applies first, then rotation, then translation.
  return [
    ...[(1 - 2 * (y * y + z * z)) * sx, 2 * (x * y + z * w) * sx, 2 * (x * z - y * w) * sx, 0],
    ...[2 * (x * y - z * w) * sy, (1 - 2 * (x * x + z * z)) * sy, 2 * (y * z + x * w) * sy, 0],
    ...[2 * (x * z + y * w) * sz, 2 * (y * z - x * w) * sz, (1 - 2 * (x * x + y * y)) * sz, 0],
    ...[...translation, 1],
  ]
}

function accessorBox(accessor: AccessorRecord, views: readonly ViewRecord[]): Bounds | null {
  const { min, max, components, bufferView, sparse } = accessor
  const decode = (value: number) => decodeNormalized(value, accessor)
  // Recorded limits spare a pass over the points. They are stored like the data, so normalized
  // integers have to be decoded too.
  if (min && max && components === 3) {
    return { min: min.map(decode) as Three, max: max.map(decode) as Three }
  }
  // Null for points without a view, with sparse changes or with undecoded data: what could be read
  // would not be the real points.
  const data = bufferView === undefined || sparse ? null : views[bufferView]!.data
  return data && components >= 3 ? measurePoints(accessor, data, decode) : null
}

function measurePoints(
  { count, componentType, byteOffset, stride }: AccessorRecord,
  data: Uint8Array,
  decode: (value: number) => number,
): Bounds {
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength)
  const read = COMPONENT_READERS[componentType]
  const bytes = COMPONENT_BYTES[componentType]
  const min: Three = [Infinity, Infinity, Infinity]
  const max: Three = [-Infinity, -Infinity, -Infinity]
  for (let element = 0; element < count; element++) {
    for (let axis = 0; axis < 3; axis++) {
      // With a stride of 12 and 4-byte floats, y of element 2 lies at 2 × 12 + 1 × 4 = 28 after
      // `byteOffset`.
      const value = decode(read(view, byteOffset + element * stride + axis * bytes))
      // A single NaN or infinite value must not spoil the box of the other points.
      if (!Number.isFinite(value)) continue
      if (value < min[axis]!) min[axis] = value
      if (value > max[axis]!) max[axis] = value
    }
  }
  return { min, max }
}

/**
 * glTF data is little-endian, so each reader of several bytes says so; a typed array would follow
 * the machine and need aligned offsets.
 */
const COMPONENT_READERS: Record<keyof typeof COMPONENT_BYTES, (view: DataView, at: number) => number> = {
  5120: (view, at) => view.getInt8(at),
  5121: (view, at) => view.getUint8(at),
  5122: (view, at) => view.getInt16(at, true),
  5123: (view, at) => view.getUint16(at, true),
  5125: (view, at) => view.getUint32(at, true),
  5126: (view, at) => view.getFloat32(at, true),
}

function decodeNormalized(value: number, { normalized, componentType }: AccessorRecord): number {
  if (!normalized) return value
  // The signed range has one more value below 0: −128 / 127 is about −1.008 and is raised to −1.
  if (componentType === 5120) return Math.max(value / 127, -1)
  if (componentType === 5121) return value / 255
  if (componentType === 5122) return Math.max(value / 32767, -1)
  return componentType === 5123 ? value / 65535 : value
}
