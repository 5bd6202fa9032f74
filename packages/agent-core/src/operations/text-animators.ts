import { z } from 'zod'
import { frameSchema, idSchema, idsSchema, laneId } from '../fields'
import { easing } from './keyframes'
import {
  flag,
  MAX_EXPRESSION_LENGTH,
  madeOnUse,
  optionalColor,
  optionalFrame,
  optionalLength,
  optionalShare,
  seed,
  trimmedText,
} from './shared-fields'

export const TEXT_ANIMATOR_LIMITS = {
  animators: 8,
  selectors: 8,
  nameLength: 80,
  expressionLength: MAX_EXPRESSION_LENGTH,
  wigglesPerSecond: 60,
  /** Percent, either way. */
  amount: 100,
  /** The viewing distance in pixels. */
  perspective: { min: 50, max: 100_000 },
}

const textAnimator = madeOnUse(() => {
  const { selectors, nameLength, expressionLength, wigglesPerSecond, amount } = TEXT_ANIMATOR_LIMITS
  const number = z.number().optional()
  const pair = z.tuple([z.number(), z.number()]).optional()
  const unsigned = z.number().min(0)
  const percent = z.number().min(-amount).max(amount)
  const degrees = z.number().min(-100_000).max(100_000)

  const mode = z.enum(['add', 'subtract', 'intersect', 'min', 'max', 'difference'])
  const basedOn = z.enum(['characters', 'characters-excluding-spaces', 'words', 'lines'])

  const rangeSelector = z.strictObject({
    id: laneId,
    type: z.literal('range'),
    mode,
    units: z.enum(['percentage', 'index']),
    basedOn,
    start: z.number(),
    end: z.number(),
    offset: z.number(),
    amount: percent,
    shape: z.enum(['square', 'ramp-up', 'ramp-down', 'triangle', 'round', 'smooth']),
    smoothness: z.number().min(0).max(100),
    easeHigh: percent,
    easeLow: percent,
    randomizeOrder: flag,
    randomSeed: z.int().optional(),
  })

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

  const wigglySelector = z.strictObject({
    id: laneId,
    type: z.literal('wiggly'),
    mode,
    basedOn,
    maxAmount: percent,
    minAmount: percent,
    wigglesPerSecond: z.number().min(0).max(wigglesPerSecond),
    correlation: z.number().min(0).max(100),
    temporalPhase: degrees,
    spatialPhase: degrees,
    lockDimensions: z.boolean(),
    randomSeed: seed,
  })

  const expressionSelector = z.strictObject({
    id: laneId,
    type: z.literal('expression'),
    mode,
    basedOn,
    amount: trimmedText(expressionLength),
  })

  return z.strictObject({
    id: laneId,
    name: z.string().min(1).max(nameLength),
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
      .max(selectors),
  })
})

export type TextAnimator = z.infer<typeof textAnimator>

export const setTextAnimators = z.strictObject({
  type: z.literal('set_text_animators'),
  itemId: idSchema,
  animators: z.array(textAnimator).max(TEXT_ANIMATOR_LIMITS.animators),
  perspective: z
    .number()
    .min(TEXT_ANIMATOR_LIMITS.perspective.min)
    .max(TEXT_ANIMATOR_LIMITS.perspective.max)
    .nullable()
    .optional(),
})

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
