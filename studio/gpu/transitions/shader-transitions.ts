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

/** The project's own transition shaders by key, as the custom shaders of this page or worker last set them. */
export const shaderTransitions = new Map<string, ShaderTransition>()

export function shaderTransitionKey(shaderId: string): string {
  return `shader-${shaderId}`
}
