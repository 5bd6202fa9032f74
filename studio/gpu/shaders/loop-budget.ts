import { entryWhere } from '@/base/list-entries'
import type { WrappedShader } from '../records'
import type { ShaderToken } from './records'
import { tokenizeShader } from './shader-guard'
import {
  callsBetween,
  closingIndex,
  functionsOf,
  isMember,
  joinTokens,
  nextIndex,
  type ShaderFunction,
  type Tokens,
} from './token-search'

interface WovenCode {
  code: string
  insertions: WrappedShader['insertions']
  /** A discard hook was put in. */
  discards: boolean
}

/** A loop that waits for its whole workgroup must end for all at once, so it counts apart from the pixels. */
const BARRIERS = ['workgroupBarrier', 'storageBarrier', 'textureBarrier', 'workgroupUniformLoad']

const LEAVE_LOOP = ' if (fx_tick()) { break; }'
const LEAVE_WORKGROUP_LOOP = ' if (*fx_ub <= 0) { fx_budget = -1; break; } *fx_ub -= 1;'
const BUDGET_PARAMETER = 'fx_ub: ptr<function, i32>'

/**
 * Puts a count into every function and loop, so that code which would never end does. `uniformFunctions` are the compute
 * passes' own, which take a count that their workgroup shares; `discardHook` goes in front of every `discard`.
 */
export function instrumentLoopBudget(
  source: string,
  {
    uniformFunctions = new Set(),
    discardHook,
  }: { uniformFunctions?: ReadonlySet<string>; discardHook?: string },
): WovenCode {
  const { tokens, error } = tokenizeShader(source)
  if (error) return { code: source, insertions: [], discards: false }
  const functions = functionsOf(tokens)
  const texts: { at: number; text: string; line: number; column: number }[] = []
  const insertAfter = (token: ShaderToken | undefined, text: string) => {
    if (token) texts.push({ at: token.offset + 1, text, line: token.line, column: token.column + 1 })
  }
  let discards = false

  tokens.forEach((token, index) => {
    if (token.kind !== 'ident' || isMember(tokens, index)) return
    const brace = bodyOfLoop(tokens, index)
    if (brace !== null) {
      const owner = functions.find(({ bodyStart, bodyEnd }) => index > bodyStart && index < bodyEnd)
      insertAfter(tokens[brace], loopGuard(tokens, brace, owner, uniformFunctions))
    } else if (token.text === 'fn' && tokens[index + 2]?.text === '(') {
      const entry = entryWhere(functions, ({ start }) => start === index)
      if (uniformFunctions.has(entry.name)) insertAfter(tokens[index + 2], BUDGET_PARAMETER)
      else insertAfter(tokens[entry.bodyStart], ` if (fx_tick()) { ${emptyReturn(tokens, entry)} }`)
    } else if (token.text === 'discard' && discardHook) {
      texts.push({ at: token.offset, text: discardHook, line: token.line, column: token.column })
      discards = true
    }
  })

  let code = ''
  let copied = 0
  for (const { at, text } of texts.sort((first, second) => first.at - second.at)) {
    code += source.slice(copied, at) + text
    copied = at
  }
  return {
    code: code + source.slice(copied),
    insertions: texts.map(({ line, column, text }) => ({ line, column, length: text.length })),
    discards,
  }
}

function bodyOfLoop(tokens: Tokens, index: number): number | null {
  const { text } = tokens[index]!
  const next = tokens[index + 1]?.text
  if (text === 'loop' && next === '{') return index + 1
  if (text === 'for' && next === '(') return closingIndex(tokens, index + 1) + 1
  return text === 'while' ? nextIndex(tokens, '{', index) : null
}

function loopGuard(
  tokens: Tokens,
  brace: number,
  owner: ShaderFunction | undefined,
  uniformFunctions: ReadonlySet<string>,
): string {
  const end = closingIndex(tokens, brace)
  const waits = () => callsBetween(tokens, brace, end).some(({ name }) => BARRIERS.includes(name))
  if (owner && uniformFunctions.has(owner.name) && waits()) return LEAVE_WORKGROUP_LOOP
  // A function may end in a loop that only returns: one that could be left there would lack its result.
  return owner && end + 1 === owner.bodyEnd && returnType(tokens, owner)
    ? ` if (fx_tick()) { ${emptyReturn(tokens, owner)} }`
    : LEAVE_LOOP
}

function emptyReturn(tokens: Tokens, entry: ShaderFunction): string {
  const type = returnType(tokens, entry)
  return type ? `return ${type}();` : 'return;'
}

function returnType(tokens: Tokens, { start, bodyStart }: ShaderFunction): string {
  const parametersEnd = closingIndex(tokens, start + 2)
  return tokens[parametersEnd + 1]?.text === '->' ? joinTokens(tokens, parametersEnd + 2, bodyStart) : ''
}
