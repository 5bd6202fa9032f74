import { closingIndex } from '../token-search'
import { tokenizeGlsl } from './glsl-tokens'
import { importIssue } from './import-issues'
import { expandedTokenCount } from './macro-expansion'
import type { GlslFunction, GlslSource, GlslToken, ImportIssue, TokenRange } from './records'

const MAX_NESTING = 64
const MAX_MACROS = 256
const MAX_EXPANDED_TOKENS = 200_000

const PRECISIONS: ReadonlySet<string> = new Set(['highp', 'mediump', 'lowp'])
const INTERPOLATIONS: ReadonlySet<string> = new Set([
  ...['flat', 'smooth', 'noperspective', 'centroid', 'invariant'],
  ...PRECISIONS,
])
const STORAGE: ReadonlySet<string> = new Set([
  ...['uniform', 'in', 'out', 'varying', 'attribute', 'buffer', 'shared', 'inout'],
])

/** Bounds what the code may cost before anything else looks at it. Never throws. */
export function readGlslSource(code: string): GlslSource | ImportIssue {
  // Files may begin with a mark of their encoding, and web pages hold blanks that the translator doesn't know.
  const text = code.replace(/\r\n?/g, '\n').replace(/[^\S\t\n]/g, ' ')
  const { tokens, directives, comments, error } = tokenizeGlsl(text)
  if (error) return importIssue('import_parse_error', error.message, error)

  const statements: TokenRange[] = []
  const functions: GlslFunction[] = []
  const uses = new Map<string, GlslToken[]>()
  let depth = 0
  let start = -1
  let isInFunction = false
  for (const [index, token] of tokens.entries()) {
    const { kind, text: word } = token
    if (kind === 'ident' && tokens[index - 1]?.text !== '.') {
      const known = uses.get(word)
      if (known) known.push(token)
      else uses.set(word, [token])
    }
    if (token.directive >= 0) continue
    if (depth === 0 && start < 0 && word !== ';' && word !== '}') start = index
    if (word === '(' || word === '{' || word === '[') {
      depth++
      if (depth > MAX_NESTING) {
        return importIssue('shader_too_complex', `Brackets nest deeper than ${MAX_NESTING} levels.`, token)
      }
      const header = word === '{' && depth === 1 && start >= 0 && readFunctionHeader(tokens, start, index)
      if (header) {
        functions.push(header)
        start = -1
        isInFunction = true
      }
    } else if (word === ')' || word === '}' || word === ']') {
      depth = Math.max(0, depth - 1)
      if (word === '}' && depth === 0 && isInFunction) {
        isInFunction = false
        start = -1
      }
    } else if (word === ';' && depth === 0 && start >= 0) {
      const announced = readFunctionHeader(tokens, start, index)
      if (announced) functions.push(announced)
      else statements.push({ start, end: index + 1 })
      start = -1
    }
  }

  const macros = directives.filter(({ name }) => name === 'define')
  if (macros.length > MAX_MACROS) {
    const message = `${macros.length} macros; the limit is ${MAX_MACROS}.`
    return importIssue('shader_too_complex', message, macros[MAX_MACROS])
  }
  if (expandedTokenCount(tokens) > MAX_EXPANDED_TOKENS) {
    return importIssue('shader_too_complex', `Its macros expand to more than ${MAX_EXPANDED_TOKENS} tokens.`)
  }
  return { text, tokens, directives, comments, statements, functions, uses }
}

/** `end` is the brace or semicolon behind it; null when that ends something else. */
function readFunctionHeader(tokens: readonly GlslToken[], start: number, end: number): GlslFunction | null {
  if (tokens[end - 1]?.text !== ')') return null
  let open = end - 1
  for (let depth = 0; open > start; open--) {
    const { text } = tokens[open]!
    if (text === ')') depth++
    else if (text === '(' && --depth === 0) break
  }
  const [type, name] = [tokens[open - 2], tokens[open - 1]]
  if (open - 2 < start || name?.kind !== 'ident' || (type?.kind !== 'ident' && type?.text !== ']'))
    return null
  const params: TokenRange[] = []
  let depth = 0
  let from = open + 1
  for (let at = from; at < end; at++) {
    const { text } = tokens[at]!
    if (depth === 0 && (text === ',' || at === end - 1)) {
      if (at > from) params.push({ start: from, end: at })
      from = at + 1
    } else if (text === '(' || text === '[') depth++
    else if (text === ')' || text === ']') depth--
  }
  return { name: name.text, at: open - 1, params, body: tokens[end]!.text === '{' ? end : -1 }
}

/** How a declaration is stored or passed, and the token that says so; null for an ordinary one. */
export function declarationQualifier(
  { tokens }: GlslSource,
  statement: TokenRange,
): { qualifier: string; at: number } | null {
  let at = statement.start
  while (at < statement.end) {
    const { text } = tokens[at]!
    if (text === 'layout') at = closingIndex(tokens, at + 1) + 1
    else if (INTERPOLATIONS.has(text)) at++
    else return STORAGE.has(text) ? { qualifier: text, at } : null
  }
  return null
}

/** Null for anything but a type and plain names: arrays, blocks, values. */
export function declaredTypeAndNames(
  { tokens }: GlslSource,
  statement: TokenRange,
  qualifierAt: number,
): { type: string; names: string[] } | null {
  const words = tokens.slice(qualifierAt + 1, statement.end - 1)
  while (PRECISIONS.has(words[0]?.text ?? '')) words.shift()
  const [type, ...list] = words
  const isPlain = list.every(({ kind, text }, index) => (index % 2 === 0 ? kind === 'ident' : text === ','))
  if (type?.kind !== 'ident' || !isPlain || list.length % 2 === 0) return null
  return { type: type.text, names: list.filter((_, index) => index % 2 === 0).map(({ text }) => text) }
}

/** The code of a declaration, its tokens apart by single spaces. */
export function statementText({ tokens }: GlslSource, { start, end }: TokenRange): string {
  return tokens
    .slice(start, end)
    .map(({ text }) => text)
    .join(' ')
}
