/*
 * Splits GLSL text into tokens, preprocessor directives and comments in one pass from left to
 * right. The helpers share an offset and a line count: a pattern is tried at the offset, and a
 * match moves both on. Words inside a directive land in the same token list as ordinary code and
 * carry the directive's index, so a reader can tell them apart. The first fault ends the scan and
 * is returned beside what was found before it.
 */
import type { GlslComment, GlslDirective, GlslToken } from './records'

const BLANK = /[^\S\n]+|\\\n/y
const WORD = /[A-Za-z_]\w*/y
/**
 * Hexadecimal comes first: otherwise `0x1F` would read as the number 0 and then the word `x1F`.
 */
const NUMBER = /0[xX][\da-fA-F]+[uU]?|(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?(?:[uUfF]|lf|LF)?/y
const PUNCTUATOR = /<<=|>>=|\+\+|--|&&|\|\||\^\^|##|[=!<>+\-*/%&|^]=|<<|>>|[{}()[\]<>;:,.+\-*/%|&^!~=?#]/y
const ANYTHING = new RegExp(`${PUNCTUATOR.source}|.`, 'uy')

interface GlslTokens {
  tokens: GlslToken[]
  directives: GlslDirective[]
  comments: GlslComment[]
  error?: { message: string; line: number; column: number }
}

/** The text has line feeds alone. After an error, what stands before it. */
export function tokenizeGlsl(text: string): GlslTokens {
  const found: GlslTokens = { tokens: [], directives: [], comments: [] }
  const { tokens, directives, comments } = found
  let offset = 0
  let line = 1
  let lineStart = 0
  let lineEnd = text.indexOf('\n')
  let directive: GlslDirective | null = null
  let isLineEmpty = true

  // The patterns are sticky and shared between calls, so `lastIndex` must be set before each test.
  const take = (pattern: RegExp): boolean => {
    pattern.lastIndex = offset
    if (!pattern.test(text)) return false
    skipTo(pattern.lastIndex)
    return true
  }
  const skipTo = (end: number) => {
    while (lineEnd >= 0 && lineEnd < end) {
      line++
      lineStart = lineEnd + 1
      lineEnd = text.indexOf('\n', lineStart)
    }
    offset = end
  }

  while (offset < text.length) {
    const place = { line, column: offset - lineStart + 1 }
    const start = offset
    if (text[offset] === '\n') {
      directive = null
      isLineEmpty = true
      skipTo(offset + 1)
      continue
    }
    if (take(BLANK)) continue
    const mark = text.slice(offset, offset + 2)
    if (mark === '//' || mark === '/*') {
      const close = text.indexOf(mark === '//' ? '\n' : '*/', offset + 2)
      if (close < 0 && mark === '/*') {
        return { ...found, error: { message: 'A block comment is never closed.', ...place } }
      }
      // A line comment stops short of its line feed, which the loop must still meet to end a
      // directive.
      skipTo(close < 0 ? text.length : mark === '//' ? close : close + 2)
      comments.push({ text: text.slice(start, offset), offset: start, end: offset, line: place.line })
      continue
    }
    // Blanks and comments leave `isLineEmpty` as it is, so a `#` after them still opens a
    // directive.
    if (isLineEmpty && text[offset] === '#') {
      directive = { name: '', ...place, offset, end: offset + 1 }
      directives.push(directive)
      isLineEmpty = false
      offset++
      continue
    }
    isLineEmpty = false
    // A directive may hold a file's name or a sentence.
    const punctuator = directive ? ANYTHING : PUNCTUATOR
    const kind = take(WORD) ? 'ident' : take(NUMBER) ? 'number' : take(punctuator) ? 'punct' : null
    if (!kind) {
      const character = String.fromCodePoint(text.codePointAt(offset)!)
      return { ...found, error: { message: `Unexpected character "${character}".`, ...place } }
    }
    const token = { kind, text: text.slice(start, offset), ...place, offset: start } as const
    tokens.push({ ...token, directive: directive ? directives.length - 1 : -1 })
    if (!directive) continue
    directive.name ||= token.text
    directive.end = offset
  }
  return found
}
