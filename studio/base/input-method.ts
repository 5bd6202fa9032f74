/** Those that switch the input method, and those that it has already taken. */
const INPUT_METHOD_KEYS = new Set(['Process', 'Zenkaku', 'Hankaku', 'ZenkakuHankaku', 'KanjiMode'])

/**
 * Enter, Escape, space and arrows choose among words while these are composed: nothing in the page hears of them. Comes
 * before all that listens for keys at the window.
 */
export function leaveKeysToInputMethod(): () => void {
  const leave = (event: KeyboardEvent) => {
    if (event.isComposing || INPUT_METHOD_KEYS.has(event.key)) event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', leave, { capture: true })
  return () => window.removeEventListener('keydown', leave, { capture: true })
}
