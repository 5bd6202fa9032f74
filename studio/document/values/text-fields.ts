/*
 * Brings the stored fields of a text item within their limits when it is loaded.
 * `normalizeTextFields` builds one patch from a normalizer per field and applies it to the item,
 * so fields the patch does not name pass through as they are. Undefined in a patch removes a
 * field. Items, spans and text changes share `stylePatch` for their style, and text changes are
 * cut down to the keys of a text state before they are put in order.
 */
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { patchRecord } from '../core/patch-record'
import type {
  FractionPair,
  PathVertex,
  SpanStyle,
  TextCaretSettings,
  TextChange,
  TextCounter,
  TextItem,
  TextMotionSlot,
  TextPath,
  TextShadow,
  TextSpan,
  TextStroke,
  TextStyleFields,
} from '../records'
import { numberWithin, type Reader, readFlag, readNumber, readText, recordOf } from './field-readers'
import { normalizePresetSource, readCaretLook } from './preset-source'
import { isNumber, knownChoice, numberOr, oneOf, textOr } from './stored-fields'
import { normalizeTextAnimators } from './text-animator-fields'
import { MAX_TEXT_CHANGES, textStateOf } from './text-changes'

/**
 * Counted in UTF-16 units, as `slice` does.
 */
const MAX_TEXT_LENGTH = 20_000
const MAX_PATH_VERTICES = 256
const MAX_COUNTER_VALUE = 1e15
const MAX_AFFIX_LENGTH = 40

/**
 * Used field by field wherever the stored caret has no usable look of its own.
 */
const USUAL_CARET: TextCaretSettings = { style: 'bar', widthEm: 0.08, blinkSeconds: 1, holdSeconds: 2 }

/** The choices of the style fields that have a fixed set. */
const CHOICES: Partial<Record<keyof TextStyleFields, readonly unknown[]>> = {
  fontWeight: ['normal', 'medium', 'semibold', 'bold'],
  fontStyle: ['normal', 'italic'],
  caps: ['normal', 'all-caps', 'small-caps'],
  textAlign: ['left', 'center', 'right', 'justify'],
  verticalAlign: ['top', 'middle', 'bottom'],
  textDirection: ['ltr', 'rtl'],
  textFit: ['grow', 'shrink', 'fixed'],
  textWrap: ['wrap', 'balance'],
  textOverflow: ['ellipsis', 'clip'],
  writingMode: ['horizontal-tb', 'vertical-rl', 'vertical-lr'],
  textOrientation: ['mixed', 'upright', 'sideways'],
  textCombineUpright: [2, 3, 4],
}

/**
 * Their limits come from the property catalogue, not from this list.
 */
const NUMBERS = [
  'fontSize',
  'lineHeight',
  'letterSpacing',
  'paragraphSpacing',
  'textIndent',
  'textPadding',
  'backgroundRadius',
  'minFontSize',
  'maxLines',
] as const satisfies readonly (keyof TextStyleFields)[]

const readLength = numberWithin(0, Number.MAX_VALUE)

export const readTextShadow = recordOf<TextShadow>(
  { offsetX: readNumber, offsetY: readNumber, blur: readLength, color: readText },
  ['offsetX', 'offsetY', 'blur', 'color'],
)

export const readTextStroke = recordOf<TextStroke>({ width: readLength, color: readText }, ['width', 'color'])

/** The style fields without choices or limits. */
const PLAIN: { [Field in keyof TextStyleFields]?: Reader<unknown> } = {
  fontFamily: readText,
  color: readText,
  backgroundColor: readText,
  underline: readFlag,
  strikethrough: readFlag,
  textShadow: readTextShadow,
  stroke: readTextStroke,
}

/** The looks of a text that moves, by the slot that takes them. */
export const TEXT_MOTION_PRESETS = {
  in: ['typewriter', 'fade-up', 'rise', 'cascade', 'pop', 'blur-in', 'slide-mask', 'wave-in'],
  loop: ['pulse', 'wave', 'shimmer', 'swing'],
  out: ['fade-down', 'sink', 'pop-out', 'blur-out', 'typewriter-erase'],
} as const

/** The text as a load leaves it: all within its limits, bad entries gone. */
export function normalizeTextFields(item: TextItem): TextItem {
  // Words and spans are named apart from the style because `stylePatch` does not cover them. A
  // text that is no string becomes an empty one, so the item keeps its required field.
  return patchRecord<TextItem>(item, {
    ...stylePatch(item),
    text: textOf(item.text),
    textSpans: normalizeSpans(item.textSpans),
    spanLayout: knownChoice(['inline', 'stack'], item.spanLayout),
    textPath: normalizeTextPath(item.textPath),
    textCounter: item.textCounter && normalizeTextCounter(item.textCounter),
    textCaret: normalizeTextCaret(item.textCaret),
    textMotion: normalizeTextMotion(item.textMotion),
    textAnimators: normalizeTextAnimators(item.textAnimators),
    textChanges: normalizeTextChanges(item.textChanges),
  })
}

