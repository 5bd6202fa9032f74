/*
 * Describes two ways to move the letters of a text: full animators, given as a whole list for one
 * layer, and a preset motion for several layers at once. An animator pairs the properties it
 * changes with the selectors that say which letters it reaches and how strongly. Its schema is
 * built when the first one is parsed. The checks are field by field, so values that must suit one
 * another are not compared here.
 */
import { z } from 'zod'
import {
  MAX_EXPRESSION_LENGTH,
  SELECTOR_LIMITS,
  TEXT_ANIMATOR_LIMITS,
  TEXT_PERSPECTIVE_LIMITS,
} from '../catalogue/setting-limits'
import { frameSchema, idSchema, idsSchema, laneId } from '../fields'
import { easing } from './keyframes'
import {
  flag,
  madeOnUse,
  numberBetween,
  optionalColor,
  optionalFrame,
  optionalLength,
  optionalShare,
  seed,
  trimmedText,
} from './shared-fields'

const textAnimator = madeOnUse(() => {
  const number = z.number().optional()
  const pair = z.tuple([z.number(), z.number()]).optional()
  // Left without `optional`, because `delayFrames` of a stagger must be given; `strokeWidth` and
  // `blur` add it themselves.
  const unsigned = z.number().min(0)

  const mode = z.enum(['add', 'subtract', 'intersect', 'min', 'max', 'difference'])
  const basedOn = z.enum(['characters', 'characters-excluding-spaces', 'words', 'lines'])

  // `start`, `end` and `offset` have no range, as their meaning changes with `units`: 150 may be a
  // letter index as well as a percentage.
  const rangeSelector = z.strictObject({
    id: laneId,
    type: z.literal('range'),
    mode,
    units: z.enum(['percentage', 'index']),
    basedOn,
    start: z.number(),
    end: z.number(),
    offset: z.number(),
    amount: numberBetween(SELECTOR_LIMITS.amount),
    shape: z.enum(['square', 'ramp-up', 'ramp-down', 'triangle', 'round', 'smooth']),
    smoothness: numberBetween(SELECTOR_LIMITS.smoothness),
    easeHigh: numberBetween(SELECTOR_LIMITS.easeHigh),
    easeLow: numberBetween(SELECTOR_LIMITS.easeLow),
    randomizeOrder: flag,
    randomSeed: z.int().optional(),
  })

  // The duration may be a fraction of a frame but never 0. `fitWithin` likewise excludes 0, so 0.5
  // allows half the layer's length and leaving it out sets no such share.
  const staggerSelector = z.strictObject({
    id: laneId,
    type: z.literal('stagger'),
    mode,
    basedOn,
    delayFrames: unsigned,
    durationFrames: z.number().min(0.0001),
    startFrame: z.number(),
    easing,
    order: z.enum(['forward', 'backward', 'center', 'edges', 'random']),
    direction: z.enum(['in', 'out']),
    randomSeed: z.int().optional(),
    anchor: z.enum(['start', 'end']).optional(),
    /** The largest share of the layer's length that the whole stagger takes. */
    fitWithin: z.number().gt(0).max(1).optional(),
  })

  // Unlike the other selectors with a `randomSeed`, this one requires it, and holds it to 0 to
  // 2,147,483,647.
  const wigglySelector = z.strictObject({
    id: laneId,
    type: z.literal('wiggly'),
    mode,
    basedOn,
    maxAmount: numberBetween(SELECTOR_LIMITS.maxAmount),
    minAmount: numberBetween(SELECTOR_LIMITS.minAmount),
    wigglesPerSecond: numberBetween(SELECTOR_LIMITS.wigglesPerSecond),
    correlation: numberBetween(SELECTOR_LIMITS.correlation),
    temporalPhase: numberBetween(SELECTOR_LIMITS.temporalPhase),
    spatialPhase: numberBetween(SELECTOR_LIMITS.spatialPhase),
    lockDimensions: z.boolean(),
    randomSeed: seed,
  })

  // The text is trimmed and must not be empty; whether it is a valid expression is not checked
  // here.
  const expressionSelector = z.strictObject({
    id: laneId,
    type: z.literal('expression'),
    mode,
    basedOn,
    amount: trimmedText(MAX_EXPRESSION_LENGTH),
  })

  // `properties` must be present but may be `{}`, whereas at least one selector is needed. The
  // `type` literals differ, so a selector can match one member of the union at most.
  return z.strictObject({
    id: laneId,
    name: z.string().min(1).max(TEXT_ANIMATOR_LIMITS.nameLength),
    enabled: z.boolean(),
    properties: z.strictObject({
      position: pair,
      positionZ: number,
      scale: pair,
      rotation: number,
      rotationX: number,
      rotationY: number,
      skew: number,
      skewAxis: number,
      opacity: optionalShare,
      fillColor: optionalColor,
      fillAlpha: optionalShare,
      strokeColor: optionalColor,
      strokeAlpha: optionalShare,
      frontColor: optionalColor,
      bevelColor: optionalColor,
      sideColor: optionalColor,
      strokeWidth: unsigned.optional(),
      tracking: number,
      blur: unsigned.optional(),
      anchorPoint: pair,
      anchorPointZ: number,
    }),
    selectors: z
      .array(z.union([rangeSelector, staggerSelector, wigglySelector, expressionSelector]))
      .min(1)
      .max(TEXT_ANIMATOR_LIMITS.selectors),
  })
})

export type RequestedTextAnimator = z.infer<typeof textAnimator>

/**
 * The list has an upper limit but no lower one, so an empty list is a valid request. `perspective`
 * tells null from being left out.
 */
export const setTextAnimatorsOperation = z.strictObject({
  type: z.literal('set_text_animators'),
  itemId: idSchema,
  animators: z.array(textAnimator).max(TEXT_ANIMATOR_LIMITS.animators),
  perspective: numberBetween(TEXT_PERSPECTIVE_LIMITS).nullable().optional(),
})

/**
 * `presetId` may be null but not missing, and `settings` must be there even if empty. The names
 * differ from those of the selectors above: the unit is `character`, not `characters`, and `order`
 * has no `edges`.
 */
export const setTextMotion = z.strictObject({
  type: z.literal('set_text_motion'),
  itemIds: idsSchema,
  slot: z.enum(['in', 'out', 'loop']),
  presetId: idSchema.nullable(),
  settings: z.strictObject({
    durationFrames: optionalLength,
    offsetFrames: optionalFrame,
    staggerFrames: frameSchema.max(1000).optional(),
    intensity: z.number().min(0).max(2).optional(),
    order: z.enum(['forward', 'backward', 'center', 'random']).optional(),
    easing: z.enum(['linear', 'ease-in', 'ease-out', 'ease-in-out', 'overshoot']).optional(),
    seed: seed.optional(),
    unit: z.enum(['character', 'word', 'line', 'whole-clip']).optional(),
  }),
})
