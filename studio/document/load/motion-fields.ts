/*
 * Reads stored motion layers and motion modifiers field by field and fills in the defaults that
 * the rest of the program counts on. A record that lacks one of its required fields gives nothing,
 * so both readers test the result before they add defaults.
 */
import type { MotionLayer, MotionLayerTrack, MotionModifier } from '../records'
import {
  choiceOf,
  listOf,
  numberWithin,
  type Reader,
  readFlag,
  readText,
  recordByKey,
  recordOf,
  wholeWithin,
} from '../values/field-readers'
import { normalizePresetSource } from '../values/preset-source'
import { normalizeNumberKeys } from './keyframe-fields'

const readTrack = recordOf<MotionLayerTrack>(
  { property: readText, blend: choiceOf('add', 'multiply'), keyframes: normalizeNumberKeys },
  ['property', 'blend', 'keyframes'],
)

/** Nothing for a layer without keys. */
export const readMotionLayer: Reader<MotionLayer> = (value) => {
  const layer = recordOf<MotionLayer>(
    {
      id: readText,
      name: readText,
      enabled: readFlag,
      source: choiceOf('built-in-preset', 'saved-preset'),
      sourcePresetId: readText,
      tracks: listOf(readTrack),
      presetSource: normalizePresetSource,
    },
    ['id', 'name', 'source', 'sourcePresetId', 'tracks'],
  )(value)
  // Only an absent flag turns the layer on; a stored false stays, which || would have overwritten.
  return layer && { ...layer, enabled: layer.enabled ?? true }
}

const STANDARD_MODIFIER = { enabled: true, amplitude: 1, frequency: 1, phaseFrames: 0, seed: 0 }

export const readMotionModifier: Reader<MotionModifier> = (value) => {
  const modifier = recordOf<MotionModifier>(
    {
      version: choiceOf(2),
      id: readText,
      type: readText,
      enabled: readFlag,
      amplitude: numberWithin(0, 2),
      frequency: numberWithin(0.01, 60),
      phaseFrames: numberWithin(0, Number.POSITIVE_INFINITY),
      seed: wholeWithin(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY),
      channelGains: recordByKey(numberWithin(0, 2)),
      source: normalizePresetSource,
    },
    ['id', 'type'],
  )(value)
  // The order of the spreads matters: defaults first, then what was read, so a stored amplitude of
  // 0.5 beats the standard 1. Channel gains force version 2 even where the record names none.
  return (
    modifier && {
      ...STANDARD_MODIFIER,
      ...modifier,
      ...(modifier.channelGains && { version: 2 }),
    }
  )
}
