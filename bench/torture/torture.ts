import { seededRandom } from '@/base/seeded-random'
import { faults } from '../run-once'

/** The same TORTURE_SEED does the same harm again. */
export const SEED = Number(process.env.TORTURE_SEED ?? Date.now() % 1_000_000)
/** TORTURE_KILLS=1000 for a thorough run, which takes about an hour. */
export const KILLS = Number(process.env.TORTURE_KILLS ?? 20)

export const random = seededRandom(SEED)

/** Tells how far it went and what was lost, hung or crashed. */
export function report(progress: string): void {
  console.info([`seed ${SEED}, ${progress}`, ...(faults.length > 0 ? faults : ['no fault'])].join('\n'))
}
