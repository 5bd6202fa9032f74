import type { LocalModelId, LocalModelStatus } from '../records'

export interface ModelDownloadRequest {
  type: 'inspect' | 'download' | 'remove' | 'cancel'
}

export interface ModelDownloadProgress {
  id: LocalModelId
  /** Bytes of the model so far. */
  loaded: number
  file: string
  source: 'cache' | 'network'
}

export type ModelDownloadReport =
  | ({ type: 'progress' } & ModelDownloadProgress)
  | { type: 'model-ready'; id: LocalModelId }
  | { type: 'done'; models: LocalModelStatus[] }
  | { type: 'cancelled' | 'error'; message: string }
