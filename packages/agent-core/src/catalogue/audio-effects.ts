/*
 * Describes the audio effects and the kinds of sound effects as plain data, and turns loosely
 * typed settings into complete ones. The list of effect names is the source of the effect type,
 * which in turn requires a definition for each name. `clampAudioEffectParams` goes through the
 * parameters of such a definition, so ranges and defaults are kept in one place and a parameter
 * added there is handled without further code. Nothing here processes sound or keeps state.
 */
import type { SoundRole } from '../records'

/**
 * The default must lie within `min` and `max`, as it is used without being clamped. `step` isn't
 * enforced either: a delay time of 250.4 ms stays as it is, though its step is 1.
 */
export interface AudioEffectParameter {
  key: string
  label: string
  unit: '' | 'dB' | 'ms' | 'Hz' | ':1'
  min: number
  max: number
  step: number
  defaultValue: number
}

export interface AudioEffectDefinition {
  /**
   * Repeats the key the definition is stored under, so a definition passed on alone still tells
   * its effect; the two must agree.
   */
  type: AudioEffectType
  label: string
  description: string
  /**
   * The order here is also the order of the keys in the clamped settings.
   */
  params: readonly AudioEffectParameter[]
}

/**
 * A name added here needs an entry in `AUDIO_EFFECT_DEFINITIONS`, or the code no longer compiles.
 */
export const AUDIO_EFFECT_TYPES = [
  'compressor',
  'limiter',
  'gate',
  'de-esser',
  'noise-reduction',
  'voice-isolation',
  'chorus',
  'delay',
  'reverb',
] as const

export type AudioEffectType = (typeof AUDIO_EFFECT_TYPES)[number]

/**
 * A parameter reads as key, label, unit, range, default and step, where a step left out is 0.1. So
 * the compressor's threshold runs from -60 to 0 dB in steps of 0.1 and starts at -18, while its
 * release moves in whole milliseconds. Each effect ends with a `mix`: those that replace the sound
 * start fully processed at 1, while chorus, delay and reverb start lower and keep some of the
 * original.
 */
export const AUDIO_EFFECT_DEFINITIONS: Record<AudioEffectType, AudioEffectDefinition> = {
  compressor: {
    type: 'compressor',
    label: 'Compressor',
    description: 'Evens out level: sound above the threshold is turned down by the ratio.',
    params: [
      param('thresholdDb', 'Threshold', 'dB', [-60, 0], -18),
      param('ratio', 'Ratio', ':1', [1, 20], 4),
      param('attackMs', 'Attack', 'ms', [0.1, 200], 10),
      param('releaseMs', 'Release', 'ms', [5, 2000], 120, 1),
      param('kneeDb', 'Knee', 'dB', [0, 24], 6),
      param('makeupDb', 'Makeup', 'dB', [0, 24], 0),
      mix(1),
    ],
  },
  limiter: {
    type: 'limiter',
    label: 'Limiter',
    description: 'Never lets a sample past the ceiling.',
    params: [
      param('inputGainDb', 'Input gain', 'dB', [0, 24], 0),
      param('ceilingDb', 'Ceiling', 'dB', [-24, 0], -1),
      param('releaseMs', 'Release', 'ms', [5, 1000], 60, 1),
      mix(1),
    ],
  },
  gate: {
    type: 'gate',
    label: 'Gate',
    description: 'Silences the sound between words: below the threshold it drops by the range.',
    params: [
      param('thresholdDb', 'Threshold', 'dB', [-90, 0], -45),
      param('rangeDb', 'Range', 'dB', [-90, 0], -60),
      param('attackMs', 'Attack', 'ms', [0.1, 50], 1),
      param('holdMs', 'Hold', 'ms', [0, 1000], 60, 1),
      param('releaseMs', 'Release', 'ms', [5, 2000], 150, 1),
      mix(1),
    ],
  },
  'de-esser': {
    type: 'de-esser',
    label: 'De-esser',
    description: 'Turns down harsh s and sh sounds above the frequency.',
    params: [
      param('frequencyHz', 'Frequency', 'Hz', [2000, 12000], 6000, 10),
      param('thresholdDb', 'Threshold', 'dB', [-60, 0], -30),
      param('maxReductionDb', 'Max reduction', 'dB', [0, 24], 10),
      mix(1),
    ],
  },
  'noise-reduction': {
    type: 'noise-reduction',
    label: 'Noise reduction',
    description: 'Learns the steady noise floor (hiss, hum, room) and gates it out of the spectrum.',
    params: [
      param('reductionDb', 'Reduction', 'dB', [0, 40], 18),
      param('sensitivityDb', 'Sensitivity', 'dB', [0, 20], 6),
      mix(1),
    ],
  },
  'voice-isolation': {
    type: 'voice-isolation',
    label: 'Voice isolation',
    description: 'Keeps the voice: removes noise and everything outside the speech band.',
    params: [param('strength', 'Strength', '', [0, 1], 0.8, 0.01), mix(1)],
  },
  chorus: {
    type: 'chorus',
    label: 'Chorus',
    description: 'Thickens the sound with slowly moving, slightly delayed copies.',
    params: [
      param('rateHz', 'Rate', 'Hz', [0.05, 5], 0.8, 0.01),
      param('depthMs', 'Depth', 'ms', [0, 10], 3),
      param('delayMs', 'Delay', 'ms', [5, 40], 15),
      mix(0.5),
    ],
  },
  delay: {
    type: 'delay',
    label: 'Delay',
    description: 'Echoes the sound after a time, each echo quieter by the feedback.',
    params: [
      param('timeMs', 'Time', 'ms', [1, 2000], 250, 1),
      param('feedback', 'Feedback', '', [0, 0.95], 0.35, 0.01),
      mix(0.3),
    ],
  },
  reverb: {
    type: 'reverb',
    label: 'Reverb',
    description: 'Puts the sound in a room: size, damping of its walls and a pre-delay.',
    params: [
      param('roomSize', 'Room size', '', [0, 1], 0.5, 0.01),
      param('damping', 'Damping', '', [0, 1], 0.5, 0.01),
      param('preDelayMs', 'Pre-delay', 'ms', [0, 200], 10, 1),
      param('width', 'Width', '', [0, 1], 1, 0.01),
      mix(0.25),
    ],
  },
}

