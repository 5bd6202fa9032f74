/*
 * Decodes Draco mesh streams into plain bytes with a WebAssembly decoder whose memory is capped.
 * `createDraco` loads script and code once and makes a new instance per call. `decodeDracoMesh`
 * then checks the decoded sizes against the spec before it copies attributes and triangles out of
 * the decoder's memory. When the decoder itself fails, its instance is no longer fit for use and
 * the caller has to drop it.
 */
import decoderUrl from 'three/addons/libs/draco/gltf/draco_decoder.wasm?url'
import { throwReaderError } from './bounded-reading'
import { COMPONENT_BYTES, type ComponentType } from './gltf-records'
import { loadPlainScript } from './plain-script'
import { ReaderError } from './records'

interface DracoAttribute {
  /** In the stream. */
  id: number
  /**
   * Numbers per point, such as 3 for a position.
   */
  components: number
  componentType: ComponentType
}

export interface DracoSpec {
  stream: Uint8Array
  /**
   * Has to equal the number of points in the stream, or decoding is refused.
   */
  points: number
  attributes: readonly DracoAttribute[]
  /** Of the triangles, three a triangle. */
  indexCount: number
}

export interface DecodedMesh {
  /** Elements on multiples of 4 bytes, in the order asked for. */
  attributes: Uint8Array[]
  /**
   * Unsigned 32-bit numbers, 4 bytes an index.
   */
  indices: Uint8Array
}

/** The part of the decoder that is used; objects live in its memory until they are destroyed. */
export interface DracoModule {
  /**
   * A view of the current memory. Growing the memory replaces it, so it must be read anew after
   * calls that may allocate.
   */
  HEAPU8: Uint8Array
  Decoder: new () => DracoDecoder
  Mesh: new () => DracoMesh
  destroy(object: object): void
  _malloc(bytes: number): number
  _free(address: number): void
}

interface DracoMesh {
  num_points(): number
  num_faces(): number
}

interface DracoDecoder {
  DecodeArrayToMesh(stream: Uint8Array, length: number, mesh: DracoMesh): { ok(): boolean }
  GetAttributeByUniqueId(mesh: DracoMesh, id: number): { ptr: number; num_components(): number }
  GetAttributeDataArrayForAllPoints(
    mesh: DracoMesh,
    attribute: object,
    type: number,
    bytes: number,
    address: number,
  ): boolean
  GetTrianglesUInt32Array(mesh: DracoMesh, bytes: number, address: number): boolean
}

type DracoFactory = (options: {
  instantiateWasm(
    imports: WebAssembly.Imports,
    done: (instance: WebAssembly.Instance) => void,
  ): Record<string, never>
}) => Promise<DracoModule>

/** The decoder's own numbers for the types of components. */
const DATA_TYPES: Record<ComponentType, number> = { 5120: 1, 5121: 2, 5122: 3, 5123: 4, 5125: 6, 5126: 9 }
/**
 * WebAssembly memory grows in pages of 64 KiB.
 */
const PAGE_BYTES = 65_536

/**
 * Promises are kept rather than results, so calls that overlap share one load and one compilation.
 */
let factory: Promise<DracoFactory> | undefined
let code: Promise<WebAssembly.Module> | undefined

/** A decoder that never takes more memory than that. */
export async function createDraco(heapCap: number): Promise<DracoModule> {
  factory ??= loadPlainScript(() => import('three/addons/libs/draco/gltf/draco_wasm_wrapper.js'))
  const createModule = await factory
  code ??= WebAssembly.compileStreaming(fetch(decoderUrl))
  const compiled = await code
  // The outer promise is needed because a failed instantiation doesn't reach the promise of
  // `createModule`; it is rejected here directly.
  return new Promise((resolve, reject) => {
    createModule({
      instantiateWasm(imports, done) {
        WebAssembly.instantiate(compiled, imports).then((instance) => {
          // Must come before `done`, which hands the instance to the script and lets the decoder
          // start.
          capMemory(instance, heapCap)
          done(instance)
        }, reject)
        // The empty object tells the script that the instance follows later through `done`.
        return {}
      },
    }).then(resolve, reject)
  })
}

