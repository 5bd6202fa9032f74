import type { Reason } from '@quobrix/desktop-bridge/reason'
export type LocalModelId = 'lfm' | 'clip' | 'minilm'

export interface LocalModelFile {
  /** Inside the repository. */
  path: string
  bytes: number
  /** SHA-256, 64 lower-case hexadecimal digits; empty when nobody knows it. */
  sha256?: string
}

/** A model at one revision of its repository. */
export interface HubModel {
  repository: string
  revision: string
  files: readonly LocalModelFile[]
}

/** One that describes or finds footage. */
export interface LocalModelEntry extends HubModel {
  id: LocalModelId
  label: string
  purpose: string
}

/** How much of a model is on the device. */
export interface LocalModelStatus {
  ready: boolean
  cachedBytes: number
}

/** Where a film goes on with another shot. */
export interface SceneCut {
  /** Seconds at which the new shot begins. */
  time: number
  score: number
}

/** A loaded model as the person sees it. */
export interface LocalRuntimeRecord {
  id: string
  feature: string
  featureLabel: string
  modelKey: string
  modelLabel: string
  backend: 'webgpu' | 'wasm' | 'unknown'
  state: 'loading' | 'ready' | 'running' | 'error'
  loadingPhase?: 'downloading' | 'preparing'
  loadingFromCache?: boolean
  loadedBytes?: number
  estimatedBytes?: number
  activeJobs: number
  /** Milliseconds since the epoch. */
  loadedAt: number
  lastUsedAt: number
  unloadable: boolean
  error?: Reason
}
