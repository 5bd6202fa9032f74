import type { AudioEffectType } from '@quobrix/agent-core/catalogue/audio-effects'
import type { SoundRole } from '@quobrix/agent-core/records'

export interface SoundFields extends ItemAudioEqFields {
  /** dB, as the gains of the two channels. */
  volume?: number
  audioGainLeft?: number
  audioGainRight?: number
  /** −1 left to 1 right. */
  audioPan?: number
  /** Seconds, as `audioFadeOut`. */
  audioFadeIn?: number
  audioFadeOut?: number
  /** −1 towards silence to 1 towards full; 0 is the straight ramp. */
  audioFadeInCurve?: number
  audioFadeOutCurve?: number
  /** Where along the fade the bend sits, 0 to 1. */
  audioFadeInCurveX?: number
  audioFadeOutCurveX?: number
  audioPitchSemitones?: number
  audioPitchCents?: number
  audioEffects?: AudioEffectStage[]
  audioDucking?: AudioDucking
  embeddedAudioMuted?: boolean
  soundRole?: SoundRole
  alignedTo?: SoundAlignment
}

export interface AudioDucking {
  duckOthersDb: number
  attackSec?: number
  releaseSec?: number
  voicedRanges?: { start: number; end: number }[]
  targetTrackIds?: string[]
  signal?: 'voice' | 'level'
}

/** The moment of another clip at which a sound was placed. */
export interface SoundAlignment {
  itemId: string
  event: 'land' | 'start' | 'end'
  offsetFrames: number
  frame: number
}

export type AudioEqFilterType = 'peaking' | 'notch' | 'low-shelf' | 'high-shelf'
type AudioEqSlope = 6 | 12 | 18 | 24

/** One equaliser stage, gains in dB. The cuts mirror the two end bands. */
export interface AudioEqSettings {
  /** The equaliser as a whole; only on what is read raw from an item. */
  enabled?: boolean
  outputGainDb: number
  band1Enabled: boolean
  band1Type: 'high-pass' | AudioEqFilterType
  band1FrequencyHz: number
  band1GainDb: number
  band1Q: number
  band1SlopeDbPerOct: AudioEqSlope
  lowCutEnabled: boolean
  lowCutFrequencyHz: number
  lowCutSlopeDbPerOct: AudioEqSlope
  lowEnabled: boolean
  lowType: AudioEqFilterType
  lowFrequencyHz: number
  lowGainDb: number
  lowQ: number
  lowMidEnabled: boolean
  lowMidType: AudioEqFilterType
  lowMidFrequencyHz: number
  lowMidGainDb: number
  lowMidQ: number
  midGainDb: number
  highMidEnabled: boolean
  highMidType: AudioEqFilterType
  highMidFrequencyHz: number
  highMidGainDb: number
  highMidQ: number
  highEnabled: boolean
  highType: AudioEqFilterType
  highFrequencyHz: number
  highGainDb: number
  highQ: number
  band6Enabled: boolean
  band6Type: 'low-pass' | AudioEqFilterType
  band6FrequencyHz: number
  band6GainDb: number
  band6Q: number
  band6SlopeDbPerOct: AudioEqSlope
  highCutEnabled: boolean
  highCutFrequencyHz: number
  highCutSlopeDbPerOct: AudioEqSlope
}

/** The equaliser as clips hold it: `lowQ` stands under `audioEqLowQ`. */
export type ItemAudioEqFields = {
  [Field in keyof AudioEqSettings as `audioEq${Capitalize<Field>}`]?: AudioEqSettings[Field]
}

export interface AudioEffectStage {
  id: string
  type: AudioEffectType
  enabled?: boolean
  /** Complete and clamped, `mix` among them. */
  params: Record<string, number>
}
