/*
 * Defines which animation calls a scene script may make and checks their fields. The value of
 * `recipe` selects the variant, and each variant is strict, so a misspelt or foreign field is
 * refused instead of ignored. Within a behaviour call the inner object is loose, so fields beyond
 * its type and target property pass through. A keyframe must give exactly one of `at` and `frame`.
 * The types at the end derive from the schema, so the functions that carry out the calls follow
 * any change made here.
 */
import { easing, keyframeSpatial } from '@quobrix/agent-core/operations/keyframes'
import { flag } from '@quobrix/agent-core/operations/shared-fields'
import { z } from 'zod'
import {
  basedOn,
  color,
  length,
  nodeReference,
  order,
  point,
  point3D,
  rect,
  seconds,
  side,
  timing,
  turn,
} from './plan-fields'
import { scriptColor } from './script-colors'

/**
 * Bounds both the keys of one `keyframes` call and the points of one `along` path: a list of 2000
 * passes, one of 2001 is refused. The lower bounds differ, since a single key is enough but a path
 * needs two points.
 */
const MAX_KEYS = 2000

/**
 * Spread into every variant, so code that handles any call can rely on these fields without
 * knowing the recipe. `callWindow` depends on that for `at` and `duration`; where a call leaves
 * out its duration, `defaultSeconds` supplies one by recipe.
 */
const callFields = { node: nodeReference, ...timing }
/**
 * Spread only into recipes that let the script choose the curve, such as `zoom`, `count` and
 * `dollyZoom`. It has no default here, so a call without one arrives with `easing` undefined and
 * the code that carries it out must cope.
 */
const callEasing = { easing: easing.optional() }
/**
 * For `click` and `callout`, which name a second node besides their own. The target is required,
 * while the rectangle may be left out.
 */
const target = { target: nodeReference, targetRect: rect.optional() }

/** The `anim` calls of a scene script. */
export const callSchema = z.discriminatedUnion('recipe', [
  z.strictObject({
    ...callFields,
    recipe: z.literal(['fadeIn', 'fadeOut', 'pop', 'drawOn', 'typewriter']),
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('slideIn'),
    distance: length.optional(),
    from: z.enum(['left', 'right', 'top', 'bottom']).default('bottom'),
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('slideOut'),
    distance: length.optional(),
    to: z.enum(['left', 'right', 'top', 'bottom']).default('top'),
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal(['highlight', 'underline']),
    rect: rect.optional(),
    color,
  }),
  z.strictObject({ ...callFields, ...target, recipe: z.literal('click'), color }),
  z.strictObject({
    ...callFields,
    ...target,
    recipe: z.literal('callout'),
    color,
    thickness: z.number().min(0.5).max(100).default(3),
  }),
  z.strictObject({
    ...callFields,
    ...callEasing,
    recipe: z.literal('zoom'),
    rect: rect.optional(),
    scale: z.number().min(0.01).max(20).default(1.2),
  }),
  z.strictObject({
    ...callFields,
    ...callEasing,
    recipe: z.literal('fontAxis'),
    axis: z.string().length(4),
    from: turn.optional(),
    to: turn,
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('color'),
    property: z.string().max(200),
    from: z.string().max(100).optional(),
    to: scriptColor,
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('keyframes'),
    property: z.string().max(300),
    keys: z
      .array(
        z
          .strictObject({
            at: seconds.optional(),
            frame: z.number().min(0).max(10_000_000).optional(),
            value: z.union([z.number(), z.string().max(200), z.boolean(), z.array(z.number()).length(2)]),
            easing: z
              .union([z.string().max(80), z.strictObject({ cubicBezier: z.array(z.number()).length(4) })])
              .optional(),
            spatial: keyframeSpatial.nullable().optional(),
          })
          .refine((key) => (key.at === undefined) !== (key.frame === undefined), 'Give a key at or frame.'),
      )
      .min(1)
      .max(MAX_KEYS),
    colorInterpolation: z.enum(['srgb', 'oklch']).optional(),
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('expression'),
    property: z.string().max(300),
    source: z.string().min(1).max(2048),
    enabled: flag,
  }),
  z.strictObject({
    ...callFields,
    ...callEasing,
    recipe: z.literal('count'),
    from: z.number().optional(),
    to: z.number(),
  }),
  z.strictObject({
    ...callFields,
    ...callEasing,
    recipe: z.literal('along'),
    path: z
      .array(z.union([point, z.strictObject({ point, spatial: keyframeSpatial.nullable().optional() })]))
      .min(2)
      .max(MAX_KEYS)
      .optional(),
    from: turn.optional(),
    to: turn.optional(),
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('text'),
    texts: z.array(z.string().max(5000)).min(1).max(200),
    each: seconds.optional(),
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('preset'),
    preset: z.string().min(1).max(200),
    intensity: z.number().optional(),
    stagger: seconds.optional(),
    basedOn,
    order,
    seed: z.int().min(0).max(2_147_483_647).optional(),
    unitAt: z.array(seconds).max(1000).optional(),
    caret: z.strictObject({ style: z.enum(['bar', 'block', 'underscore']).optional(), color }).optional(),
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('accent'),
    accent: z.enum(['underline', 'highlight', 'pulse', 'tick', 'push', 'parallax', 'reveal']),
    amount: z.number().min(0).max(10).optional(),
    distance: length.optional(),
    to: z.union([z.enum(['left', 'right', 'top', 'bottom']), z.number()]).optional(),
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('behaviour'),
    behaviour: z.looseObject({ type: z.string(), targetProperty: z.string().max(300) }),
  }),
  z.strictObject({
    ...callFields,
    ...callEasing,
    recipe: z.literal('cameraFlight'),
    position: point3D.optional(),
    pointOfInterest: point3D.optional(),
    zoom: side.optional(),
  }),
  z.strictObject({
    ...callFields,
    ...callEasing,
    recipe: z.literal('orbit'),
    degrees: turn.default(360),
    settle: z.literal('front').optional(),
  }),
  z.strictObject({
    ...callFields,
    ...callEasing,
    recipe: z.literal('rackFocus'),
    to: side.optional(),
    toNode: nodeReference.optional(),
  }),
  z.strictObject({
    ...callFields,
    ...callEasing,
    recipe: z.literal('dollyZoom'),
    zoom: side.optional(),
    preset: z.number().min(1).max(2000).optional(),
    subject: side.optional(),
    subjectNode: nodeReference.optional(),
  }),
  z.strictObject({
    ...callFields,
    recipe: z.literal('turntable'),
    axis: z.enum(['x', 'y', 'z']).default('y'),
    turns: z.number().min(-100).max(100).default(1),
  }),
])

/**
 * The type after parsing, so fields with a default are present: an orbit has `degrees` and a
 * turntable has `axis` and `turns`, which is why their functions read them without a fallback. An
 * object built by hand, without parsing, has to fill them in itself.
 */
export type PlanCall = z.infer<typeof callSchema>

/**
 * Picks the variant that accepts a recipe. The test asks whether the recipe is among those of the
 * variant, not the reverse, because one variant may serve several: `CallOf<'fadeIn'>` gives the
 * variant shared with `fadeOut`, `pop`, `drawOn` and `typewriter`, where `Extract` on `{ recipe:
 * 'fadeIn' }` would give `never`. The `infer Call` step makes the union be tested one member at a
 * time.
 */
export type CallOf<Recipe extends PlanCall['recipe']> = PlanCall extends infer Call
  ? Call extends { recipe: string }
    ? Recipe extends Call['recipe']
      ? Call
      : never
    : never
  : never
