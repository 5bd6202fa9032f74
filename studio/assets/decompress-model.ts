/*
 * Turns a checked glTF model into one without Meshopt or Draco compression. It works on a clone of
 * the JSON: packed buffer views are unpacked in place, then Draco primitives are decoded together
 * and written as new views and accessors at the end of the lists. Last, the names of the
 * compressions are removed. The order matters, as the new entries are numbered by the length of
 * `views`, which must already match the described views.
 */
import { MeshoptDecoder } from 'three/addons/libs/meshopt_decoder.module.js'
import type { DecodedMesh, DracoSpec } from './draco-decode'
import { decodeDracoMeshes } from './draco-workers'
import { meshoptEntryOf } from './gltf-buffers'
import { sceneRoots } from './gltf-nodes'
import { DRACO, MESHOPT_EXTENSIONS, type ValidatedModel } from './gltf-records'
import { type JsonObject, readExtensionEntry, readObjectList } from './json-fields'

export interface PlainModel {
  /** Without any trace of compression. */
  json: JsonObject
  /** The bytes of each buffer view. */
  views: Uint8Array[]
}

/** A primitive that a Draco stream brings, and where its data goes. */
interface QueuedPrimitive {
  primitive: JsonObject
  spec: DracoSpec
  names: readonly string[]
}

const COMPRESSIONS: readonly string[] = [DRACO, ...MESHOPT_EXTENSIONS]
/**
 * The Draco decoder hands out triangles as 32-bit numbers, so their accessors are declared with
 * this type, whatever the old one said.
 */
const UNSIGNED_INT = 5125

/** The model's geometry as the engine reads it. Only checked models come here, so all sizes are known to agree. */
export async function decompressModel(model: ValidatedModel, bin: Uint8Array | null): Promise<PlainModel> {
  // The steps below delete and replace fields, which must not reach the model's own document.
  const json = structuredClone(model.doc)
  // Without a scene the engine would draw nothing.
  if (model.scene < 0) json.scenes = [{ nodes: sceneRoots(model) }]
  const views = await decodeMeshoptViews(model, json, bin)
  const queue = queueDracoPrimitives(model, json)
  if (queue.length > 0) await decodeDracoPrimitives(queue, json, views)
  // A name left under `extensionsRequired` would ask a loader for a decoder that the data no
  // longer needs.
  for (const key of ['extensionsUsed', 'extensionsRequired']) {
    const names = json[key] as string[] | undefined
    if (names) json[key] = names.filter((name) => !COMPRESSIONS.includes(name))
  }
  return { json, views }
}

/** How a view is packed, as the reader of the model has checked it. */
type MeshoptEntry = Partial<Record<'byteOffset' | 'byteLength' | 'count' | 'byteStride', number>> & {
  mode: string
  filter?: string
}

async function decodeMeshoptViews(
  { views }: ValidatedModel,
  json: JsonObject,
  bin: Uint8Array | null,
): Promise<Uint8Array[]> {
  const described = readObjectList(json, 'bufferViews', 'bufferViews')
  // A view without `data` is a packed one. The decoder is awaited just when there is such a view.
  if (views.some(({ data }) => !data)) await MeshoptDecoder.ready
  return views.map(({ data, byteLength }, index) => {
    // Copied, so the result shares no memory with the model.
    if (data) return data.slice()
    const view = described[index]!
    const entry = meshoptEntryOf(view) as MeshoptEntry
    // The entry's `byteLength` is the packed size in `bin`; the view's own is the size after
    // unpacking.
    const { byteOffset = 0, byteLength: packedLength = 0, count = 0, byteStride = 0, mode, filter } = entry
    const decoded = new Uint8Array(byteLength)
    const packed = bin!.subarray(byteOffset, byteOffset + packedLength)
    MeshoptDecoder.decodeGltfBuffer(decoded, count, byteStride, packed, mode, filter)
    delete view.extensions
    return decoded
  })
}

