/*
 * Maps each type of audio effect to a function that builds its processor for a sample rate. The
 * processor comes back without settings, so the caller has to configure it before its sound means
 * anything.
 */
import type { AudioEffectType } from '@quobrix/agent-core/catalogue/audio-effects'
import { ChorusProcessor } from './chorus'
import { CompressorProcessor } from './compressor'
import { DeEsserProcessor } from './de-esser'
import { GateProcessor } from './gate'
import { NoiseReductionProcessor } from './noise-reduction'
import type { AudioEffectProcessor } from './processor'
import { ReverbProcessor } from './reverb'
import { StereoDelayProcessor } from './stereo-delay'
import { VoiceIsolationProcessor } from './voice-isolation'

/**
 * The Record type makes a new effect type without an entry here a compile error.
 */
const PROCESSORS: Record<AudioEffectType, (sampleRate: number) => AudioEffectProcessor> = {
  compressor: (sampleRate) => new CompressorProcessor(sampleRate),
  // Shares the compressor's class, which turns into a limiter when its parameters hold a
  // ceilingDb.
  limiter: (sampleRate) => new CompressorProcessor(sampleRate),
  gate: (sampleRate) => new GateProcessor(sampleRate),
  'de-esser': (sampleRate) => new DeEsserProcessor(sampleRate),
  'noise-reduction': (sampleRate) => new NoiseReductionProcessor(sampleRate),
  'voice-isolation': (sampleRate) => new VoiceIsolationProcessor(sampleRate),
  chorus: (sampleRate) => new ChorusProcessor(sampleRate),
  delay: (sampleRate) => new StereoDelayProcessor(sampleRate),
  reverb: (sampleRate) => new ReverbProcessor(sampleRate),
}

export function createEffectProcessor(type: AudioEffectType, sampleRate: number): AudioEffectProcessor {
  return PROCESSORS[type](sampleRate)
}
