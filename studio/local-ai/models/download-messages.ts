import type { LocalModelId, LocalModelStatus } from '../records'

export type ModelDownloadRequest =
  { type: 'inspect' | 'remove' | 'cancel' } | { type: 'download'; ids: readonly LocalModelId[] }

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
  | { type: 'cancelled' | 'error'; message: string; models?: LocalModelStatus[] }

export const STALLED = 'Model preparation stalled. Check your connection and retry.'
export const NO_SPACE = 'There is not enough local storage for these models. Free space and retry.'
