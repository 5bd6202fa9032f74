import { decibelsToGain } from '../gains'
import type { SectionName } from './arrangement'
import type { Score } from './score'

/** dB at a section's start and end: a piece opens gently and grows towards its final hit. */
const SECTION_LEVELS: Record<SectionName, readonly [start: number, end: number]> = {
  intro: [-4, -3],
  a: [-1.5, -1.5],
  b: [0, 0],
  break: [-4, -2.5],
  build: [-2, 0.5],
}

/** The last chord has all instruments at once. */
const FINAL_LEVEL = -2

/** Works in place. */
export function shapeSections(
  mix: readonly Float32Array[],
  { sections, bars, bar, beat }: Score,
  sampleRate: number,
): void {
  const points = sections.flatMap(({ name, from }, index) => {
    const [start, end] = SECTION_LEVELS[name]
    const until = (sections[index + 1]?.from ?? bars) * bar
    return [
      { time: from * bar, db: start },
      { time: until - beat / 4, db: end },
    ]
  })
  points.push({ time: bars * bar, db: FINAL_LEVEL })
  for (const [index, { time, db }] of points.entries()) {
    const next = points[index + 1] ?? { time: Number.POSITIVE_INFINITY, db }
    const first = Math.round(time * sampleRate)
    const end = Math.min(mix[0]!.length, Math.round(next.time * sampleRate))
    const from = decibelsToGain(db)
    const slope = Number.isFinite(next.time) ? (decibelsToGain(next.db) - from) / (end - first) : 0
    for (const samples of mix) {
      for (let i = first; i < end; i++) samples[i]! *= from + slope * (i - first)
    }
  }
}
