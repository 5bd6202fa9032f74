import { lookUp } from '@/base/known-entries'
import type { CustomShaderDefinition } from '@/document/records'
import type { ShaderIssue } from '../records'
import type { ShaderToken } from './records'
import {
  callsBetween,
  closingIndex,
  declaresName,
  functionsOf,
  isMember,
  isWord,
  joinTokens,
  nextIndex,
  type Tokens,
} from './token-search'
import { ENGINE_TYPES, FUNCTION_FORM_NAMES, OPEN_ENGINE_NAMES, WGSL_BUILT_INS } from './wgsl-names'

const MAX_NESTING = 32
const MAX_ARRAY_ELEMENTS = 4096
const MAX_ELEMENTS_IN_ALL = 16_384
const MAX_INLINED_CALLS = 1000

/** Attributes that only shape the user's own structures and functions. */
export const HARMLESS_ATTRIBUTES: ReadonlySet<string> = new Set(['align', 'size', 'must_use'])

const DIRECTIVES: ReadonlySet<string> = new Set(['enable', 'requires', 'diagnostic'])
const FOREIGN_MEMORY: ReadonlySet<string> = new Set([
  'storage',
  'uniform',
  'workgroup',
  'handle',
  'immediate',
  'push_constant',
  'pixel_local',
])

export function issueAt(
  token: Pick<ShaderToken, 'line' | 'column'>,
  code: string,
  message: string,
): ShaderIssue {
  return { severity: 'error', code, message, line: token.line, column: token.column }
}

export function forbiddenConstructs(tokens: Tokens, hasCompute: boolean): ShaderIssue[] {
  const forbidden = (token: ShaderToken, message: string) => [
    issueAt(token, 'shader_forbidden_construct', message),
  ]
  return tokens.flatMap((token, index) => {
    const { text, kind } = token
    if (text === '@') {
      const name = tokens[index + 1]
      if (name?.kind !== 'ident' || HARMLESS_ATTRIBUTES.has(name.text)) return []
      return forbidden(
        token,
        `@${name.text} is not allowed: bindings and entry points are generated around shade().`,
      )
    }
    if (kind !== 'ident' || isMember(tokens, index) || tokens[index - 1]?.text === '@') return []
    if (isDirective(tokens, index)) return forbidden(token, `The ${text} directive is not allowed.`)
    if (text === 'override') return forbidden(token, 'override constants are not allowed; use a control.')
    const space = foreignMemory(tokens, index)
    if (space === 'workgroup') {
      return hasCompute ? [] : forbidden(token, 'Workgroup memory belongs to compute passes.')
    }
    if (space) {
      return forbidden(token, `${space} memory is not allowed; read params, source() and input_<name>().`)
    }
    if (!text.startsWith('texture_') && text !== 'sampler' && text !== 'sampler_comparison') return []
    return forbidden(
      token,
      'Textures and samplers are generated; read them with source() and input_<name>().',
    )
  })
}

/** At the start of a statement outside all functions. */
export function isDirective(tokens: Tokens, index: number): boolean {
  const before = tokens[index - 1]?.text
  if (!DIRECTIVES.has(tokens[index]!.text) || (before && before !== ';' && before !== '}')) return false
  return !functionsOf(tokens).some(({ bodyStart, bodyEnd }) => index > bodyStart && index < bodyEnd)
}

/** The address space of a `var<…>` or `ptr<…>` that user code has no business in. */
export function foreignMemory(tokens: Tokens, index: number): string | undefined {
  const token = tokens[index]
  if (!isWord(token, 'var') && !isWord(token, 'ptr')) return undefined
  const space = tokens[index + 2]?.text ?? ''
  return tokens[index + 1]?.text === '<' && FOREIGN_MEMORY.has(space) ? space : undefined
}

export function reservedNames(tokens: Tokens, hasPasses: boolean): ShaderIssue[] {
  return tokens.flatMap((token, index) => {
    if (token.kind !== 'ident' || isMember(tokens, index) || tokens[index - 1]?.text === '@') return []
    const message = nameFault(token.text, declaresName(tokens, index), hasPasses)
    return message ? [issueAt(token, 'shader_reserved_name', message)] : []
  })
}

