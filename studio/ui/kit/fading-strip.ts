import './fading-strip.css'

/**
 * Lets the mouse wheel scroll a row of tabs, and marks the edges behind which there is more; the row carries
 * the class `quobrix-tab-scroller`. The answer ends it.
 */
export function attachFadingStrip(strip: HTMLElement): () => void {
  const overflow = () => strip.scrollWidth - strip.clientWidth

  const markEdges = () => {
    strip.dataset.fadeStart = String(strip.scrollLeft > 1)
    strip.dataset.fadeEnd = String(strip.scrollLeft < overflow() - 1)
  }
  const scrollSideways = (event: WheelEvent) => {
    if (overflow() <= 0 || Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return
    event.preventDefault()
    strip.scrollLeft += event.deltaY
  }

  const resizes = new ResizeObserver(markEdges)
  resizes.observe(strip)
  // An observer that starts anew tells the size once the page is laid out. Asking here would lay it out at once.
  const children = new MutationObserver(() => {
    resizes.unobserve(strip)
    resizes.observe(strip)
  })
  children.observe(strip, { childList: true, subtree: true })
  strip.addEventListener('scroll', markEdges, { passive: true })
  strip.addEventListener('wheel', scrollSideways, { passive: false })
  return () => {
    resizes.disconnect()
    children.disconnect()
    strip.removeEventListener('scroll', markEdges)
    strip.removeEventListener('wheel', scrollSideways)
  }
}
