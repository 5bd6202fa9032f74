/*
 * Turns a GLB whose meshes are Draco streams into one with plain vertex and index data. `readGlb`
 * splits the file into its description and binary data; the description is then changed in place
 * while decoded arrays are appended to the data, and `writeGlb` packs both again. Accessors must
 * be separated before the first primitive is decoded, because decoding writes counts, types and
 * views into them. The decoder works in WebAssembly memory, so its objects and blocks are released
 * by hand, also after a failure.
 */
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { compileFunction } from 'node:vm'
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { DracoModule } from '@/assets/draco-decode'
import { encodeGlb, paddedLength } from '@/assets/glb'
import { DRACO } from '@/assets/gltf-records'
import {
  type JsonObject,
  readExtensionEntry,
  readNameList,
  readObjectField,
  readObjectList,
} from '@/assets/json-fields'

export interface Glb {
  json: JsonObject
  /** Empty when the file has no data. */
  bin: Uint8Array
}

type MeshDecoder = InstanceType<DracoModule['Decoder']>
type Mesh = InstanceType<DracoModule['Mesh']>

interface NodeMeshDecoder extends MeshDecoder {
  DecodeArrayToMesh(stream: Uint8Array, length: number, mesh: Mesh): { ok(): boolean; error_msg(): string }
  GetTrianglesUInt16Array: MeshDecoder['GetTrianglesUInt32Array']
}

/**
 * The decoder's type constants are numeric properties of the module, looked up by the names in
 * `DracoType`.
 */
type DracoDecoder = Omit<DracoModule, 'Decoder'> & {
  Decoder: new () => NodeMeshDecoder
} & Record<DracoType, number>

type DracoType = 'DT_INT8' | 'DT_UINT8' | 'DT_INT16' | 'DT_UINT16' | 'DT_UINT32' | 'DT_FLOAT32'
type Elements = Int8Array | Uint8Array | Int16Array | Uint16Array | Uint32Array | Float32Array

interface ElementType<T extends Elements> {
  new (buffer: ArrayBuffer): T
  BYTES_PER_ELEMENT: number
}

const MAGIC = 0x46546c67
const JSON_CHUNK = 0x4e4f534a
const BIN_CHUNK = 0x004e4942
const HEADER_BYTES = 12
const CHUNK_HEADER_BYTES = 8

const TRIANGLES = 4
const UNSIGNED_SHORT = 5123
const UNSIGNED_INT = 5125

/**
 * Ties an accessor's component type to the array that holds its values and the type asked of the
 * decoder. The key is unknown because it comes straight from the file; a value not listed here
 * gets the mesh refused.
 */
const COMPONENTS = new Map<unknown, { elements: ElementType<Elements>; type: DracoType }>([
  [5120, { elements: Int8Array, type: 'DT_INT8' }],
  [5121, { elements: Uint8Array, type: 'DT_UINT8' }],
  [5122, { elements: Int16Array, type: 'DT_INT16' }],
  [UNSIGNED_SHORT, { elements: Uint16Array, type: 'DT_UINT16' }],
  [UNSIGNED_INT, { elements: Uint32Array, type: 'DT_UINT32' }],
  [5126, { elements: Float32Array, type: 'DT_FLOAT32' }],
])

