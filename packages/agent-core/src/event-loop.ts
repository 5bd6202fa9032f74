/**
 * Lets all in that waits: timers and messages, a cancellation among them. After the browser's own `scheduler.yield`
 * work would go on before them, for as long as it lasts.
 */
export async function yieldToBrowserEventLoop(): Promise<void> {
  const { scheduler } = globalThis as { scheduler?: { postTask?(task: () => void): Promise<void> } }
  if (scheduler?.postTask) await scheduler.postTask(() => {})
  else await new Promise((resolve) => setTimeout(resolve))
}

/** How long work may hold the page before others get their turn. */
const SLICE_MS = 10

let pausedAt = Number.NEGATIVE_INFINITY

/** For between the pieces of work that add up: once it has gone on for a slice, others get their turn. */
export async function pauseAfterSlice(): Promise<void> {
  if (performance.now() - pausedAt < SLICE_MS) return
  await yieldToBrowserEventLoop()
  pausedAt = performance.now()
}

/** Takes work that pauses now and then to its end, without keeping the page from its own. */
export async function runInSlices<Result>(work: Generator<void, Result>): Promise<Result> {
  let since = performance.now()
  for (;;) {
    const step = work.next()
    if (step.done) return step.value
    if (performance.now() - since < SLICE_MS) continue
    await yieldToBrowserEventLoop()
    since = performance.now()
  }
}

/** Takes it to its end in one go, where nothing may come between. */
export function runAtOnce<Result>(work: Generator<void, Result>): Result {
  for (;;) {
    const step = work.next()
    if (step.done) return step.value
  }
}
