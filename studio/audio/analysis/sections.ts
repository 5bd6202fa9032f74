import { SILENT_DB } from './sound-frames'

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

/** Phrases of four bars, joined where they are about as loud; seconds. */
export function musicSections(
  downbeats: readonly number[],
  channels: readonly Float32Array[],
  sampleRate: number,
  duration: number,
): MusicSection[] {
  const last = downbeats.at(-1)
  if (downbeats.length < 2 || last === undefined) return []
  const barLength = (last - downbeats[0]!) / (downbeats.length - 1)
  const levelOf = (start: number, end: number) => {
    return stretchLevel(channels, Math.round(start * sampleRate), Math.round(end * sampleRate))
  }
  const starts = downbeats.filter((_, index) => index % PHRASE_BARS === 0)
  const sections: { start: number; end: number; bars: number; phrases: number[] }[] = []
  for (const [index, start] of starts.entries()) {
    const end = Math.min(duration, starts[index + 1] ?? last + barLength)
    const bars = Math.max(1, Math.round((end - start) / barLength))
    const level = levelOf(start, end)
    const section = sections.at(-1)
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

function stretchLevel(channels: readonly Float32Array[], from: number, to: number): number {
  let power = 0
  for (const samples of channels) {
    for (let i = from; i < Math.min(to, samples.length); i++) power += samples[i]! ** 2
  }
  const mean = power / Math.max(1, channels.length * (to - from))
  return mean > 0 ? Math.max(SILENT_DB, 10 * Math.log10(mean)) : SILENT_DB
}

function mean(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length
}
