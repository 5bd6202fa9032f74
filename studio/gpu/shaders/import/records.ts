import type { Size } from '@/base/geometry'
import type { CustomShaderDefinition, ShaderControl, ShaderInput, ShaderOrigin } from '@/document/records'
import type { ShaderIssue, ShaderReport } from '../../records'
import type { ShaderToken } from '../records'

export type ShaderDialect = NonNullable<ShaderOrigin['dialect']>

/** What a person pasted, and what they say of it. */
export interface ShaderImportRequest {
  dialect: ShaderDialect
  source: string
  canvas: Size
  name?: string
  description?: string
  /** An effect reads its layer as the first picture. */
  kind?: 'effect' | 'generator'
  license?: string
  author?: string
  url?: string
}

export type ShaderImportResult =
  | {
      ok: true
      definition: CustomShaderDefinition
      report: { translateMs: number; warnings: LicenceWarning[] }
    }
  | { ok: false; issues: ImportIssue[] }

export interface ShaderImportCheck {
  outcome: ShaderImportResult & { issues: ImportIssue[] }
  /** Null when nothing could be drawn. */
  probe: ShaderReport | null
}

export interface ImportIssue extends ShaderIssue {
  /** What is refused, by name. */
  construct?: string
}

export interface LicenceWarning {
  code: 'license_noncommercial' | 'license_unknown' | 'license_in_snippet'
  message: string
  line?: number
}

export interface GlslToken extends ShaderToken {
  /** The preprocessor line that it stands in; -1 outside of them. */
  directive: number
}

export interface GlslDirective {
  name: string
  line: number
  column: number
  offset: number
  end: number
}

export interface GlslComment {
  /** With its delimiters. */
  text: string
  offset: number
  end: number
  line: number
}

/** From the first token up to the one at `end`. */
export interface TokenRange {
  start: number
  end: number
}

export interface GlslFunction {
  name: string
  /** The token with its name. */
  at: number
  params: TokenRange[]
  /** The brace that opens it; -1 when it is only announced. */
  body: number
}

/** Pasted code, read but not understood. */
export interface GlslSource {
  text: string
  tokens: readonly GlslToken[]
  directives: readonly GlslDirective[]
  comments: readonly GlslComment[]
  /** What is declared outside functions, each with its semicolon. */
  statements: readonly TokenRange[]
  functions: readonly GlslFunction[]
  /** Where each name is used, by first use. */
  uses: ReadonlyMap<string, readonly GlslToken[]>
}

/** A setting that the code reads as a global of its own. */
export interface ImportedControl {
  /** As the code calls it. */
  code: string
  control: ShaderControl
  /** The global's declaration, given how the control is read. */
  declare(read: string): string
}

export interface ImportedPicture {
  /** As the code calls it. */
  name: string
  /** Null for the layer itself. */
  input: ShaderInput | null
}

/** What a dialect makes of its code. */
export interface ImportPlan {
  kind: 'effect' | 'generator'
  alpha: CustomShaderDefinition['alpha']
  controls: ImportedControl[]
  pictures: ImportedPicture[]
  /** GLSL in front of the code. */
  opening: string
  /** Statements that run the code and leave its colour in `fx_out`. */
  ending: string
}
