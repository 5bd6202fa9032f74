import type { Vector3 } from '@/base/matrix4'

export type ReaderErrorCode =
  | 'too_large'
  | 'too_many'
  | 'too_deep'
  | 'malformed'
  | 'unsupported'
  | 'out_of_range'
  | 'external_uri'
  | 'timeout'

/** A file that can't be read; the message is a sentence for the person. */
export class ReaderError extends Error {
  constructor(
    readonly code: ReaderErrorCode,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
    this.name = 'ReaderError'
  }
}

/** The same as an answer. */
export interface ReadRefusal {
  ok: false
  code: ReaderErrorCode
  message: string
}

/** What a media record tells of a 3D model. */
export interface ModelSummary {
  triangles: number
  vertices: number
  /** In units of the model. */
  bounds: { min: Vector3; max: Vector3 }
  nodes: number
  meshes: number
  materials: string[]
  textures: { count: number; largestEdge: number; imageKinds: ImageKind[] }
  animations: ModelAnimation[]
  morphTargets: { mesh: string; targets: string[] }[]
  /** The joints of each. */
  skins: number[]
  extensionsUsed: string[]
  extensionsRequired: string[]
  warnings: string[]
}

export type ImageKind = 'png' | 'jpeg' | 'webp' | 'avif' | 'ktx2'

export interface ModelAnimation {
  name: string
  seconds: number
  /** How many nodes it moves. */
  targets: number
}

/** A panorama in linear light: half floats, RGBA, the top row first. */
export interface EnvironmentImage {
  width: number
  height: number
  /** Of the file; the picture may be smaller. */
  sourceWidth: number
  sourceHeight: number
  data: Uint16Array
  peak: number
  mean: number
}
