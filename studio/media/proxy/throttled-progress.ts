/**
 * Thins out progress: ends, rises of a hundredth and values after a quiet spell are told at once,
 * and smaller moves wait for a shared timer.
 */
const NOTICE_MS = 150
const NOTICE_STEP = 0.01

/** Passes on what a person would notice, and at the latest after a moment the newest value. */
export function throttleProgress(report: (progress: number) => void): {
  show(progress: number): void
  stop(): void
} {
  let last = { progress: 0, at: Number.NEGATIVE_INFINITY }
  let pending = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const stop = () => {
    clearTimeout(timer)
    timer = undefined
  }
  const emit = (progress: number) => {
    // Otherwise an older pending value could follow a newer one.
    stop()
    last = { progress, at: performance.now() }
    report(progress)
  }
  return {
    show(progress) {
      const isEnd = progress <= 0 || progress >= 1
      const isStep = progress - last.progress >= NOTICE_STEP
      if (isEnd || isStep || performance.now() - last.at >= NOTICE_MS) {
        emit(progress)
        return
      }
      pending = progress
      // A running timer isn't restarted, so steady small moves can't postpone it.
      timer ??= setTimeout(() => emit(pending), NOTICE_MS)
    },
    stop,
  }
}
