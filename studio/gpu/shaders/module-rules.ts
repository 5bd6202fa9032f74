/*
 * Checks the tokens of a shader that is written as a whole module, with bindings of its own, and
 * gathers what it may not contain. One check goes over constructs and bindings, one over reserved
 * names and one over the entry fx_shade(); they do not depend on each other and report issues
 * instead of throwing. The binding check also needs the size of uniform structures, which is
 * worked out once per token list and kept in a weak map. That map relies on a token list not being
 * changed after its first use.
 */
import type { CustomShaderDefinition } from '@/document/records'
import type { ShaderIssue } from '../records'
import { foreignMemory, HARMLESS_ATTRIBUTES, isDirective, issueAt, wholeNumber } from './guard-rules'
import { BINDING } from './shader-bindings'
import {
  declaresName,
  functionsOf,
  isMember,
  isWord,
  joinTokens,
  nextIndex,
  type Tokens,
} from './token-search'
import { MODULE_FORM_NAMES, WGSL_BUILT_INS } from './wgsl-names'

/** What is bound around a module. */
export interface ModuleSurroundings {
  kind: CustomShaderDefinition['kind']
  /**
   * Taken as 8 when left out.
   */
  inputCount?: number
  /** Bytes of the uniform block; unchecked when left out. */
  uniformSize?: number
}

const VECTOR_BYTES = 16
/** Tokens of `{ name: array<vec4<f32>, 4>, }`. */
const LONGEST_ARRAY_STRUCT = 14

/** Of each structure by its name; a module may name one thousands of times. */
const arraySizesByTokens = new WeakMap<Tokens, Map<string, number | null>>()

/** A module may declare the bindings that are made for it, exactly as they are, and nothing else of the kind. */
export function moduleConstructs(tokens: Tokens, surroundings: ModuleSurroundings): ShaderIssue[] {
  const issues: ShaderIssue[] = []
  const forbid = (index: number, message: string) =>
    issues.push(issueAt(tokens[index]!, 'shader_forbidden_construct', message))
  // This issue has no position, as it concerns the whole module; the scan still goes on, so the
  // other faults are told as well.
  if (surroundings.kind === 'transition') {
    const message = 'A transition is written as fn transition() -> vec4f, not as a module.'
    issues.push({ severity: 'error', code: 'shader_forbidden_construct', message })
  }
  for (let index = 0; index < tokens.length; index++) {
    const { text, kind } = tokens[index]!
    const next = tokens[index + 1]
    if (text === '@' && (next?.text === 'group' || next?.text === 'binding')) {
      const end = nextIndex(tokens, ';', index)
      if (!isOwnBinding(tokens, index, end, surroundings)) {
        forbid(index, 'This binding is not one that is made for the shader.')
      }
      // Jumps over the whole declaration. Otherwise its second attribute would be judged again as
      // a start, and fail for want of the first.
      index = end
    } else if (text === '@' && next?.kind === 'ident' && !HARMLESS_ATTRIBUTES.has(next.text)) {
      forbid(index, `@${next.text} is not allowed: entry points are generated around fx_shade().`)
    } else if (kind === 'ident' && !isMember(tokens, index)) {
      const space = foreignMemory(tokens, index)
      if (isDirective(tokens, index)) forbid(index, `The ${text} directive is not allowed.`)
      else if (text === 'override') forbid(index, 'override constants are not allowed; use a control.')
      else if (space) forbid(index, `${space} memory is not allowed in a module.`)
    }
  }
  return issues
}

export function moduleReservedNames(tokens: Tokens): ShaderIssue[] {
  const issues: ShaderIssue[] = []
  for (let index = 0; index < tokens.length; index++) {
    const { kind, text } = tokens[index]!
    if (kind !== 'ident' || isMember(tokens, index)) continue
    // The first two rules hit any use of a name, while a built-in may be used freely and is
    // refused only where it is declared. Members, such as the name after a dot, were skipped
    // above.
    const message = MODULE_FORM_NAMES.has(text)
      ? `${text} belongs to the code generated around a module.`
      : text.startsWith('__')
        ? `Names starting __ are reserved: ${text}.`
        : WGSL_BUILT_INS.has(text) && declaresName(tokens, index)
          ? `${text} is a WGSL built-in; a module may not redefine it.`
          : null
    if (message) issues.push(issueAt(tokens[index]!, 'shader_reserved_name', message))
  }
  return issues
}

