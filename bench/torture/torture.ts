import { afterAll, expect } from 'vitest'
import { seededRandom } from '@/base/seeded-random'

/** The same TORTURE_SEED does the same harm again. */
export const SEED = Number(process.env.TORTURE_SEED ?? Date.now() % 1_000_000)
/** TORTURE_KILLS=1000 for a thorough run, which takes hours. */
export const KILLS = Number(process.env.TORTURE_KILLS ?? 20)
export const ONCE = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 }

export const random = seededRandom(SEED)

/** What was lost, hung or crashed. */
export const faults: string[] = []

/** Tells how far it went and what gave way. */
export function report(progress: string): void {
  console.info([`seed ${SEED}, ${progress}`, ...(faults.length > 0 ? faults : ['no fault'])].join('\n'))
}

afterAll(() => expect(faults).toEqual([]))