function nameFault(name: string, isDeclared: boolean, hasPasses: boolean): string | null {
  if (isDeclared && (WGSL_BUILT_INS.has(name) || ENGINE_TYPES.has(name))) {
    return `${name} is a WGSL built-in or an engine type; pick another name.`
  }
  if (name.startsWith('__')) return `Names starting __ are reserved: ${name}.`
  if (name.startsWith('fx')) {
    if (isDeclared) return `Names starting fx are reserved for the engine: ${name}.`
    return OPEN_ENGINE_NAMES.has(name)
      ? null
      : `${name} is internal to the engine; read fx, params, source() and input_<name>().`
  }
  const isGenerated =
    FUNCTION_FORM_NAMES.has(name) ||
    name.startsWith('input_') ||
    (hasPasses && (name === 'store' || name.startsWith('pass_')))
  return isDeclared && isGenerated ? `${name} is generated around shade(); pick another name.` : null
}

/** What would take too long to compile or to run. */
export function complexityIssues(tokens: Tokens): ShaderIssue[] {
  const tooComplex = (message: string, token?: ShaderToken): ShaderIssue =>
    token
      ? issueAt(token, 'shader_too_complex', message)
      : { severity: 'error', code: 'shader_too_complex', message }
  const issues: ShaderIssue[] = []

  const tooDeep = firstTooDeep(tokens)
  if (tooDeep) issues.push(tooComplex(`Blocks nest deeper than ${MAX_NESTING} levels.`, tooDeep))

  let elements = 0
  const elementsOf = declaredTypeSizes(tokens)
  for (let index = 0; index < tokens.length; index++) {
    const isUsed = tokens[index - 1]?.text === ':' || tokens[index + 1]?.text === '('
    if (isUsed) elements += elementsOf(tokens[index]!.text)
    if (!isWord(tokens[index], 'array') || tokens[index + 1]?.text !== '<') continue
    const size = measureArray(tokens, index, elementsOf)
    const fault =
      'fault' in size
        ? size.fault
        : size.count > MAX_ARRAY_ELEMENTS
          ? `An array of ${size.count} elements; the limit is ${MAX_ARRAY_ELEMENTS}.`
          : null
    if (fault) return [...issues, tooComplex(fault, tokens[index])]
    if ('fault' in size) break
    elements += size.count
    index = size.end
  }
  if (elements > MAX_ELEMENTS_IN_ALL) {
    issues.push(tooComplex(`Arrays hold ${elements} elements in all; the limit is ${MAX_ELEMENTS_IN_ALL}.`))
  }

  const calls = inlinedCalls(tokens)
  if (calls > MAX_INLINED_CALLS) {
    const count = calls > 1e9 ? 'billions of' : calls
    issues.push(
      tooComplex(
        `Once inlined, the shader makes ${count} calls; the limit is ${MAX_INLINED_CALLS}. Call helpers in a loop instead of from each other repeatedly.`,
      ),
    )
  }
  return issues
}

function firstTooDeep(tokens: Tokens): ShaderToken | undefined {
  let depth = 0
  return tokens.find(({ text }) => {
    if (text === '{') depth++
    else if (text === '}') depth--
    return depth > MAX_NESTING
  })
}

/** How many array elements a type holds that the code names itself; 0 for any other. */
function declaredTypeSizes(tokens: Tokens): (name: string) => number {
  const starts = new Map<string, number>()
  tokens.forEach((token, index) => {
    if (isWord(token, 'alias') || isWord(token, 'struct')) starts.set(tokens[index + 1]?.text ?? '', index)
  })
  const sizes = new Map<string, number>()
  let depth = 0
  const sizeOf = (name: string): number => {
    const start = starts.get(name)
    if (start === undefined) return 0
    const known = sizes.get(name)
    if (known !== undefined) return known
    if (depth >= MAX_NESTING) return Number.MAX_SAFE_INTEGER
    depth++
    // For a type that holds itself, which no compiler takes.
    sizes.set(name, 0)
    const end = isWord(tokens[start], 'struct')
      ? closingIndex(tokens, start + 2)
      : nextIndex(tokens, ';', start)
    let size = 0
    for (let index = start + 2; index < end; index++) {
      const before = tokens[index - 1]!.text
      if (isWord(tokens[index], 'array') && tokens[index + 1]?.text === '<') {
        const array = measureArray(tokens, index, sizeOf)
        // The array is refused where it stands.
        if ('fault' in array) break
        size += array.count
        index = array.end
      } else if (before === ':' || before === '=') size += sizeOf(tokens[index]!.text)
    }
    depth--
    size = Math.min(size, Number.MAX_SAFE_INTEGER)
    sizes.set(name, size)
    return size
  }
  return sizeOf
}

