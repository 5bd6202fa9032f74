import { translate } from './translate'

/** Read by the kit's library when it hides the rest of the page. */
const STAYS_READABLE = 'data-radix-aria-hidden-exclude'

/**
 * For the surface of a list that floats at the end of the page, outside of its landmarks: what places it becomes one,
 * named after the button that opened it, so that people who go from landmark to landmark find it.
 */
export function markAsLandmark(surface: HTMLElement | null): void {
  const place = surface?.parentElement
  if (!surface || !place) return
  const button = openerOf(surface)
  const texts = Array.from(button?.childNodes ?? [], (node) => node.textContent?.trim())
  const name = button?.getAttribute('aria-label') ?? texts.filter(Boolean).join(' ')
  place.setAttribute('role', 'region')
  place.setAttribute('aria-label', name || translate('common.more'))
}

/** For the list of a select, which would hide the page from screen readers: what it was opened from stays as it is. */
export function markAsPartOfPage(surface: HTMLElement | null): (() => void) | undefined {
  if (!surface) return
  markAsLandmark(surface)
  const page = openerOf(surface)?.closest('body > *')
  page?.setAttribute(STAYS_READABLE, '')
  return () => page?.removeAttribute(STAYS_READABLE)
}

function openerOf(surface: HTMLElement): HTMLElement | null {
  return document.querySelector(`[aria-controls="${CSS.escape(surface.id)}"]`)
}
