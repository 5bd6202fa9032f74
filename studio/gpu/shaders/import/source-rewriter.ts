/*
 * Gathers edits against the unchanged source text, keyed by the offset where each starts, and
 * writes them all out in one pass. Because offsets refer to the original text, edits can be added
 * in whatever order suits the caller; apply sorts them and adds the blanked comments. It leaves
 * the collected edits in place, so it can be called again after more were added.
 */
import type { GlslSource, GlslToken } from './records'

/** Collects edits to pasted code; every line of it stays where it was. */
export class SourceRewriter {
  /**
   * One edit for each start offset: a later edit at the same offset takes the place of the earlier
   * one.
   */
  private readonly edits = new Map<number, { end: number; text: string }>()

  constructor(private readonly source: GlslSource) {}

  replace({ offset, text }: GlslToken, replacement: string): void {
    this.edits.set(offset, { end: offset + text.length, text: replacement })
  }

  /** Up to the token at `end`. */
  blankTokens(first: number, end: number): void {
    // `end` is exclusive and the range needs at least one token: first 3 and end 5 blank tokens 3
    // and 4, with whatever stands between them.
    const { tokens } = this.source
    const last = tokens[end - 1]!
    this.blankRange(tokens[first]!.offset, last.offset + last.text.length)
  }

  blankRange(start: number, end: number): void {
    this.edits.set(start, { end, text: blank(this.source.text.slice(start, end)) })
  }

  /** Comments go, too. */
  apply(): string {
    const { text, comments } = this.source
    const hidden = comments.map(({ offset, end, text: comment }) => ({ offset, end, text: blank(comment) }))
    const edits = Array.from(this.edits, ([offset, edit]) => ({ offset, ...edit }))
    let code = ''
    let copied = 0
    // The sort is stable and the collected edits come first, so at equal offsets an edit wins over
    // a blanked comment.
    for (const edit of [...edits, ...hidden].sort((one, other) => one.offset - other.offset)) {
      // What starts inside text already replaced is dropped, such as a comment within a blanked
      // range; writing it would repeat part of the source.
      if (edit.offset < copied) continue
      code += text.slice(copied, edit.offset) + edit.text
      copied = edit.end
    }
    return code + text.slice(copied)
  }
}

function blank(text: string): string {
  // Line breaks survive and every other UTF-16 unit becomes one space, so columns and line numbers
  // after a blanked part still match the pasted code.
  return text.replace(/[^\n]/g, ' ')
}