/** The same model with plain meshes, for readers without a Draco decoder; other bytes come back as they are. */
export async function decodeDracoGlb(bytes: Uint8Array): Promise<Uint8Array> {
  const glb = readGlb(bytes)
  if (!glb || !readNameList(glb.json, 'extensionsUsed', 'extensionsUsed').includes(DRACO)) return bytes
  const { json, bin } = glb
  // Loaded only after the check above, so models without Draco never wait for it.
  const decoder = await draco()
  const primitives = readObjectList(json, 'meshes', 'meshes').flatMap((mesh) =>
    readObjectList(mesh, 'primitives', 'Mesh primitives'),
  )
  separateAccessors(json, primitives)

  // The old data stays in front, compressed streams included, so the offsets of existing views
  // remain right.
  const parts = [bin]
  let length = bin.length
  // Adds one array behind the data and returns the index of its new view. Zeros fill the gap up to
  // the padded offset: 36 bytes added at offset 124 make the length 160. It takes the whole
  // `data.buffer`, which is right only because `decoded` returns arrays with a buffer of their
  // own.
  const append = (data: Elements) => {
    const byteOffset = paddedLength(length)
    parts.push(new Uint8Array(byteOffset - length), new Uint8Array(data.buffer))
    length = byteOffset + data.byteLength
    // The list exists by now: `streamOf` has found the primitive's compressed view in it.
    const views = json.bufferViews as JsonObject[]
    return views.push({ buffer: 0, byteOffset, byteLength: data.byteLength }) - 1
  }
  for (const primitive of primitives) decodePrimitiveInPlace(decoder, glb, primitive, append)
  dropDracoExtension(json)
  const [buffer] = readObjectList(json, 'buffers', 'buffers')
  if (buffer) buffer.byteLength = length
  return writeGlb(json, Buffer.concat(parts))
}

/** Null for other files. More lenient than the library’s reader: whoever gets the model judges it. */
export function readGlb(bytes: Uint8Array): Glb | null {
  // The bytes may be a window into a larger buffer, so the view needs their offset and length.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length < HEADER_BYTES || view.getUint32(0, true) !== MAGIC) return null
  let json: unknown
  let bin = new Uint8Array()
  // Each round moves on by at least the 8 bytes of a chunk header, so an empty chunk can't stall
  // the loop. A length beyond the end of the file is cut by `subarray` and ends it. Chunks of
  // other types are skipped.
  for (let at = HEADER_BYTES; at + CHUNK_HEADER_BYTES <= bytes.length; ) {
    const start = at + CHUNK_HEADER_BYTES
    const end = start + view.getUint32(at, true)
    const type = view.getUint32(at + 4, true)
    const data = bytes.subarray(start, end)
    if (type === JSON_CHUNK) json = readDescription(data)
    if (type === BIN_CHUNK) bin = new Uint8Array(data)
    at = end
  }
  return isRecord(json) ? { json, bin } : null
}

function readDescription(data: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder().decode(data))
  } catch (error) {
    throw new Error('The model is damaged. Export it again.', { cause: error })
  }
}

/**
 * Empty data is passed as null, so that no binary chunk is written.
 */
export function writeGlb(json: JsonObject, bin: Uint8Array): Uint8Array {
  return encodeGlb(json, bin.length > 0 ? bin : null)
}

/** Each stream has an order of its own for its vertices, so its accessors can't serve other primitives too. */
function separateAccessors(json: JsonObject, primitives: readonly JsonObject[]): void {
  const accessors = readObjectList(json, 'accessors', 'accessors')
  const isCompressed = (primitive: JsonObject) => readExtensionEntry(primitive, DRACO) !== undefined
  const plain = primitives.filter((primitive) => !isCompressed(primitive))
  // Accessors of uncompressed primitives are taken from the start, since their data must keep its
  // meaning.
  const taken = new Set(
    plain.flatMap((primitive) => [...Object.values(attributesOf(primitive)), primitive.indices]),
  )
  const separate = (index: unknown) => {
    // The first compressed user keeps an accessor and later ones get a copy at the end of the
    // list. With two accessors and two primitives that both use 0 and 1, the second primitive ends
    // up with 2 and 3.
    if (taken.has(index)) return accessors.push({ ...accessors[index as number] }) - 1
    taken.add(index)
    return index
  }
  for (const primitive of primitives.filter(isCompressed)) {
    const attributes = attributesOf(primitive)
    for (const name of Object.keys(attributes)) attributes[name] = separate(attributes[name])
    if (primitive.indices !== undefined) primitive.indices = separate(primitive.indices)
  }
}

