import type { DevToolsSession } from './devtools'

/** The studio's own tone in each theme. */
const TONES = {
  light: { r: 232, g: 230, b: 226 },
  dark: { r: 23, g: 23, b: 23 },
}

/** Keeps the studio's tone behind the page: it shows while a document loads and where the window has just grown. */
export function syncWindowBackground(page: DevToolsSession, isLight: boolean): void {
  const color = TONES[themeName(isLight)]
  page.send('Emulation.setDefaultBackgroundColorOverride', { color }).catch(() => {}) // the page has gone
}

/** In the studio's tone, as long as nothing else is there. */
export function emptyPage(isLight: boolean): string {
  const { r, g, b } = TONES[themeName(isLight)]
  const style = `color-scheme:${themeName(isLight)};background:rgb(${r} ${g} ${b})`
  const html = `<title>Quobrix Studio</title><style>html{${style}}</style>`
  return `data:text/html,${encodeURIComponent(html)}`
}

function themeName(isLight: boolean): keyof typeof TONES {
  return isLight ? 'light' : 'dark'
}
