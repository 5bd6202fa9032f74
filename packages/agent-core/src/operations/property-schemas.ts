/*
 * Decides which property keys and values an edit may carry. Numeric patches are held to the limits
 * in the catalogue, while keys for keyframes and for driving pass either as a plain listed name or
 * as a composed key of an allowed kind. Both key schemas end in `composedKey`, which also words
 * the error for a misspelt name. It is a function declaration, so the constants above it can call
 * it while the module loads.
 */
import { z } from 'zod'
import { COLOR_PROPERTY_KEYS } from '../catalogue/color-properties'
import { DISCRETE_PROPERTY_KEYS } from '../catalogue/discrete-properties'
import {
  PROPERTY_DEFINITIONS,
  PROPERTY_KEYS,
  STYLE_PROPERTY_KEYS,
  TRANSFORM_PROPERTY_KEYS,
} from '../catalogue/properties'
import {
  MAX_PROPERTY_KEY_LENGTH,
  type PropertyKey,
  parsePropertyKey,
  propertyKeyPattern,
  VECTOR_PROPERTY_KEYS,
} from '../catalogue/property-keys'
import { nearestText } from '../wording/nearest-text'
import { madeOnUse } from './shared-fields'

/** New values of numeric properties, each within its limits. */
export const propertyValuesSchema = madeOnUse(() =>
  z
    .strictObject(
      Object.fromEntries(
        PROPERTY_DEFINITIONS.map(({ key, limits: [low, high] }) => [
          key,
          z.number().min(low).max(high).optional(),
        ]),
      ),
      {
        // Returning undefined keeps the library's own message. A patch with
        // `effect:glow:fx1:amount` gets the hint instead, because its unknown key parses as an
        // effect key.
        error: (issue) =>
          issue.code === 'unrecognized_keys' && issue.keys.some(isEffectSetting)
            ? 'Set the controls of effects and shaders with `set_values` and key them with `set_keyframes`.'
            : undefined,
      },
    )
    .superRefine((values, context) => {
      // Issues already found end the check, so a bad patch is not also told that it is empty.
      // Values are tested, not keys: `{ opacity: undefined }` counts as empty.
      if (context.issues.length > 0 || Object.values(values).some((value) => value !== undefined)) return
      context.addIssue({ code: 'custom', message: 'Set at least one property.' })
    }),
)

/** The key of a property that may have keyframes. */
export const animatedProperty = z
  .union([
    z.enum(PROPERTY_KEYS),
    z.enum(DISCRETE_PROPERTY_KEYS),
    z.enum(COLOR_PROPERTY_KEYS),
    z.enum(VECTOR_PROPERTY_KEYS),
    composedKey(
      MAX_PROPERTY_KEY_LENGTH,
      [
        'effect',
        'fontAxis',
        'textAnimator',
        'audioMix',
        'graphicControl',
        'rigIk',
        'rigParent',
        'puppetPin',
        'morph',
        'modelMaterial',
        'listColor',
        'listField',
        'settingField',
        'behaviourProgress',
      ],
      [...PROPERTY_KEYS, ...DISCRETE_PROPERTY_KEYS, ...COLOR_PROPERTY_KEYS, ...VECTOR_PROPERTY_KEYS],
    ),
  ])
  .meta({ expects: 'a property key such as "opacity", "position" or "effect:<type>:<effectId>:<param>"' })

/**
 * Serves both as the accepted plain names and as the source of suggestions, so a refused key is
 * not answered with another one that would be refused too. A property added to the catalogue can
 * be driven only if it reaches this list, directly or through one of the two spread lists.
 */
const DRIVEN_PROPERTY_KEYS = [
  ...TRANSFORM_PROPERTY_KEYS,
  'z',
  'rotationX',
  'rotationY',
  'orientationX',
  'orientationY',
  'orientationZ',
  'anchorZ',
  'trimPathStart',
  'trimPathEnd',
  'trimPathOffset',
  'taperStartWidth',
  'taperEndWidth',
  'taperStartLength',
  'taperEndLength',
  'cornerTopLeft',
  'cornerTopRight',
  'cornerBottomRight',
  'cornerBottomLeft',
  'strokeDash',
  'strokeGap',
  'strokeDash2',
  'strokeGap2',
  'strokeDash3',
  'strokeGap3',
  'strokeDashOffset',
  'gradientAngle',
  'gradientCenterX',
  'gradientCenterY',
  'gradientFocalX',
  'gradientFocalY',
  'gradientRadius',
  'position',
  'scale',
  'anchor',
  'counterValue',
  ...STYLE_PROPERTY_KEYS,
]

/** The key of a property that an expression, a link or a behaviour may drive. */
export const drivenProperty = z
  .union([
    z.enum(DRIVEN_PROPERTY_KEYS),
    composedKey(120, ['fontAxis', 'effect', 'listField', 'settingField'], DRIVEN_PROPERTY_KEYS),
  ])
  .meta({ expects: 'the key of a number that can be driven, such as "opacity", "position" or "rotation"' })

/** A key made of several parts; any other text is taken for a misspelt one of the plain names. */
function composedKey(maxLength: number, kinds: PropertyKey['kind'][], names: readonly string[]) {
  // Text that is too long aborts at once, so neither the pattern nor the search for a near name
  // runs on it. A failed pattern does not abort, which lets the surrounding union report this
  // message rather than its general one: `opactiy` yields the suggestion "opacity".
  return z
    .string()
    .max(maxLength, { abort: true })
    .regex(propertyKeyPattern(kinds), {
      error: ({ input }) => {
        const suggestion = nearestText(String(input), names, 1)
        return suggestion ? `Unknown property; did you mean "${suggestion}"?` : 'Unknown property.'
      },
    })
}

/**
 * Text that does not parse as a key gives false, so an ordinary unknown name gets the default
 * message.
 */
function isEffectSetting(key: string): boolean {
  return parsePropertyKey(key)?.kind === 'effect'
}
