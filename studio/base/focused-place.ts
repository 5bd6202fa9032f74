export interface FocusedPlace {
  element: HTMLElement
  /** By the Tab key rather than a click. */
  isReachedByKeyboard: boolean
}

let place: FocusedPlace | null = null

/** What has the focus, or had it before a menu opened. */
export const focusedPlace = (): FocusedPlace | null => place

/** Leaves the focus alone where it has gone elsewhere since. */
export function returnFocusTo(before: FocusedPlace): void {
  const { activeElement } = document
  if (!before.element.isConnected || (activeElement && activeElement !== document.body)) return
  before.element.focus()
  // After Escape the browser takes any focus for the keyboard's.
  place = before
}

/** Only now does `:focus-visible` tell: the next key press makes it true after a click, too. */
function noteFocus({ target }: FocusEvent): void {
  if (!(target instanceof HTMLElement) || target.closest('[role="menu"]')) return
  place = { element: target, isReachedByKeyboard: target.matches(':focus-visible') }
}

function noteLeaving({ relatedTarget }: FocusEvent): void {
  if (!relatedTarget) place = null
}

// Node runs the rules that know of keys, too.
globalThis.document?.addEventListener('focusin', noteFocus)
globalThis.document?.addEventListener('focusout', noteLeaving)
