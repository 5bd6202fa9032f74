/*
 * Turns a few settings into a short stereo sound. The settings are completed and limited first,
 * then the recipe of the wanted kind builds a generator from them and from a seeded random source.
 * That generator is asked for its samples in order, which are panned and run through the effects
 * block by block. Fades and a common gain come last, so that the final peak depends on the
 * intensity alone.
 */
import {
  clampAudioEffectParams,
  SFX_KIND_IDS,
  SFX_KINDS,
  type SfxKindId,
} from '@quobrix/agent-core/catalogue/audio-effects'
import { clamp } from '@/base/clamp'
import { seededRandom } from '@/base/seeded-random'
import { AudioEffectChain, EFFECT_BLOCK } from '../effects/effect-chain'
import { decibelsToGain } from '../gains'
import { SFX_RATE, type SfxContext, type SfxRecipe } from './recipe'
import { blip, click, hit, pop, subBoom, typewriter } from './strike-recipes'
import { downlifter, glitch, riser, shimmer, swell, swooshIn, swooshOut, whoosh } from './sweep-recipes'

export interface SoundEffectSettings {
  kind: SfxKindId
  /**
   * Rounded to a whole number; 1 when absent.
   */
  seed?: number
  /**
   * The usual length of the kind when absent, and held between 0.03 and 8.
   */
  durationSeconds?: number
  /** Semitones. */
  pitch?: number
  /** 0 to 1, as `intensity`. */
  brightness?: number
  /**
   * Besides what the recipe makes of it, this sets the final peak.
   */
  intensity?: number
}

interface SoundEffect {
  channels: Float32Array<ArrayBuffer>[]
  sampleRate: number
  /**
   * Of the whole samples made, so it may differ slightly from the duration in `settings`.
   */
  durationSeconds: number
  /** As used. */
  settings: Required<SoundEffectSettings>
}

/**
 * The record type demands a recipe for each kind, so a new kind does not compile without one.
 */
const RECIPES: Record<SfxKindId, (context: SfxContext) => SfxRecipe> = {
  whoosh,
  'swoosh-in': swooshIn,
  'swoosh-out': swooshOut,
  riser,
  swell,
  downlifter,
  hit,
  'sub-boom': subBoom,
  pop,
  click,
  blip,
  typewriter,
  glitch,
  shimmer,
}

const LOUDEST_PEAK_DB = -1
const SOFTEST_PEAK_DB = -6
const FADE_IN_SECONDS = 0.0005
const FADE_OUT_SECONDS = 0.02

/** A short accent; the same settings give the same samples. */
export function renderSoundEffect(given: SoundEffectSettings): SoundEffect {
  const settings = completeSettings(given)
  const { kind, seed, durationSeconds, pitch, brightness: bright, intensity } = settings
  const length = Math.round(durationSeconds * SFX_RATE)
  // Each pair of seed and kind gets a number of its own. Adding or reordering kinds changes these
  // numbers, and with them the sounds of existing seeds.
  const random = seededRandom(seed * SFX_KIND_IDS.length + SFX_KIND_IDS.indexOf(kind))
  const seconds = length / SFX_RATE
  const recipe = RECIPES[kind]({ seconds, ratio: 2 ** (pitch / 12), bright, intensity, random })
  const channels = playRecipe(recipe, length)
  // Intensity moves the peak in a straight line of decibels: 0.7 gives -1 - 5 * 0.3 = -2.5 dB.
  finishSound(channels, LOUDEST_PEAK_DB + (SOFTEST_PEAK_DB - LOUDEST_PEAK_DB) * (1 - intensity))
  return { channels, sampleRate: SFX_RATE, durationSeconds: seconds, settings }
}

function completeSettings(given: SoundEffectSettings): Required<SoundEffectSettings> {
  const { kind, seed = 1, pitch = 0, brightness = 0.5, intensity = 0.7 } = given
  return {
    kind,
    seed: Math.round(clamp(seed, 0, 2 ** 31 - 1)),
    durationSeconds: clamp(given.durationSeconds ?? SFX_KINDS[kind].seconds, 0.03, 8),
    pitch: clamp(pitch, -24, 24),
    brightness: clamp(brightness, 0, 1),
    intensity: clamp(intensity, 0, 1),
  }
}

/**
 * `sample` and `pan` are taken off the recipe and called alone, so a recipe must not rely on
 * `this`.
 */
function playRecipe({ sample, pan, effects = [] }: SfxRecipe, length: number): Float32Array<ArrayBuffer>[] {
  const left = new Float32Array(length)
  const right = new Float32Array(length)
  const stages = effects.map(({ type, params }, index) => {
    return { id: `sfx-${index}`, type, params: clampAudioEffectParams(type, params) }
  })
  const chain = stages.length > 0 ? new AudioEffectChain(SFX_RATE, stages) : null
  for (let start = 0; start < length; start += EFFECT_BLOCK) {
    const end = Math.min(length, start + EFFECT_BLOCK)
    for (let i = start; i < end; i++) {
      const value = sample(i / SFX_RATE, i / length)
      // Pan -1 to 1 becomes an angle from 0 to a quarter turn, which keeps the summed power of
      // both sides equal. In the centre the root of 2 brings each side back to the plain value.
      const angle = (((pan?.(i / length) ?? 0) + 1) * Math.PI) / 4
      left[i] = value * Math.SQRT2 * Math.cos(angle)
      right[i] = value * Math.SQRT2 * Math.sin(angle)
    }
    // The subarrays are views, so the chain works on `left` and `right` themselves. One chain
    // serves all blocks in order and can carry its state across their borders.
    chain?.process(left.subarray(start, end), right.subarray(start, end))
  }
  return [left, right]
}

/** Brings the peak to its level and both ends to silence. */
function finishSound(channels: readonly Float32Array[], peakDb: number): void {
  const fadeIn = Math.max(1, Math.round(FADE_IN_SECONDS * SFX_RATE))
  for (const samples of channels) {
    const { length } = samples
    const fadeOut = Math.min(length, Math.round(FADE_OUT_SECONDS * SFX_RATE))
    for (let i = 0; i < length; i++) {
      const left = length - 1 - i
      // Half a cosine wave, 1 where the fade begins, 0.5 halfway and 0 at the last sample.
      const closing = left < fadeOut ? 0.5 - 0.5 * Math.cos((Math.PI * left) / fadeOut) : 1
      samples[i]! *= Math.min(1, i / fadeIn, closing)
    }
  }
  // Measured after the fades, as they may have lowered the loudest sample. Both sides share one
  // peak and one gain, which keeps the panning.
  let peak = 0
  for (const samples of channels) for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
  // A silent sound stays silent instead of being divided by zero.
  const gain = peak > 0 ? decibelsToGain(peakDb) / peak : 0
  for (const samples of channels) for (let i = 0; i < samples.length; i++) samples[i]! *= gain
}
