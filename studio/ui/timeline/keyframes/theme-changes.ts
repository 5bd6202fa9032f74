/** Canvases take their colours when they are painted: again with another theme. */
export function onThemeChange(listener: () => void): () => void {
  const changes = new MutationObserver(listener)
  changes.observe(document.documentElement, { attributeFilter: ['class', 'data-theme'] })
  return () => changes.disconnect()
}
