/**
 * Runs in the page's head before the first paint. The build inlines this function's text, so it may use
 * nothing from outside itself.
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
