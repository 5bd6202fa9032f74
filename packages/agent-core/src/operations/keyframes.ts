/*
 * Checks the requests that animate a property: keyframes set, removed or reshaped by an assistant,
 * expressions set or baked, and links to another property. A keyframe is put together from smaller
 * schemas for its easing, velocity and motion path handles. Nothing is resolved here: an easing
 * name comes out as it was written, and whether a value suits its property is left open.
 * Operations on keyframes name an `animatedProperty`, whereas expressions and links name a
 * `drivenProperty`.
 */
import { z } from 'zod'
import { KEYFRAME_COLOR } from '../catalogue/color-properties'
import { EASING_IDS, easingDefinition } from '../catalogue/easings'
import { MAX_EXPRESSION_LENGTH } from '../catalogue/setting-limits'
import { easingNameSchemaOf, idSchema, idsSchema, keyframeFrame, TWEEN_FAMILIES } from '../fields'
import { animatedProperty, drivenProperty } from './property-schemas'
import { flag, madeOnUse, seed, share, trimmedText } from './shared-fields'

/**
 * Shared by the plain name and by the tuned form, so both know the same catalogue ids.
 */
const easingId = z.enum(EASING_IDS)

/** A keyframe's curve as asked for; names stay as written until the operation is applied. */
export const easing = madeOnUse(() => {
  // The y values are skipped on purpose in the destructuring: [0.5, -0.8, 0.5, 1.8] passes and
  // overshoots, while an x outside 0 to 1 would let the curve run back in time. With two numbers
  // x2 is undefined, so the length and the x message are both reported; with [0.2, 0, 0.5] just
  // the length is.
  const cubicBezier = z
    .array(z.number())
    .length(4)
    .refine(
      ([x1, , x2]) => isShare(x1) && isShare(x2),
      'cubicBezier x control points must be between 0 and 1.',
    )
  // The first member that accepts the value wins. The two object forms can't be confused, because
  // both are strict and one needs `cubicBezier` where the other needs `easing`.
  return z.union([
    easingId,
    easingNameSchemaOf([...TWEEN_FAMILIES, 'strong']),
    z.strictObject({ cubicBezier }),
    makeTunedEasing(),
  ])
})

/**
 * Either a string or one of two objects; test for `cubicBezier` or `easing` to tell the objects
 * apart.
 */
export type Easing = z.infer<typeof easing>

/** Speed in the property's units a second, influence in percent of the segment that it shapes. */
const keyframeVelocity = madeOnUse(() => {
  // A side may be left out, but one that is given needs both numbers. Influence starts at 0.1, so
  // a handle never has zero reach.
  const handle = z
    .strictObject({
      speed: z.number().min(0).max(1_000_000_000),
      influence: z.number().min(0.1).max(100),
    })
    .optional()
  return z.strictObject({ in: handle, out: handle })
})

/**
 * `as const` keeps the literal strings, from which `z.enum` derives the type of `mode`.
 */
export const SPATIAL_TANGENT_MODES = ['corner', 'smooth', 'continuous', 'broken'] as const

/** The handles of the motion path at a position key, as offsets from the key's position. */
export const keyframeSpatial = madeOnUse(() => {
  const offset = z.number().min(-1_000_000).max(1_000_000)
  // Both axes come together; a handle that moves along one axis writes 0 for the other.
  const handle = z.tuple([offset, offset]).optional()
  return z.strictObject({ in: handle, out: handle, mode: z.enum(SPATIAL_TANGENT_MODES).optional() })
})

export type KeyframeSpatial = z.infer<typeof keyframeSpatial>

/** Which of the three values fits the property is for whoever applies the operation to say. */
const keyframe = madeOnUse(() => {
  // The bound serves single values and pairs alike. It lies below 2^53, about 9 × 10^15, so whole
  // numbers within it are exact.
  const number = z.number().min(-1e15).max(1e15)
  return z.strictObject({
    keyframeId: idSchema.nullable().optional(),
    frame: keyframeFrame,
    value: z
      .union([number, z.boolean(), z.string().max(100)])
      .meta({ expects: 'a number, true or false or text, and leaves a pair to `vectorValue`' })
      .optional(),
    vectorValue: z.tuple([number, number]).optional(),
    color: z.string().regex(KEYFRAME_COLOR).optional(),
    easing,
    velocity: keyframeVelocity.optional(),
    roving: flag,
    spatial: keyframeSpatial.nullable().optional(),
  })
})

/**
 * Takes 1 to 100 keyframes. Their order and repeated frames are not checked at this level.
 */