function decodePrimitiveInPlace(
  decoder: DracoDecoder,
  { json, bin }: Glb,
  primitive: JsonObject,
  append: (data: Elements) => number,
): void {
  const entry = readExtensionEntry(primitive, DRACO)
  if (!entry) return
  // A primitive without a mode is made of triangles by the glTF standard.
  if ((primitive.mode ?? TRIANGLES) !== TRIANGLES) {
    throw new Error('The model has a Draco mesh that is not triangles, which import cannot decode.')
  }
  const stream = streamOf(json, bin, entry.bufferView)
  // The whole primitive is decoded before its accessors get new views. An empty name marks the
  // indices, which have no attribute name.
  for (const [name, data] of decodePrimitive(decoder, json, primitive, stream)) {
    const accessor = accessorOf(json, name ? attributesOf(primitive)[name] : primitive.indices)
    // The view begins exactly at this data, so an offset left from before would point past its
    // start.
    Object.assign(accessor, { bufferView: append(data), byteOffset: 0 })
  }
  const { [DRACO]: _decoded, ...others } = primitive.extensions as JsonObject
  if (Object.keys(others).length > 0) primitive.extensions = others
  else delete primitive.extensions
}

function streamOf(json: JsonObject, bin: Uint8Array, index: unknown): Uint8Array {
  const view = readObjectList(json, 'bufferViews', 'bufferViews')[index as number]
  const [buffer] = readObjectList(json, 'buffers', 'buffers')
  // Only the first buffer without a `uri` is the binary chunk of the file itself; data elsewhere
  // can't be reached from here.
  if (view?.buffer !== 0 || !buffer || buffer.uri !== undefined) {
    refuseMesh('its data is not in the file')
  }
  const { byteOffset = 0, byteLength } = view as { byteOffset?: number; byteLength: number }
  // This shares memory with `bin`, and a range past its end is shortened rather than refused.
  return bin.subarray(byteOffset, byteOffset + byteLength)
}

/** The values of each attribute by its name, then the indices under the empty name. */
function decodePrimitive(
  decoder: DracoDecoder,
  json: JsonObject,
  primitive: JsonObject,
  stream: Uint8Array,
): Map<string, Elements> {
  // Both objects lie in the decoder's own memory, which JavaScript doesn't collect, hence the
  // `finally` below.
  const meshDecoder = new decoder.Decoder()
  const mesh = new decoder.Mesh()
  try {
    const status = meshDecoder.DecodeArrayToMesh(stream, stream.length, mesh)
    if (!status.ok()) refuseMesh(status.error_msg())
    if (mesh.num_points() === 0) refuseMesh('it is empty')
    const arrays = new Map<string, Elements>()
    const ids = readObjectField(readExtensionEntry(primitive, DRACO)!, 'attributes', 'A Draco attribute map')
    for (const [name, id] of Object.entries(ids)) {
      const accessor = accessorOf(json, attributesOf(primitive)[name])
      arrays.set(name, readAttribute(decoder, meshDecoder, mesh, id as number, accessor))
      // The stream decides the count, whatever the accessor said before.
      accessor.count = mesh.num_points()
    }
    if (primitive.indices !== undefined) {
      const accessor = accessorOf(json, primitive.indices)
      // Only an accessor of 32-bit indices is read wide; one of 8 bits is widened to 16, and its
      // component type is corrected below.
      const indices = readIndices(decoder, meshDecoder, mesh, accessor.componentType === UNSIGNED_INT)
      arrays.set('', indices)
      accessor.count = indices.length
      accessor.componentType = indices instanceof Uint32Array ? UNSIGNED_INT : UNSIGNED_SHORT
    }
    return arrays
  } finally {
    decoder.destroy(mesh)
    decoder.destroy(meshDecoder)
  }
}

function readAttribute(
  decoder: DracoDecoder,
  meshDecoder: NodeMeshDecoder,
  mesh: Mesh,
  id: number,
  accessor: JsonObject,
): Elements {
  const attribute = meshDecoder.GetAttributeByUniqueId(mesh, id)
  // The binding returns an object even for an unknown id; a null pointer inside it tells that
  // nothing was found.
  if (attribute.ptr === 0) refuseMesh('it lacks an attribute')
  const size = attribute.num_components()
  const component = COMPONENTS.get(accessor.componentType)
  // Three components need `VEC3` and one needs `SCALAR`, so a matrix accessor never matches.
  if (!component || accessor.type !== (size === 1 ? 'SCALAR' : `VEC${size}`)) {
    refuseMesh('an attribute has another type than its accessor')
  }
  const { elements, type } = component
  // Three points with three components make 9 values, or 36 bytes as floats.
  return decoded(decoder, elements, mesh.num_points() * size, (bytes, address) => {
    if (!meshDecoder.GetAttributeDataArrayForAllPoints(mesh, attribute, decoder[type], bytes, address)) {
      refuseMesh('an attribute can’t be read')
    }
  })
}

