import type { Reason } from '@quobrix/desktop-bridge/reason'
/** A matte, fill or depth map as it is stored. Every frame is one picture of `width` × `height`. */
export interface MatteManifest {
  /** Source seconds. */
  start: number
  end: number
  fps: number
  frames: number
  chunkFrames: number
  width: number
  height: number
  sourceWidth: number
  sourceHeight: number
  version?: 1
  /** The object matte that a fill covers. */
  matteKey?: string
  /** The filled region, as shares of the picture. */
  rect?: VisionBox
}

/** Equal work on two media has the same key. */
export interface ResultPlace {
  mediaId: string
  key: string
}

/** Where a vision job stands. */
export interface VisionJobState {
  state: 'waiting' | 'working' | 'ready' | 'failed' | 'unavailable'
  done?: number
  total?: number
  fps?: number
  error?: Reason
  manifest?: MatteManifest
  filledShare?: number
}

/** Left, top, width and height, as shares of the picture. */
export type VisionBox = [x: number, y: number, width: number, height: number]

/** A place and how sure it is: x, y and confidence, each 0 to 1. */
export type VisionJoint = [x: number, y: number, confidence: number]

export interface VisionFace {
  box: VisionBox
  leftEye?: [x: number, y: number][]
  rightEye?: [x: number, y: number][]
  leftPupil?: [x: number, y: number]
  rightPupil?: [x: number, y: number]
  [region: string]: unknown
}

export interface VisionFrame {
  /** Source seconds. */
  t: number
  faces?: VisionFace[]
  hands?: { side?: 'left' | 'right'; joints: Record<string, VisionJoint> }[]
  poses?: { joints: Record<string, VisionJoint> }[]
  salient?: VisionBox[]
}

/** What Apple Vision read: frames of footage; text lines and cut-outs of a still. */
export interface VisionReading {
  frames?: VisionFrame[]
  text?: { text: string; box: VisionBox; confidence?: number }[]
  cutouts?: { file: string; box: VisionBox }[]
}

/** Rounding of a frame's time must not read the frame before it. */
const FRAME_TOLERANCE = 0.01

export function matteFrameIndex(manifest: MatteManifest, sourceSeconds: number): number {
  const frame = Math.floor((sourceSeconds - manifest.start) * manifest.fps + FRAME_TOLERANCE)
  return Math.max(0, Math.min(frame, manifest.frames - 1))
}

export function matteChunkName(index: number): string {
  return `chunk-${String(index).padStart(5, '0')}.bin`
}

export function matteChunkCount(manifest: Pick<MatteManifest, 'frames' | 'chunkFrames'>): number {
  return Math.ceil(manifest.frames / manifest.chunkFrames)
}

/** The frames one after another, packed with gzip. */
export function encodeMatteChunk(frames: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  return passThrough(frames, new CompressionStream('gzip'))
}

export function decodeMatteChunk(bytes: Uint8Array | Blob): Promise<Uint8Array<ArrayBuffer>> {
  return passThrough(bytes, new DecompressionStream('gzip'))
}

async function passThrough(
  bytes: Uint8Array | Blob,
  through: CompressionStream | DecompressionStream,
): Promise<Uint8Array<ArrayBuffer>> {
  const packed = new Blob([bytes as BlobPart]).stream().pipeThrough(through)
  return new Uint8Array(await new Response(packed).arrayBuffer())
}

/** Of what is behind the object of a matte. */
export function fillKeyOf(matteKey: string): string {
  return `fill-${matteKey}`
}

export function storedResultId({ mediaId, key }: ResultPlace): string {
  return `${mediaId}/${key}`
}