/** `end` is the last token of the type; `extraCloses` tells that it closes the surrounding type as well. */
function measureArray(
  tokens: Tokens,
  start: number,
  elementsOf: (name: string) => number,
  nesting = 0,
): { count: number; end: number; extraCloses: number } | { fault: string } {
  const unsized = { fault: 'Arrays need a fixed size: array<T, N>.' }
  let index = start + 2
  let perElement = 1
  if (isWord(tokens[index], 'array') && tokens[index + 1]?.text === '<') {
    if (nesting >= MAX_NESTING) return { fault: `Arrays nest deeper than ${MAX_NESTING} levels.` }
    const element = measureArray(tokens, index, elementsOf, nesting + 1)
    if ('fault' in element) return element
    if (element.extraCloses > 0) return unsized
    perElement = element.count
    index = element.end + 1
  } else {
    perElement = Math.max(1, elementsOf(tokens[index]?.text ?? ''))
    let depth = 0
    for (; index < tokens.length && !(depth === 0 && tokens[index]!.text === ','); index++) {
      const { text } = tokens[index]!
      depth += text === '<' ? 1 : -closedTypes(text)
      if (depth < 0) return unsized
    }
  }
  if (tokens[index]?.text !== ',') return unsized
  const size = wholeNumber(tokens[index + 1])
  const closed = closedTypes(tokens[index + 2]?.text)
  if (size === null || closed === 0) return { fault: 'Array sizes must be whole-number literals.' }
  return { count: size * perElement, end: index + 2, extraCloses: closed - 1 }
}

/** How many `<` a punctuation closes; `>=` is one whose type stands before an assignment. */
export function closedTypes(text = ''): number {
  return /^>>/.test(text) ? 2 : /^>/.test(text) ? 1 : 0
}

export function wholeNumber(token: ShaderToken | undefined): number | null {
  const digits = /^(0[xX][\da-fA-F]+|\d+)[iu]?$/.exec(token?.text ?? '')?.[1]
  return digits === undefined ? null : Number(digits)
}

/** The most calls that any function makes once all it calls is written out in it. */
function inlinedCalls(tokens: Tokens): number {
  const functions = new Map(functionsOf(tokens).map((entry) => [entry.name, entry]))
  const costs = new Map<string, number>()
  const chain = new Set<string>()
  const costOf = (name: string): number => {
    const known = costs.get(name)
    if (known !== undefined) return known
    const { bodyStart, bodyEnd } = lookUp(functions, name)
    chain.add(name)
    let cost = 0
    for (const call of callsBetween(tokens, bodyStart, bodyEnd)) {
      if (functions.has(call.name) && !chain.has(call.name)) cost += 1 + costOf(call.name)
    }
    chain.delete(name)
    cost = Math.min(cost, Number.MAX_SAFE_INTEGER)
    costs.set(name, cost)
    return cost
  }
  return Math.max(0, ...[...functions.keys()].map(costOf))
}

export function entryIssues(tokens: Tokens, kind: CustomShaderDefinition['kind']): ShaderIssue[] {
  const entry = kind === 'transition' ? 'transition' : 'shade'
  const found = functionsOf(tokens).find(({ name }) => name === entry)
  if (!found) {
    const message = `The shader must define fn ${entry}() -> vec4f.`
    return [{ severity: 'error', code: 'shader_missing_entry', message }]
  }
  if (returnsColor(tokens, found)) return []
  const message = `${entry} must be declared exactly as fn ${entry}() -> vec4f, with no parameters.`
  return [issueAt(tokens[found.start + 1]!, 'shader_missing_entry', message)]
}

/** Whether it takes nothing and returns a colour. */
export function returnsColor(tokens: Tokens, entry: { start: number; bodyStart: number }): boolean {
  return /^\(\)->(?:vec4f|vec4<f32>)$/.test(joinTokens(tokens, entry.start + 2, entry.bodyStart))
}

export function hashLint(tokens: Tokens): ShaderIssue[] {
  const found = new Set<ShaderToken>()
  /** The `fract` before each open bracket, or null for another one. */
  const open: (ShaderToken | null)[] = []
  let noted = 0
  for (let index = 0; index < tokens.length; index++) {
    const { text } = tokens[index]!
    if (text === ')') {
      open.pop()
      noted = Math.min(noted, open.length)
    }
    if (text !== '(') continue
    const name = tokens[index - 1]
    if (isWord(name, 'sin') && !isMember(tokens, index - 1)) {
      for (; noted < open.length; noted++) if (open[noted]) found.add(open[noted]!)
    }
    open.push(isWord(name, 'fract') ? name! : null)
  }
  const message = 'fract(sin(…)) hashes differ across GPUs; use fx_hash.'
  return Array.from(found)
    .sort((one, other) => one.offset - other.offset)
    .map((token) => ({ ...issueAt(token, 'shader_lint_sin_hash', message), severity: 'warning' }))
}
