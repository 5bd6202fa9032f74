interface Stretch {
  opening: RegExpExecArray
  /** The text between the two marks. */
  inner: string
  start: number
  end: number
}

/**
 * Every stretch from an opening mark to the next closing one, whatever the letters' case. The first that
 * stays open is the last looked at, so that hostile text takes one pass.
 */
export function* stretchesOf(text: string, open: RegExp, close: RegExp): Generator<Stretch> {
  const opening = new RegExp(open, 'gi')
  const closing = new RegExp(close, 'gi')
  for (let begun = opening.exec(text); begun; begun = opening.exec(text)) {
    closing.lastIndex = opening.lastIndex
    const closed = closing.exec(text)
    if (!closed) return
    const inner = text.slice(opening.lastIndex, closed.index)
    yield { opening: begun, inner, start: begun.index, end: closing.lastIndex }
    opening.lastIndex = closing.lastIndex
  }
}

export function replaceStretches(text: string, open: RegExp, close: RegExp, replacement: string): string {
  const kept: string[] = []
  let from = 0
  for (const { start, end } of stretchesOf(text, open, close)) {
    kept.push(text.slice(from, start))
    from = end
  }
  return [...kept, text.slice(from)].join(replacement)
}
