/*
 * Catalogues the layer properties whose values are switches, named choices or free strings, which
 * cannot be held as numbers with ranges. One ordered table is the source: the key list and the
 * lookup map are both derived from it once, when the module loads. A caller first finds a
 * definition by its key and then passes that definition, with a value of unknown type, to the
 * check that accepts or refuses it. The layer kinds come from the numeric catalogue, so a switch
 * and the numbers it belongs with reach the same layers.
 */
import type { LayerKind } from '../records'
import type { PropertyGroup } from './properties'
import { EXTRUDABLE, LIGHT, LIT_LAYERS, SHAPE, STYLED, TEXT } from './properties'

/**
 * Describes one property for lookup, display and validation. `valueType` and `values` alone decide
 * which values pass; `appliesTo` is not consulted by `isDiscreteValue`, so a caller must check the
 * layer kind itself.
 */
export interface DiscretePropertyDefinition {
  /**
   * Must differ from the numeric and colour keys too, since the tests join the three key lists and
   * expect no duplicates.
   */
  key: string
  label: string
  group: PropertyGroup
  /**
   * An "enum" without `values` would be checked like a "string" and take any text, so each enum
   * row has to supply its list.
   */
  valueType: 'boolean' | 'enum' | 'string'
  /** The choices of an "enum". */
  values?: readonly string[]
  appliesTo: readonly LayerKind[]
  description: string
}

/**
 * These lists are `as const` so that the literal names survive in the type; a plain array would
 * widen them to `string`.
 */
export const LINE_CAPS = ['butt', 'round', 'square'] as const

export const LINE_JOINS = ['miter', 'round', 'bevel'] as const

/**
 * Weights are names, so the number 700 is refused where "bold" is taken.
 */
export const FONT_WEIGHTS = ['normal', 'medium', 'semibold', 'bold'] as const

export const FONT_STYLES = ['normal', 'italic'] as const

export const TEXT_CAPS = ['normal', 'all-caps', 'small-caps'] as const

/**
 * Shared by `castsShadows` and `acceptsShadows`. The third state is why these are enums: a boolean
 * `true` is refused and "on" must be given.
 */
export const SHADOW_MODES = ['off', 'on', 'only'] as const

/**
 * "smooth" is the linear fade over the falloff distance; "inverse-square-clamped" is the one that
 * follows the square of the distance.
 */
export const LIGHT_FALLOFFS = ['none', 'smooth', 'inverse-square-clamped'] as const

export const BEVEL_STYLES = ['none', 'angular', 'convex', 'concave'] as const

/**
 * From "triangle" to "decagon" the names run in order of blade count, 3 to 10, with "square" as
 * the 4.
 */
export const IRIS_SHAPES = [
  'fast-rectangle',
  'triangle',
  'square',
  'pentagon',
  'hexagon',
  'heptagon',
  'octagon',
  'nonagon',
  'decagon',
  'round',
] as const

/**
 * The order here becomes the order of `DISCRETE_PROPERTY_KEYS`. `styleSwitch` can be called before
 * its place in the module because function declarations are hoisted.
 */
