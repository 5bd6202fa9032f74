import { AUDIO_EFFECT_TYPES, clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { soundRoleSchema } from '@quobrix/agent-core/fields'
import {
  choiceOf,
  type Found,
  keptListOf,
  listOf,
  type Reader,
  type RecordOf,
  readFlag,
  readLength,
  readNumber,
  readText,
  recordByKey,
  recordOf,
  withDefault,
  withNumbers,
} from '../values/field-readers'

const MAX_AUDIO_EFFECTS = 8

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

const readStage = recordOf(
  {
    id: readText,
    type: choiceOf(...AUDIO_EFFECT_TYPES),
    enabled: readFlag,
    /** Complete and clamped, `mix` among them. */
    params: withDefault(recordByKey(readNumber), {}),
  },
  ['id', 'type'],
)

export interface AudioEffectStage extends Found<typeof readStage> {}

const readAudioEffect: Reader<AudioEffectStage> = (value) => {
  const stage = readStage(value)
  return stage && { ...stage, params: clampAudioEffectParams(stage.type, stage.params) }
}

const readDucking = recordOf(
  {
    duckOthersDb: readNumber,
    attackSec: readLength,
    releaseSec: readLength,
    /** Seconds of the source in which somebody speaks; empty until they are measured. */
    voicedRanges: keptListOf(withNumbers<{ start: number; end: number }>('start', 'end')),
    /** The ranges are of the whole source; older ones are only of what the clip played of it then. */
    hearsWholeSource: readFlag,
    targetTrackIds: listOf(readText),
    signal: choiceOf('voice', 'level'),
  },
  ['duckOthersDb'],
)

export interface AudioDucking extends Found<typeof readDucking> {}

/** The moment of another clip at which a sound was placed. */
const readAlignment = recordOf(
  {
    itemId: readText,
    event: choiceOf('land', 'start', 'end'),
    offsetFrames: readNumber,
    frame: readNumber,
  },
  ['itemId', 'event', 'offsetFrames', 'frame'],
)

export interface SoundAlignment extends Found<typeof readAlignment> {}

export const SOUND_FIELDS = {
  /** dB, as the gains of the two channels. */
  volume: readNumber,
  audioGainLeft: readNumber,
  audioGainRight: readNumber,
  /** −1 left to 1 right. */
  audioPan: readNumber,
  /** Seconds, as `audioFadeOut`. */
  audioFadeIn: readLength,
  audioFadeOut: readLength,
  /** −1 towards silence to 1 towards full; 0 is the straight ramp. */
  audioFadeInCurve: readNumber,
  audioFadeOutCurve: readNumber,
  /** Where along the fade the bend sits, 0 to 1. */
  audioFadeInCurveX: readNumber,
  audioFadeOutCurveX: readNumber,
  audioPitchSemitones: readNumber,
  audioPitchCents: readNumber,
  audioEffects: listOf(readAudioEffect, MAX_AUDIO_EFFECTS),
  audioDucking: readDucking,
  embeddedAudioMuted: readFlag,
  soundRole: choiceOf(...soundRoleSchema.options),
  alignedTo: readAlignment,
}

export interface SoundFields extends ItemAudioEqFields, RecordOf<typeof SOUND_FIELDS> {}
