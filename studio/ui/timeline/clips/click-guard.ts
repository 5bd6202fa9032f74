const CLICK_REACH_PX = 4

/**
 * For a press that may become a drag: on release the page gets no click of its own, and the pressed element exactly one
 * when the pointer has stayed in its place.
 */
export function guardClick(press: PointerEvent, pressed: Element): void {
  const waiting = new AbortController()
  const options = { capture: true, signal: waiting.signal }
  window.addEventListener('pointercancel', () => waiting.abort(), options)
  window.addEventListener(
    'pointerup',
    (event) => {
      waiting.abort()
      const distance = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY)
      replaceClick(distance < CLICK_REACH_PX ? pressed : null, event)
    },
    options,
  )
}

/** The browser's own click comes within the task of the release, or not at all. */
function replaceClick(pressed: Element | null, release: PointerEvent): void {
  const waiting = new AbortController()
  const options = { capture: true, signal: waiting.signal }
  const finish = () => {
    if (waiting.signal.aborted) return
    waiting.abort()
    if (pressed?.isConnected) pressed.dispatchEvent(clickAt(release))
  }
  const replace = (click: MouseEvent) => {
    click.preventDefault()
    click.stopImmediatePropagation()
    // At once, so that no key that follows comes before it.
    finish()
  }
  window.addEventListener('click', replace, options)
  // On a busy page the next press comes before the timer, and keeps its click.
  window.addEventListener('pointerdown', finish, options)
  setTimeout(finish)
}

function clickAt({ clientX, clientY, shiftKey, ctrlKey, metaKey, altKey }: PointerEvent): MouseEvent {
  const at = { clientX, clientY, shiftKey, ctrlKey, metaKey, altKey }
  return new MouseEvent('click', { ...at, bubbles: true, cancelable: true })
}
