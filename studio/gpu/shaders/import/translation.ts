export interface TranslationRequest {
  id: number
  glsl: string
}

export type TranslationFailureKind = 'parse' | 'validation' | 'write' | 'crash'

export type TranslationAnswer =
  | { id: number; ok: true; wgsl: string; ms: number }
  | { id: number; ok: false; kind: TranslationFailureKind; message: string; formatted: string }

export interface TranslationFailure {
  kind: TranslationFailureKind | 'timeout'
  message: string
  /** The translator's whole report. */
  formatted: string
}

export type TranslationResult = { wgsl: string; ms: number } | { error: TranslationFailure }

export const TRANSLATOR_STOPPED = 'The translator stopped unexpectedly.'
