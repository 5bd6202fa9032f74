/** Waits for work that others may wait for too: the signal ends only this wait. */
export async function waitForShared<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  if (!signal) return work
  const stop = new AbortController()
  const aborted = new Promise<never>((_, reject) => {
    if (signal.aborted) reject(signal.reason)
    signal.addEventListener('abort', () => reject(signal.reason), { signal: stop.signal })
  })
  return Promise.race([aborted, work]).finally(() => stop.abort())
}
