import { isRecord } from '@quobrix/agent-core/plain-data'
import {
  choiceOf,
  type Found,
  listOf,
  numberWithin,
  type Reader,
  readNumber,
  readText,
  recordOf,
  textUpTo,
  withDefault,
} from '../values/field-readers'

const MAX_UNIT_FRAMES = 10_000

export const readTextUnit = choiceOf('characters', 'characters-excluding-spaces', 'words', 'lines')
export const readUnitOrder = choiceOf('forward', 'backward', 'center', 'edges', 'random')

export type TextUnit = Found<typeof readTextUnit>
export type UnitOrder = Found<typeof readUnitOrder>

const CARET = {
  style: choiceOf('bar', 'block', 'underscore'),
  widthEm: numberWithin(0.01, 1),
  color: textUpTo(64),
  blinkSeconds: numberWithin(0.1, 10),
  holdSeconds: numberWithin(0, 600),
}

const readApplyOptions = recordOf({
  atFrame: readNumber,
  durationFrames: readNumber,
  staggerFrames: readNumber,
  intensity: readNumber,
  basedOn: readTextUnit,
  order: readUnitOrder,
  /** The clip frame at which each unit is reached. */
  unitFrames: listOf(readNumber, MAX_UNIT_FRAMES),
  /** A caption item whose words time the text. */
  wordsFrom: textUpTo(160),
  seed: readNumber,
  caret: recordOf(CARET),
})

export interface PresetApplyOptions extends Found<typeof readApplyOptions> {}

/** Marks everything that one application of a preset wrote. */
export const normalizePresetSource = recordOf(
  {
    applicationId: readText,
    presetId: readText,
    /** `motion` when absent. */
    library: choiceOf('text', 'motion'),
    options: (value) => (isRecord(value) ? (readApplyOptions(value) ?? {}) : undefined),
  },
  ['applicationId', 'presetId'],
)

export interface PresetSource extends Found<typeof normalizePresetSource> {}

export type KeySource = PresetSource | { kind: 'group-state' }

/** What wrote a key; marks of another kind stay as they are. */
export const normalizeKeySource: Reader<KeySource> = (value) =>
  isRecord(value) && typeof value.kind === 'string' ? (value as KeySource) : normalizePresetSource(value)

/** The typing caret. */
export const normalizeTextCaret = recordOf({
  ...CARET,
  style: withDefault(CARET.style, 'bar'),
  widthEm: withDefault(CARET.widthEm, 0.08),
  blinkSeconds: withDefault(CARET.blinkSeconds, 1),
  holdSeconds: withDefault(CARET.holdSeconds, 2),
  source: normalizePresetSource,
})

export interface TextCaretSettings extends Found<typeof normalizeTextCaret> {}
