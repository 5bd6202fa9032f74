import { PlaybackStore } from '@/document/core/playback-store'

const LONGEST_WAIT_MS = 200

/** At once when the timeline stands, else in idle time after the next frame. */
export function deferWhilePlaying(work: () => void): void {
  const canWait = 'requestAnimationFrame' in globalThis && 'requestIdleCallback' in globalThis
  if (!canWait || !PlaybackStore.getState().isPlaying) {
    work()
    return
  }
  requestAnimationFrame(() => {
    // A busy page may let the callback's own time-out pass.
    const timer = setTimeout(() => {
      cancelIdleCallback(callback)
      work()
    }, LONGEST_WAIT_MS)
    const callback = requestIdleCallback(
      () => {
        clearTimeout(timer)
        work()
      },
      { timeout: LONGEST_WAIT_MS },
    )
  })
}
