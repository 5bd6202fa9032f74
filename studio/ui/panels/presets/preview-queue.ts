import { createLogger } from '@/base/logger'
import { PlaybackStore } from '@/document/core/playback-store'

const AT_ONCE = 2

const log = createLogger('Previews')
const waiting: { draw(): Promise<void>; signal: AbortSignal }[] = []
let running = 0

/** Draws a few previews at a time, and none while the timeline plays. What is aborted before its turn is left out. */
export function queuePreview(draw: () => Promise<void>, signal: AbortSignal): void {
  waiting.push({ draw, signal })
  drawNext()
}

function drawNext(): void {
  while (running < AT_ONCE && !PlaybackStore.getState().isPlaying) {
    const next = waiting.shift()
    if (!next) return
    if (next.signal.aborted) continue
    running++
    next
      .draw()
      .catch((error) => log.warn('A preview could not be drawn', error))
      .finally(() => {
        running--
        drawNext()
      })
  }
}

PlaybackStore.subscribe(({ isPlaying }, previous) => {
  if (previous.isPlaying && !isPlaying) drawNext()
})