export function moduleEntryIssues(tokens: Tokens): ShaderIssue[] {
  const entry = functionsOf(tokens).find(({ name }) => name === 'fx_shade')
  if (!entry) {
    const message = 'A module must define fn fx_shade(p: vec4f) -> vec4f.'
    return [{ severity: 'error', code: 'shader_missing_entry', message }]
  }
  // Starts behind fn and the name, and joins without spaces: fn fx_shade(c: vec4<f32>) ->
  // vec4<f32> becomes (c:vec4<f32>)->vec4<f32>, which passes. The parameter may have any name, but
  // an attribute or a second parameter fails.
  const signature = joinTokens(tokens, entry.start + 2, entry.bodyStart)
  if (/^\(\w+:(?:vec4f|vec4<f32>)\)->(?:vec4f|vec4<f32>)$/.test(signature)) return []
  const message = 'fx_shade must be declared exactly as fn fx_shade(p: vec4f) -> vec4f.'
  return [issueAt(tokens[entry.start + 1]!, 'shader_missing_entry', message)]
}

/** The vectors in a structure that holds one array of them and nothing else. */
export function moduleUniformArraySize(tokens: Tokens, structName: string): number | null {
  let sizes = arraySizesByTokens.get(tokens)
  if (!sizes) {
    sizes = new Map()
    for (const [index, token] of tokens.entries()) {
      const name = tokens[index + 1]?.text ?? ''
      // The first structure of a name counts; later ones are not read again.
      if (!isWord(token, 'struct') || sizes.has(name)) continue
      // Joins no more tokens than the longest fitting structure has, so a huge one costs no more
      // than a small one. Whatever does not close within them fails the pattern and is stored as
      // null.
      const body = joinTokens(tokens, index + 2, index + 2 + LONGEST_ARRAY_STRUCT)
      const size = /^\{\w+:array<(?:vec4f|vec4<f32>),(\w+)>,?\}/.exec(body)?.[1]
      sizes.set(name, size === undefined ? null : wholeNumber({ ...token, text: size }))
    }
    arraySizesByTokens.set(tokens, sizes)
  }
  return sizes.get(structName) ?? null
}

function isOwnBinding(
  tokens: Tokens,
  start: number,
  end: number,
  { kind, inputCount = 8, uniformSize = Number.POSITIVE_INFINITY }: ModuleSurroundings,
): boolean {
  const declaration = joinTokens(tokens, start, end)
  // The lookaheads take the two attributes in either order and catch the binding's number; any
  // group but 0 leaves it undefined.
  const number = /^(?=.*@group\(0u?\))(?=.*@binding\((\d+)u?\))/.exec(declaration)?.[1]
  const resource = /^(?:@(?:group|binding)\(\d+u?\)){2}var(<uniform>)?\w+:(.+)$/.exec(declaration)
  if (number === undefined || !resource) return false
  const [, isUniform, type = ''] = resource
  const binding = Number(number)
  if (isUniform) {
    // Four vectors take 4 * 16 = 64 bytes, which fit a block of 64 but not one of 48. A structure
    // of any other shape gives null and is refused.
    const vectors = moduleUniformArraySize(tokens, type)
    return binding === 2 && vectors !== null && vectors * VECTOR_BYTES <= uniformSize
  }
  const isInput = (first: number) => binding >= first && binding < first + inputCount
  if (type === 'sampler') return binding === BINDING.sampler || isInput(BINDING.inputSamplers)
  // A generator's own layer is bound there for its coverage alone.
  const isLayer = binding === BINDING.source && kind === 'effect'
  return type === 'texture_2d<f32>' && (isLayer || isInput(BINDING.inputs))
}
