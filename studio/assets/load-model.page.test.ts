/*
 * Loads models through the real worker and looks at what it hands out, once for plain data and
 * once for a Draco stream that is written here byte by byte.
 */
import { expect, it } from 'vitest'
import { encodeGlb } from './glb'
import { loadModelInWorker } from './load-model'
import { triangleGlb, triangleModel } from './model-fixture'

/** One triangle as an uncompressed stream: 1 face, 3 points, then their positions under the id 7. */
function dracoTriangle(): Uint8Array {
  const positions = new Uint8Array(new Float32Array([-1, 0, 0, 1, 0, 0, 0, 4, 0]).buffer)
  // After the magic word come version 2.2, a triangle mesh, sequential coding and two empty flag
  // bytes.
  const header = [...new TextEncoder().encode('DRACO'), 2, 2, 1, 0, 0, 0]
  // One decoder with one attribute: a position of 32-bit floats (9) with 3 components, not
  // normalized, under the id 7.
  const attribute = [1, 1, 0, 9, 3, 0, 7, 0]
  // The 1 after the two counts picks plain indices, which take one byte each for so few points.
  return new Uint8Array([...header, 1, 3, 1, 0, 1, 2, ...attribute, ...positions])
}

function dracoGlb(changes = {}): Uint8Array {
  const stream = dracoTriangle()
  // The accessors name no buffer view, so their data can come only from the stream. The id 7 in
  // the primitive has to match the one in the attribute bytes.
  const { doc } = triangleModel({
    extensionsUsed: ['KHR_draco_mesh_compression'],
    extensionsRequired: ['KHR_draco_mesh_compression'],
    buffers: [{ byteLength: stream.length }],
    bufferViews: [{ buffer: 0, byteLength: stream.length }],
    accessors: [
      { componentType: 5126, count: 3, type: 'VEC3' },
      { componentType: 5123, count: 3, type: 'SCALAR' },
    ],
    meshes: [
      {
        primitives: [
          {
            attributes: { POSITION: 0 },
            indices: 1,
            extensions: { KHR_draco_mesh_compression: { bufferView: 0, attributes: { POSITION: 7 } } },
          },
        ],
      },
    ],
    ...changes,
  })
  return encodeGlb(doc, stream)
}

it('hands out the views of a plain model', async () => {
  const model = await loadModelInWorker(triangleGlb())
  expect(model).toMatchObject({ ok: true, meshNames: ['Sail'], metadata: { triangles: 1 } })
})

it('decodes a Draco mesh into views of its own', async () => {
  const model = await loadModelInWorker(dracoGlb())
  if (!model.ok) throw new Error(model.message)
  const { json, views } = model
  // The decoded data gets new accessors, 2 and 3, behind the two of the file, and the Draco entry
  // is gone.
  expect(json).toMatchObject({
    extensionsRequired: [],
    meshes: [{ primitives: [{ attributes: { POSITION: 2 }, indices: 3, extensions: {} }] }],
  })
  // View 0 is the stream itself. Reading the whole `buffer` also proves that each decoded view has
  // one of its own; the indices come out as 32 bits, though the file declares 16.
  expect([...new Float32Array(views[1]!.buffer)]).toEqual([-1, 0, 0, 1, 0, 0, 0, 4, 0])
  expect([...new Uint32Array(views[2]!.buffer)]).toEqual([0, 1, 2])
})
