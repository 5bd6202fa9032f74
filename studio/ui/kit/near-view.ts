import { type RefCallback, type RefObject, startTransition, useCallback, useEffect, useState } from 'react'

/** Around the page and around whatever scrolls in it. */
const NEAR = '320px'

const listeners = new WeakMap<Element, (isNear: boolean) => void>()
let observer: IntersectionObserver | undefined

/** Whether the element is near enough to what is seen to be worth its contents. They stay while they hold the focus. */
export function useNearView(element: RefObject<HTMLElement | null>, enabled = true): boolean {
  const [isNear, setNear] = useState(false)
  useEffect(() => {
    const watched = element.current
    if (!enabled || !watched) return
    let isInReach = false
    const leave = ({ relatedTarget }: FocusEvent) => {
      if (!isInReach && !watched.contains(relatedTarget as Node | null)) setNear(false)
    }
    const unwatch = watch(watched, (isReached) => {
      isInReach = isReached
      if (isReached) setNear(true)
      else if (!watched.contains(document.activeElement)) setNear(false)
    })
    watched.addEventListener('focusout', leave)
    return () => {
      unwatch()
      watched.removeEventListener('focusout', leave)
    }
  }, [element, enabled])
  return !enabled || isNear
}

/** Whether the element has come near what is seen once. */
export function useSeen(): [RefCallback<HTMLElement>, boolean] {
  const [isSeen, setSeen] = useState(false)
  const follow = useCallback((element: HTMLElement | null) => {
    if (!element) return
    const unwatch = watch(element, (isNear) => {
      if (!isNear) return
      // A fast scroll brings many at once.
      startTransition(() => setSeen(true))
      unwatch()
    })
    return unwatch
  }, [])
  return [follow, isSeen]
}

function watch(element: Element, listener: (isNear: boolean) => void): () => void {
  listeners.set(element, listener)
  sharedObserver().observe(element)
  return () => {
    sharedObserver().unobserve(element)
    listeners.delete(element)
  }
}

/**
 * One for all: thousands of rows and cards are watched at a time. Made inside `watch`, it would hold on to the first
 * element for ever, and to the page around it.
 */
function sharedObserver(): IntersectionObserver {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) listeners.get(target)?.(isIntersecting)
    },
    { rootMargin: NEAR, scrollMargin: NEAR },
  )
  return observer
}
