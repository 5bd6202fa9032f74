const SLIDE = { duration: 320, easing: 'cubic-bezier(0.2, 0, 0, 1)' }
const MESSAGE_RISE_PX = 12

let lastTop: number | null = null

/** Where home's composer stood when its request was sent. */
export function rememberComposerPlace(composer: HTMLElement): void {
  lastTop = composer.getBoundingClientRect().top
}

/** The composer of home becomes that of the editor's assistant, with the request above it. */
export function slideComposerIntoEditor(container: HTMLElement): void {
  const from = lastTop
  lastTop = null
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const composer = container.querySelector<HTMLElement>('[data-testid="prompt-composer"]')
  if (from !== null && composer) slideFrom(composer, from - composer.getBoundingClientRect().top)
  const message = container.querySelector<HTMLElement>('[data-role="user"]')
  if (message) slideFrom(message, MESSAGE_RISE_PX)
}

function slideFrom(element: HTMLElement, offset: number): void {
  element.animate({ transform: [`translateY(${offset}px)`, 'none'] }, SLIDE)
}
