interface TextInsertion {
  /** The field that shows the text. */
  input?: HTMLTextAreaElement | null
  insertText: string
  setText(text: string): void
  text: string
}

/** Puts words in the place of the field's selection, apart from those around them. */
export function insertTextAtCursor({ input, insertText, setText, text }: TextInsertion): void {
  const start = input?.selectionStart ?? text.length
  const end = input?.selectionEnd ?? start
  const [before, after] = [text.slice(0, start), text.slice(end)]
  const inserted = [
    before !== '' && !/\s$/.test(before) ? ' ' : '',
    insertText,
    after !== '' && !/^\s/.test(after) ? ' ' : '',
  ].join('')
  setText(before + inserted + after)
  requestAnimationFrame(() => {
    const caret = start + inserted.length
    input?.focus()
    input?.setSelectionRange(caret, caret)
  })
}
