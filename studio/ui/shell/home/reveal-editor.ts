/*
 * Fades out every element marked as an editor cover while the given layer scales up to its full
 * size, waits for all of these animations, and only then navigates. The covers let the pointer
 * through meanwhile.
 */
import { createLogger } from '@/base/logger'
import { slideComposerIntoEditor } from './composer-slide'

const FADE_MS = 220
const CROSS_FADE_MS = 120

const log = createLogger('Launch')

/** Home fades away over the editor that stands ready behind it; then `navigate` makes the editor the page. */
export async function revealEditor(layer: HTMLElement, navigate: () => Promise<void>): Promise<void> {
  const covers = [...document.querySelectorAll<HTMLElement>('[data-editor-cover]')]
  const isReduced = matchMedia('(prefers-reduced-motion: reduce)').matches
  const duration = isReduced ? CROSS_FADE_MS : FADE_MS
  const fades = covers.map((cover) => {
    cover.style.pointerEvents = 'none'
    // `fill: 'forwards'` holds a cover at opacity 0 once its fade is over, so it can't flash back
    // while `navigate` is still running.
    return cover.animate({ opacity: [1, 0] }, { duration, easing: 'ease-out', fill: 'forwards' })
  })
  const scale = isReduced ? [1, 1] : [0.985, 1]
  fades.push(layer.animate({ scale }, { duration, easing: 'ease-out' }))
  const assistant = layer.querySelector<HTMLElement>('[data-testid="editor-assistant-column"]')
  if (assistant) slideComposerIntoEditor(assistant)
  try {
    await Promise.all(fades.map((fade) => fade.finished))
    log.event('editor-revealed', { revealMotion: isReduced ? 'crossfade' : 'slide', revealMs: duration })
    await navigate()
  } finally {
    // Runs after a failure too: cancelling drops the held opacity, so covers that are still in the
    // page show again and take clicks.
    for (const fade of fades) fade.cancel()
    for (const cover of covers) cover.style.pointerEvents = ''
  }
}
