/*
 * Tells a row of the motion panel whether to draw its content, by watching it against the scroll
 * area with a margin of 160 pixels above and below. Where it is disabled or the browser has no
 * observer, the row counts as visible.
 */
import { type RefObject, useEffect, useState } from 'react'

export const SCROLL_AREA_TEST_ID = 'motion-layer-scroll-area'

/** Whether the row is near enough to be drawn. It stays while it holds the focus. */
export function useLaneRowVisibility(row: RefObject<HTMLElement | null>, enabled: boolean): boolean {
  const isObserved = enabled && 'IntersectionObserver' in globalThis
  const [isNear, setNear] = useState(false)
  useEffect(() => {
    const element = row.current
    if (!isObserved || !element) return
    // Kept outside the state so that `leave` can read the latest observation.
    let isInReach = false
    const observer = new IntersectionObserver(
      (entries) => {
        // Entries are in order of time, so the last one holds the present state.
        isInReach = entries.at(-1)!.isIntersecting
        if (isInReach) setNear(true)
        else if (!element.contains(document.activeElement)) setNear(false)
      },
      { root: element.closest(`[data-testid="${SCROLL_AREA_TEST_ID}"]`), rootMargin: '160px 0px' },
    )
    const leave = ({ relatedTarget }: FocusEvent) => {
      if (!isInReach && !element.contains(relatedTarget as Node | null)) setNear(false)
    }
    observer.observe(element)
    element.addEventListener('focusout', leave)
    return () => {
      observer.disconnect()
      element.removeEventListener('focusout', leave)
    }
  }, [row, isObserved])
  return !isObserved || isNear
}
