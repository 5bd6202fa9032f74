import * as Primitive from 'radix-ui/tooltip'
import { type ReactNode, useEffect, useState } from 'react'
import './floating.css'
import './tooltip.css'

type Side = 'top' | 'right' | 'bottom' | 'left'

const DELAY_MS = 300
/** From one tooltip to the next there is no delay. */
const NEXT_WITHIN_MS = 300

/**
 * Stands once at the page's root. Plain elements carry their text in `data-tooltip` and the side in
 * `data-tooltip-side`; an empty `data-tooltip` shows the element's own text where it is cut off.
 */
export function TooltipProvider({ children }: { children: ReactNode }) {
  return (
    <Primitive.Provider delayDuration={DELAY_MS} skipDelayDuration={NEXT_WITHIN_MS}>
      {children}
      <ElementTooltip />
    </Primitive.Provider>
  )
}

function ElementTooltip() {
  const element = useTooltipElement()
  const text = element && tooltipText(element)
  if (!element || !text) return null
  const { left, top, width, height } = element.getBoundingClientRect()
  return (
    <Primitive.Root open>
      <Primitive.Trigger asChild>
        <span data-slot="tooltip-anchor" style={{ left, top, width, height }} aria-hidden="true" />
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          data-slot="tooltip"
          // Its element has a name of its own.
          aria-hidden="true"
          className="quobrix-overlay-motion"
          side={(element.dataset.tooltipSide as Side | undefined) ?? 'top'}
          sideOffset={4}
          collisionPadding={8}
        >
          {text}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

/** The element under the pointer, or the one that the keyboard has reached, whose tooltip is due. */
function useTooltipElement(): HTMLElement | null {
  const [shown, setShown] = useState<HTMLElement | null>(null)
  useEffect(() => {
    let waiting: HTMLElement | null = null
    let timer: ReturnType<typeof setTimeout> | undefined
    let hiddenAt = Number.NEGATIVE_INFINITY
    let isShown = false

    const show = (element: HTMLElement) => {
      isShown = true
      setShown(element)
    }
    const hide = () => {
      clearTimeout(timer)
      waiting = null
      if (!isShown) return
      isShown = false
      hiddenAt = performance.now()
      setShown(null)
    }
    const enter = (event: Event) => {
      const element = tooltipElementAt(event.target)
      if (element === waiting) return
      hide()
      if (!element || (event.type === 'focusin' && !element.matches(':focus-visible'))) return
      waiting = element
      const isNext = performance.now() - hiddenAt < NEXT_WITHIN_MS
      timer = setTimeout(() => element.isConnected && show(element), isNext ? 0 : DELAY_MS)
    }

    const stop = new AbortController()
    const { signal } = stop
    document.addEventListener('pointerover', enter, { signal })
    document.addEventListener('focusin', enter, { signal })
    for (const type of ['pointerdown', 'keydown', 'wheel', 'scroll', 'focusout'] as const) {
      document.addEventListener(type, hide, { signal, capture: true, passive: true })
    }
    document.documentElement.addEventListener('pointerleave', hide, { signal })
    return () => {
      clearTimeout(timer)
      stop.abort()
    }
  }, [])
  return shown
}

function tooltipElementAt(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('[data-tooltip]') : null
}

function tooltipText(element: HTMLElement): string | null {
  if (element.dataset.tooltip) return element.dataset.tooltip
  return element.scrollWidth > element.clientWidth ? element.textContent : null
}