export function decodeDracoMesh(draco: DracoModule, spec: DracoSpec): DecodedMesh {
  const decoder = new draco.Decoder()
  const mesh = new draco.Mesh()
  let isIntact = true
  try {
    if (!decoder.DecodeArrayToMesh(spec.stream, spec.stream.length, mesh).ok()) {
      throwReaderError('malformed', 'A Draco mesh stream is not valid.')
    }
    // Comes before the copies, whose buffers are sized by these numbers. A face has three indices,
    // so 12 faces need an `indexCount` of 36.
    if (mesh.num_points() !== spec.points || mesh.num_faces() * 3 !== spec.indexCount) {
      throwReaderError('malformed', 'A Draco mesh decodes to another size than its accessors say.')
    }
    return {
      attributes: spec.attributes.map((attribute) => readAttribute(draco, decoder, mesh, attribute)),
      indices: readFromHeap(draco, spec.indexCount * 4, (bytes, address) =>
        decoder.GetTrianglesUInt32Array(mesh, bytes, address),
      ),
    }
  } catch (error) {
    // Refusals raised on purpose leave the decoder usable, so its objects are still destroyed
    // below.
    if (error instanceof ReaderError) throw error
    // The decoder gave up in the middle of its work: nothing in its memory can be trusted any more.
    isIntact = false
    throw new ReaderError('too_large', 'A Draco mesh needs more memory to decode than the editor allows.')
  } finally {
    // After a failure inside the decoder, `destroy` would run more of its code on broken memory.
    if (isIntact) {
      draco.destroy(mesh)
      draco.destroy(decoder)
    }
  }
}

function readAttribute(
  draco: DracoModule,
  decoder: DracoDecoder,
  mesh: DracoMesh,
  { id, components, componentType }: DracoAttribute,
): Uint8Array {
  const attribute = decoder.GetAttributeByUniqueId(mesh, id)
  // A missing attribute still comes as an object, but with a null pointer.
  if (attribute.ptr === 0) {
    throwReaderError('malformed', 'A Draco mesh lacks an attribute its primitive names.')
  }
  if (attribute.num_components() !== components) {
    throwReaderError('malformed', 'A Draco attribute has another size than its accessor.')
  }
  const points = mesh.num_points()
  const elementBytes = components * COMPONENT_BYTES[componentType]
  const data = readFromHeap(draco, points * elementBytes, (bytes, address) =>
    decoder.GetAttributeDataArrayForAllPoints(mesh, attribute, DATA_TYPES[componentType], bytes, address),
  )
  // Three bytes per point are spaced to 4 and three 16-bit numbers from 6 to 8. Three floats
  // already take 12 and are returned as they are.
  const stride = Math.ceil(elementBytes / 4) * 4
  if (stride === elementBytes) return data
  const spaced = new Uint8Array(points * stride)
  for (let point = 0; point < points; point++) {
    const start = point * elementBytes
    // The bytes between elements stay zero from the new array.
    spaced.set(data.subarray(start, start + elementBytes), point * stride)
  }
  return spaced
}

function readFromHeap(
  draco: DracoModule,
  bytes: number,
  fill: (bytes: number, address: number) => boolean,
): Uint8Array {
  // The address belongs to this function alone and is freed below, also when `fill` fails.
  const address = draco._malloc(bytes)
  if (address === 0) {
    throwReaderError('too_large', 'A Draco mesh needs more memory than the editor allows.')
  }
  try {
    if (!fill(bytes, address)) throwReaderError('malformed', 'A Draco mesh could not be decoded.')
    // `HEAPU8` is read after `fill`, which may have grown the memory, and `slice` copies the bytes
    // before they are freed.
    return draco.HEAPU8.slice(address, address + bytes)
  } finally {
    draco._free(address)
  }
}

function capMemory({ exports }: WebAssembly.Instance, heapCap: number): void {
  // Found by its type, so the name of the export doesn't matter.
  const memory = Object.values(exports).find((value) => value instanceof WebAssembly.Memory)
  if (!memory) throw new Error('The Draco decoder exports no memory.')
  const grow = memory.grow.bind(memory)
  // Hides the built-in method on this one object. With 10 pages in use and a cap of 12 pages, 2
  // more are granted and 3 throw.
  memory.grow = (pages) => {
    if (memory.buffer.byteLength + pages * PAGE_BYTES > heapCap) {
      throw new Error('The Draco decoder reached its memory cap.')
    }
    return grow(pages)
  }
}
