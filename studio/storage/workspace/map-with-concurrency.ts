/*
 * Maps a list asynchronously with a bounded number of calls in flight: the workers share one
 * counter, and each takes the next index once its last call has settled.
 */
import { createLogger } from '@/base/logger'

const log = createLogger('MapWithConcurrency')

/** Results in input order; null where the mapper failed. */
export async function mapWithConcurrency<T, R>(
  items: readonly T[],
  limit: number,
  mapper: (item: T, index: number) => Promise<R>,
): Promise<(R | null)[]> {
  const results = new Array<R | null>(items.length).fill(null)
  let next = 0

  const work = async () => {
    while (next < items.length) {
      const index = next++
      try {
        results[index] = await mapper(items[index] as T, index)
      } catch (error) {
        log.warn('mapWithConcurrency mapper failed', index, error)
      }
    }
  }

  // A limit of 2.7 gives 2 workers, 0 or NaN gives 1.
  const workers = Math.min(Math.max(1, Number.isFinite(limit) ? Math.floor(limit) : 1), items.length)
  await Promise.all(Array.from({ length: workers }, work))
  return results
}
