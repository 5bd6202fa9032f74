import { isSameData } from '@quobrix/agent-core/plain-data'
import { type RefObject, useLayoutEffect, useState } from 'react'

/** What `read` tells of an element, again whenever it is scrolled or resized; a hidden one keeps its last view. */
export function useScrolledView<View>(
  place: RefObject<HTMLElement>,
  read: (element: HTMLElement) => View | null,
): View | null {
  const [view, setView] = useState<View | null>(null)
  useLayoutEffect(() => {
    const element = place.current
    const follow = () => {
      const next = read(element)
      if (next) setView((known) => (isSameData(known, next) ? known : next))
    }
    follow()
    const sizes = new ResizeObserver(follow)
    sizes.observe(element)
    element.addEventListener('scroll', follow, { passive: true })
    return () => {
      sizes.disconnect()
      element.removeEventListener('scroll', follow)
    }
  }, [place, read])
  return view
}
