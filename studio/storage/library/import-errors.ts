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

/** The message is a sentence for the person that begins with the file's name. */
export class MediaImportError extends Error {
  override name = 'MediaImportError'
  constructor(
    readonly code: ImportErrorCode,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

export class MediaFileAccessError extends Error {
  override name = 'MediaFileAccessError'
  constructor(
    readonly code: 'permission_denied' | 'file_missing' | 'unknown',
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}