function readIndices(
  decoder: DracoDecoder,
  meshDecoder: NodeMeshDecoder,
  mesh: Mesh,
  isWide: boolean,
): Uint16Array | Uint32Array {
  const read = isWide ? 'GetTrianglesUInt32Array' : 'GetTrianglesUInt16Array'
  const elements: ElementType<Uint16Array | Uint32Array> = isWide ? Uint32Array : Uint16Array
  // A face is a triangle, so it gives three indices.
  return decoded(decoder, elements, mesh.num_faces() * 3, (bytes, address) => {
    if (!meshDecoder[read](mesh, bytes, address)) refuseMesh('its triangles can’t be read')
  })
}

/** What `write` leaves in a block of the decoder's memory. */
function decoded<T extends Elements>(
  decoder: Pick<DracoDecoder, 'HEAPU8' | '_malloc' | '_free'>,
  elements: ElementType<T>,
  count: number,
  write: (bytes: number, address: number) => void,
): T {
  // Takes a block, lets `write` fill it and copies it out. The block is freed even when `write`
  // refuses the mesh.
  const bytes = count * elements.BYTES_PER_ELEMENT
  const address = decoder._malloc(bytes)
  if (address === 0) refuseMesh('it needs too much memory')
  try {
    write(bytes, address)
    // `HEAPU8` is read only after `write`, because memory that grows meanwhile gets a new view.
    // The inner `Uint8Array` copies the bytes, so the result outlives the block and its buffer
    // holds nothing else.
    return new elements(new Uint8Array(decoder.HEAPU8.subarray(address, address + bytes)).buffer)
  } finally {
    decoder._free(address)
  }
}

function dropDracoExtension(json: JsonObject): void {
  for (const key of ['extensionsUsed', 'extensionsRequired']) {
    const names = readNameList(json, key, key).filter((name) => name !== DRACO)
    // A list that held only Draco is removed, not left empty.
    if (names.length > 0) json[key] = names
    else delete json[key]
  }
}

function attributesOf(primitive: JsonObject): JsonObject {
  return readObjectField(primitive, 'attributes', 'A primitive’s attributes')
}

function accessorOf(json: JsonObject, index: unknown): JsonObject {
  const accessor = readObjectList(json, 'accessors', 'accessors')[index as number]
  return accessor ?? refuseMesh('an accessor is missing')
}

function refuseMesh(reason: string): never {
  throw new Error(`A Draco mesh in the model does not decode (${reason}).`)
}

/**
 * Keeps the promise rather than the decoder, so calls that overlap share one load.
 */
let loading: Promise<DracoDecoder> | undefined

function draco(): Promise<DracoDecoder> {
  loading ??= loadDraco()
  return loading
}

/** The wrapper is a CommonJS script in a package of modules, so Node doesn't import it as it is. */
async function loadDraco(): Promise<DracoDecoder> {
  const require = createRequire(import.meta.url)
  const file = require.resolve('three/addons/libs/draco/gltf/draco_wasm_wrapper.js')
  const folder = dirname(file)
  const [source, wasmBinary] = await Promise.all([
    readFile(file, 'utf8'),
    readFile(join(folder, 'draco_decoder.wasm')),
  ])
  const script = { exports: {} }
  const names = ['module', 'exports', 'require', '__dirname']
  // The names and the arguments must stay in the same order, as Node's own CommonJS wrapper would
  // pass them.
  compileFunction(source, names, { filename: file })(script, script.exports, require, folder)
  // Read after the script has run, since it may replace `module.exports` with its own function.
  const create = script.exports as (options: { wasmBinary: Uint8Array }) => Promise<DracoDecoder>
  // With the bytes handed over, the wrapper needn't locate or fetch the WebAssembly file itself.
  return create({ wasmBinary })
}
