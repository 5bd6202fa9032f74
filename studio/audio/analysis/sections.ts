/*
 * Divides music into sections by loudness alone. Downbeats are cut into phrases of four bars, each
 * phrase joins the section before it or opens a new one, and the finished sections are then rated
 * against the loudest.
 */
import { FRAME_SECONDS, powerToLevel } from './sound-frames'

interface MusicSection {
  /** Seconds. */
  start: number
  end: number
  bars: number
  /** Below the loudest section. */
  levelDb: number
}

const PHRASE_BARS = 4
/** A phrase that differs less belongs to the section before it. */
const SAME_SECTION_DB = 3

/** Phrases of four bars, joined where they are about as loud; seconds. The levels are those of the frames. */
export function musicSections(
  downbeats: readonly number[],
  frameLevels: Float32Array,
  duration: number,
): MusicSection[] {
  const last = downbeats.at(-1)
  if (downbeats.length < 2 || last === undefined) return []
  // The mean distance of downbeats: five from 0 to 8 s give bars of 2 s.
  const barLength = (last - downbeats[0]!) / (downbeats.length - 1)
  const levelOf = (start: number, end: number) => {
    return meanLevel(frameLevels.subarray(Math.round(start / FRAME_SECONDS), Math.round(end / FRAME_SECONDS)))
  }
  const starts = downbeats.filter((_, index) => index % PHRASE_BARS === 0)
  const sections: { start: number; end: number; bars: number; phrases: number[] }[] = []
  for (const [index, start] of starts.entries()) {
    // The last phrase has no successor, so it ends one mean bar after the last downbeat, or with
    // the sound.
    const end = Math.min(duration, starts[index + 1] ?? last + barLength)
    const bars = Math.max(1, Math.round((end - start) / barLength))
    const level = levelOf(start, end)
    const section = sections.at(-1)
    // Compared with the mean of all phrases so far, not just the last one.
    if (section && Math.abs(level - mean(section.phrases)) < SAME_SECTION_DB) {
      section.end = end
      section.bars += bars
      section.phrases.push(level)
    } else {
      sections.push({ start, end, bars, phrases: [level] })
    }
  }
  const levels = sections.map(({ start, end }) => levelOf(start, end))
  const loudest = Math.max(...levels)
  return sections.map(({ start, end, bars }, index) => {
    return { start, end, bars, levelDb: Math.round((levels[index]! - loudest) * 10) / 10 }
  })
}

function meanLevel(levels: Float32Array): number {
  // Averages power, not decibels: −10 and −20 dB give 0.055, well above the 0.032 of −15 dB. An
  // empty stretch divides by one and has no power.
  const power = levels.reduce((sum, level) => sum + 10 ** (level / 10), 0)
  return powerToLevel(power / Math.max(1, levels.length))
}

function mean(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length
}
