import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newReason, TextError } from '@/base/text-error'

/** What an import failure promises to its callers; they test the code, never the message. */
export type ImportErrorCode =
  | 'model_too_large'
  | 'unsupported_model_extension'
  | 'model_external_uri'
  | 'asset_not_model'
  | 'environment_too_large'
  | 'asset_not_environment'
  | 'permission_denied'
  | 'file_missing'
  | 'unknown'

export class MediaImportError extends TextError {
  override name = 'MediaImportError'
  constructor(
    readonly code: ImportErrorCode,
    reason: Reason,
    options?: ErrorOptions,
  ) {
    super(reason, options)
  }
}

export class MediaFileAccessError extends TextError {
  override name = 'MediaFileAccessError'
  constructor(
    readonly code: 'permission_denied' | 'file_missing' | 'unknown',
    reason: Reason,
    options?: ErrorOptions,
  ) {
    super(reason, options)
  }
}

/** Which of several files it was. */
export function ofFile({ name }: { name: string }, reason: Reason): Reason {
  return newReason('errors.ofFile', { name, reason })
}
