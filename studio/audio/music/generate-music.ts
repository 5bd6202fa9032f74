/*
 * Composes and renders a whole piece of music from a request. The bar grid sizes a Score, the
 * style's function fills it bar by bar and playEnding adds the close. The score is then mixed to
 * stereo, shaped by section, faded out, compressed and brought to the target loudness. The order
 * matters: the compressor's threshold comes from the loudness of the finished mix, and the
 * normalizer has to see what the compressor leaves.
 */
import { clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { toThousandths } from '@/base/rounding'
import { runAudioEffectChainOffline } from '../effects/effect-chain'
import { loudnessOfChannels } from '../loudness/loudness-meter'
import { LoudnessNormalizer } from '../loudness/mastering'
import { LOUDNESS_TARGETS } from '../loudness/targets'
import type { MusicGenerateRequest, MusicGrid, MusicResult, MusicStyle } from '../records'
import { fitMusicBars, gridTimes } from './bar-grid'
import { playEnding } from './ending'
import { mixScore } from './mix-score'
import { Score } from './score'
import { shapeSections } from './section-levels'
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

/**
 * With a ratio of 2, a level 8 dB over the threshold comes out about 4 dB over it.
 */
const GLUE = { ratio: 2, attackMs: 15, releaseMs: 120, kneeDb: 6 }
/** Over the loudness of the whole piece. */
const GLUE_ABOVE_DB = 6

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
  shapeSections(mix, score, MUSIC_RATE)
  // At most half of the ring is faded, which keeps the fade off the final hit. A ring of 0.3 s
  // fades for 0.15 s, or 7,200 samples.
  for (const side of mix) fadeOut(side, Math.min(CLOSING_FADE, grid.ring / 2) * MUSIC_RATE)
  const { channels } = LoudnessNormalizer(holdTogether(mix), MUSIC_RATE, LOUDNESS_TARGETS.social)
  return { channels, sampleRate: MUSIC_RATE, grid: describeGrid(score, grid.bpm) }
}

/** Loud moments come down a little, so that the others are heard beside them. */
function holdTogether(mix: readonly Float32Array[]): readonly Float32Array[] {
  const { integratedLufs } = loudnessOfChannels(mix, MUSIC_RATE, { truePeak: false })
  // Without a measured loudness there is nothing to set the threshold by. Otherwise a mix at -20
  // LUFS gets a threshold of -14 dB.
  if (integratedLufs === null) return mix
  const params = clampAudioEffectParams('compressor', {
    ...GLUE,
    thresholdDb: integratedLufs + GLUE_ABOVE_DB,
  })
  return runAudioEffectChainOffline(mix, MUSIC_RATE, [{ id: 'glue', type: 'compressor', params }])
}

function fadeOut(samples: Float32Array, length: number): void {
  const count = Math.min(samples.length, Math.round(length))
  // Counts back from the end, so the last sample is multiplied by 0. With a count of 4 the factors
  // are 0, 0.15, 0.5 and 0.85, going backwards.
  for (let i = 1; i <= count; i++) {
    samples[samples.length - i]! *= 0.5 - 0.5 * Math.cos((Math.PI * (i - 1)) / count)
  }
}

/**
 * Sections store only their first bar, so each ends where the next begins and the last one at the
 * end of the bars.
 */
function describeGrid({ bars, bar, sections }: Score, bpm: number): MusicGrid {
  return {
    bpm,
    bars,
    ...gridTimes({ bpm, bars }),
    sections: sections.map(({ name, from }, index) => ({
      name,
      start: toThousandths(from * bar),
      end: toThousandths((sections[index + 1]?.from ?? bars) * bar),
    })),
  }
}
