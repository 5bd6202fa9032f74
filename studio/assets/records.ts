import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { Vector3 } from '@/base/matrix4'
import { type ErrorKey, TextError } from '@/base/text-error'
import type { ModelSurface } from '@/document/records'

export type ReaderErrorCode =
  | 'too_large'
  | 'too_many'
  | 'too_deep'
  | 'malformed'
  | 'unsupported'
  | 'out_of_range'
  | 'external_uri'
  | 'timeout'

const TEXT_BY_CODE: Record<ReaderErrorCode, ErrorKey> = {
  too_large: 'errors.largeFile',
  too_many: 'errors.largeFile',
  too_deep: 'errors.largeFile',
  malformed: 'errors.wrongKind',
  unsupported: 'errors.unsupportedFile',
  out_of_range: 'errors.wrongKind',
  external_uri: 'errors.outsideFile',
  timeout: 'errors.slowReading',
}

/** A file that can't be read. Of a fault that only experts understand, other languages tell no more than its kind. */
export class ReaderError extends TextError {
  override name = 'ReaderError'
  constructor(
    readonly code: ReaderErrorCode,
    reason: string | Reason,
    options?: ErrorOptions,
  ) {
    super(typeof reason === 'string' ? { message: reason, key: TEXT_BY_CODE[code] } : reason, options)
  }
}

/** What a reader answers in place of throwing a `ReaderError`. */
export interface ReadRefusal extends Reason {
  ok: false
  code: ReaderErrorCode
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
  /** How each of the materials looks by itself. Models that came into the library earlier have none. */
  surfaces?: SurfaceLook[]
  textures: { count: number; largestEdge: number; imageKinds: ImageKind[] }
  animations: ModelAnimation[]
  morphTargets: { mesh: string; targets: string[] }[]
  /** The joints of each. */
  skins: number[]
  extensionsUsed: string[]
  extensionsRequired: string[]
  warnings: string[]
}

export type SurfaceLook = Required<
  Pick<ModelSurface, 'color' | 'metalness' | 'roughness' | 'emissiveIntensity'>
>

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
