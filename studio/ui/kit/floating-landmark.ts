import { translate } from '@/base/translate'

/**
 * For the surface of a list that floats at the end of the page, outside of its landmarks: what places it becomes one,
 * named after the button that opened it, so that people who go from landmark to landmark find it.
 */
export function markAsLandmark(surface: HTMLElement | null): void {
  const place = surface?.parentElement
  if (!surface || !place) return
  const button = document.querySelector(`[aria-controls="${CSS.escape(surface.id)}"]`)
  const name = button?.getAttribute('aria-label') ?? button?.textContent
  place.setAttribute('role', 'region')
  place.setAttribute('aria-label', name || translate('common.more'))
}
