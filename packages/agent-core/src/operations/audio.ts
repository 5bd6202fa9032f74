/*
 * Describes the operations on the sound of items: volume, fades, pitch, balance and equaliser,
 * audio effects, and ducking. An operation is told apart by its literal type and names the items
 * it is for. The schemas check shape and ranges only; nothing here changes a timeline. Small
 * number schemas at the top are shared between the settings, so their ranges stay the same
 * wherever they are used.
 */
import { z } from 'zod'
import { AUDIO_EFFECT_TYPES } from '../catalogue/audio-effects'
import { idSchema, idsSchema, keyedRecord } from '../fields'
import { flag, madeOnUse, volumeDb } from './shared-fields'

const optionalVolume = volumeDb.optional()
const fadeSeconds = z.number().min(0).max(3600).optional()
/** From -1 to 1: the curve of a fade, or the side of a balance. */
const signedShare = z.number().min(-1).max(1).optional()

/** All three settings of a cut, or of a band, are set together. */
const equaliser = madeOnUse(() => {
  // The same range serves the output and each band, but only the output gain may be left out.
  const gainDb = z.number().min(-20).max(20)
  return z.strictObject({
    enabled: flag,
    outputGainDb: gainDb.optional(),
    lowCut: cutFilter(20, 399),
    highCut: cutFilter(1400, 22_000),
    bands: z
      .array(
        z.strictObject({
          band: z.enum(['low', 'lowMid', 'highMid', 'high']),
          enabled: z.boolean(),
          type: z.enum(['peaking', 'notch', 'low-shelf', 'high-shelf']),
          frequencyHz: z.number().min(20).max(22_000),
          gainDb,
          q: z.number().min(0.3).max(10.3),
        }),
      )
      .min(1)
      .max(4)
      .optional(),
  })
})

/**
 * The settings are optional, so a caller may send just one of them. The cents reach one semitone
 * either way, as a hundred cents make a semitone.
 */
const audioStyle = z.strictObject({
  volumeDb: optionalVolume,
  fadeInSeconds: fadeSeconds,
  fadeOutSeconds: fadeSeconds,
  fadeInCurve: signedShare,
  fadeOutCurve: signedShare,
  pitchSemitones: z.number().min(-12).max(12).optional(),
  pitchCents: z.number().min(-100).max(100).optional(),
  pan: signedShare,
  gainLeftDb: optionalVolume,
  gainRightDb: optionalVolume,
  eq: equaliser.optional(),
})

export type AudioStyle = z.infer<typeof audioStyle>

/** Settings of an audio effect by the parameter keys of its type. */
const audioEffectParams = keyedRecord(
  z.string().regex(/^[a-zA-Z]{1,40}$/),
  z.number().min(-1_000_000).max(1_000_000),
)

/**
 * Keys are 1 to 40 letters and values plain numbers; whether an effect type knows a key is not
 * checked here.
 */
const someParams = audioEffectParams.optional()

export const setAudio = z.strictObject({
  type: z.literal('set_audio'),
  itemIds: idsSchema,
  settings: audioStyle,
})

export const addAudioEffect = z.strictObject({
  type: z.literal('add_audio_effect'),
  itemIds: idsSchema,
  effect: z.enum(AUDIO_EFFECT_TYPES),
  params: someParams,
})

export const updateAudioEffect = z.strictObject({
  type: z.literal('update_audio_effect'),
  itemId: idSchema,
  effectId: idSchema,
  enabled: flag,
  params: someParams,
})

export const removeAudioEffect = z.strictObject({
  type: z.literal('remove_audio_effect'),
  itemId: idSchema,
  effectId: idSchema,
})

/**
 * Settings may be null but not left out. Once given, they need the depth and both times; the depth
 * runs from -60 to 0, so ducking cannot raise a level.
 */
export const setDucking = z.strictObject({
  type: z.literal('set_ducking'),
  itemIds: idsSchema,
  settings: z
    .strictObject({
      duckOthersDb: z.number().min(-60).max(0),
      attackSec: z.number().min(0.005).max(5),
      releaseSec: z.number().min(0.005).max(10),
      targetTrackIds: idsSchema,
      /** False ducks over the whole clip instead of where it is heard. */
      signal: flag,
    })
    .nullable(),
})

/**
 * Makes a cut that may be missing as a whole but, once given, needs all three settings. The bounds
 * are inclusive: called with 20 and 399, it takes 399 Hz and refuses 400. A slope between the
 * listed steps, such as 9, is refused.
 */
function cutFilter(lowestHz: number, highestHz: number) {
  return z
    .strictObject({
      enabled: z.boolean(),
      frequencyHz: z.number().min(lowestHz).max(highestHz),
      /** Decibels an octave. */
      slope: z.literal([6, 12, 18, 24]),
    })
    .optional()
}
