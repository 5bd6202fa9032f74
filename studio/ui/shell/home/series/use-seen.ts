import { type RefCallback, useCallback, useState } from 'react'

/** px around the visible part of the page. */
const NEAR_PX = 240

/** Whether the element has come near the visible part once. */
export function useSeen(): [RefCallback<HTMLElement>, boolean] {
  const [isSeen, setIsSeen] = useState(typeof IntersectionObserver === 'undefined')
  const watch = useCallback((element: HTMLElement | null) => {
    if (!element || typeof IntersectionObserver === 'undefined') return
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return
        setIsSeen(true)
        observer.disconnect()
      },
      { rootMargin: `${NEAR_PX}px` },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return [watch, isSeen]
}
