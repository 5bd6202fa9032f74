/*
 * Builds small GLB files around hand-made Draco streams and checks what the decoder makes of them.
 * `dracoTriangle` gives the stream, `compressed` a primitive that refers to it, and `model` packs
 * two streams with their description into one file. The results are read back through `readGlb`
 * and the structure check, so the new offsets, counts and types are tested together.
 */
import { expect, it } from 'vitest'
import { checkGltfStructure } from '@/assets/gltf-structure'
import type { JsonObject } from '@/assets/json-fields'
import { decodeDracoGlb, readGlb, writeGlb } from './gltf-draco'

const DRACO = 'KHR_draco_mesh_compression'

/** One triangle as an uncompressed stream: 1 face, 3 points, then their positions under the id 7. */
function dracoTriangle(positions: number[]): Uint8Array {
  const header = [...new TextEncoder().encode('DRACO'), 2, 2, 1, 0, 0, 0]
  const attribute = [1, 1, 0, 9, 3, 0, 7, 0]
  const data = new Uint8Array(new Float32Array(positions).buffer)
  return new Uint8Array([...header, 1, 3, 1, 0, 1, 2, ...attribute, ...data])
}

const FIRST = [-1, 0, 0, 1, 0, 0, 0, 4, 0]
const SECOND = [5, 0, 0, 6, 0, 0, 5, 9, 0]
/**
 * Both triangles have nine floats, so one length serves both: 11 + 6 + 8 + 36 = 61 bytes, and the
 * second stream starts at 61.
 */
const STREAM_BYTES = dracoTriangle(FIRST).length

/**
 * Each primitive made here names accessors 0 and 1, so two of them in one model share accessors
 * and force the decoder to separate them.
 */
function compressed(bufferView: number, changes: JsonObject = {}): JsonObject {
  const extensions = { [DRACO]: { bufferView, attributes: { POSITION: 7 } } }
  return { attributes: { POSITION: 0 }, indices: 1, extensions, ...changes }
}

/** Two streams in one file. */
function model(primitives: JsonObject[], changes: JsonObject = {}): Uint8Array {
  // `changes` replaces whole top-level entries, so a case that alters one accessor has to give the
  // full list.
  const json = {
    asset: { version: '2.0' },
    extensionsUsed: [DRACO, 'KHR_materials_unlit'],
    extensionsRequired: [DRACO],
    buffers: [{ byteLength: 2 * STREAM_BYTES }],
    bufferViews: [
      { buffer: 0, byteLength: STREAM_BYTES },
      { buffer: 0, byteOffset: STREAM_BYTES, byteLength: STREAM_BYTES },
    ],
    accessors: [
      { componentType: 5126, count: 3, type: 'VEC3' },
      { componentType: 5121, count: 3, type: 'SCALAR' },
    ],
    meshes: [{ primitives }],
    ...changes,
  }
  return writeGlb(json, new Uint8Array([...dracoTriangle(FIRST), ...dracoTriangle(SECOND)]))
}

it('decodes meshes that share their accessors into a plain model', async () => {
  const other = { KHR_other: {} }
  const second = compressed(1)
  // A second extension shows that only the Draco entry is taken out of the primitive.
  Object.assign(second.extensions as JsonObject, other)
  const { json, bin } = readGlb(await decodeDracoGlb(model([compressed(0), second])))!

  expect(json).toMatchObject({ extensionsUsed: ['KHR_materials_unlit'] })
  expect(json).not.toHaveProperty('extensionsRequired')
  const { accessors, views, meshes } = checkGltfStructure(json, bin)
  expect(meshes[0]!.primitives).toMatchObject([{ triangles: 1 }, { triangles: 1 }])
  const primitives = (json.meshes as { primitives: JsonObject[] }[])[0]!.primitives
  expect(primitives.map(({ extensions }) => extensions)).toEqual([undefined, other])
  const decoded = primitives.map(({ attributes, indices }) => {
    // `slice` copies the view's bytes, so `.buffer` holds that data alone and not the whole file.
    const dataOf = (index: unknown) => views[accessors[index as number]!.bufferView!]!.data!.slice().buffer
    const positions = new Float32Array(dataOf((attributes as JsonObject).POSITION))
    // The accessor first says 5121, one byte per index, but decoded indices are written with 16
    // bits.
    return [[...positions], [...new Uint16Array(dataOf(indices))]]
  })
  expect(decoded).toEqual([
    [FIRST, [0, 1, 2]],
    [SECOND, [0, 1, 2]],
  ])
})

function brokenModel(): Uint8Array {
  const bytes = model([])
  // 12 bytes of file header and 8 of chunk header come first; a zero byte in place of the brace
  // makes the JSON unreadable.
  bytes[20] = 0 // where the description begins
  return bytes
}

it.each<[string, Uint8Array, string]>([
  ['points', model([compressed(0, { mode: 0 })]), 'is not triangles, which import cannot decode.'],
  [
    'a damaged stream',
    model([compressed(0)], { bufferViews: [{ buffer: 0, byteOffset: 9, byteLength: 40 }] }),
    'does not decode (Not a Draco file.).',
  ],
  ['a stream elsewhere', model([compressed(5)]), 'does not decode (its data is not in the file).'],
  [
    'another type',
    model([compressed(0)], { accessors: [{ componentType: 5126, count: 3, type: 'VEC2' }] }),
    'does not decode (an attribute has another type than its accessor).',
  ],
  ['an unreadable description', brokenModel(), 'The model is damaged.'],
])('refuses %s', async (_case, bytes, message) => {
  await expect(decodeDracoGlb(bytes)).rejects.toThrow(message)
})

it('leaves other files alone', async () => {
  const plain = model([], { extensionsUsed: ['KHR_materials_unlit'] })
  for (const bytes of [plain, new Uint8Array(2), new TextEncoder().encode('{"asset":{"version":"2.0"}}')]) {
    // `toBe` asks for the same array, not an equal copy.
    expect(await decodeDracoGlb(bytes)).toBe(bytes)
  }
})

it('pads text with spaces and data with zeros, and leaves empty data out', () => {
  const json = { name: 'abc' }
  const file = writeGlb(json, new Uint8Array([1, 2, 3, 4, 5]))
  // The text has 14 characters and is padded to 16, so the data chunk's header starts at 36 and
  // its bytes at 44.
  expect(new TextDecoder().decode(file.subarray(20, 36))).toBe('{"name":"abc"}  ')
  expect([...file.subarray(44)]).toEqual([1, 2, 3, 4, 5, 0, 0, 0])
  expect(writeGlb(json, new Uint8Array())).toHaveLength(36)
  expect(readGlb(writeGlb(json, new Uint8Array()))).toEqual({ json, bin: new Uint8Array() })
})
