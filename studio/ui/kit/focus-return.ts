import { useRef, useState } from 'react'
import { focusedPlace, returnFocusTo } from '@/base/focused-place'

/** While a list or popover fades out, a quick hand may be in the next field already, and keeps it. */
export function leaveFocusElsewhere(event: Event): void {
  const { activeElement } = document
  // The page itself and the surface of a dialog have it when nothing else does.
  if (activeElement instanceof HTMLElement && activeElement.tabIndex >= 0) event.preventDefault()
}

/**
 * For the content of a list that opens from a button. After a choice by the pointer the next key means the editor, not
 * the button; a dialog keeps the focus.
 */
export function useFocusReturn() {
  const hasUsedKeys = useRef(false)
  return {
    onKeyDownCapture() {
      hasUsedKeys.current = true
    },
    onCloseAutoFocus(event: Event) {
      leaveFocusElsewhere(event)
      if (!hasUsedKeys.current && !document.querySelector('[aria-modal="true"]')) event.preventDefault()
      hasUsedKeys.current = false
    },
  }
}

/** For the surface of a dialog, which is drawn first when it opens: gives the focus back to where it was. */
export function useFocusBefore(onCloseAutoFocus?: (event: Event) => void): (event: Event) => void {
  const [before] = useState(focusedPlace)
  return (event) => {
    onCloseAutoFocus?.(event)
    if (event.defaultPrevented || !before) return
    event.preventDefault()
    returnFocusTo(before)
  }
}
