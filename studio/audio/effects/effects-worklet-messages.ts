import type { AudioEffectStage } from '@/document/records'
import type { RunUp } from './effect-chain'

export const EFFECTS_WORKLET = 'quobrix-studio-audio-effects'
/** The automation of each stage's mix; a clip has at most as many effects. */
export const EFFECT_MIX_PARAMETERS = [0, 1, 2, 3, 4, 5, 6, 7].map((index) => `mix${index}`)

export type EffectsMessage =
  | { type: 'configure'; effects: readonly AudioEffectStage[] }
  /**
   * The sample of the clip at which playback goes on: at once, or at a second of the context. Until then the effects take
   * in what came before, and the sound passes unchanged.
   */
  | { type: 'seek'; clipSample: number; startTime?: number; runUp?: RunUp }
  /** Ends the processor, which otherwise lets its tails sound on. */
  | { type: 'dispose' }