export const setKeyframesOperation = z.strictObject({
  type: z.literal('set_keyframes'),
  itemId: idSchema,
  property: animatedProperty,
  colorInterpolation: z.enum(['srgb', 'oklch']).optional(),
  keyframes: z.array(keyframe).min(1).max(100),
})

export const removeKeyframesOperation = z.strictObject({
  type: z.literal('remove_keyframes'),
  itemId: idSchema,
  property: animatedProperty,
  keyframeIds: idsSchema,
})

/**
 * `source` may be null but not missing, so a request that just switches `enabled` still has to
 * state the source.
 */
export const setExpression = z.strictObject({
  type: z.literal('set_expression'),
  itemId: idSchema,
  property: drivenProperty,
  source: trimmedText(MAX_EXPRESSION_LENGTH).nullable(),
  enabled: flag,
})

export const bakeExpression = z.strictObject({
  type: z.literal('bake_expression'),
  itemId: idSchema,
  property: drivenProperty,
})

/**
 * `deviation` bounds both the tolerance of `smooth` and the magnitude of `wiggle`, and 0 is
 * allowed for either.
 */
const assistant = madeOnUse(() => {
  /** A distance in the property's own units. */
  const deviation = z.number().min(0).max(1_000_000)
  return z.discriminatedUnion('type', [
    z.strictObject({ type: z.literal('time-reverse') }),
    z.strictObject({ type: z.literal('smooth'), tolerance: deviation }),
    z.strictObject({
      type: z.literal('wiggle'),
      frequency: z.number().min(0.1).max(60),
      magnitude: deviation,
      noise: z.enum(['smooth', 'jagged']).optional(),
      dimensions: z.enum(['independent', 'same']).optional(),
      seed: seed.optional(),
    }),
    z.strictObject({ type: z.literal('exponential-scale') }),
  ])
})

/**
 * The two frames are optional independently, so a range may be open at one end or at both.
 */
export const keyframeAssistOperation = z.strictObject({
  type: z.literal('keyframe_assist'),
  itemId: idSchema,
  property: animatedProperty,
  fromFrame: keyframeFrame.optional(),
  toFrame: keyframeFrame.optional(),
  assistant,
})

/**
 * `source` has to be written, with null standing for no source. The delay may be negative as well
 * as positive.
 */
export const setPropertyLink = z.strictObject({
  type: z.literal('set_property_link'),
  itemId: idSchema,
  property: drivenProperty,
  source: z
    .strictObject({
      itemId: idSchema,
      property: drivenProperty,
      delayFrames: z.int().min(-100_000).max(100_000).optional(),
    })
    .nullable(),
})

/** An easing with values of its own; they must be parameters of that easing. */
function makeTunedEasing() {
  // Handles are unbounded, unlike a point's own `x`, which must be a share; one at x -0.1 is
  // accepted.
  const handle = z.strictObject({ x: z.number(), y: z.number() }).optional()
  return z
    .strictObject({
      easing: easingId,
      overshoot: z.number().min(0).max(10).optional(),
      amplitude: z.number().min(1).max(10).optional(),
      period: z.number().min(0.01).max(10).optional(),
      count: z.int().min(1).max(101).optional(),
      jump: z.enum(['start', 'end', 'none', 'both']).optional(),
      points: z
        .array(z.strictObject({ x: share, y: z.number(), in: handle, out: handle }))
        .max(16)
        .optional(),
      tension: z.number().min(0).max(500).optional(),
      friction: z.number().min(0).max(100).optional(),
      mass: z.number().min(0.1).max(10).optional(),
    })
    .superRefine(({ easing, ...given }, context) => {
      // An easing without a definition or without parameters yields an empty list, so any value
      // given with it is reported.
      const parameters = easingDefinition(easing)?.parameters ?? []
      // `easing` was taken out of `given`, or it would be reported as an unknown parameter itself.
      // For "ease-out-back" with overshoot 1, count 3 and mass 1, overshoot is skipped and the
      // other two get an issue each, in that order.
      for (const [key, value] of Object.entries(given)) {
        if (value === undefined || parameters.some(({ name }) => name === key)) continue
        // Adding an issue doesn't end the loop, so one parse names all the misfits. The path
        // points at the parameter rather than at the whole easing.
        context.addIssue({
          code: 'custom',
          path: [key],
          message: `${key} is not a parameter for ${easing}.`,
        })
      }
    })
}

/**
 * Both ends count as inside. Undefined, which a too short array produces, is false rather than an
 * error.
 */
function isShare(value: number | undefined): boolean {
  return value !== undefined && value >= 0 && value <= 1
}
