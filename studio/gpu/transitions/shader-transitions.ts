import type { CompiledShader } from '../records'
import type { TransitionValues } from './look-record'

export interface ShaderTransitionFrame {
  device: GPUDevice
  from: GPUTextureView
  to: GPUTextureView
  output: GPUTextureView
  width: number
  height: number
  progress: number
  values: TransitionValues
  colorSpace: PredefinedColorSpace
  mode: 'preview' | 'export'
}

export interface ShaderTransition {
  definition: CompiledShader
  /** Draws premultiplied colour and submits; false when the shader may not draw now. */
  draw(frame: ShaderTransitionFrame): boolean
}

/** Transition shaders by key: those of the project, as this page or worker last had them, and shown ones of the library. */
export const shaderTransitions = new Map<string, ShaderTransition>()

export function shaderTransitionKey(shaderId: string): string {
  return `shader-${shaderId}`
}
