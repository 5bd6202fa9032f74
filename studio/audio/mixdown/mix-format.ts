/** Every mix is stereo at this rate. */
export const MIX_RATE = 48_000

/** Mixes come in pieces of 30 s. */
export const WINDOW_SAMPLES = 30 * MIX_RATE

export interface MixWindow {
  samples: Float32Array[]
  sampleRate: typeof MIX_RATE
  channels: 2
  reachedLufs?: number | null
}
