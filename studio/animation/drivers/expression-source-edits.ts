/*
 * Collects insertions and replacements by their offsets in the untouched source and writes them
 * all in one pass. Since offsets refer to the original text, adding an edit never shifts the
 * others. Callers find places through the tokens, register edits from inner nodes to outer ones,
 * and call apply last.
 */
import type { Token } from 'acorn'
import { lookUp } from '@/base/known-entries'

/** Changes of a text that nest as its syntax does. Edit inner nodes before outer ones. */
export class SourceEdits {
  private readonly openings = new Map<number, string>()
  private readonly closings = new Map<number, string>()
  private readonly replacements = new Map<number, { end: number; text: string }>()
  private readonly tokenByStart: ReadonlyMap<number, number>
  private readonly tokenByEnd: ReadonlyMap<number, number>

  constructor(
    private readonly source: string,
    private readonly tokens: readonly Token[],
  ) {
    this.tokenByStart = new Map(tokens.map((token, index) => [token.start, index]))
    this.tokenByEnd = new Map(tokens.map((token, index) => [token.end, index]))
  }

  text(start: number, end: number): string {
    return this.source.slice(start, end)
  }

  tokenAt(start: number): Token {
    return this.tokens[lookUp(this.tokenByStart, start)]!
  }

  /** The next token with that text; only closing brackets lie between. */
  tokenAfter(end: number, text: string): Token {
    // Goes by tokens, so an operator inside a comment is not taken for the real one.
    let index = lookUp(this.tokenByEnd, end) + 1
    while (this.text(this.tokens[index]!.start, this.tokens[index]!.end) !== text) index++
    return this.tokens[index]!
  }

  /**
   * An outer node that shares a start with an inner one comes later, so its opening goes in front
   * and its closing behind: `a + b - c` opens with `$sub($add(`.
   */
  wrap(opening: string, start: number, end: number, closing = ')'): void {
    this.openings.set(start, opening + (this.openings.get(start) ?? ''))
    this.closings.set(end, (this.closings.get(end) ?? '') + closing)
  }

  replace(start: number, end: number, text: string): void {
    this.replacements.set(start, { end, text })
  }

  replaceToken(token: Token, text: string): void {
    this.replace(token.start, token.end, text)
  }

  apply(): string {
    const places = new Set([...this.openings.keys(), ...this.closings.keys(), ...this.replacements.keys()])
    let result = ''
    let copied = 0
    for (const place of [...places].sort((a, b) => a - b)) {
      const replacement = this.replacements.get(place)
      result += this.source.slice(copied, place)
      // What ends here closes before anything new opens, and the replacement comes last, so
      // `$neg(` stands where the minus sign was.
      result +=
        (this.closings.get(place) ?? '') + (this.openings.get(place) ?? '') + (replacement?.text ?? '')
      copied = replacement?.end ?? place
    }
    return result + this.source.slice(copied)
  }
}
