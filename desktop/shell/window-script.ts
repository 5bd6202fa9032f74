/** What the window's page tells the shell. */
export type PageReport =
  | { kind: 'focus'; isFocused: boolean }
  | { kind: 'theme'; isLight: boolean }
  | { kind: 'link'; url: string }
  | { kind: 'notification-click'; id: number }

/** By this name the functions below report. It exists only in the shell's own world of a page. */
export const REPORT = 'quobrixReport'

declare global {
  function quobrixReport(report: string): void
}

// The page gets these functions as text: they may use nothing from outside themselves.

/** Runs at the start of each document. */
export function watchPage(): void {
  if (window !== window.top) return
  const report = (told: PageReport) => quobrixReport(JSON.stringify(told))

  const tellFocus = () => report({ kind: 'focus', isFocused: document.hasFocus() })
  for (const event of ['focus', 'blur']) addEventListener(event, tellFocus)
  tellFocus()

  addEventListener('DOMContentLoaded', () => {
    const root = document.documentElement
    const tellTheme = () => report({ kind: 'theme', isLight: root.dataset.theme === 'light' })
    new MutationObserver(tellTheme).observe(root, { attributeFilter: ['data-theme'] })
    tellTheme()
  })

  // A link that leads out of the studio opens in the person's own browser.
  const openOutside = (event: MouseEvent) => {
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement)
    if (!link || event.defaultPrevented || !/^(https?|mailto):$/.test(link.protocol)) return
    if (link.download || (link.origin === location.origin && link.target !== '_blank')) return
    event.preventDefault()
    report({ kind: 'link', url: link.href })
  }
  addEventListener('click', openOutside)
  addEventListener('auxclick', openOutside)

  // The browser's own menu would open pages beside the studio. Where there is text to copy or paste, it stays.
  addEventListener('contextmenu', (event) => {
    const [place] = event.composedPath()
    if (!(place instanceof HTMLElement)) return event.preventDefault()
    const selection = getSelection()
    const isSelected = selection?.type === 'Range' && selection.containsNode(place, true)
    if (!isSelected && !place.isContentEditable && !place.matches('input, textarea')) event.preventDefault()
  })

  // A file that is dropped where nothing takes it would replace the studio.
  addEventListener('dragover', (event) => {
    if (event.defaultPrevented) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
  })
}

/** Keeps the mark in front of whatever title the page gives itself. */
export function markTitle(mark: string): void {
  const world = globalThis as { titleMark?: { prefix: string; observer: MutationObserver } }
  const { prefix: earlier = '', observer: running } = world.titleMark ?? {}
  running?.disconnect()
  const title = document.title.startsWith(earlier) ? document.title.slice(earlier.length) : document.title
  const prefix = mark && `(${mark}) `
  document.title = prefix + title
  const observer = new MutationObserver(() => {
    if (!document.title.startsWith(prefix)) document.title = prefix + document.title
  })
  const element = document.querySelector('title')
  if (prefix && element) observer.observe(element, { childList: true, characterData: true, subtree: true })
  world.titleMark = { prefix, observer }
}

export function showNotification({ id, title, body }: { id: number; title: string; body: string }): void {
  new Notification(title, { body }).onclick = () => {
    const report: PageReport = { kind: 'notification-click', id }
    quobrixReport(JSON.stringify(report))
  }
}
