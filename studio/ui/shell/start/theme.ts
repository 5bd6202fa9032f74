/**
 * Runs in the page's head before the first paint. `vite.config.ts` puts the text of this file there, so
 * it holds this function alone, which uses nothing from outside itself.
 */
export function applyStoredTheme(): void {
  const root = document.documentElement
  let theme = 'dark'
  try {
    const stored = localStorage.getItem('quobrix-studio-theme')
    if (stored === 'light') theme = 'light'
    if (stored === 'system' && matchMedia('(prefers-color-scheme: light)').matches) theme = 'light'
  } catch {
    theme = 'dark'
  }
  root.classList.toggle('dark', theme === 'dark')
  root.dataset.theme = theme
}
