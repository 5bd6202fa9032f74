/*
 * Gives access to the shader status functions and the shader editor store without requiring either
 * module to be in the build.
 */
import type { CompiledShader, ShaderReport } from '@/gpu/records'

interface ShaderStatusModule {
  shaderStatus(shader: CompiledShader): ShaderReport
  subscribeShaderStatus(listener: () => void): () => void
  liftShaderQuarantine(shader: CompiledShader): void
  resumeCustomShaders(): void
}

export type ShaderUse = { itemId: string; effectId: string } | { transitionId: string }

interface ShaderEditorModule {
  ShaderEditorStore: { getState(): { open(use: ShaderUse & { shaderId: string }): void } }
}

/**
 * A glob that matches no file gives an empty object, so status is undefined, where a plain import
 * would fail the build. Eager loading makes the module available at once, without a promise.
 */
const [status] = Object.values(
  import.meta.glob<ShaderStatusModule>('@/gpu/shaders/shader-status.ts', { eager: true }),
)
const [editor] = Object.values(
  import.meta.glob<ShaderEditorModule>('@/ui/panels/color/shader-editor-store.ts', { eager: true }),
)

/** Undefined in a studio that is built without custom shaders, or without their editor. */
export const shaderStatusTools = status
export const shaderEditor = editor?.ShaderEditorStore