export interface SfxKind {
  label: string
  /**
   * Several kinds share a role: the riser and the swell are both a `whoosh`, so the role alone
   * doesn't identify a sound.
   */
  role: SoundRole
  /** The sound's natural length. */
  seconds: number
}

/**
 * `satisfies` checks every entry against `SfxKind` but keeps the exact keys. Annotated as a record
 * of strings instead, the object would make `SfxKindId` accept any string.
 */
export const SFX_KINDS = {
  whoosh: { label: 'Whoosh', role: 'whoosh', seconds: 0.8 },
  'swoosh-in': { label: 'Swoosh in', role: 'whoosh', seconds: 0.5 },
  'swoosh-out': { label: 'Swoosh out', role: 'whoosh', seconds: 0.5 },
  riser: { label: 'Riser', role: 'whoosh', seconds: 2 },
  swell: { label: 'Transition swell', role: 'whoosh', seconds: 2 },
  downlifter: { label: 'Downlifter', role: 'impact', seconds: 1.5 },
  hit: { label: 'Hit', role: 'impact', seconds: 0.9 },
  'sub-boom': { label: 'Sub boom', role: 'impact', seconds: 1.5 },
  pop: { label: 'Pop', role: 'ui', seconds: 0.15 },
  click: { label: 'Click', role: 'ui', seconds: 0.06 },
  blip: { label: 'UI blip', role: 'ui', seconds: 0.2 },
  typewriter: { label: 'Typewriter', role: 'ui', seconds: 1.2 },
  glitch: { label: 'Glitch', role: 'sfx', seconds: 0.6 },
  shimmer: { label: 'Shimmer', role: 'sfx', seconds: 1.5 },
} as const satisfies Record<string, SfxKind>

export type SfxKindId = keyof typeof SFX_KINDS

/**
 * `Object.keys` is typed as plain strings, hence the cast. The ids come in the order written
 * above.
 */
export const SFX_KIND_IDS = Object.keys(SFX_KINDS) as SfxKindId[]

/** Every parameter of the effect: the given number within its range, else the default. */
export function clampAudioEffectParams(
  type: AudioEffectType,
  given: Record<string, unknown> = {},
): Record<string, number> {
  // Built from the definition and not from `given`: unknown keys disappear, absent ones are filled
  // in, and the given object isn't changed.
  return Object.fromEntries(
    AUDIO_EFFECT_DEFINITIONS[type].params.map(({ key, min, max, defaultValue }) => {
      const value = given[key]
      // A number written as text, such as '5', isn't converted and counts as missing, as do NaN
      // and both infinities.
      const isUsable = typeof value === 'number' && Number.isFinite(value)
      // For a delay time of 1 to 2000 ms, 5000 becomes 2000, -3 becomes 1, and an unusable value
      // becomes 250.
      return [key, isUsable ? Math.min(max, Math.max(min, value)) : defaultValue]
    }),
  )
}

/** The lane key of an effect's mix. */
export function audioMixProperty(effectId: string): string {
  // Includes the effect's id, so two effects on one layer get separate lanes: `e1` gives
  // `audioMix:e1`.
  return `audioMix:${effectId}`
}

/**
 * Takes the range as a pair, which keeps the two limits apart from the default that follows them
 * in the tables.
 */
function param(
  key: string,
  label: string,
  unit: AudioEffectParameter['unit'],
  [min, max]: [number, number],
  defaultValue: number,
  step = 0.1,
): AudioEffectParameter {
  return { key, label, unit, min, max, step, defaultValue }
}

/** How much of the processed sound is heard; 0 leaves the sound as it was. */
function mix(defaultValue: number): AudioEffectParameter {
  // The key and range are the same for every effect, so only the starting value is chosen, in
  // steps of a hundredth.
  return param('mix', 'Mix', '', [0, 1], defaultValue, 0.01)
}
