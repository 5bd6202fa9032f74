/*
 * Compares the mean power of the 100 frames before and after a place, moving on five frames at a
 * time, and reports where the two differ by 6 dB or more.
 */
import { toTenths } from '@/base/rounding'
import { FRAME_SECONDS } from './sound-frames'

interface LevelShift {
  /** Seconds. */
  time: number
  db: number
  fromDb: number
}

/** Frames of a second, before and after a place. */
const SIDE_FRAMES = 100
const STEP_FRAMES = 5
const LEAST_SHIFT_DB = 6
const FLOOR_DB = -60
const APART_SECONDS = 1.5

/** Where a sound gets louder or softer at once, from its levels in dB. */
export function levelShifts(levels: ArrayLike<number>): LevelShift[] {
  // Running sums of power, so that the mean of any range takes one subtraction.
  const sums = new Float64Array(levels.length + 1)
  for (let i = 0; i < levels.length; i++) sums[i + 1] = sums[i]! + 10 ** (levels[i]! / 10)
  const levelOf = (from: number, to: number) => {
    return Math.max(FLOOR_DB, 10 * Math.log10((sums[to]! - sums[from]!) / (to - from)))
  }
  const candidates: LevelShift[] = []
  // Both sides must be full, so fewer than 200 levels give no shift.
  for (let at = SIDE_FRAMES; at <= levels.length - SIDE_FRAMES; at += STEP_FRAMES) {
    const before = levelOf(at - SIDE_FRAMES, at)
    const change = levelOf(at, at + SIDE_FRAMES) - before
    if (Math.abs(change) < LEAST_SHIFT_DB) continue
    const time = Math.round(at * FRAME_SECONDS * 100) / 100
    candidates.push({ time, db: toTenths(change), fromDb: toTenths(before) })
  }
  const kept: LevelShift[] = []
  // One jump yields many candidates around it. Taking the largest first keeps the place where the
  // sides differ most and drops others within 1.5 s.
  for (const shift of candidates.toSorted((a, b) => Math.abs(b.db) - Math.abs(a.db))) {
    if (kept.every(({ time }) => Math.abs(time - shift.time) >= APART_SECONDS)) kept.push(shift)
  }
  return kept.sort((a, b) => a.time - b.time)
}
