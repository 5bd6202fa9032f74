/*
 * Builds small models in memory for tests: one triangle, plain or with a compressed texture, as
 * document and bytes or packed as a GLB. The offsets in the documents and the byte layouts written
 * here must agree, since the readers check them against each other.
 */
import { encodeGlb } from './glb'
import type { JsonObject } from './json-fields'

/** One triangle, 2 wide and 4 high, under a node that doubles it. */
export function triangleModel(changes: JsonObject = {}): { doc: JsonObject; bin: Uint8Array } {
  const positions = new Float32Array([-1, 0, 0, 1, 0, 0, 0, 4, 0])
  // The fourth index only fills up to 4 bytes: 36 + 8 = 44, while the view below covers just the 6
  // bytes in use.
  const indices = new Uint16Array([0, 1, 2, 0])
  const bin = new Uint8Array(44)
  bin.set(new Uint8Array(positions.buffer))
  bin.set(new Uint8Array(indices.buffer), 36)
  // `changes` replaces whole top-level fields and merges nothing within them, so a new `accessors`
  // list has to be complete.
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

/** The same triangle with one colour from a compressed texture. */
export function basisTriangleGlb(color: readonly [number, number, number]): Uint8Array {
  const { doc, bin } = triangleModel()
  const image = basisTexture(color)
  const joined = new Uint8Array(bin.length + image.length)
  joined.set(bin)
  joined.set(image, bin.length)
  // The texture's view is appended, so its index is the old length, 2, and the views of the
  // triangle keep theirs.
  const views = doc.bufferViews as JsonObject[]
  return encodeGlb(
    {
      ...doc,
      extensionsUsed: ['KHR_texture_basisu'],
      extensionsRequired: ['KHR_texture_basisu'],
      buffers: [{ byteLength: joined.length }],
      bufferViews: [...views, { buffer: 0, byteOffset: bin.length, byteLength: image.length }],
      images: [{ bufferView: views.length, mimeType: 'image/ktx2' }],
      textures: [{ extensions: { KHR_texture_basisu: { source: 0 } } }],
      materials: [{ pbrMetallicRoughness: { baseColorTexture: { index: 0 } }, doubleSided: true }],
    },
    joined,
  )
}

/** A KTX2 file with one block of 4 × 4 equal texels in UASTC. */
function basisTexture([red, green, blue]: readonly [number, number, number]): Uint8Array {
  // The header takes 80 bytes, the level index 24 and the descriptor 44; the block starts at 160,
  // a multiple of 16, and ends the file.
  const bytes = new Uint8Array(176)
  const view = new DataView(bytes.buffer)
  const write = (offset: number, values: readonly number[]) => {
    for (const [index, value] of values.entries()) view.setUint32(offset + index * 4, value, true)
  }
  bytes.set([171, 75, 84, 88, 32, 50, 48, 187, 13, 10, 26, 10])
  // Width and height are 4, with one face and one level; the last two numbers place the descriptor
  // at 104 with 44 bytes.
  write(12, [0, 1, 4, 4, 0, 0, 1, 1, 0, 104, 44])
  // Offset, length and unpacked length of the level, each as a low and a high word. Its single
  // block allows exactly these 16 bytes.
  write(80, [160, 0, 16, 0, 16, 0])
  // The low byte of the fourth word is the colour model 166, at 104 + 12 = 116, where `probeKtx2`
  // looks for it.
  write(104, [44, 0, 2 | (40 << 16), 166 | (1 << 8) | (2 << 16), 0x0303, 16, 0, (127 << 16) | (3 << 24)])
  write(144, [0xffffffff])
  // The mode of a single colour takes 5 bits, and the channels follow without a gap.
  const block = 0x17n | (BigInt(red | (green << 8) | (blue << 16)) << 5n) | (255n << 29n)
  // Red starts at bit 5, green at 13, blue at 21 and the opaque alpha at 29. That is 37 bits in
  // all, so the other 8 bytes of the block stay 0.
  view.setBigUint64(160, block, true)
  return bytes
}
