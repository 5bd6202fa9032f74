/*
 * Rebuilds text animators from unchecked stored data, field by field, so that unknown fields do
 * not come through. `normalizeTextAnimators` walks the list and hands each entry's selectors to
 * `normalizeSelector`, which branches on their type, and its properties to `normalizeProperties`.
 * Loss travels upwards: an unusable selector is dropped, an animator without selectors goes with
 * it, and a list without animators becomes undefined. Numbers out of range are clamped rather than
 * rejected.
 */
import { isEasingId } from '@quobrix/agent-core/catalogue/easings'
import { MAX_EXPRESSION_LENGTH, SELECTOR_LIMITS } from '@quobrix/agent-core/catalogue/setting-limits'
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { EasingConfig, TextAnimator, TextAnimatorProperties, TextSelector } from '../records'
import { normalizePresetSource } from './preset-source'
import { type Fields, flagOr, isNumber, numberOr, oneOf, textOr } from './stored-fields'

const SEED: Range = [0, 2_147_483_647]
const OFFSET: Range = [-100_000, 100_000]
const ANY: Range = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
const POSITIVE: Range = [0, Number.POSITIVE_INFINITY]

/**
 * Both ends belong to the range.
 */
type Range = readonly [low: number, high: number]

/**
 * A number property missing from this table is lost on load. Values are pulled to the nearer end:
 * an opacity of 1.5 becomes 1, a blur of -3 becomes 0.
 */
const NUMBER_PROPERTIES: Partial<Record<keyof TextAnimatorProperties, Range>> = {
  positionZ: ANY,
  rotation: ANY,
  rotationX: ANY,
  rotationY: ANY,
  skew: ANY,
  skewAxis: ANY,
  opacity: [0, 1],
  fillAlpha: [0, 1],
  strokeAlpha: [0, 1],
  strokeWidth: POSITIVE,
  tracking: ANY,
  blur: POSITIVE,
  anchorPointZ: ANY,
}

const PAIR_PROPERTIES = ['position', 'scale', 'anchorPoint'] as const
/**
 * Any string is kept for these; whether it names a colour is not checked here.
 */
const COLOR_PROPERTIES = ['fillColor', 'strokeColor', 'frontColor', 'bevelColor', 'sideColor'] as const

/** Undefined when no animator can be used. */
export function normalizeTextAnimators(raw: unknown): TextAnimator[] | undefined {
  if (!Array.isArray(raw)) return undefined
  // The position counts dropped entries too. If the first of two is unusable, the second still
  // becomes `text-animator-2` when it has no id.
  const animators = raw.flatMap((entry: unknown, at): TextAnimator[] => {
    if (!isRecord(entry) || !Array.isArray(entry.selectors)) return []
    const selectors = entry.selectors.flatMap(
      (selector: unknown, index) => normalizeSelector(selector, `selector-${index + 1}`) ?? [],
    )
    if (selectors.length === 0) return []
    const source = normalizePresetSource(entry.source)
    return [
      {
        id: textOr(entry.id, `text-animator-${at + 1}`),
        name: textOr(entry.name, `Animator ${at + 1}`),
        enabled: flagOr(entry.enabled, true),
        properties: normalizeProperties(entry.properties),
        selectors,
        ...(source && { source }),
      },
    ]
  })
  return animators.length > 0 ? animators : undefined
}

function normalizeProperties(raw: unknown): TextAnimatorProperties {
  if (!isRecord(raw)) return {}
  // A property that is missing or no finite number stays out instead of taking a default, so the 0
  // passed as fallback is not reached.
  const numbers = Object.entries(NUMBER_PROPERTIES).flatMap(([key, range]) =>
    isNumber(raw[key]) ? [[key, numberOr(raw[key], 0, range)]] : [],
  )
  const pairs = PAIR_PROPERTIES.flatMap((key) => {
    const pair = raw[key]
    // Pairs need exactly two finite numbers and are kept without a range.
    return Array.isArray(pair) && pair.length === 2 && pair.every(isNumber) ? [[key, pair]] : []
  })
  const colors = COLOR_PROPERTIES.flatMap((key) => (typeof raw[key] === 'string' ? [[key, raw[key]]] : []))
  return Object.fromEntries([...numbers, ...pairs, ...colors])
}

