/*
 * Reveals a processed picture from the left by writing styles straight to the elements, so that no
 * frame needs a React render. It shows either a still half or an endless loop, and the cleanup of
 * both brings back the resting look.
 */
import { type RefObject, useEffect } from 'react'

const HALF_PERIOD_MS = 1100
const RESTING_SHARE = 0.5

/** While it is active, a line moves to and fro; what is before it shows the processed picture. */
export function useBeforeAfterWipe(
  active: boolean,
  processed: RefObject<HTMLElement | null>,
  divider: RefObject<HTMLElement | null>,
): void {
  useEffect(() => {
    if (!active) return
    const show = (share: number) => {
      if (!processed.current || !divider.current) return
      // The cut comes from the right: a share of 0.25 hides 75 % and leaves the left quarter.
      processed.current.style.clipPath = `inset(0 ${(1 - share) * 100}% 0 0)`
      divider.current.style.left = `${share * 100}%`
      divider.current.style.visibility = share > 0 && share < 1 ? 'visible' : 'hidden'
    }
    const rest = () => {
      processed.current?.style.removeProperty('clip-path')
      if (divider.current) divider.current.style.visibility = 'hidden'
    }
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
      show(RESTING_SHARE)
      return rest
    }
    let start: number | undefined
    let request = requestAnimationFrame(function step(now) {
      start ??= now
      // The phase runs from 0 to 2, and its second half is folded back: 1650 ms gives 1.5 and so a
      // share of 0.5.
      const phase = ((now - start) % (2 * HALF_PERIOD_MS)) / HALF_PERIOD_MS
      show(phase <= 1 ? phase : 2 - phase)
      request = requestAnimationFrame(step)
    })
    return () => {
      cancelAnimationFrame(request)
      rest()
    }
  }, [active, processed, divider])
}
