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
  const own = clickAt(release)
  let isSent = false
  const send = () => {
    if (isSent) return
    isSent = true
    if (pressed?.isConnected) pressed.dispatchEvent(own)
  }
  const replace = (click: MouseEvent) => {
    if (click === own) return
    click.preventDefault()
    click.stopImmediatePropagation()
    // At once, so that no key that follows comes before it.
    send()
  }
  window.addEventListener('click', replace, { capture: true })
  setTimeout(() => {
    window.removeEventListener('click', replace, { capture: true })
    send()
  })
}

function clickAt({ clientX, clientY, shiftKey, ctrlKey, metaKey, altKey }: PointerEvent): MouseEvent {
  const at = { clientX, clientY, shiftKey, ctrlKey, metaKey, altKey }
  return new MouseEvent('click', { ...at, bubbles: true, cancelable: true })
}
