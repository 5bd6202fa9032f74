/*
 * Reads the animators of a text from stored data and fills in what their selectors leave open. The
 * list first passes through `named`, which gives entries their missing ids and names, and then
 * through the reader of a single animator; the selectors inside take the same two steps. That
 * order matters, because the readers require those texts and would otherwise drop the entry. An
 * animator without one usable selector is dropped, and a list without one usable animator becomes
 * undefined.
 */
import {
  MAX_EXPRESSION_LENGTH,
  type NumberLimits,
  SELECTOR_LIMITS,
} from '@quobrix/agent-core/catalogue/setting-limits'
import { isRecord } from '@quobrix/agent-core/plain-data'
import {
  choiceOf,
  eitherOf,
  type Found,
  listOf,
  numbersOf,
  numberWithin,
  type Reader,
  readAnyText,
  readFlag,
  readNumber,
  readText,
  recordOf,
  textUpTo,
  wholeWithin,
  withDefault,
} from '../values/field-readers'
import { isNumber, textOr } from '../values/stored-fields'
import { normalizeEasingConfig, readEasing } from './animation'
import { normalizePresetSource, readTextUnit, readUnitOrder } from './presets'

/**
 * Needs two numbers: a `scale` of `[1]` is left out, not completed.
 */
const readPair = numbersOf<[number, number]>(2)
/**
 * Moves a number to the nearest limit instead of refusing it, so an opacity of 7 becomes 1.
 */
const readShare = numberWithin(0, 1)
const readPositive = numberWithin(0, Number.POSITIVE_INFINITY)
const readSeed = wholeWithin(0, 2_147_483_647)

/**
 * Every property is optional and judged alone: a bad `scale` leaves a good `position` standing. An
 * absent property stays absent and gets no default here.
 */
const readProperties = recordOf({
  position: readPair,
  positionZ: readNumber,
  /** Percent. */
  scale: readPair,
  rotation: readNumber,
  rotationX: readNumber,
  rotationY: readNumber,
  skew: readNumber,
  skewAxis: readNumber,
  opacity: readShare,
  fillColor: readAnyText,
  fillAlpha: readShare,
  strokeColor: readAnyText,
  strokeAlpha: readShare,
  strokeWidth: readPositive,
  tracking: readNumber,
  blur: readPositive,
  anchorPoint: readPair,
  anchorPointZ: readNumber,
  frontColor: readAnyText,
  bevelColor: readAnyText,
  sideColor: readAnyText,
})

export interface TextAnimatorProperties extends Found<typeof readProperties> {}

/**
 * Shared by all four kinds of selector. The id has no default here, since it depends on the place
 * in the list, which `named` knows.
 */
const SELECTOR = {
  id: readText,
  mode: withDefault(choiceOf('add', 'subtract', 'intersect', 'min', 'max', 'difference'), 'add'),
  basedOn: withDefault(readTextUnit, 'characters'),
}

/**
 * The fallback stands in for a value that is absent or no number; a number beyond the limits is
 * clamped instead.
 */
const within = (limits: NumberLimits, fallback: number) => withDefault(numberWithin(...limits), fallback)

/**
 * Each variant accepts a single `type`, so no more than one can match, and an unknown type matches
 * none. With the id supplied, `{ type: 'stagger' }` is enough: it lasts 1 frame per default,
 * starts at frame 0 and runs forward with direction `out`. Optional fields without a default, such
 * as `anchor`, stay absent when unusable.
 */
