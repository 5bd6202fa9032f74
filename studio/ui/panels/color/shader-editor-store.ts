import { createStore } from '@/base/store'
import type { CustomShaderDefinition } from '@/document/records'
import type { ShaderImportRequest } from '@/gpu/shaders/import/records'

/** Where a shader draws: the effect of a layer, or a transition. */
export interface ShaderTarget {
  itemId?: string
  effectId?: string
  transitionId?: string
}

export interface OpenShader extends ShaderTarget {
  shaderId: string
}

/** What the import dialog starts with; `replace` names the shader that the new code takes the place of. */
export interface OpenShaderImport extends Partial<Omit<ShaderImportRequest, 'canvas'>> {
  replace?: { target: ShaderTarget; shader: CustomShaderDefinition }
}

/** The shader that is being edited and the import that is being made. */
export const ShaderEditorStore = createStore<{
  edited: OpenShader | null
  imported: OpenShaderImport | null
  open(use: OpenShader): void
  openImport(target: OpenShaderImport): void
  close(): void
  closeImport(): void
}>((set) => ({
  edited: null,
  imported: null,
  open: (edited) => set({ edited }),
  openImport: (imported) => set({ imported }),
  close: () => set({ edited: null }),
  closeImport: () => set({ imported: null }),
}))
