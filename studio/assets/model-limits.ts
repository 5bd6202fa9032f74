import { throwReaderError } from './bounded-reading'

const MIB = 1024 * 1024

/** What a model may hold, so that reading and drawing it fit into the memory of one worker. */
export const MODEL_LIMITS = {
  fileBytes: 512 * MIB,
  jsonBytes: 32 * MIB,
  jsonDepth: 64,
  jsonValues: 4_000_000,
  dataUriBytes: 256 * MIB,
  buffers: 256,
  bufferViews: 65_536,
  accessors: 65_536,
  images: 512,
  samplers: 4096,
  textures: 1024,
  materials: 1024,
  meshes: 16_384,
  nodes: 65_536,
  skins: 256,
  animations: 512,
  primitives: 16_384,
  vertices: 10_000_000,
  /** px. */
  imageEdge: 8192,
  morphTargetsPerMesh: 256,
  nodeDepth: 128,
  jointsPerSkin: 1024,
  channelsPerAnimation: 16_384,
  keys: 10_000_000,
  triangles: 10_000_000,
  decodedBytes: 1024 * MIB,
  textureBytes: 2048 * MIB,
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
