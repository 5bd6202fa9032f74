/*
 * Describes the behaviours of an item as a union of eight kinds, and the operations that set a
 * list of them or bake them. Each kind spreads the fields made by sharedFields and adds the
 * numbers of its own motion. The number ranges are declared once and shared, so a change to one of
 * them reaches several kinds.
 */
import { z } from 'zod'
import { idSchema } from '../fields'
import { drivenProperty } from './property-schemas'
import { madeOnUse, optionalId, seed } from './shared-fields'

/** Motion laid on one property without keyframes, in that property's units. */
export const behaviourSchema = madeOnUse(() => {
  const component = z.number().min(-1e15).max(1e15)
  // Takes a bare number or a vector with both axes; x without y is refused.
  const numberOrVector = z.union([component, z.strictObject({ x: component, y: component })])
  const upToThousand = z.number().min(0).max(1000)
  const upToHundredThousand = z.number().min(0).max(100_000)
  // A hundred full turns either way.
  const degrees = z.number().min(-36_000).max(36_000)
  const decibels = z.number().min(-240).max(240)
  const seconds = z.number().min(0).max(60)
  // Only start and end of an oscillation use this, and either may be left out without the other.
  const instant = upToHundredThousand.optional()

  // The type picks the variant first, so a problem is told at its own field: a look-at on
  // 'position' fails at targetProperty, since that kind takes only 'rotation'. Likewise
  // follow-path takes only 'position'. The mass of a spring starts at 0.001, so zero is refused.
  return z.discriminatedUnion('type', [
    z.strictObject({
      ...sharedFields('oscillate', drivenProperty),
      amplitude: numberOrVector,
      frequency: upToThousand,
      phase: degrees,
      wave: z.enum(['sine', 'triangle', 'square', 'sawtooth']),
      decay: upToThousand,
      start: instant,
      end: instant,
    }),
    z.strictObject({
      ...sharedFields('wiggle', drivenProperty),
      frequency: upToThousand,
      amplitude: z.number().min(0).max(1e15),
      octaves: z.int().min(1).max(10),
      octaveMultiplier: z.number().min(0).max(1),
      seed,
    }),
    z.strictObject({
      ...sharedFields('inertia', drivenProperty),
      amplitude: z.number().min(-1000).max(1000),
      frequency: upToThousand,
      decay: upToThousand,
    }),
    z.strictObject({
      ...sharedFields('bounce', drivenProperty),
      elasticity: z.number().min(0).max(1),
      gravity: upToHundredThousand,
      maxBounces: z.int().min(1).max(100),
    }),
    z.strictObject({
      ...sharedFields('spring-follow', drivenProperty),
      sourceItemId: idSchema,
      sourceProperty: drivenProperty.optional(),
      stiffness: upToHundredThousand,
      damping: upToHundredThousand,
      mass: z.number().min(0.001).max(1000),
      offset: numberOrVector.optional(),
    }),
    z.strictObject({
      ...sharedFields('look-at', z.literal('rotation')),
      sourceItemId: idSchema,
      angleOffset: degrees,
    }),
    z.strictObject({
      ...sharedFields('follow-path', z.literal('position')),
      pathItemId: idSchema,
      progress: z.number().min(0).max(100),
      orientToPath: z.boolean(),
      angleOffset: degrees,
    }),
    z.strictObject({
      ...sharedFields('audio', drivenProperty),
      source: z.enum(['mix', 'item']),
      sourceItemId: optionalId,
      lowDb: decibels,
      highDb: decibels,
      min: numberOrVector,
      max: numberOrVector,
      attack: seconds,
      release: seconds,
      band: z.enum(['full', 'low', 'mid', 'high']),
    }),
  ])
})

/**
 * There is an upper limit but no lower one, so an empty list passes.
 */
export const setBehavioursOperation = z.strictObject({
  type: z.literal('set_behaviours'),
  itemId: idSchema,
  behaviours: z.array(behaviourSchema).max(24),
})

export const bakeBehavioursOperation = z.strictObject({
  type: z.literal('bake_behaviours'),
  itemId: idSchema,
})

/**
 * Generic in both arguments, so each variant keeps its own literal type and target in the inferred
 * type. With a plain string for the type, TypeScript could no longer narrow the union by it.
 */
function sharedFields<Type extends string, Target extends z.ZodType>(type: Type, targetProperty: Target) {
  return { id: optionalId, type: z.literal(type), targetProperty, enabled: z.boolean() }
}
