import { cdp } from 'vitest/browser'

interface Place {
  x: number
  y: number
}

interface MouseOptions {
  /** Held while the button is down. */
  modifier?: 'alt' | 'shift'
  /** What happens before the button is let go. */
  beforeRelease?(): Promise<void> | void
}

const MODIFIERS = { alt: 1, shift: 8 }

/** A drag of the browser's own mouse, so that its pointer events, captures and clicks come as they do for a person. */
export async function dragMouse(from: Place, to: Place, options: MouseOptions = {}): Promise<void> {
  const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }
  await sendMouse('mouseMoved', from, options, 0)
  await sendMouse('mousePressed', from, options)
  for (const place of from.x === to.x && from.y === to.y ? [] : [middle, to]) {
    await sendMouse('mouseMoved', place, options)
    await nextFrame()
  }
  await options.beforeRelease?.()
  await sendMouse('mouseReleased', to, options, 0)
  await nextFrame()
}

export async function moveMouse(to: Place): Promise<void> {
  await sendMouse('mouseMoved', to, {}, 0)
  await nextFrame()
}

export function nextFrame(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => resolve())))
}

async function sendMouse(
  type: 'mouseMoved' | 'mousePressed' | 'mouseReleased',
  { x, y }: Place,
  { modifier }: MouseOptions,
  buttons = 1,
): Promise<void> {
  // The browser counts in its window, the test in its frame, which is scaled to fit.
  const { left, top, width } = window.frameElement!.getBoundingClientRect()
  const scale = width / innerWidth
  await cdp().send('Input.dispatchMouseEvent', {
    type,
    x: left + x * scale,
    y: top + y * scale,
    buttons,
    button: type === 'mouseMoved' && buttons === 0 ? 'none' : 'left',
    clickCount: type === 'mouseMoved' ? 0 : 1,
    modifiers: modifier ? MODIFIERS[modifier] : 0,
  })
}
