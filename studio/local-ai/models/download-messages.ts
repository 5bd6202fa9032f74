/*
 * Types what the page and the download worker tell each other, from a request to the report that
 * ends it.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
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

/**
 * `models` is absent from the last two when the run failed before the statuses were read.
 */
export type ModelDownloadReport =
  | ({ type: 'progress' } & ModelDownloadProgress)
  | { type: 'model-ready'; id: LocalModelId }
  | { type: 'done'; models: LocalModelStatus[] }
  | { type: 'cancelled'; models?: LocalModelStatus[] }
  | { type: 'error'; error: Reason; models?: LocalModelStatus[] }