/** The number that stands for the words, without fields at their default. */
export function normalizeTextCounter(value: unknown): TextCounter | undefined {
  if (!isRecord(value)) return undefined
  const { grouping, numberStyle, tabularDigits } = value
  // Missing and 0 mean the same, so 0 is not stored.
  const number = numberOr(value.value, 0, [-MAX_COUNTER_VALUE, MAX_COUNTER_VALUE])
  // Clamped, then rounded: 9 gives 6, and 0.4 gives 0 and is left out.
  const decimals = Math.round(numberOr(value.decimals, 0, [0, 6]))
  const prefix = textOr(value.prefix, '').slice(0, MAX_AFFIX_LENGTH)
  const suffix = textOr(value.suffix, '').slice(0, MAX_AFFIX_LENGTH)
  const style = knownChoice(['de', 'fr', 'ch', 'in', 'ar', 'fa'], numberStyle)
  // Grouping and tabular digits are on by default, so only false is written. A value of 1250 with
  // 2.4 decimals and grouping true comes out as value 1250 and decimals 2 alone.
  return {
    ...(number !== 0 && { value: number }),
    ...(decimals > 0 && { decimals }),
    ...(grouping === false && { grouping }),
    ...(prefix && { prefix }),
    ...(suffix && { suffix }),
    ...(style && { numberStyle: style }),
    ...(tabularDigits === false && { tabularDigits }),
  }
}

/** The typing caret; undefined for a value that is no record. */
export function normalizeTextCaret(value: unknown): TextCaretSettings | undefined {
  if (!isRecord(value)) return undefined
  const source = normalizePresetSource(value.source)
  // The order matters: the stored look must follow the usual values to win over them.
  return { ...USUAL_CARET, ...readCaretLook(value), ...(source && { source }) }
}

export function normalizeTextMotionSlot(
  value: unknown,
  presetIds: readonly string[],
): TextMotionSlot | undefined {
  // The list belongs to one slot, so 'pop' is accepted for `in` but not for `loop`. An unknown
  // preset drops the whole slot, as there is no default look.
  if (!isRecord(value) || !presetIds.includes(String(value.presetId))) return undefined
  const offsetFrames = numberOr(value.offsetFrames, 0)
  const unit = knownChoice(['character', 'word', 'line', 'whole-clip'], value.unit)
  // 'ease-out' is missing from the easing choices because it is also the fallback, so a stored
  // 'ease-out' gives the same result. A duration of 0 becomes 1 frame and a missing one 15; an
  // offset of 0 or less is left out.
  return {
    presetId: String(value.presetId),
    durationFrames: numberOr(value.durationFrames, 15, [1, Number.POSITIVE_INFINITY]),
    ...(offsetFrames > 0 && { offsetFrames }),
    staggerFrames: numberOr(value.staggerFrames, 0, [0, Number.POSITIVE_INFINITY]),
    intensity: numberOr(value.intensity, 1, [0, 2]),
    order: oneOf(['forward', 'backward', 'center', 'random'], value.order),
    easing: knownChoice(['linear', 'ease-in', 'ease-in-out', 'overshoot'], value.easing) ?? 'ease-out',
    seed: Math.round(numberOr(value.seed, 0, [0, 2_147_483_647])),
    ...(unit && { unit }),
  }
}

/** Undefined for a path without length. */
export function normalizeTextPath(value: unknown): TextPath | undefined {
  if (!isRecord(value)) return undefined
  const shape = knownChoice(['arc', 'circle', 'wave', 'custom'], value.shape)
  if (!shape) return undefined
  // Bend is kept for arcs and waves only, and a missing one stays missing rather than becoming 0.
  const path: TextPath = {
    shape,
    ...((shape === 'arc' || shape === 'wave') &&
      isNumber(value.bend) && { bend: numberOr(value.bend, 0, [-100, 100]) }),
    ...(value.reversed === true && { reversed: true }),
    ...(value.upright === true && { upright: true }),
  }
  if (shape !== 'custom') return path
  // The cut comes before the check, so unusable vertices count towards the limit.
  const vertices = Array.isArray(value.vertices)
    ? value.vertices.slice(0, MAX_PATH_VERTICES).flatMap((vertex: unknown) => normalizeVertex(vertex) ?? [])
    : []
  // Only distinct positions count, so repeated points cannot stand in for length. The points 0,0
  // then 1,0 then 0,0 are two places: enough for an open path, too few for a closed one.
  const places = new Set(vertices.map((vertex) => vertex.position.join()))
  if (places.size < (value.closed === true ? 3 : 2)) return undefined
  return { ...path, vertices, ...(value.closed === true && { closed: true }) }
}

function normalizeTextMotion(value: unknown): TextItem['textMotion'] {
  if (!isRecord(value)) return undefined
  // Each slot is checked against its own presets, and one bad slot does not affect the others.
  const slots = (['in', 'loop', 'out'] as const).flatMap((slot) => {
    const motion = normalizeTextMotionSlot(value[slot], TEXT_MOTION_PRESETS[slot])
    return motion ? [[slot, motion]] : []
  })
  return slots.length > 0 ? Object.fromEntries(slots) : undefined
}

