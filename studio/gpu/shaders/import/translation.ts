import type { ReadImport } from './read-import'
import type { ImportIssue, ShaderImportRequest } from './records'

export interface TranslationRequest {
  id: number
  pasted: ShaderImportRequest
}

/** The pasted code as a module of the engine's form, or why it can't be one. */
type TranslatedImport = (Omit<ReadImport, 'glsl'> & { source: string }) | { issues: ImportIssue[] }

export type TranslationFailureKind = 'parse' | 'validation' | 'write' | 'crash'

export type TranslationAnswer =
  | { id: number; ok: true; code: TranslatedImport; ms: number }
  | { id: number; ok: false; kind: TranslationFailureKind; message: string; formatted: string }

export interface TranslationFailure {
  kind: TranslationFailureKind | 'timeout'
  message: string
  /** The translator's whole report. */
  formatted: string
}

export type TranslationResult = { code: TranslatedImport; ms: number } | { error: TranslationFailure }

export const TRANSLATOR_STOPPED = 'The translator stopped unexpectedly; the shader may be too large for it.'
