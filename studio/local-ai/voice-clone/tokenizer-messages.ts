/**
 * Defines the messages between the page or worker that needs tokens and the tokenizer's own
 * context. Both sides check `source` and `type`, and `requestId` pairs each response with its
 * request.
 */
export const TOKENIZER_SANDBOX_SOURCE = 'zedo-doduru-tokenizer-sandbox'

export type TokenizerAction =
  | { action: 'loadTokenizer'; modelKey: string; tokenizerBase64: string }
  | { action: 'encodeText'; modelKey: string; text?: string }

export type TokenizerRequest = TokenizerAction & {
  source: typeof TOKENIZER_SANDBOX_SOURCE
  type: 'request'
  requestId: string
}

/** True for a loaded tokenizer, ids for a text. */
export type TokenizerResult = true | number[]

export type TokenizerOutcome = { ok: true; data: TokenizerResult } | { ok: false; error: string }

export type TokenizerResponse = TokenizerOutcome & {
  source: typeof TOKENIZER_SANDBOX_SOURCE
  type: 'response'
  requestId: string
}
