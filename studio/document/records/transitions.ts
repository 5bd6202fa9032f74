/*
 * Reads a stored transition out of an untyped value, with one reader for each field, and takes the
 * `Transition` type from that same reader, so a change to the field table changes both. Several
 * fields carry a default; the two clip ids are named as the ones the record cannot do without.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { newId } from '@/base/ids'
import {
  choiceOf,
  type Found,
  numberWithin,
  readAnyText,
  readText,
  recordByKey,
  recordOf,
  wholeWithin,
  withDefault,
} from '../values/field-readers'
import { isNumber } from '../values/stored-fields'
import { normalizeEasingConfig } from './animation'
import { readEffectValues } from './effects'

/**
 * A colour needs all six digits: `#FFaa00` passes, `#fa0` does not.
 */
const readSettings = recordByKey((value) =>
  isNumber(value) || (typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)) ? value : undefined,
)

/**
 * A record without a usable id gets a new one at every reading. `properties` is an empty object
 * when a record yields no settings, but undefined when the value is no record.
 */
export const TRANSITION_FIELDS = {
  id: (value: unknown) => readText(value) ?? newId(),
  leftClipId: readAnyText,
  rightClipId: readAnyText,
  trackId: withDefault(readAnyText, ''),
  durationInFrames: withDefault(wholeWithin(1, Number.POSITIVE_INFINITY), 1),
  /** The share of its frames that lies before the cut. */
  alignment: withDefault(numberWithin(0, 1), 0.5),
  type: withDefault(choiceOf('crossfade'), 'crossfade'),
  /** An id of the catalogue, `shader` or `composition`. */
  presentation: withDefault(readText, 'dissolve'),
  direction: readText,
  timing: withDefault(choiceOf('linear', 'ease-in', 'ease-out', 'ease-in-out'), 'linear'),
  /** Takes the place of `timing`. */
  easing: normalizeEasingConfig,
  /** Numbers and `#rrggbb` texts. */
  properties: (value: unknown) => (isRecord(value) ? (readSettings(value) ?? {}) : undefined),
  shaderId: readText,
  shaderValues: readEffectValues,
  compositionId: readText,
  presetId: readText,
  presetName: readText,
}

export const readTransition = recordOf(TRANSITION_FIELDS, ['leftClipId', 'rightClipId'])

export interface Transition extends Found<typeof readTransition> {}
