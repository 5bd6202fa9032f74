import type { ShaderToken } from './records'

export type Tokens = readonly ShaderToken[]

export interface ShaderFunction {
  name: string
  /** Indices of the `fn`, of the brace that opens the body and of the one that closes it. */
  start: number
  bodyStart: number
  bodyEnd: number
}

const CLOSING: Readonly<Record<string, string>> = { '(': ')', '{': '}', '[': ']' }

/** The functions that the code declares; one that is never closed runs to the end. */
export function functionsOf(tokens: Tokens): readonly ShaderFunction[] {
  const known = functionsByTokens.get(tokens)
  if (known) return known
  const functions: ShaderFunction[] = []
  for (let start = 0; start < tokens.length; start++) {
    const name = tokens[start + 1]
    if (!isWord(tokens[start], 'fn') || name?.kind !== 'ident') continue
    const bodyStart = nextIndex(tokens, '{', start)
    functions.push({ name: name.text, start, bodyStart, bodyEnd: closingIndex(tokens, bodyStart) })
  }
  functionsByTokens.set(tokens, functions)
  return functions
}

const functionsByTokens = new WeakMap<Tokens, readonly ShaderFunction[]>()

/** The names that are called between two tokens, by the index of the name. */
export function callsBetween(tokens: Tokens, start: number, end: number): { name: string; index: number }[] {
  const calls: { name: string; index: number }[] = []
  for (let index = start + 1; index < end; index++) {
    const token = tokens[index]!
    if (token.kind === 'ident' && tokens[index + 1]?.text === '(' && !isMember(tokens, index)) {
      calls.push({ name: token.text, index })
    }
  }
  return calls
}

/** The bracket that closes the one at `open`, else the end. */
export function closingIndex(tokens: Tokens, open: number): number {
  const opening = tokens[open]?.text ?? ''
  let depth = 0
  for (let index = open; index < tokens.length; index++) {
    const { text } = tokens[index]!
    if (text === opening) depth++
    else if (text === CLOSING[opening] && --depth === 0) return index
  }
  return tokens.length
}

export function nextIndex(tokens: Tokens, text: string, from: number): number {
  let index = from
  while (index < tokens.length && tokens[index]!.text !== text) index++
  return index
}

export function isWord(token: ShaderToken | undefined, text: string): boolean {
  return token?.kind === 'ident' && token.text === text
}

/** After a point a word is a member, whose name is free. */
export function isMember(tokens: Tokens, index: number): boolean {
  return tokens[index - 1]?.text === '.'
}

/** The tokens' texts without what stands between them. */
export function joinTokens(tokens: Tokens, start: number, end: number): string {
  return tokens
    .slice(start, end)
    .map(({ text }) => text)
    .join('')
}

/** Whether the word at this place is given a meaning there; parameters and members don't count. */
export function declaresName(tokens: Tokens, index: number): boolean {
  const before = tokens[index - 1]
  if (!before) return false
  if (before.kind === 'ident') return /^(?:fn|var|let|const|struct|alias|override)$/.test(before.text)
  if (before.text !== '>') return false
  let open = index - 2
  while (open > 0 && tokens[open]!.text !== '<') open--
  return isWord(tokens[open - 1], 'var')
}
