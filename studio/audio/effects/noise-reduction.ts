/*
 * Feeds the power of each spectral frame to a noise gate and lets the frames apply the gains it
 * fills in.
 */
import { decibelsToGain } from '../gains'
import { NOISE_MEMORY_SECONDS } from './noise-floor'
import { NoiseGate } from './noise-gate'
import type { AudioEffectProcessor, EffectParams } from './processor'
import { SPECTRAL_LATENCY, SpectralFrames } from './spectral-frames'

/** Takes steady noise away, such as hiss, hum and room tone. */
export class NoiseReductionProcessor implements AudioEffectProcessor {
  readonly latency = SPECTRAL_LATENCY
  readonly memorySeconds = NOISE_MEMORY_SECONDS
  private readonly frames: SpectralFrames
  private closed = 1
  private margin = 1

  constructor(sampleRate: number) {
    const gate = new NoiseGate(sampleRate)
    // Margin and closed gain are read anew for each frame, so that new parameters take hold
    // without rebuilding the gate and losing what it has learned.
    this.frames = new SpectralFrames((power, gains) => gate.fillGains(power, gains, this.margin, this.closed))
  }

  configure({ reductionDb, sensitivityDb }: EffectParams<'reductionDb' | 'sensitivityDb'>): void {
    this.closed = decibelsToGain(-reductionDb)
    // Squared because the gate compares powers: 6 dB is a gain of about 2, but a power ratio of
    // about 4.
    this.margin = decibelsToGain(sensitivityDb) ** 2
  }

  forgetSound(): void {
    this.frames.clear()
  }

  readonly run: AudioEffectProcessor['run'] = (inLeft, inRight, outLeft, outRight, count) => {
    this.frames.run(inLeft, inRight, outLeft, outRight, count)
  }
}
