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
      const allowClicks = blockClicks()
      // The browser's own click comes within this task.
      setTimeout(() => {
        allowClicks()
        const distance = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY)
        if (distance < CLICK_REACH_PX && pressed.isConnected) pressed.dispatchEvent(clickAt(event))
      })
    },
    options,
  )
}

function blockClicks(): () => void {
  const block = (event: MouseEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('click', block, { capture: true })
  return () => window.removeEventListener('click', block, { capture: true })
}

function clickAt({ clientX, clientY, shiftKey, ctrlKey, metaKey, altKey }: PointerEvent): MouseEvent {
  const at = { clientX, clientY, shiftKey, ctrlKey, metaKey, altKey }
  return new MouseEvent('click', { ...at, bubbles: true, cancelable: true })
}