function queueDracoPrimitives(model: ValidatedModel, json: JsonObject): QueuedPrimitive[] {
  // Flattened in the same order as `records` below, so one index fits both.
  const primitives = readObjectList(json, 'meshes', 'meshes').flatMap((mesh) =>
    readObjectList(mesh, 'primitives', 'Mesh primitives'),
  )
  const records = model.meshes.flatMap((mesh) => mesh.primitives)
  return primitives.flatMap((primitive, index) => {
    const entry = readExtensionEntry(primitive, DRACO)
    // Skipped primitives still count in `index`, so the match with `records` holds.
    if (!entry) return []
    const ids = entry.attributes as Record<string, number>
    const names = Object.keys(ids)
    const attributes = primitive.attributes as Record<string, number>
    const spec: DracoSpec = {
      stream: model.views[entry.bufferView as number]!.data!,
      points: records[index]!.vertices,
      attributes: names.map((name) => {
        // A name leads to two numbers: in `attributes` to the accessor, in `ids` to the attribute
        // in the stream.
        const { components, componentType } = model.accessors[attributes[name]!]!
        return { id: ids[name]!, components, componentType }
      }),
      indexCount: records[index]!.elements,
    }
    return [{ primitive, spec, names }]
  })
}

async function decodeDracoPrimitives(
  queue: readonly QueuedPrimitive[],
  json: JsonObject,
  views: Uint8Array[],
): Promise<void> {
  const meshes = await decodeDracoMeshes(queue.map(({ spec }) => spec))
  const writer = new AccessorWriter(json, views)
  // Relies on the decoded meshes coming back in the order of the queue.
  for (const [at, { primitive, spec, names }] of queue.entries()) {
    writeDecoded(primitive, names, meshes[at]!, spec.indexCount, writer)
  }
}

function writeDecoded(
  primitive: JsonObject,
  names: readonly string[],
  decoded: DecodedMesh,
  indexCount: number,
  writer: AccessorWriter,
): void {
  const attributes = primitive.attributes as Record<string, number>
  for (const [at, name] of names.entries()) {
    const data = decoded.attributes[at]!
    const accessor = attributes[name]!
    // The stride follows from the data: 400 bytes for 100 points give 4, even if an element fills
    // just 3 of them.
    attributes[name] = writer.write(accessor, data, data.length / writer.countOf(accessor))
  }
  const indices = primitive.indices as number | undefined
  // A primitive without indices gets some here, as the decoded mesh is made of indexed triangles.
  primitive.indices = writer.write(indices, decoded.indices, undefined, {
    componentType: UNSIGNED_INT,
    count: indexCount,
    type: 'SCALAR',
  })
  // Takes out the Draco entry and keeps the primitive's other extensions.
  const { [DRACO]: _decoded, ...extensions } = primitive.extensions as JsonObject
  primitive.extensions = extensions
}

/** Gives decoded data accessors of its own, as primitives may have shared theirs. */
class AccessorWriter {
  private readonly accessors: JsonObject[]
  private readonly described: JsonObject[]

  constructor(
    json: JsonObject,
    private readonly views: Uint8Array[],
  ) {
    // What `write` pushes reaches the result only if these are the very arrays inside `json`.
    this.accessors = readObjectList(json, 'accessors', 'accessors')
    this.described = readObjectList(json, 'bufferViews', 'bufferViews')
  }

  countOf(accessor: number): number {
    return this.accessors[accessor]!.count as number
  }

  write(
    accessor: number | undefined,
    data: Uint8Array,
    byteStride?: number,
    changes: JsonObject = {},
  ): number {
    // The description and the bytes are pushed together, so both lists stay equally long and share
    // their numbers. An undefined stride adds no field.
    this.described.push({ buffer: 0, byteLength: data.length, ...(byteStride && { byteStride }) })
    this.views.push(data)
    const held = accessor === undefined ? {} : this.accessors[accessor]
    // The old accessor stays untouched for others that use it. Its fields are carried over,
    // `changes` override them, and the place of the data comes last.
    this.accessors.push({ ...held, ...changes, bufferView: this.views.length - 1, byteOffset: 0 })
    return this.accessors.length - 1
  }
}
