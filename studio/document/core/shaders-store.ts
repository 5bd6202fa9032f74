/*
 * Holds the project's custom shaders as one list, which its setter replaces as a whole.
 */
import { createStore } from '@/base/store'
import type { CustomShaderDefinition } from '../records'

interface ShadersState {
  /** Saved with the project. */
  shaders: CustomShaderDefinition[]
  setShaders(shaders: CustomShaderDefinition[]): void
}

export const ShadersStore = createStore<ShadersState>((set) => ({
  shaders: [],
  setShaders: (shaders) => set({ shaders }),
}))