export const DISCRETE_PROPERTY_DEFINITIONS: readonly DiscretePropertyDefinition[] = [
  {
    key: 'fillEnabled',
    label: 'Fill enabled',
    group: 'shape',
    valueType: 'boolean',
    appliesTo: SHAPE,
    description: 'Whether a shape fill is painted.',
  },
  {
    key: 'strokeEnabled',
    label: 'Stroke enabled',
    group: 'shape',
    valueType: 'boolean',
    appliesTo: SHAPE,
    description: 'Whether a shape stroke is painted.',
  },
  {
    key: 'strokeLineCap',
    label: 'Stroke cap',
    group: 'shape',
    valueType: 'enum',
    values: LINE_CAPS,
    appliesTo: SHAPE,
    description: 'How open stroke ends are capped.',
  },
  {
    key: 'strokeLineJoin',
    label: 'Stroke join',
    group: 'shape',
    valueType: 'enum',
    values: LINE_JOINS,
    appliesTo: SHAPE,
    description: 'How stroke corners join.',
  },
  {
    key: 'fontFamily',
    label: 'Font family',
    group: 'text',
    valueType: 'string',
    appliesTo: TEXT,
    description: 'Font family used by a text layer.',
  },
  {
    key: 'fontWeight',
    label: 'Font weight',
    group: 'text',
    valueType: 'enum',
    values: FONT_WEIGHTS,
    appliesTo: TEXT,
    description: 'Text weight.',
  },
  {
    key: 'fontStyle',
    label: 'Font style',
    group: 'text',
    valueType: 'enum',
    values: FONT_STYLES,
    appliesTo: TEXT,
    description: 'Text roman or italic style.',
  },
  {
    key: 'underline',
    label: 'Underline',
    group: 'text',
    valueType: 'boolean',
    appliesTo: TEXT,
    description: 'Whether text is underlined.',
  },
  {
    key: 'strikethrough',
    label: 'Strikethrough',
    group: 'text',
    valueType: 'boolean',
    appliesTo: TEXT,
    description: 'Whether a line runs through the text.',
  },
  {
    key: 'caps',
    label: 'Caps',
    group: 'text',
    valueType: 'enum',
    values: TEXT_CAPS,
    appliesTo: TEXT,
    description: 'Letter case as drawn: as typed, all capitals, or lowercase as small capitals.',
  },
  styleSwitch('backgroundBlurEnabled', 'Background blur enabled'),
  styleSwitch('dropShadowEnabled', 'Drop shadow enabled'),
  styleSwitch('innerShadowEnabled', 'Inner shadow enabled'),
  styleSwitch('outerGlowEnabled', 'Outer glow enabled'),
  styleSwitch('innerGlowEnabled', 'Inner glow enabled'),
  styleSwitch('colorOverlayEnabled', 'Color overlay enabled'),
  styleSwitch('gradientOverlayEnabled', 'Gradient overlay enabled'),
  styleSwitch('patternOverlayEnabled', 'Pattern overlay enabled'),
  styleSwitch('satinEnabled', 'Satin enabled'),
  styleSwitch('bevelEnabled', 'Bevel enabled'),
  styleSwitch('layerStrokeEnabled', 'Layer stroke enabled'),
  {
    key: 'castsShadows',
    label: 'Casts Shadows',
    group: 'material',
    valueType: 'enum',
    values: SHADOW_MODES,
    appliesTo: LIT_LAYERS,
    description:
      'Whether a 3D layer casts shadows from lights that cast them; only casts them and draws nothing.',
  },
  {
    key: 'acceptsShadows',
    label: 'Accepts Shadows',
    group: 'material',
    valueType: 'enum',
    values: SHADOW_MODES,
    appliesTo: LIT_LAYERS,
    description:
      'Whether shadows fall on a 3D layer; only shows nothing but the shadows on it (a shadow catcher).',
  },
  {
    key: 'acceptsLights',
    label: 'Accepts Lights',
    group: 'material',
    valueType: 'boolean',
    appliesTo: LIT_LAYERS,
    description: 'Whether lights light a 3D layer; off shows it in its own colours.',
  },
  {
    key: 'falloff',
    label: 'Falloff',
    group: 'light',
    valueType: 'enum',
    values: LIGHT_FALLOFFS,
    appliesTo: LIGHT,
    description:
      'How a point or spot light fades beyond its radius: not at all, linearly over its falloff distance, or by the inverse square of the distance.',
  },
  {
    key: 'bevelStyle',
    label: 'Bevel Style',
    group: 'geometry',
    valueType: 'enum',
    values: BEVEL_STYLES,
    appliesTo: EXTRUDABLE,
    description: "The shape of an extruded layer's bevel: none, one flat cut, rounded out or scooped in.",
  },
  {
    key: 'depthOfField',
    label: 'Depth of field',
    group: 'camera',
    valueType: 'boolean',
    appliesTo: ['camera'],
    description: 'Whether the camera blurs what lies off its focus distance.',
  },
  {
    key: 'irisShape',
    label: 'Iris shape',
    group: 'camera',
    valueType: 'enum',
    values: IRIS_SHAPES,
    appliesTo: ['camera'],
    description:
      'The shape out-of-focus highlights take: a rectangle, a polygon of 3 to 10 blades, or round.',
  },
  {
    key: 'imageAssetId',
    label: 'Image asset',
    group: 'time',
    valueType: 'string',
    appliesTo: ['image'],
    description: 'Image media asset shown by an image layer.',
  },
  {
    key: 'videoAssetId',
    label: 'Video source',
    group: 'time',
    valueType: 'string',
    appliesTo: ['video'],
    description:
      "Video media asset a video layer shows from each key on, at the clip's own source time (a camera switch); the sound stays with the clip's media.",
  },
]

export const DISCRETE_PROPERTY_KEYS: readonly string[] = DISCRETE_PROPERTY_DEFINITIONS.map(({ key }) => key)

/**
 * A Map finds nothing but the keys put into it, whereas a plain object would also answer to
 * inherited names such as "constructor".
 */
const DISCRETE_DEFINITION_BY_KEY: ReadonlyMap<string, DiscretePropertyDefinition> = new Map(
  DISCRETE_PROPERTY_DEFINITIONS.map((definition) => [definition.key, definition]),
)

/**
 * Matching is exact and case-sensitive, and a numeric key such as "opacity" gives undefined.
 */
export function discretePropertyDefinition(key: string): DiscretePropertyDefinition | undefined {
  return DISCRETE_DEFINITION_BY_KEY.get(key)
}

/**
 * Tests type and membership without converting anything: the string "true" fails for a boolean,
 * and "Round" fails for a cap whose choice is "round".
 */
export function isDiscreteValue(definition: DiscretePropertyDefinition, value: unknown): boolean {
  if (definition.valueType === 'boolean') return typeof value === 'boolean'
  // With no `values` any string passes, the empty one included, so `fontFamily` is not checked
  // against a list of fonts. The type test comes first because `includes` expects a string.
  return typeof value === 'string' && (!definition.values || definition.values.includes(value))
}

/**
 * Builds the on/off row of one layer style. The label with a full stop added serves as the
 * description, so "Satin enabled" gives "Satin enabled."
 */
function styleSwitch(key: string, label: string): DiscretePropertyDefinition {
  return {
    key,
    label,
    group: 'style',
    valueType: 'boolean',
    appliesTo: STYLED,
    description: `${label}.`,
  }
}
