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
export function complexityIssues(tokens: Tokens, maxFunctions: number): ShaderIssue[] {
  const tooComplex = (message: string, token?: ShaderToken): ShaderIssue =>
    token
      ? issueAt(token, 'shader_too_complex', message)
      : { severity: 'error', code: 'shader_too_complex', message }
  const issues: ShaderIssue[] = []

  const declared = tokens.filter((token) => isWord(token, 'fn'))
  if (declared.length > maxFunctions) {
    const message = `The shader declares ${declared.length} functions; the limit is ${maxFunctions}.`
    issues.push(tooComplex(message, declared[maxFunctions]))
  }
  const tooDeep = firstTooDeep(tokens)
  if (tooDeep) issues.push(tooComplex(`Blocks nest deeper than ${MAX_NESTING} levels.`, tooDeep))

  const arrays = countElements(tokens, 0, tokens.length, elementsByType(tokens))
  if ('fault' in arrays) return [...issues, tooComplex(arrays.fault, arrays.token)]
  const { elements } = arrays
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

/** How many elements the arrays in a type hold; 0 for one that the shader doesn't declare. */
type ElementsOf = (typeName: string) => number

/** For the aliases and structures of the shader. */
function elementsByType(tokens: Tokens): ElementsOf {
  const places = new Map<string, { start: number; end: number }>()
  tokens.forEach((token, index) => {
    const name = tokens[index + 1]?.text
    if (name === undefined || isMember(tokens, index)) return
    const end = isWord(token, 'alias')
      ? nextIndex(tokens, ';', index)
      : isWord(token, 'struct') && closingIndex(tokens, index + 2)
    if (end) places.set(name, { start: index + 2, end })
  })
  const known = new Map<string, number>()
  const elementsOf: ElementsOf = (name) => {
    const place = places.get(name)
    if (!place) return 0
    if (!known.has(name)) {
      known.set(name, 0) // also for a type that holds itself, which no compiler takes
      const arrays = countElements(tokens, place.start, place.end, elementsOf)
      known.set(name, 'fault' in arrays ? 0 : arrays.elements)
    }
    return known.get(name)!
  }
  return elementsOf
}

/** Of all arrays between two tokens, those in named types too. */
function countElements(
  tokens: Tokens,
  start: number,
  end: number,
  elementsOf: ElementsOf,
): { elements: number } | { fault: string; token: ShaderToken } {
  let elements = 0
  for (let index = start; index < end; index++) {
    const token = tokens[index]!
    if (!isWord(token, 'array') || tokens[index + 1]?.text !== '<') {
      const isUse = token.kind === 'ident' && !isMember(tokens, index) && !declaresName(tokens, index)
      if (isUse) elements += elementsOf(token.text)
      continue
    }
    const size = measureArray(tokens, index, elementsOf)
    if ('fault' in size) return { fault: size.fault, token }
    if (size.count > MAX_ARRAY_ELEMENTS) {
      return { fault: `An array of ${size.count} elements; the limit is ${MAX_ARRAY_ELEMENTS}.`, token }
    }
    elements += size.count
    index = size.end
  }
  return { elements }
}

/** `end` is the last token of the type; `extraCloses` tells that it closes the surrounding type as well. */
function measureArray(
  tokens: Tokens,
  start: number,
  elementsOf: ElementsOf,
): { count: number; end: number; extraCloses: number } | { fault: string } {
  const unsized = { fault: 'Arrays need a fixed size: array<T, N>.' }
  let index = start + 2
  let perElement = 1
  if (isWord(tokens[index], 'array') && tokens[index + 1]?.text === '<') {
    const element = measureArray(tokens, index, elementsOf)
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
    const { bodyStart, bodyEnd } = functions.get(name)!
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
  return tokens.flatMap((token, index) => {
    if (!isWord(token, 'fract') || tokens[index + 1]?.text !== '(') return []
    const end = closingIndex(tokens, index + 1)
    const sine = nextIndex(tokens, 'sin', index)
    if (sine >= end || !callsBetween(tokens, index + 1, end).some(({ name }) => name === 'sin')) return []
    const message = 'fract(sin(…)) hashes differ across GPUs; use fx_hash.'
    return [{ ...issueAt(token, 'shader_lint_sin_hash', message), severity: 'warning' }]
  })
}
