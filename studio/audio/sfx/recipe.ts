import type { AudioEffectType } from '@quobrix/agent-core/catalogue/audio-effects'
import { StateVariableFilter } from '../music/state-variable-filter'

export const SFX_RATE = 48_000

/** What a recipe makes its sound from. */
export interface SfxContext {
  seconds: number
  /** By which all pitches are multiplied. */
  ratio: number
  /** 0 to 1, as `intensity`. */
  bright: number
  intensity: number
  random: () => number
}

/** A sound as it goes along; every sample is asked for once, in order. */
export interface SfxRecipe {
  /** `time` in seconds, `progress` from 0 to 1. */
  sample(time: number, progress: number): number
  /** −1 to 1; in the centre when absent. */
  pan?(progress: number): number
  effects?: { type: AudioEffectType; params: Record<string, number> }[]
}

export function reverb(
  mix: number,
  roomSize: number,
  damping = 0.4,
): NonNullable<SfxRecipe['effects']>[number] {
  return { type: 'reverb', params: { mix, roomSize, damping } }
}

/** A phase that follows a moving frequency, in turns. */
export function glide(): (hertz: number) => number {
  let phase = 0
  return (hertz) => {
    const now = phase
    phase += hertz / SFX_RATE
    return now
  }
}

export function sine(turns: number): number {
  return Math.sin(2 * Math.PI * turns)
}

export function saw(turns: number): number {
  return 2 * (turns - Math.floor(turns)) - 1
}

/** Rushing air whose colour rises with `openness` from 0 to 1. */
export function noiseBed({ bright, random, ratio }: SfxContext): (openness: number) => number {
  const body = new StateVariableFilter(SFX_RATE)
  const air = new StateVariableFilter(SFX_RATE)
  const low = 280 * ratio
  const high = (3000 + 7000 * bright) * ratio
  return (openness) => {
    const cutoff = low * (high / low) ** Math.max(0, Math.min(1, openness))
    const hiss = 2 * random() - 1
    return 1.6 * body.bandPass(hiss, cutoff, 0.5) + 0.4 * bright * air.highPass(hiss, 2 * cutoff)
  }
}

/** A straight rise over the first seconds. */
export function attack(time: number, seconds: number): number {
  return Math.min(1, time / seconds)
}
