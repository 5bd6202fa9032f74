/** The browser gives canvases back one by one, the oldest first. */
const OTHERS_AFTER_MS = 100

const listeners = new Set<() => void>()
let probe: HTMLCanvasElement | null = null

/**
 * With the browser's GPU process goes all that lies on canvases and most bitmaps: they turn blank, without a word from
 * those that hold them. Tells once new ones hold a picture again, the first listener first; the answer ends it.
 */
export function onCanvasesLost(listener: () => void): () => void {
  if (!probe) probe = openProbe()
  listeners.add(listener)
  return () => listeners.delete(listener)
}

function openProbe(): HTMLCanvasElement | null {
  if (typeof document === 'undefined') return null
  const canvas = document.createElement('canvas')
  // Only a canvas that holds something is told.
  canvas.getContext('2d')?.fillRect(0, 0, 1, 1)
  canvas.addEventListener('contextrestored', () => setTimeout(tell, OTHERS_AFTER_MS))
  return canvas
}

function tell(): void {
  for (const listener of [...listeners]) listener()
}
