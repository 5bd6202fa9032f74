import { PlaybackStore } from '@/document/core/playback-store'

const LONGEST_WAIT_MS = 200

/** Runs the task once: now, or while the player plays after the next frame, in idle time or 200 ms later. */
export function deferWhilePlaying(task: () => void): void {
  const canWait =
    typeof requestAnimationFrame === 'function' && typeof globalThis.requestIdleCallback === 'function'
  if (!PlaybackStore.getState().isPlaying || !canWait) {
    task()
    return
  }
  requestAnimationFrame(() => {
    const run = () => {
      cancelIdleCallback(idle)
      clearTimeout(timer)
      task()
    }
    const idle = requestIdleCallback(run, { timeout: LONGEST_WAIT_MS })
    const timer = setTimeout(run, LONGEST_WAIT_MS)
  })
}
