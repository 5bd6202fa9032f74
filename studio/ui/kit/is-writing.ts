const TEXT_FIELDS = 'input, textarea, [contenteditable="true"]'

/** The person is in the middle of a text. A field that holds nothing yet keeps nobody busy. */
export function isWriting(): boolean {
  const focused = document.activeElement
  if (!(focused instanceof HTMLElement && focused.matches(TEXT_FIELDS))) return false
  return ((focused as Partial<HTMLInputElement>).value ?? focused.textContent ?? '').trim() !== ''
}
