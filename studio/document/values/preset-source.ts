/*
 * Reads the marks that record which preset was applied, and with what options, from data of
 * unknown shape. The readers for the caret and the options are built field by field, and
 * `normalizeKeySource` falls back on `normalizePresetSource` for marks without a kind of their
 * own.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { KeySource, PresetApplyOptions, PresetSource, TextCaretSettings } from '../records'
import { choiceOf, listOf, numberWithin, type Reader, readNumber, readText, recordOf } from './field-readers'

const MAX_UNIT_FRAMES = 10_000

/** The look of a typing caret, as much of it as is set. */
export const readCaretLook = recordOf<Partial<Omit<TextCaretSettings, 'source'>>>({
  style: choiceOf('bar', 'block', 'underscore'),
  widthEm: numberWithin(0.01, 1),
  color: textUpTo(64),
  blinkSeconds: numberWithin(0.1, 10),
  holdSeconds: numberWithin(0, 600),
})

const readApplyOptions = recordOf<PresetApplyOptions>({
  atFrame: readNumber,
  durationFrames: readNumber,
  staggerFrames: readNumber,
  intensity: readNumber,
  basedOn: choiceOf('characters', 'characters-excluding-spaces', 'words', 'lines'),
  order: choiceOf('forward', 'backward', 'center', 'edges', 'random'),
  unitFrames: listOf(readNumber, MAX_UNIT_FRAMES),
  wordsFrom: textUpTo(160),
  seed: readNumber,
  caret: readCaretLook,
})

/** The mark of a preset's application; undefined when it names none. */
export function normalizePresetSource(value: unknown): PresetSource | undefined {
  if (!isRecord(value)) return undefined
  const { applicationId, presetId, library, options } = value
  if (typeof applicationId !== 'string' || !applicationId || typeof presetId !== 'string' || !presetId) {
    return undefined
  }
  // An unknown library is left out without losing the mark. Options that are a record stay
  // present, if only as an empty one.
  return {
    applicationId,
    presetId,
    ...((library === 'text' || library === 'motion') && { library }),
    ...(isRecord(options) && { options: readApplyOptions(options) ?? {} }),
  }
}

/** What wrote a key; marks of another kind stay as they are. */
export function normalizeKeySource(value: unknown): KeySource | undefined {
  // The kind is tested first, so a mark with a string there passes through unchecked, even if it
  // has preset ids.
  const isOther = isRecord(value) && typeof value.kind === 'string'
  return isOther ? (value as unknown as KeySource) : normalizePresetSource(value)
}

/**
 * Text that is too long is cut, not refused.
 */
function textUpTo(length: number): Reader<string> {
  return (value) => readText(value)?.slice(0, length)
}