function normalizeTextChanges(value: unknown): TextChange[] | undefined {
  if (!Array.isArray(value)) return undefined
  const changes = value.flatMap((entry: unknown): TextChange[] => {
    // Nothing is made up here: a change without an id, a finite frame or a string for its words is
    // dropped, whereas the item itself falls back to empty words.
    if (!isRecord(entry) || typeof entry.id !== 'string' || !isNumber(entry.frame)) return []
    if (typeof entry.text !== 'string') return []
    const source = normalizePresetSource(entry.source)
    const style = entry as TextStyleFields
    // Later spreads win, so undefined from `stylePatch` covers a bad stored value and
    // `textStateOf` then removes the key. It also drops whatever is no text state, which is why
    // id, frame and source are added again below.
    const state = textStateOf({
      ...style,
      ...stylePatch(style),
      text: textOf(entry.text),
      textSpans: normalizeSpans(entry.textSpans),
      spanLayout: knownChoice(['inline', 'stack'], entry.spanLayout),
    })
    // Negative frames move to 0, and fractions go to the nearest whole frame.
    const frame = Math.max(0, Math.round(entry.frame))
    return [{ ...state, id: entry.id, frame, ...(source && { source }) }]
  })
  // Sorting has to come before the cut so that the earliest changes survive. `shownTextChange`
  // takes the last change at or before a frame and relies on this ascending order.
  const inOrder = changes.sort((a, b) => a.frame - b.frame).slice(0, MAX_TEXT_CHANGES)
  return inOrder.length > 0 ? inOrder : undefined
}

function normalizeSpans(value: unknown): TextSpan[] | undefined {
  if (!Array.isArray(value)) return undefined
  // An entry without a string for its text is dropped; the others keep fields that `stylePatch`
  // does not name. An empty result becomes undefined, which removes the field.
  const spans = value.flatMap((entry: unknown): TextSpan[] =>
    isRecord(entry) && typeof entry.text === 'string'
      ? [patchRecord<TextSpan>(entry as unknown as TextSpan, stylePatch(entry as SpanStyle))]
      : [],
  )
  return spans.length > 0 ? spans : undefined
}

/** The style fields within their limits; undefined drops what cannot be used. */
function stylePatch(style: TextStyleFields): Partial<TextStyleFields> {
  // A key absent from the patch leaves the stored value alone, a key set to undefined removes it,
  // and a number replaces it with its clamped value.
  const patch: Record<string, unknown> = {}
  for (const [field, choices] of Object.entries(CHOICES)) {
    const value = style[field as keyof TextStyleFields]
    if (value !== undefined && !choices.includes(value)) patch[field] = undefined
  }
  for (const [field, read] of Object.entries(PLAIN)) {
    const value = style[field as keyof TextStyleFields]
    if (value !== undefined && read(value) === undefined) patch[field] = undefined
  }
  for (const field of NUMBERS) {
    const value: unknown = style[field]
    if (value === undefined) continue
    // A number stored as text is removed, not converted. Without limits in the catalogue, the
    // default range of `numberOr` leaves any finite number as it is.
    patch[field] = isNumber(value) ? numberOr(value, 0, propertyDefinition(field)?.limits) : undefined
  }
  // Features take whole numbers only, axes take fractions too.
  if (style.fontFeatures) patch.fontFeatures = tagValues(style.fontFeatures, [0, 99], true)
  if (style.fontAxes) patch.fontAxes = tagValues(style.fontAxes, [-100_000, 100_000], false)
  return patch
}

/** Values by OpenType tag; those beyond their range are no values of that font. */
function tagValues(
  record: unknown,
  [low, high]: readonly [number, number],
  isWhole: boolean,
): Record<string, number> | undefined {
  if (!isRecord(record)) return undefined
  // Values out of range are dropped here, not clamped as the style numbers are. As a feature,
  // 'liga' with 1 stays, while 1.5 or a tag of three letters goes.
  const entries = Object.entries(record).filter(
    ([tag, value]) =>
      /^[A-Za-z0-9]{4}$/.test(tag) &&
      isNumber(value) &&
      value >= low &&
      value <= high &&
      (!isWhole || Number.isInteger(value)),
  )
  return entries.length > 0 ? (Object.fromEntries(entries) as Record<string, number>) : undefined
}

function normalizeVertex(value: unknown): PathVertex | undefined {
  if (!isRecord(value) || !isFractionPair(value.position)) return undefined
  const tangentMode = knownChoice(['corner', 'smooth', 'continuous', 'broken'], value.tangentMode)
  // A vertex needs a usable position, but a bad handle only falls back to zero, which means no
  // bend on that side.
  return {
    position: value.position,
    inHandle: isFractionPair(value.inHandle) ? value.inHandle : [0, 0],
    outHandle: isFractionPair(value.outHandle) ? value.outHandle : [0, 0],
    ...(tangentMode && { tangentMode }),
  }
}

function isFractionPair(value: unknown): value is FractionPair {
  // Infinity and NaN fail `isNumber`, so they cannot reach the path.
  return Array.isArray(value) && value.length === 2 && value.every(isNumber)
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.slice(0, MAX_TEXT_LENGTH) : ''
}
