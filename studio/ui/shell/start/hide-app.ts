import { useLayoutEffect } from 'react'
import './hide-app.css'

/**
 * Dialogs and menus stand outside the page's root: while the app is hidden they take no input and are not seen,
 * those that open meanwhile included.
 */
export function useHiddenPortals(isHidden: boolean): void {
  useLayoutEffect(() => {
    if (!isHidden) return
    const formerInert = new Map<HTMLElement, boolean>()
    const blockPortals = () => {
      for (const element of document.body.children) {
        if (!(element instanceof HTMLElement) || element.id === 'root' || formerInert.has(element)) continue
        if (element.querySelector('[data-session-exit-screen]')) continue
        formerInert.set(element, element.inert)
        element.inert = true
      }
    }
    const observer = new MutationObserver(blockPortals)
    observer.observe(document.body, { childList: true })
    document.body.dataset.appHidden = ''
    blockPortals()
    return () => {
      observer.disconnect()
      delete document.body.dataset.appHidden
      for (const [element, inert] of formerInert) element.inert = inert
    }
  }, [isHidden])
}