function normalizeSelector(raw: unknown, defaultId: string): TextSelector | undefined {
  if (!isRecord(raw)) return undefined
  // An unknown mode falls back to `add` and an unknown unit to `characters`, the first of each
  // list. Reordering these lists changes the defaults.
  const shared = {
    id: textOr(raw.id, defaultId),
    mode: oneOf(['add', 'subtract', 'intersect', 'min', 'max', 'difference'], raw.mode),
    basedOn: oneOf(['characters', 'characters-excluding-spaces', 'words', 'lines'], raw.basedOn),
  }
  // Only stored numbers are clamped; the fallback is returned as it is. A number stored as text,
  // such as '50', takes the fallback.
  const number = (field: string, fallback: number, range: Range = ANY) =>
    numberOr(raw[field], fallback, range)
  // False when no seed is stored, and spreading false adds nothing. Clamping comes before
  // rounding, so -5 gives 0 and 3.6 gives 4.
  const seed = isNumber(raw.randomSeed) && { randomSeed: Math.round(number('randomSeed', 0, SEED)) }
  switch (raw.type) {
    case 'range':
      // With nothing but its type stored, this selector runs from 0 to 100 percent with an amount
      // of 100 and a square shape.
      return {
        ...shared,
        type: 'range',
        units: oneOf(['percentage', 'index'], raw.units),
        start: number('start', 0),
        end: number('end', 100),
        offset: number('offset', 0, OFFSET),
        amount: number('amount', 100, SELECTOR_LIMITS.amount),
        shape: oneOf(['square', 'ramp-up', 'ramp-down', 'triangle', 'round', 'smooth'], raw.shape),
        smoothness: number('smoothness', 100, SELECTOR_LIMITS.smoothness),
        easeHigh: number('easeHigh', 0, SELECTOR_LIMITS.easeHigh),
        easeLow: number('easeLow', 0, SELECTOR_LIMITS.easeLow),
        ...(typeof raw.randomizeOrder === 'boolean' && { randomizeOrder: raw.randomizeOrder }),
        ...seed,
      }
    case 'stagger':
      return { ...shared, ...staggerFields(raw), ...seed }
    case 'wiggly':
      // Unlike the other types, this one gets a seed of 0 when none is stored.
      return {
        ...shared,
        type: 'wiggly',
        maxAmount: number('maxAmount', 100, SELECTOR_LIMITS.maxAmount),
        minAmount: number('minAmount', -100, SELECTOR_LIMITS.minAmount),
        wigglesPerSecond: number('wigglesPerSecond', 2, SELECTOR_LIMITS.wigglesPerSecond),
        correlation: number('correlation', 50, SELECTOR_LIMITS.correlation),
        temporalPhase: number('temporalPhase', 0, SELECTOR_LIMITS.temporalPhase),
        spatialPhase: number('spatialPhase', 0, SELECTOR_LIMITS.spatialPhase),
        lockDimensions: flagOr(raw.lockDimensions, false),
        randomSeed: Math.round(number('randomSeed', 0, SEED)),
      }
    case 'expression':
      // A missing or empty expression becomes '0'. A long one is cut at the limit; its syntax is
      // not looked at.
      return {
        ...shared,
        type: 'expression',
        amount: textOr(raw.amount, '0').slice(0, MAX_EXPRESSION_LENGTH),
      }
    default:
      // A selector of unknown type is dropped, which can take its whole animator along.
      return undefined
  }
}

/**
 * Derived from the record type, so a new required field of the stagger selector fails to compile
 * until `staggerFields` fills it.
 */
type StaggerFields = Omit<Extract<TextSelector, { type: 'stagger' }>, 'id' | 'mode' | 'basedOn'>

function staggerFields(raw: Fields): StaggerFields {
  const { easing, easingConfig, fitWithin } = raw
  // The duration stays above zero: a stored 0 becomes 0.0001, a missing one 1. `easingConfig` is
  // only checked to be a record, its fields pass unchecked. `fitWithin` is left out at 0 or below
  // and capped at 1, so 2 becomes 1.
  return {
    type: 'stagger',
    delayFrames: numberOr(raw.delayFrames, 0, POSITIVE),
    durationFrames: numberOr(raw.durationFrames, 1, [0.0001, Number.POSITIVE_INFINITY]),
    startFrame: numberOr(raw.startFrame, 0, ANY),
    easing: typeof easing === 'string' && isEasingId(easing) ? easing : 'linear',
    ...(isRecord(easingConfig) && { easingConfig: easingConfig as unknown as EasingConfig }),
    order: oneOf(['forward', 'backward', 'center', 'edges', 'random'], raw.order),
    direction: raw.direction === 'in' ? 'in' : 'out',
    ...(raw.anchor === 'end' && { anchor: 'end' }),
    ...(isNumber(fitWithin) && fitWithin > 0 && { fitWithin: Math.min(1, fitWithin) }),
  }
}
