import { throwReaderError } from './bounded-reading'

const MIB = 1024 * 1024
const LONGEST_LIST = 65_536

/** What a model may hold, so that reading and drawing it fit into the memory of one worker. */
export const MODEL_LIMITS = {
  fileBytes: 256 * MIB,
  jsonBytes: 32 * MIB,
  jsonDepth: 64,
  jsonValues: 4_000_000,
  dataUriBytes: 256 * MIB,
  buffers: LONGEST_LIST,
  bufferViews: LONGEST_LIST,
  accessors: LONGEST_LIST,
  images: 512,
  samplers: LONGEST_LIST,
  textures: 512,
  materials: LONGEST_LIST,
  meshes: LONGEST_LIST,
  nodes: LONGEST_LIST,
  skins: LONGEST_LIST,
  animations: LONGEST_LIST,
  primitives: LONGEST_LIST,
  vertices: 5_000_000,
  /** px. */
  imageEdge: 8192,
  morphTargetsPerMesh: 256,
  nodeDepth: 128,
  jointsPerSkin: 1024,
  channelsPerAnimation: 16_384,
  keys: 10_000_000,
  triangles: 10_000_000,
  decodedBytes: 1024 * MIB,
  textureBytes: 1024 * MIB,
}

export type ModelLimits = typeof MODEL_LIMITS

/** Adds up what a model will take once decoded, and refuses before anything is. */
export class DecodeBudget {
  textureBytes = 0
  private decodedBytes = 0

  constructor(private readonly limits: ModelLimits) {}

  decode(bytes: number): void {
    this.decodedBytes += bytes
    if (this.decodedBytes > this.limits.decodedBytes) {
      throwReaderError('too_large', 'The model decodes to more data than the editor holds.')
    }
  }

  textureMemory(bytes: number): void {
    this.textureBytes += bytes
    if (this.textureBytes > this.limits.textureBytes) {
      throwReaderError('too_large', 'The model’s textures need more memory than the editor allows.')
    }
  }
}
