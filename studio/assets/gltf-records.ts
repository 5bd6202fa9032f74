import type { ImageProbe } from './image-probe'
import type { JsonObject } from './json-fields'

/** A model whose every index, byte range and count holds; it refers to the description and bytes it was made of. */
export interface ValidatedModel {
  doc: JsonObject
  accessors: readonly AccessorRecord[]
  views: readonly ViewRecord[]
  images: readonly ImageProbe[]
  meshes: readonly MeshRecord[]
  nodes: readonly JsonObject[]
  /** The parent of each node, −1 for a root. */
  parents: readonly number[]
  /** −1 when the model has no scenes. */
  scene: number
  /** How often each node draws its mesh. */
  instances: readonly number[]
  joints: ReadonlySet<number>
  warnings: readonly string[]
  /** Drawn by the default scene, instances counted. */
  triangles: number
  textureBytes: number
}

export interface ViewRecord {
  /** Null while the view is compressed. */
  data: Uint8Array | null
  byteLength: number
  byteStride?: number
}

export interface AccessorRecord {
  count: number
  components: number
  componentType: ComponentType
  componentBytes: number
  normalized: boolean
  type: string
  bufferView?: number
  byteOffset: number
  stride: number
  min?: readonly number[]
  max?: readonly number[]
  sparse: boolean
}

export type ComponentType = keyof typeof COMPONENT_BYTES

export const COMPONENT_BYTES = { 5120: 1, 5121: 1, 5122: 2, 5123: 2, 5125: 4, 5126: 4 } as const

export const FLOAT = 5126

/** The types that can number vertices. */
export const INDEX_TYPES: readonly number[] = [5121, 5123, 5125]

export interface MeshRecord {
  primitives: readonly PrimitiveRecord[]
  /** The most morph targets that one of them has. */
  targets: number
}

export interface PrimitiveRecord {
  vertices: number
  triangles: number
  position?: number
  targets: number
  draco: boolean
  mode: number
  /** What is drawn: indices, or vertices without them. */
  elements: number
  indexed: boolean
}

export const DRACO = 'KHR_draco_mesh_compression'
export const MESHOPT_EXTENSIONS = ['EXT_meshopt_compression', 'KHR_meshopt_compression'] as const
export const INSTANCING = 'EXT_mesh_gpu_instancing'
