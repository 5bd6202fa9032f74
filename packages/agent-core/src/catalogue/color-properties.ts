/*
 * Lists the colours of layers that can be keyed, with the kinds of layer each belongs to, and the
 * form their values must have. The definitions are the single source: the list of keys is derived
 * from them when the module loads. A value is `#` with six hexadecimal digits, or eight when it
 * carries an alpha, so `#ff8800` and `#ff880080` fit while the short `#f80` and colour names
 * don't. The pattern is anchored at both ends and has no global flag, so testing it repeatedly
 * keeps no position between calls.
 */
import type { LayerKind } from '../records'

/**
 * Ties a colour to kinds of layer, not to single layers. Whether a certain text has an outline, or
 * a shape a solid fill, is said only in the description and has to be checked on the layer itself.
 */
export interface ColorPropertyDefinition {
  /**
   * Unique in the list, and so the one field to find a definition by.
   */
  key: string
  /**
   * Not unique: `strokeColor` and `layerStrokeColor` are both labelled "Stroke Color", and a shape
   * has both. The first is the shape's own stroke, the second that of its layer style.
   */
  label: string
  /**
   * A colour is offered for exactly these kinds; one that isn't named here doesn't get it, even if
   * it is related. Captions, for instance, have the kind `subtitle` and get none of the colours of
   * `text`.
   */
  appliesTo: readonly LayerKind[]
  description: string
}

/**
 * The kinds that can have layer styles. The ten style colours below, from the drop shadow to the
 * bevel shadow, share this one array, so a kind added here gets all of them at once. Subtitles,
 * controllers, lights and models aren't among them.
 */
const STYLED_KINDS: readonly LayerKind[] = [
  'video',
  'image',
  'text',
  'shape',
  'composition',
  'graphic',
  'lottie',
]

/**
 * The colours of a layer are those whose `appliesTo` includes its kind, which may come from
 * several groups: a shape has its fill and stroke, the ten style colours and the three of
 * extrusion, fifteen in all, while a light has one.
 */
export const COLOR_PROPERTY_DEFINITIONS: readonly ColorPropertyDefinition[] = [
  {
    key: 'textColor',
    label: 'Text Color',
    appliesTo: ['text'],
    description: "The colour of a text's letters.",
  },
  {
    key: 'textBackgroundColor',
    label: 'Plate Color',
    appliesTo: ['text'],
    description: 'The colour of the plate behind a text that has one.',
  },
  {
    key: 'textStrokeColor',
    label: 'Outline Color',
    appliesTo: ['text'],
    description: "The colour of a text's outline, when it has one.",
  },
  {
    key: 'textShadowColor',
    label: 'Text Shadow Color',
    appliesTo: ['text'],
    description: "The colour of a text's shadow, when it has one.",
  },
  {
    key: 'captionColor',
    label: 'Caption Color',
    appliesTo: ['subtitle'],
    description: "The colour of a caption's words.",
  },
  {
    key: 'captionActiveColor',
    label: 'Spoken Word Color',
    appliesTo: ['subtitle'],
    description: 'The colour of the word a caption shows as it is spoken.',
  },
  {
    key: 'captionEmphasisColor',
    label: 'Emphasis Color',
    appliesTo: ['subtitle'],
    description: "The colour of a caption's emphasised words.",
  },
  {
    key: 'fillColor',
    label: 'Fill Color',
    appliesTo: ['shape'],
    description: "A shape's solid fill (a gradient fill animates its stops instead).",
  },
  {
    key: 'strokeColor',
    label: 'Stroke Color',
    appliesTo: ['shape'],
    description: "The colour of a shape's stroke, when it has one.",
  },
  {
    key: 'groupFillColor',
    label: 'Group Fill',
    appliesTo: ['controller'],
    description: "A group box's fill, when it has one.",
  },
  {
    key: 'groupStrokeColor',
    label: 'Group Outline',
    appliesTo: ['controller'],
    description: "A group box's outline, when it has one.",
  },
  {
    key: 'dropShadowColor',
    label: 'Drop Shadow Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's drop shadow style; its opacity stays its own.",
  },
  {
    key: 'innerShadowColor',
    label: 'Inner Shadow Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's inner shadow style; its opacity stays its own.",
  },
  {
    key: 'outerGlowColor',
    label: 'Outer Glow Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's outer glow style; its opacity stays its own.",
  },
  {
    key: 'innerGlowColor',
    label: 'Inner Glow Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's inner glow style; its opacity stays its own.",
  },
  {
    key: 'colorOverlayColor',
    label: 'Color Overlay Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's colour overlay style; its opacity stays its own.",
  },
  {
    key: 'patternOverlayColor',
    label: 'Pattern Overlay Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's pattern overlay style; its opacity stays its own.",
  },
  {
    key: 'satinColor',
    label: 'Satin Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's satin style; its opacity stays its own.",
  },
  {
    key: 'layerStrokeColor',
    label: 'Stroke Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's stroke style; its opacity stays its own.",
  },
  {
    key: 'bevelHighlightColor',
    label: 'Bevel Highlight Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's bevel highlight; its opacity stays its own.",
  },
  {
    key: 'bevelShadowColor',
    label: 'Bevel Shadow Color',
    appliesTo: STYLED_KINDS,
    description: "The colour of a layer's bevel shadow; its opacity stays its own.",
  },
  {
    key: 'lightColor',
    label: 'Light Color',
    appliesTo: ['light'],
    description: "The colour of a light's light.",
  },
  {
    key: 'extrusionSideColor',
    label: 'Side Color',
    appliesTo: ['text', 'shape'],
    description: "The colour of an extruded layer's sides; unset is its front colour.",
  },
  {
    key: 'extrusionBevelColor',
    label: 'Bevel Color',
    appliesTo: ['text', 'shape'],
    description: "The colour of an extruded layer's bevels; unset is its front colour.",
  },
  {
    key: 'extrusionBackColor',
    label: 'Back Color',
    appliesTo: ['text', 'shape'],
    description: "The colour of an extruded layer's back face; unset is its front colour.",
  },
  {
    key: 'materialColor',
    label: 'Surface Color',
    appliesTo: ['model'],
    description: "A primitive's surface colour.",
  },
  {
    key: 'emissiveColor',
    label: 'Emissive Color',
    appliesTo: ['model'],
    description: 'The colour a primitive glows with.',
  },
]

/**
 * Follows the order of the definitions and needs no upkeep of its own. It is typed as plain
 * strings, so any string can be looked up in it, but the compiler won't notice a misspelt key.
 */
export const COLOR_PROPERTY_KEYS: readonly string[] = COLOR_PROPERTY_DEFINITIONS.map(({ key }) => key)

/** The form of a keyed colour value. */
export const KEYFRAME_COLOR = /^#[0-9a-fA-F]{6}(?:[0-9a-fA-F]{2})?$/
