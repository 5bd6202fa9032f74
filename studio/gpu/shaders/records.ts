import type { Size } from '@/base/geometry'
import type { ShaderControl } from '@/document/records'
import type { CompiledShader, ShaderReport } from '../records'

export interface ShaderToken {
  kind: 'ident' | 'number' | 'punct'
  text: string
  /** Both count from 1. */
  line: number
  column: number
  offset: number
}

/** A resource of a generated program, in bind group 0. */
export interface ShaderBinding {
  binding: number
  kind: 'sampler' | 'texture' | 'uniform' | 'storage-texture' | 'storage'
  /** The shader's input that it belongs to. */
  input?: number
  /** The earlier pass whose result it holds. */
  pass?: number
}

/** One step of a program with passes. */
export interface ShaderStep {
  entry: string
  name: string
  kind: 'fragment' | 'compute'
  scale: number
  /** The texels that one workgroup covers. */
  region: readonly [width: number, height: number]
  /** -1 for the step that copies the last compute pass into the layer. */
  pass: number
  /** It draws the layer itself. */
  final: boolean
  bindings: readonly ShaderBinding[]
}

export type ShaderProgramStep = { plan: ShaderStep; layout: GPUBindGroupLayout } & (
  | { render: GPURenderPipeline; compute?: undefined }
  | { compute: GPUComputePipeline }
)

export interface ShaderProgramGraph {
  steps: readonly ShaderProgramStep[]
  /** Four words: budget exhausted, pixels brighter than their alpha, final step ran, unused. */
  flags: GPUBuffer
  /** The first region of the tile that a compute step covers. */
  dispatch: GPUBuffer
}

/** A part of the frame in render pixels, drawn by one submission. */
export interface ShaderTile extends Size {
  x: number
  y: number
}

/** What a shader may cost over the ranges of its controls. */
export interface ShaderEnvelope {
  /** Milliseconds a pixel. */
  worstRate: number
  /** Pixels of the largest tile; infinite when unbounded. */
  cap: number
  late: boolean
}

export interface ShaderVerdict {
  verdict: 'ok' | 'slow' | 'lost'
  ms: number
}

/** A shader compiled for one device, with what was measured of it there. */
export type ShaderProgram = ProgramRecord & (PlainProgram | { graph: ShaderProgramGraph })

/** A program without passes. */
export interface PlainProgram {
  graph?: undefined
  pipeline: GPURenderPipeline
  layout: GPUBindGroupLayout
}

interface ProgramRecord {
  hash: string
  name: string
  /** Counts discarded pixels, where the code discards any. */
  discards?: GPUBuffer
  inputSamplers: readonly GPUSampler[]
  controls: readonly ShaderControl[]
  /** Milliseconds a pixel. */
  rate: number
  probedPixels: number
  /** By the values that they were measured around. */
  envelopes: Map<string, ShaderEnvelope>
  preparing: Map<string, Promise<void>>
  /** By the effect or transition that draws. */
  schedules: Map<string, ShaderCost>
  refusals: Map<string, string>
  strikes: number
  reprobing: boolean
  cleanRun: number
}

/** What one use of a shader costs. */
export interface ShaderCost {
  rects(width: number, height: number, envelope: ShaderEnvelope, maxTiles?: number): ShaderTile[] | null
  pastLimit(tiles: readonly ShaderTile[]): boolean
  observed(ms: number, pixels: number): void
  frameDone(observations: readonly (ShaderVerdict & { pixels: number })[]): boolean
}

/** Times every submission of user code on a device. */
export interface ShaderWatch {
  observe(hash: string): Promise<ShaderVerdict>
  idle(): Promise<void>
}

export type ShaderValues = Readonly<Record<string, unknown>>

/** What drawing needs of the service that admits shaders on a device. */
export interface ShaderEngine {
  readonly lost: boolean
  readonly graphTargets: ShaderPassTextures
  drawable(shader: CompiledShader, width: number, height: number, mode: RenderMode): ShaderProgram | null
  report(custom: CompiledShader['custom']): ShaderReport | null
  barrier(): void
  /** Null when no tiling keeps the shader within its budget. */
  frameRects(
    program: ShaderProgram,
    shader: CompiledShader,
    use: string,
    width: number,
    height: number,
    values: ShaderValues,
  ): ShaderTile[] | null
  observe(
    program: ShaderProgram,
    shader: CompiledShader,
    pixels: number,
    use: string,
    values: ShaderValues,
  ): Promise<ShaderVerdict>
  frameDrawn(
    program: ShaderProgram,
    use: string,
    verdicts: readonly Promise<ShaderVerdict>[],
    pixels: readonly number[],
  ): void
}

/** The textures between the passes, by pass; kept over frames. */
export interface ShaderPassTextures {
  acquire(
    device: GPUDevice,
    graph: ShaderProgramGraph,
    owner: string,
    width: number,
    height: number,
  ): readonly GPUTexture[]
  release(graph: ShaderProgramGraph): void
  clear(): void
}

export type RenderMode = 'preview' | 'export'

/** What a program reads and draws into for one frame. */
export interface ShaderFrame extends Size {
  sampler: GPUSampler
  source: GPUTextureView
  inputs: readonly GPUTextureView[]
  inputSamplers: readonly GPUSampler[]
  uniforms: GPUBuffer
  output: GPUTextureView
}
