import { FONT_STYLES, FONT_WEIGHTS, TEXT_CAPS } from '@quobrix/agent-core/catalogue/discrete-properties'
import { isRecord } from '@quobrix/agent-core/plain-data'
import {
  choiceOf,
  type Found,
  listOf,
  numberWithin,
  type Reader,
  type RecordOf,
  readFlag,
  readNumber,
  readText,
  readTrue,
  recordOf,
  textUpTo,
  wholeWithin,
  withDefault,
} from '../values/field-readers'
import { numbersOfProperties } from '../values/property-readers'
import { isNumber } from '../values/stored-fields'
import { readVertex } from './placement'
import { normalizePresetSource, normalizeTextCaret } from './presets'
import { normalizeTextAnimators } from './text-animators'

const MAX_TEXT_LENGTH = 20_000
const MAX_PATH_VERTICES = 256
const MAX_COUNTER_VALUE = 1e15
const MAX_AFFIX_LENGTH = 40
export const MAX_TEXT_CHANGES = 200

const readLength = numberWithin(0, Number.MAX_VALUE)
const readWords: Reader<string> = (value) =>
  typeof value === 'string' ? value.slice(0, MAX_TEXT_LENGTH) : undefined

export const readTextShadow = recordOf(
  { offsetX: readNumber, offsetY: readNumber, blur: readLength, color: readText },
  ['offsetX', 'offsetY', 'blur', 'color'],
)

export interface TextShadow extends Found<typeof readTextShadow> {}

export const readTextStroke = recordOf({ width: readLength, color: readText }, ['width', 'color'])

export interface TextStroke extends Found<typeof readTextStroke> {}

export const readFontWeight = choiceOf(...FONT_WEIGHTS)

export type FontWeightName = Found<typeof readFontWeight>

/** What a range of letters may have of its own; px. */
const SPAN_STYLE = {
  fontFamily: readText,
  fontWeight: readFontWeight,
  fontStyle: choiceOf(...FONT_STYLES),
  underline: readFlag,
  strikethrough: readFlag,
  caps: choiceOf(...TEXT_CAPS),
  color: readText,
  letterSpacing: readNumber,
  ...numbersOfProperties('fontSize'),
  /** By tag of four letters: 1 on, 0 off, from 2 an alternate. */
  fontFeatures: tagValues((value) => Number.isInteger(value) && value >= 0 && value <= 99),
  fontAxes: tagValues((value) => Math.abs(value) <= 100_000),
}

export interface SpanStyle extends RecordOf<typeof SPAN_STYLE> {}

export const TEXT_STYLE = {
  ...SPAN_STYLE,
  backgroundColor: readText,
  textAlign: choiceOf('left', 'center', 'right', 'justify'),
  verticalAlign: choiceOf('top', 'middle', 'bottom'),
  ...numbersOfProperties('lineHeight', 'textPadding', 'backgroundRadius', 'paragraphSpacing', 'textIndent'),
  textShadow: readTextShadow,
  stroke: readTextStroke,
  /** Absent: the first letter with a direction decides. */
  textDirection: choiceOf('ltr', 'rtl'),
  /** Of words with capitals or Chinese letters of their own. Absent: the letters tell. */
  textLanguage: choiceOf('tr', 'ja', 'ko'),
  textFit: choiceOf('grow', 'shrink', 'fixed'),
  textWrap: choiceOf('wrap', 'balance'),
  minFontSize: readNumber,
  maxLines: readNumber,
  textOverflow: choiceOf('ellipsis', 'clip'),
  writingMode: choiceOf('horizontal-tb', 'vertical-rl', 'vertical-lr'),
  textOrientation: choiceOf('mixed', 'upright', 'sideways'),
  /** Runs of up to so many digits share one upright cell in columns. */
  textCombineUpright: choiceOf(2, 3, 4),
}

const readSpan = recordOf({ text: readWords, ...SPAN_STYLE }, ['text'])

export interface TextSpan extends Found<typeof readSpan> {}

/** The words, spans and style of a text without its place; words and spans go together. */
export const TEXT_STATE = {
  text: readWords,
  textSpans: listOf(readSpan),
  spanLayout: choiceOf('inline', 'stack'),
  ...TEXT_STYLE,
}

export interface TextState extends RecordOf<typeof TEXT_STATE, 'text'> {}

/** Other words from a frame of the clip on. */
const readTextChange = recordOf(
  {
    id: readText,
    frame: wholeWithin(0, Number.POSITIVE_INFINITY),
    ...TEXT_STATE,
    source: normalizePresetSource,
  },
  ['id', 'frame', 'text'],
)

export interface TextChange extends Found<typeof readTextChange> {}

const readPathFields = recordOf(
  {
    shape: choiceOf('arc', 'circle', 'wave', 'custom'),
    bend: numberWithin(-100, 100),
    vertices: listOf(readVertex, MAX_PATH_VERTICES),
    closed: readTrue,
    reversed: readTrue,
    upright: readTrue,
  },
  ['shape'],
)

export interface TextPath extends Found<typeof readPathFields> {}