const readSelector = eitherOf(
  recordOf(
    {
      type: choiceOf('range'),
      ...SELECTOR,
      units: withDefault(choiceOf('percentage', 'index'), 'percentage'),
      start: withDefault(readNumber, 0),
      end: withDefault(readNumber, 100),
      offset: withDefault(numberWithin(-100_000, 100_000), 0),
      amount: within(SELECTOR_LIMITS.amount, 100),
      shape: withDefault(choiceOf('square', 'ramp-up', 'ramp-down', 'triangle', 'round', 'smooth'), 'square'),
      smoothness: within(SELECTOR_LIMITS.smoothness, 100),
      easeHigh: within(SELECTOR_LIMITS.easeHigh, 0),
      easeLow: within(SELECTOR_LIMITS.easeLow, 0),
      randomizeOrder: readFlag,
      randomSeed: readSeed,
    },
    ['type', 'id'],
  ),
  recordOf(
    {
      type: choiceOf('stagger'),
      ...SELECTOR,
      delayFrames: withDefault(readPositive, 0),
      durationFrames: withDefault(numberWithin(0.0001, Number.POSITIVE_INFINITY), 1),
      startFrame: withDefault(readNumber, 0),
      easing: readEasing,
      easingConfig: normalizeEasingConfig,
      order: withDefault(readUnitOrder, 'forward'),
      direction: withDefault(choiceOf('in', 'out'), 'out'),
      randomSeed: readSeed,
      /** `startFrame` counts back from the layer's end. */
      anchor: choiceOf('end'),
      /** The share of the layer's length that the walk must not exceed. */
      fitWithin: (value) => (isNumber(value) && value > 0 ? Math.min(1, value) : undefined),
      /** What a cut in the middle of the walk left to other pieces, before this one and behind it. */
      beforeFrames: readPositive,
      behindFrames: readPositive,
    },
    ['type', 'id'],
  ),
  recordOf(
    {
      type: choiceOf('wiggly'),
      ...SELECTOR,
      maxAmount: within(SELECTOR_LIMITS.maxAmount, 100),
      minAmount: within(SELECTOR_LIMITS.minAmount, -100),
      wigglesPerSecond: within(SELECTOR_LIMITS.wigglesPerSecond, 2),
      correlation: within(SELECTOR_LIMITS.correlation, 50),
      temporalPhase: within(SELECTOR_LIMITS.temporalPhase, 0),
      spatialPhase: within(SELECTOR_LIMITS.spatialPhase, 0),
      lockDimensions: withDefault(readFlag, false),
      randomSeed: withDefault(readSeed, 0),
    },
    ['type', 'id'],
  ),
  recordOf(
    {
      type: choiceOf('expression'),
      ...SELECTOR,
      /** A script that answers −100 to 100 for each unit. */
      amount: withDefault(textUpTo(MAX_EXPRESSION_LENGTH), '0'),
    },
    ['type', 'id'],
  ),
)

export type TextSelector = Found<typeof readSelector>

const readAnimator = recordOf(
  {
    id: readText,
    name: readText,
    enabled: withDefault(readFlag, true),
    properties: withDefault(readProperties, {}),
    // Ids are given before unusable selectors are removed. If the first of two is dropped, the
    // survivor is still `selector-2`, so the number tells the stored place, not the index in the
    // result.
    selectors: (value) => listOf(readSelector)(named(value, (place) => ({ id: `selector-${place}` }))),
    source: normalizePresetSource,
  },
  ['id', 'name', 'selectors'],
)

export interface TextAnimator extends Found<typeof readAnimator> {}

/** Undefined when no animator can be used. */
export const normalizeTextAnimators: Reader<TextAnimator[]> = (value) =>
  listOf(readAnimator)(named(value, (place) => ({ id: `text-animator-${place}`, name: `Animator ${place}` })))

/** Entries without these texts take them from their place in the list. */
function named(list: unknown, textsOf: (place: number) => Record<string, string>): unknown {
  // Anything but a list is passed on as undefined, which the list readers take for no list.
  if (!Array.isArray(list)) return undefined
  return list.map((entry: unknown, at) => {
    // Leaves a gap instead of removing the entry, so those behind it keep their place numbers.
    if (!isRecord(entry)) return undefined
    // Places count from 1: the entry at index 0 becomes `selector-1` or `text-animator-1`.
    const texts = Object.entries(textsOf(at + 1)).map(([field, text]) => [field, textOr(entry[field], text)])
    // The texts are spread last so that they replace unusable ones in the entry. The copy leaves
    // the stored object untouched.
    return { ...entry, ...Object.fromEntries(texts) }
  })
}
