import { encodeGlb } from './glb'
import type { JsonObject } from './json-fields'

/** One triangle, 2 wide and 4 high, under a node that doubles it. */
export function triangleModel(changes: JsonObject = {}): { doc: JsonObject; bin: Uint8Array } {
  const positions = new Float32Array([-1, 0, 0, 1, 0, 0, 0, 4, 0])
  const indices = new Uint16Array([0, 1, 2, 0])
  const bin = new Uint8Array(44)
  bin.set(new Uint8Array(positions.buffer))
  bin.set(new Uint8Array(indices.buffer), 36)
  const doc: JsonObject = {
    asset: { version: '2.0' },
    buffers: [{ byteLength: 44 }],
    bufferViews: [
      { buffer: 0, byteLength: 36 },
      { buffer: 0, byteOffset: 36, byteLength: 6 },
    ],
    accessors: [
      { bufferView: 0, componentType: 5126, count: 3, type: 'VEC3' },
      { bufferView: 1, componentType: 5123, count: 3, type: 'SCALAR' },
    ],
    materials: [{ name: 'Metal' }, { name: 'Metal' }, {}],
    meshes: [{ name: 'Sail', primitives: [{ attributes: { POSITION: 0 }, indices: 1, material: 0 }] }],
    nodes: [{ mesh: 0, scale: [2, 2, 2] }],
    scenes: [{ nodes: [0] }],
    ...changes,
  }
  return { doc, bin }
}

export function triangleGlb(changes?: JsonObject): Uint8Array {
  const { doc, bin } = triangleModel(changes)
  return encodeGlb(doc, bin)
}
