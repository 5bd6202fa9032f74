import { afterAll, bench, expect } from 'vitest'

/** What the run has to answer for. */
export const faults: string[] = []

/** A single run that fails for every fault and for what it throws, which benchmarks pass over. */
export function runOnce(name: string, work: () => Promise<void>): void {
  // A function that isn't async by its form is run once more to find out.
  const run = async () => {
    await work().catch((error: Error) => faults.push(error.stack ?? error.message))
  }
  bench(name, run, { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 })
}

afterAll(() => {
  for (const fault of faults) console.error(fault)
  expect(faults).toEqual([])
})