/** Undefined for a path without length. */
export const normalizeTextPath: Reader<TextPath> = (value) => {
  const path = readPathFields(value)
  if (!path) return undefined
  const { bend, vertices = [], closed, ...turned } = path
  if (path.shape === 'custom') {
    const places = new Set(vertices.map((vertex) => vertex.position.join()))
    return places.size < (closed ? 3 : 2) ? undefined : { ...turned, vertices, ...(closed && { closed }) }
  }
  return path.shape === 'circle' || bend === undefined ? turned : { ...turned, bend }
}

const readSwitchedOff = choiceOf(false)

const readCounter = recordOf({
  value: unless(0, numberWithin(-MAX_COUNTER_VALUE, MAX_COUNTER_VALUE)),
  decimals: unless(0, wholeWithin(0, 6)),
  grouping: readSwitchedOff,
  prefix: textUpTo(MAX_AFFIX_LENGTH),
  suffix: textUpTo(MAX_AFFIX_LENGTH),
  numberStyle: choiceOf('de', 'fr', 'ch', 'in', 'ar', 'fa'),
  tabularDigits: readSwitchedOff,
})

/** A number in place of the words; fields at their default are left out. */
export interface TextCounter extends Found<typeof readCounter> {}

export const normalizeTextCounter: Reader<TextCounter> = (value) =>
  isRecord(value) ? (readCounter(value) ?? {}) : undefined

/** The looks of a text that moves, by the slot that takes them. */
export const TEXT_MOTION_PRESETS = {
  in: ['typewriter', 'fade-up', 'rise', 'cascade', 'pop', 'blur-in', 'slide-mask', 'wave-in'],
  loop: ['pulse', 'wave', 'shimmer', 'swing'],
  out: ['fade-down', 'sink', 'pop-out', 'blur-out', 'typewriter-erase'],
} as const

const readFrames = (value: unknown) => (isNumber(value) && value > 0 ? value : undefined)

const MOTION_SLOT = {
  durationFrames: withDefault(numberWithin(1, Number.POSITIVE_INFINITY), 15),
  /** Of a loop without an entrance: the age of the text at which it began. */
  offsetFrames: readFrames,
  /** What a cut in the middle of the look left to other pieces, before this one and behind it. */
  beforeFrames: readFrames,
  behindFrames: readFrames,
  staggerFrames: withDefault(numberWithin(0, Number.POSITIVE_INFINITY), 0),
  intensity: withDefault(numberWithin(0, 2), 1),
  order: withDefault(choiceOf('forward', 'backward', 'center', 'random'), 'forward'),
  easing: withDefault(
    choiceOf<string>('linear', 'ease-in', 'ease-out', 'ease-in-out', 'overshoot'),
    'ease-out',
  ),
  seed: withDefault(wholeWithin(0, 2_147_483_647), 0),
  unit: choiceOf('character', 'word', 'line', 'whole-clip'),
}

const motionSlot = (presetIds: readonly string[]) =>
  recordOf({ presetId: choiceOf(...presetIds), ...MOTION_SLOT }, ['presetId'])

export interface TextMotionSlot extends Found<ReturnType<typeof motionSlot>> {}

export function normalizeTextMotionSlot(
  value: unknown,
  presetIds: readonly string[],
): TextMotionSlot | undefined {
  return motionSlot(presetIds)(value)
}

/** The fields that only texts have. */
export const TEXT_FIELDS = {
  ...TEXT_STATE,
  textPath: normalizeTextPath,
  /** Percent. */
  textPathOffset: readNumber,
  textCounter: normalizeTextCounter,
  textCaret: normalizeTextCaret,
  textMotion: recordOf({
    in: motionSlot(TEXT_MOTION_PRESETS.in),
    loop: motionSlot(TEXT_MOTION_PRESETS.loop),
    out: motionSlot(TEXT_MOTION_PRESETS.out),
  }),
  textAnimators: normalizeTextAnimators,
  textPerspective: readNumber,
  textChanges: (value: unknown) =>
    listOf(readTextChange)(value)
      ?.sort((a, b) => a.frame - b.frame)
      .slice(0, MAX_TEXT_CHANGES),
  textStylePresetId: readText,
  textStyleScale: readNumber,
  captionSource: recordOf({ type: choiceOf('transcript'), clipId: readText }, ['type', 'clipId']),
  textRole: choiceOf('caption'),
}

/** Values by OpenType tag; those beyond their range are no values of that font. */
function tagValues(isUsable: (value: number) => boolean): Reader<Record<string, number>> {
  return (value) => {
    const entries = Object.entries(isRecord(value) ? value : {}).filter(
      (entry): entry is [string, number] =>
        /^[A-Za-z0-9]{4}$/.test(entry[0]) && isNumber(entry[1]) && isUsable(entry[1]),
    )
    return entries.length > 0 ? Object.fromEntries(entries) : undefined
  }
}

function unless<T>(usual: T, read: Reader<T>): Reader<T> {
  return (value) => {
    const content = read(value)
    return content === usual ? undefined : content
  }
}
