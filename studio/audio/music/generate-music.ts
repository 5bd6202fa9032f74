import { LoudnessNormalizer } from '../loudness/mastering'
import { LOUDNESS_TARGETS } from '../loudness/targets'
import type { MusicGenerateRequest, MusicGrid, MusicResult } from '../records'
import { fitMusicBars, type MusicStyle } from './bar-grid'
import { playEnding } from './ending'
import { mixScore } from './mix-score'
import { Score } from './score'
import { playAmbientBar } from './styles/ambient'
import { playCinematicBar } from './styles/cinematic'
import { playCorporateBar } from './styles/corporate'
import { playLaunchBar } from './styles/launch'

const MUSIC_RATE = 48_000

const STYLES: Record<MusicStyle, (score: Score, bar: number) => void> = {
  launch: playLaunchBar,
  corporate: playCorporateBar,
  ambient: playAmbientBar,
  cinematic: playCinematicBar,
}

/** Seconds in which the last of the room dies away, so that the piece does not end with a click. */
const CLOSING_FADE = 0.25

/** A piece of exactly the length; the same request gives the same samples. */
export function generateMusic(request: MusicGenerateRequest): MusicResult {
  const { style, durationSeconds, bpm, bars, energy = 'medium', ending = 'ring', seed = 1 } = request
  const grid = fitMusicBars(style, durationSeconds, bpm, bars)
  const score = new Score({ style, energy, ending, seed }, grid)
  for (let bar = 0; bar < score.bars; bar++) STYLES[style](score, bar)
  playEnding(score)

  const length = Math.round(durationSeconds * MUSIC_RATE)
  const mix = mixScore(score, length, MUSIC_RATE)
  for (const side of mix) fadeOut(side, Math.min(CLOSING_FADE, grid.ring / 2) * MUSIC_RATE)
  const { channels } = LoudnessNormalizer(mix, MUSIC_RATE, LOUDNESS_TARGETS.social)
  return { channels, sampleRate: MUSIC_RATE, grid: describeGrid(score, grid.bpm) }
}

function fadeOut(samples: Float32Array, length: number): void {
  const count = Math.min(samples.length, Math.round(length))
  for (let i = 1; i <= count; i++) {
    samples[samples.length - i]! *= 0.5 - 0.5 * Math.cos((Math.PI * (i - 1)) / count)
  }
}

function describeGrid(score: Score, bpm: number): MusicGrid {
  const { beat, bars, bar, finalHit, sections } = score
  return {
    ...{ bpm, bars, finalHit: toMilliseconds(finalHit) },
    beats: Array.from({ length: 4 * bars }, (_, index) => toMilliseconds(index * beat)),
    downbeats: Array.from({ length: bars }, (_, index) => toMilliseconds(index * bar)),
    sections: sections.map(({ name, from }, index) => ({
      name,
      start: toMilliseconds(from * bar),
      end: toMilliseconds((sections[index + 1]?.from ?? bars) * bar),
    })),
  }
}

function toMilliseconds(seconds: number): number {
  return Math.round(seconds * 1000) / 1000
}
