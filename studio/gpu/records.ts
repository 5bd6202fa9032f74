import type { Canvas2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import type {
  BlendMode,
  CustomShaderDefinition,
  GpuEffectDefinition,
  ShaderControl,
} from '@/document/records'
import type { ShaderStep } from './shaders/records'

export type PictureCanvas = OffscreenCanvas | HTMLCanvasElement

/** What this folder needs of an effect chain; every pipeline of one render shares its device. */
export interface EffectsEngine {
  getDevice(): GPUDevice
  setShaderMode(mode: 'preview' | 'export'): void
  setLinearLight(on: boolean): void
  setHdrPeak(peak: number): void
  configureCanvas(
    canvas: PictureCanvas,
    colorSpace?: PredefinedColorSpace,
    light?: boolean,
  ): GPUCanvasContext | null
  destroy(): void
}

export interface TransitionRenderer {
  /** Draws the whole frame and leaves the context's state as it found it. */
  renderCanvas?(
    context: Canvas2D,
    outgoing: PictureCanvas,
    incoming: PictureCanvas,
    progress: number,
    direction?: string,
    size?: Size,
    properties?: Record<string, unknown>,
  ): void
  gpuTransitionId?: string
}

export interface TransitionSide {
  /** Straight colour; its alpha is the side's own times the side's weight at that pixel. */
  side: GPUTexture
  /** Read through its alpha. */
  weight: GPUTexture
  blendMode: BlendMode
  /** Only when the side knocks out what lies below; read through its alpha. */
  cover?: GPUTexture
}

/** The outgoing (left) and the incoming (right) side, all textures of the frame's size. */
export type TransitionSides = readonly [left: TransitionSide, right: TransitionSide]

export interface ShaderIssue {
  severity: 'error' | 'warning'
  code: string
  message: string
  line?: number
  column?: number
}

export interface ShaderUniformField {
  name: string
  type: 'f32' | 'i32' | 'u32' | 'vec2f' | 'vec4f'
  /** Bytes from the start of the control block. */
  offset: number
  control: ShaderControl
}

/** Generated code around the user's, with what leads a compiler's message back to the user's line. */
export interface WrappedShader {
  code: string
  /** Generated lines before the user's first. */
  lineOffset: number
  sourceLines: number
  /** Texts put into the user's code, by their place there. */
  insertions: { line: number; column: number; length: number }[]
  layout: { fields: ShaderUniformField[] }
  budget: number
  discards: boolean
}

/** A project's shader, checked and wrapped; `custom.hash` covers code, controls and passes. */
export interface CompiledShader extends GpuEffectDefinition {
  packUniforms(...frame: Parameters<GpuEffectDefinition['packUniforms']>): Float32Array<ArrayBuffer>
  custom: NonNullable<GpuEffectDefinition['custom']> & {
    kind: CustomShaderDefinition['kind']
    issues: ShaderIssue[]
    wrapped: WrappedShader
    /** Only with passes. */
    plan?: ShaderStep[]
  }
}

export interface ShaderReport {
  state: 'compiling' | 'ready' | 'too_slow' | 'error' | 'quarantined' | 'disabled'
  code?: string
  message?: string
  issues: ShaderIssue[]
  /** `heavy` means slow but drawn. */
  warnings: string[]
  predictedMs?: number
  probe: { pixels: number; ms: number }[]
  name: string
  shaderId: string
  hash: string
}

export interface QuarantineEntry {
  hash: string
  adapter: string
  /** A suspect shader still draws. */
  reason: 'suspect' | 'slow' | 'lost'
  name: string
  /** Milliseconds since 1970. */
  at: number
}

/** A shader that comes with the app. */
export interface LibraryShader extends Omit<CustomShaderDefinition, 'form' | 'loopBudget' | 'origin'> {
  category: string
  version: number
  /** The values that show it best. */
  preview: Record<string, unknown>
  origin: NonNullable<CustomShaderDefinition['origin']>
}
