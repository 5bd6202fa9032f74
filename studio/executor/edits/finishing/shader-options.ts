/*
 * Lists the shaders of the project and of the library as plain entries, and tells the compile
 * state of a project shader. The prefix on library IDs keeps the two sources apart and decides
 * which one a request is answered from. Full lists leave out the source code, which comes only
 * when one shader is asked for by its ID. Sources, issues and library descriptions are cut to
 * fixed limits so that an answer stays bounded.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ShaderControl } from '@/document/records'
import type { LibraryShader } from '@/gpu/records'
import { getCustomShader } from '@/gpu/shaders/custom-shaders'
import { loadShaderLibrary } from '@/gpu/shaders/shader-library'
import { shaderStatus } from '@/gpu/shaders/shader-status'
import { listCustomShaders } from '@/gpu/shaders/shader-uses'

type ProjectShader = ReturnType<typeof listCustomShaders>[number]

const LIBRARY_PREFIX = 'library:'
const MAX_SOURCE = 24_000
const MAX_ISSUES = 8
const MAX_SENTENCE = 160

/** The project's shaders, then the library; with an id that one alone, with its source. */
export async function listShaders(shaderId?: string): Promise<object[]> {
  const own = listCustomShaders()
  // An ID without the prefix is answered from the project alone, before the library is loaded. An
  // unknown ID gives an empty list in either branch, not an error.
  if (shaderId && !shaderId.startsWith(LIBRARY_PREFIX)) {
    return own.flatMap((entry) =>
      entry.shader.id === shaderId ? { ...projectEntry(entry), ...sourceOf(entry.shader.source) } : [],
    )
  }
  const library = await loadShaderLibrary()
  if (!shaderId) return [...own.map(projectEntry), ...library.map(libraryEntry)]
  // The library keeps bare IDs, so the prefix is put back for the comparison.
  return library.flatMap((shader) =>
    LIBRARY_PREFIX + shader.id === shaderId ? wholeLibraryEntry(shader) : [],
  )
}

function projectEntry({ shader, effectType, effectUses, transitionUses }: ProjectShader): object {
  // The source is not picked, so a list does not carry it. The originalSource within origin is
  // overwritten with undefined for the same reason, and JSON then drops the field.
  const { id, name, description, kind, space, alpha, controls, inputs, passes, loopBudget, origin } = shader
  return {
    id,
    effectType,
    name,
    description,
    kind,
    space,
    alpha,
    controls,
    inputs,
    ...(passes?.length && { passes }),
    ...(loopBudget && { loopBudget }),
    ...(origin && { origin: { ...origin, originalSource: undefined } }),
    uses: effectUses.length + transitionUses.length,
    ...shaderState(id),
  }
}

/** A shader that draws, but slowly, is told as heavy. */
export function shaderState(shaderId: string): object {
  const compiled = getCustomShader(shaderId)
  // Without a compiled entry there is no status to read, so only this state is told.
  if (!compiled) return { state: 'not_an_effect' }
  const { state, code, message, predictedMs, warnings, issues } = shaderStatus(compiled)
  // Only a ready shader is renamed to heavy; any other state is kept, as it matters more than
  // speed. The warning stays in its own list too. A predicted 4.6 ms is told as 5, and a 0 is
  // kept.
  return {
    state: state === 'ready' && warnings.includes('heavy') ? 'heavy' : state,
    ...(code && { code, message }),
    ...(predictedMs !== undefined && { predictedMs: Math.round(predictedMs) }),
    ...(warnings.length > 0 && { warnings }),
    ...(issues.length > 0 && {
      issues: issues.slice(0, MAX_ISSUES).map((issue) => ({
        code: issue.code,
        severity: issue.severity,
        message: issue.message,
        line: issue.line,
        column: issue.column,
      })),
    }),
  }
}

function libraryEntry({ id, name, kind, category, description, controls }: LibraryShader): object {
  // Splits at whitespace that follows a full stop and keeps the first piece: "Blurs edges. Uses
  // two passes." gives "Blurs edges." with its stop. A long sentence is then cut to MAX_SENTENCE.
  const [sentence = ''] = description.split(/(?<=\.)\s/, 1)
  return {
    id: LIBRARY_PREFIX + id,
    name,
    kind,
    category,
    description: cutText(sentence, MAX_SENTENCE),
    controls: controls.map(tellControl).join(', '),
  }
}

function wholeLibraryEntry(shader: LibraryShader): object {
  const { id, name, kind, category, description, version, space, alpha, controls, passes, preview } = shader
  return {
    id: LIBRARY_PREFIX + id,
    name,
    kind,
    category,
    description,
    version,
    space,
    alpha,
    controls,
    ...(passes && { passes }),
    preview,
    license: shader.origin.author,
    ...sourceOf(shader.source),
  }
}

function sourceOf(source: string): object {
  // A source of exactly 24,000 characters is whole; one of 24,001 loses its last and gets the
  // flag, so the reader knows that it is incomplete.
  const isCut = source.length > MAX_SOURCE
  return { source: source.slice(0, MAX_SOURCE), ...(isCut && { sourceTruncated: true }) }
}

function tellControl(control: ShaderControl): string {
  const { name, type, default: standard } = control
  // Only controls with a min have a range. One named amount, of a type called number, from 0 to 1
  // with default 0.5, reads "amount (number 0 to 1, 0.5)".
  const range = 'min' in control ? ` ${control.min} to ${control.max}` : ''
  return `${name} (${type}${range}, ${JSON.stringify(standard)})`
}
