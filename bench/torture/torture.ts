import { seededRandom } from '@/base/seeded-random'
import { faults } from '../run-once'

/** The same TORTURE_SEED does the same harm again. */
export const SEED = Number(process.env.TORTURE_SEED ?? Date.now() % 1_000_000)
/** TORTURE_KILLS=1000 for a thorough run, which takes about an hour. */
export const KILLS = Number(process.env.TORTURE_KILLS ?? 20)

/** TORTURE_FILES=5000 for a thorough run. */
export const FILES = Number(process.env.TORTURE_FILES ?? 500)

export const random = seededRandom(SEED)
const below = (count: number) => Math.floor(random() * count)

/** Tells how far it went and what was lost, hung or crashed. */
export function report(progress: string): void {
  console.info([`seed ${SEED}, ${progress}`, ...(faults.length > 0 ? faults : ['no fault'])].join('\n'))
}

/** One file in eight is cut off; in the others up to 16 bits are turned over, half of them near the start. */
export function damage(original: Uint8Array): Uint8Array {
  if (below(8) === 0) return original.slice(0, 1 + below(original.length - 1))
  const bytes = Uint8Array.from(original)
  for (let flips = 1 + below(16); flips > 0; flips--) {
    const reach = below(2) === 0 ? Math.min(256, bytes.length) : bytes.length
    bytes[below(reach)]! ^= 1 << below(8)
  }
  return bytes
}
