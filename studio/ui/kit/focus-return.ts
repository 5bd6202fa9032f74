import { useRef } from 'react'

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
      if (!hasUsedKeys.current && !document.querySelector('[aria-modal="true"]')) event.preventDefault()
      hasUsedKeys.current = false
    },
  }
}
