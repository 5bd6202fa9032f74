/*
 * Turns down sound outside a band of about 90 to 8000 Hz and lets a noise gate lower the bins
 * within it. For each spectral frame the gate first fills `gains` from the power, then the
 * callback combines them in place with the fixed band curve and the current strength. `configure`
 * may change the strength between frames, as the callback reads it anew for every bin.
 */
import { decibelsToGain } from '../gains'
import { NOISE_MEMORY_SECONDS } from './noise-floor'
import { NoiseGate } from './noise-gate'
import type { AudioEffectProcessor, EffectParams } from './processor'
import { SPECTRAL_LATENCY, SPECTRUM_BINS, SpectralFrames } from './spectral-frames'

const VOICE_LOW_HZ = 90
const VOICE_HIGH_HZ = 8000
/** The voice band ends in slopes of this steepness, as an exponent of the frequency ratio. */
const BAND_SLOPE = 4
const CLOSED_GAIN = decibelsToGain(-40)
/**
 * The 8 dB are squared into a ratio of powers, about 6.3.
 */
const MARGIN = decibelsToGain(8) ** 2

/** Keeps the voice: all outside its band goes down, and so does the steady noise within. */
export class VoiceIsolationProcessor implements AudioEffectProcessor {
  readonly latency = SPECTRAL_LATENCY
  readonly memorySeconds = NOISE_MEMORY_SECONDS
  private readonly frames: SpectralFrames
  private strength = 0

  constructor(sampleRate: number) {
    const gate = new NoiseGate(sampleRate)
    const band = voiceBand(sampleRate)
    this.frames = new SpectralFrames((power, gains) => {
      gate.fillGains(power, gains, MARGIN, CLOSED_GAIN)
      for (let bin = 0; bin < SPECTRUM_BINS; bin++) {
        // Strength 0 gives 1 whatever the gate says; at 0.5 a gain of 0.01 within the band becomes
        // 0.505.
        gains[bin] = 1 - this.strength * (1 - gains[bin]! * band[bin]!)
      }
    })
  }

  configure({ strength }: EffectParams<'strength'>): void {
    this.strength = strength
  }

  forgetSound(): void {
    this.frames.clear()
  }

  readonly run: AudioEffectProcessor['run'] = (inLeft, inRight, outLeft, outRight, count) => {
    this.frames.run(inLeft, inRight, outLeft, outRight, count)
  }
}

function voiceBand(sampleRate: number): Float64Array {
  const binHz = sampleRate / 2 / (SPECTRUM_BINS - 1)
  return Float64Array.from({ length: SPECTRUM_BINS }, (_, bin) => {
    const hz = bin * binHz
    // An octave outside an edge, as at 45 Hz or 16 kHz, leaves 0.5 ** 4 = 0.0625. Bin 0 gets 0,
    // and the floor of 1 Hz keeps its division finite.
    return Math.min(1, (hz / VOICE_LOW_HZ) ** BAND_SLOPE, (VOICE_HIGH_HZ / Math.max(hz, 1)) ** BAND_SLOPE)
  })
}
