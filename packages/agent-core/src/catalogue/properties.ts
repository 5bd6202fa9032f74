/*
 * Builds the catalogue of numeric layer properties: for each its label, unit, slider range,
 * accepted limits, default and the layer kinds it applies to. Compact rows are expanded into full
 * definitions by small builders, one for ordinary rows and others for corner pins and layer
 * styles, and joined into one ordered table. The key lists, the groups and the lookup map are
 * derived from that table as the module loads. Layer-kind lists and ranges therefore stand above
 * the table, and whatever reads it stands below; the builders are hoisted functions and may come
 * last.
 */
import type { LayerKind } from '../records'
import { PROPERTY_DESCRIPTIONS } from './property-descriptions'

/**
 * A new group needs only a name here and rows that carry it; `PROPERTY_GROUPS` picks it up from
 * the table.
 */
export type PropertyGroup =
  | 'time'
  | 'transform'
  | 'transform3d'
  | 'camera'
  | 'light'
  | 'material'
  | 'geometry'
  | 'model'
  | 'crop'
  | 'cornerPin'
  | 'audio'
  | 'text'
  | 'shape'
  | 'style'

/**
 * The empty unit marks a plain number. For layer styles it also sets the precision, as
 * `styleProperty` shows.
 */
type PropertyUnit = '' | 's' | 'x' | 'px' | '°' | '%' | 'dB'

/**
 * Used for both slider ranges and limits, with the low end first; the tests require low to be
 * strictly below high.
 */
type Range = [low: number, high: number]

/**
 * Slider and limits are separate because neither has to contain the other: `width` slides from 0
 * although its limits start at 1, and `rotation` slides to 360 although 3600 is accepted.
 */
export interface PropertyDefinition {
  /**
   * Compared exactly in lookups, with case, so "Opacity" finds nothing where "opacity" does.
   */
  key: string
  label: string
  group: PropertyGroup
  unit: PropertyUnit
  /** The slider's range; only `limits` decide what is accepted. */
  min: number
  max: number
  decimals: number
  /**
   * Written in the same unit as the slider range, low end first.
   */
  limits: Range
  /** What a layer has while the property is unset; for a layer style, what it starts from when switched on. */
  defaultValue?: number
  /**
   * Refers to one of the shared lists below in most rows, so editing such a list changes every
   * property that uses it.
   */
  appliesTo: readonly LayerKind[]
  description: string
}

type LayerKinds = readonly LayerKind[]

/**
 * The base of several lists below. Anchors and the layer radius use it directly, which is why
 * controllers, cameras and lights have neither.
 */
export const VISUAL: LayerKinds = [
  'video',
  'text',
  'image',
  'graphic',
  'lottie',
  'shape',
  'adjustment',
  'composition',
  'subtitle',
]
/**
 * Adds the controller for the properties it shares with visual layers, among them size, scale,
 * skew and opacity.
 */
export const VISUAL_AND_CONTROLLER: LayerKinds = [...VISUAL, 'controller']
/**
 * Adjustment and subtitle layers are left out, so they get no depth position and no X or Y
 * rotation.
 */
export const THREE_D_CAPABLE: LayerKinds = [
  'video',
  'text',
  'image',
  'graphic',
  'lottie',
  'shape',
  'composition',
  'controller',
  'model',
]
/**
 * Cameras and lights have a position and a point of interest, but no width, scale or opacity.
 */
const SCENE_OBJECTS: LayerKinds = ['camera', 'light']
/**
 * Derived by filtering, so a kind added to `THREE_D_CAPABLE` gains the material properties as
 * well. The controller is taken out, and with it every material, shadow and light setting.
 */
export const LIT_LAYERS: LayerKinds = THREE_D_CAPABLE.filter((kind) => kind !== 'controller')
export const LIGHT: LayerKinds = ['light']
/**
 * For `x`, `y` and `rotation`, which cameras and lights have in common with the layers listed
 * above.
 */
const PLACED: LayerKinds = [...VISUAL_AND_CONTROLLER, ...SCENE_OBJECTS]
/**
 * The counterpart of `PLACED` for `z`, the X and Y rotations and the three orientations.
 */
export const PLACED_IN_3D: LayerKinds = [...THREE_D_CAPABLE, ...SCENE_OBJECTS]
const CROPPABLE: LayerKinds = ['video', 'composition']
/**
 * Holds the same kinds as `STYLED` but is a list of its own, so either can change without the
 * other.
 */
export const CORNER_PINNABLE: LayerKinds = [
  'video',
  'text',
  'image',
  'graphic',
  'lottie',
  'shape',
  'composition',
]
/**
 * A model counts here beside the two kinds that can be cropped, so it takes `timeRemap` and
 * `speedRamp`.
 */
export const TIME_REMAPPABLE: LayerKinds = ['video', 'composition', 'model']
const AUDIBLE: LayerKinds = ['audio', 'video', 'composition']
export const TEXT: LayerKinds = ['text']
export const SHAPE: LayerKinds = ['shape']
/**
 * Shared with the discrete catalogue: the switch that enables a style and the numbers that shape
 * it apply to the same layers.
 */
export const STYLED: LayerKinds = ['video', 'text', 'image', 'graphic', 'lottie', 'shape', 'composition']
/**
 * Serves the extrusion numbers here and the discrete `bevelStyle`, keeping both on text and shape
 * layers.
 */
export const EXTRUDABLE: LayerKinds = ['text', 'shape']

/**
 * Passed twice in the opacity rows of the styles, once as slider and once as limits, so there the
 * slider covers all that is accepted.
 */
const UNIT: Range = [0, 1]
/**
 * A hundred turns either way, while the sliders that use it stop at half a turn; an angle can thus
 * be keyed through many full turns.
 */
const STYLE_ANGLE: Range = [-36_000, 36_000]
const OFFSET_LIMITS: Range = [-100_000, 100_000]
/**
 * Starts at 1, so a width or height of 0 lies outside what is accepted even though the slider
 * reaches it.
 */
const SIZE_LIMITS: Range = [1, 32_768]
/**
 * Ten full turns either way, for values that may spin past 360 degrees.
 */
const TURN_LIMITS: Range = [-3600, 3600]
/**
 * One full turn either way, a tighter bound than the rotations have.
 */
const ORIENTATION_LIMITS: Range = [-360, 360]

/** The numeric properties of layers. Lists, patches and documentation keep this order. */
export const PROPERTY_DEFINITIONS: readonly PropertyDefinition[] = [
  ...properties('time', [
    ['timeRemap', 'Source Time', 's', [0, 60], 3, [0, 86_400], TIME_REMAPPABLE, 0],
    ['speedRamp', 'Speed ramp', 'x', [0.25, 8], 2, [0.01, 100], TIME_REMAPPABLE, 1],
  ]),
  ...properties('transform', [
    ['x', 'X Position', 'px', [-1000, 2000], 0, OFFSET_LIMITS, PLACED, 0],
    ['y', 'Y Position', 'px', [-1000, 2000], 0, OFFSET_LIMITS, PLACED, 0],
    ['width', 'Width', 'px', [0, 2000], 0, SIZE_LIMITS, VISUAL_AND_CONTROLLER],
    ['height', 'Height', 'px', [0, 2000], 0, SIZE_LIMITS, VISUAL_AND_CONTROLLER],
    ['anchorX', 'Anchor X', 'px', [-1000, 2000], 0, OFFSET_LIMITS, VISUAL],
    ['anchorY', 'Anchor Y', 'px', [-1000, 2000], 0, OFFSET_LIMITS, VISUAL],
    ['rotation', 'Rotation', '°', [-360, 360], 1, TURN_LIMITS, PLACED, 0],
    ['layerScale', 'Layer Scale', '', [0, 4], 3, [0, 100], VISUAL_AND_CONTROLLER, 1],
    ['skew', 'Skew', '°', [-85, 85], 1, [-85, 85], VISUAL_AND_CONTROLLER, 0],
    ['skewAxis', 'Skew Axis', '°', [-180, 180], 1, TURN_LIMITS, VISUAL_AND_CONTROLLER, 0],
    ['opacity', 'Opacity', '', [0, 1], 2, [0, 1], VISUAL_AND_CONTROLLER, 1],
    ['cornerRadius', 'Layer Radius', 'px', [0, 1000], 0, [0, 1000], VISUAL, 0],
  ]),
  ...properties('transform3d', [
    ['z', 'Z Position', 'px', [-5000, 20_000], 0, OFFSET_LIMITS, PLACED_IN_3D, 0],
    ['rotationX', 'X Rotation', '°', [-360, 360], 1, TURN_LIMITS, PLACED_IN_3D, 0],
    ['rotationY', 'Y Rotation', '°', [-360, 360], 1, TURN_LIMITS, PLACED_IN_3D, 0],
    ['orientationX', 'Orientation X', '°', [-360, 360], 1, ORIENTATION_LIMITS, PLACED_IN_3D, 0],
    ['orientationY', 'Orientation Y', '°', [-360, 360], 1, ORIENTATION_LIMITS, PLACED_IN_3D, 0],
    ['orientationZ', 'Orientation Z', '°', [-360, 360], 1, ORIENTATION_LIMITS, PLACED_IN_3D, 0],
    ['anchorZ', 'Anchor Z', 'px', [-5000, 5000], 0, OFFSET_LIMITS, THREE_D_CAPABLE, 0],
    ['depth', 'Depth', 'px', [1, 20_000], 0, [1, 100_000], ['model']],
    ['pointOfInterestX', 'Point of Interest X', 'px', [-5000, 5000], 0, OFFSET_LIMITS, SCENE_OBJECTS, 0],
    ['pointOfInterestY', 'Point of Interest Y', 'px', [-5000, 5000], 0, OFFSET_LIMITS, SCENE_OBJECTS, 0],
    ['pointOfInterestZ', 'Point of Interest Z', 'px', [-5000, 5000], 0, OFFSET_LIMITS, SCENE_OBJECTS, 0],
  ]),
  ...properties('camera', [
    ['zoom', 'Zoom', 'px', [10, 30_000], 1, [1, 100_000], ['camera']],
    ['focusDistance', 'Focus Distance', 'px', [1, 30_000], 1, [1, 100_000], ['camera']],
    ['aperture', 'Aperture', 'px', [0, 500], 1, [0, 10_000], ['camera'], 25],
    ['blurLevel', 'Blur Level', '%', [0, 400], 0, [0, 1000], ['camera'], 100],
    ['irisRotation', 'Iris Rotation', '°', [-360, 360], 1, [-36_000, 36_000], ['camera'], 0],
    ['irisRoundness', 'Iris Roundness', '%', [0, 100], 0, [0, 100], ['camera'], 0],
    ['irisAspectRatio', 'Iris Aspect Ratio', 'x', [0.25, 4], 2, [0.25, 4], ['camera'], 1],
    ['irisDiffractionFringe', 'Diffraction Fringe', '%', [0, 100], 0, [0, 100], ['camera'], 0],
    ['highlightGain', 'Highlight Gain', '%', [0, 100], 0, [0, 100], ['camera'], 0],
    ['highlightThreshold', 'Highlight Threshold', '%', [0, 100], 0, [0, 100], ['camera'], 100],
    ['highlightSaturation', 'Highlight Saturation', '%', [0, 100], 0, [0, 100], ['camera'], 0],
  ]),
  ...properties('light', [
    ['lightIntensity', 'Intensity', '%', [0, 400], 0, [-1000, 1000], LIGHT, 100],
    ['coneAngle', 'Cone Angle', '°', [1, 180], 0, [1, 180], LIGHT, 90],
    ['coneFeather', 'Cone Feather', '%', [0, 100], 0, [0, 100], LIGHT, 50],
    ['falloffRadius', 'Radius', 'px', [0, 10_000], 0, [0, 100_000], LIGHT, 500],
    ['falloffDistance', 'Falloff Distance', 'px', [0, 10_000], 0, [0, 100_000], LIGHT, 500],
    ['shadowDarkness', 'Shadow Darkness', '%', [0, 100], 0, [0, 100], LIGHT, 100],
    ['shadowDiffusion', 'Shadow Diffusion', 'px', [0, 200], 0, [0, 1000], LIGHT, 0],
  ]),
  ...properties('material', [
    ['lightTransmission', 'Light Transmission', '%', [0, 100], 0, [0, 100], LIT_LAYERS, 0],
    ['ambient', 'Ambient', '%', [0, 200], 0, [0, 200], LIT_LAYERS, 100],
    ['diffuse', 'Diffuse', '%', [0, 200], 0, [0, 200], LIT_LAYERS, 50],
    ['specularIntensity', 'Specular Intensity', '%', [0, 100], 0, [0, 100], LIT_LAYERS, 50],
    ['specularShininess', 'Specular Shininess', '%', [0, 100], 0, [0, 100], LIT_LAYERS, 5],
    ['metal', 'Metal', '%', [0, 100], 0, [0, 100], LIT_LAYERS, 100],
  ]),
  ...properties('geometry', [
    ['extrusionDepth', 'Extrusion Depth', 'px', [0, 2000], 0, [0, 20_000], EXTRUDABLE, 0],
    ['extrusionBevelDepth', 'Bevel Depth', 'px', [0, 200], 1, [0, 2000], EXTRUDABLE, 2],
    ['holeBevelDepth', 'Hole Bevel Depth', '%', [0, 100], 0, [0, 100], EXTRUDABLE, 100],
  ]),
  ...properties('model', [
    ['metalness', 'Metalness', '', [0, 1], 2, [0, 1], ['model'], 0],
    ['roughness', 'Roughness', '', [0, 1], 2, [0, 1], ['model'], 0.5],
    ['emissiveIntensity', 'Emissive Intensity', '', [0, 10], 2, [0, 100], ['model'], 1],
  ]),
  ...properties('crop', [
    ['cropLeft', 'Crop Left', 'px', [0, 4000], 0, [0, 32_768], CROPPABLE, 0],
    ['cropRight', 'Crop Right', 'px', [0, 4000], 0, [0, 32_768], CROPPABLE, 0],
    ['cropTop', 'Crop Top', 'px', [0, 4000], 0, [0, 32_768], CROPPABLE, 0],
    ['cropBottom', 'Crop Bottom', 'px', [0, 4000], 0, [0, 32_768], CROPPABLE, 0],
    ['cropSoftness', 'Crop Softness', 'px', [-2000, 2000], 0, [-32_768, 32_768], CROPPABLE, 0],
  ]),
  ...['Top Left', 'Top Right', 'Bottom Right', 'Bottom Left'].flatMap(cornerPinProperties),
  ...properties('audio', [
    ['volume', 'Volume (dB)', 'dB', [-60, 20], 1, [-60, 12], AUDIBLE, 0],
    ['audioPan', 'Pan', '', [-1, 1], 2, [-1, 1], AUDIBLE, 0],
    ['audioGainLeft', 'Left gain (dB)', 'dB', [-60, 12], 1, [-60, 12], AUDIBLE, 0],
    ['audioGainRight', 'Right gain (dB)', 'dB', [-60, 12], 1, [-60, 12], AUDIBLE, 0],
  ]),
  ...properties('text', [
    ['textStyleScale', 'Style Preset Scale', 'x', [0.5, 6], 2, [0.1, 10], TEXT, 1],
    ['fontSize', 'Font Size', 'px', [8, 500], 0, [1, 2000], TEXT, 60],
    ['lineHeight', 'Line Height', 'x', [0.5, 3], 2, [0.1, 5], TEXT, 1.2],
    ['paragraphSpacing', 'Paragraph Spacing', 'px', [0, 200], 0, [0, 1000], TEXT, 0],
    ['textIndent', 'Indent', 'px', [-200, 200], 0, [-1000, 1000], TEXT, 0],
    ['textPadding', 'Text Padding', 'px', [0, 160], 0, [0, 1000], TEXT, 16],
    ['backgroundRadius', 'Background Radius', 'px', [0, 200], 0, [0, 1000], TEXT, 0],
    ['textShadowOffsetX', 'Shadow X', 'px', [-100, 100], 0, [-1000, 1000], TEXT, 0],
    ['textShadowOffsetY', 'Shadow Y', 'px', [-100, 100], 0, [-1000, 1000], TEXT, 0],
    ['textShadowBlur', 'Shadow Blur', 'px', [0, 160], 0, [0, 200], TEXT, 0],
    ['strokeWidth', 'Stroke Width', 'px', [0, 24], 0, [0, 1000], TEXT, 0],
    ['counterValue', 'Counter Value', '', [0, 1000], 2, [-1e15, 1e15], TEXT, 0],
    ['textPathOffset', 'Path Offset', '%', [-100, 100], 1, [-10_000, 10_000], TEXT, 0],
  ]),
  ...properties('shape', [
    ['trimPathStart', 'Trim Paths Start', '%', [0, 100], 1, [0, 100], SHAPE, 0],
    ['trimPathEnd', 'Trim Paths End', '%', [0, 100], 1, [0, 100], SHAPE, 100],
    ['trimPathOffset', 'Trim Paths Offset', '°', [-360, 360], 1, TURN_LIMITS, SHAPE, 0],
    ['taperStartWidth', 'Taper Start Width', '%', [0, 200], 1, [0, 1000], SHAPE],
    ['taperEndWidth', 'Taper End Width', '%', [0, 200], 1, [0, 1000], SHAPE],
    ['taperStartLength', 'Taper Start Length', '%', [0, 100], 1, [0, 100], SHAPE],
    ['taperEndLength', 'Taper End Length', '%', [0, 100], 1, [0, 100], SHAPE],
    ['cornerTopLeft', 'Top-left Corner', 'px', [0, 500], 0, [0, 10_000], SHAPE],
    ['cornerTopRight', 'Top-right Corner', 'px', [0, 500], 0, [0, 10_000], SHAPE],
    ['cornerBottomRight', 'Bottom-right Corner', 'px', [0, 500], 0, [0, 10_000], SHAPE],
    ['cornerBottomLeft', 'Bottom-left Corner', 'px', [0, 500], 0, [0, 10_000], SHAPE],
    ['strokeDash', 'Dash', 'px', [0, 200], 1, [0, 10_000], SHAPE],
    ['strokeGap', 'Gap', 'px', [0, 200], 1, [0, 10_000], SHAPE],
    ['strokeDash2', 'Dash 2', 'px', [0, 200], 1, [0, 10_000], SHAPE],
    ['strokeGap2', 'Gap 2', 'px', [0, 200], 1, [0, 10_000], SHAPE],
    ['strokeDash3', 'Dash 3', 'px', [0, 200], 1, [0, 10_000], SHAPE],
    ['strokeGap3', 'Gap 3', 'px', [0, 200], 1, [0, 10_000], SHAPE],
    ['strokeDashOffset', 'Dash Offset', 'px', [-500, 500], 1, [-100_000, 100_000], SHAPE, 0],
    ['gradientAngle', 'Gradient Angle', '°', [-180, 180], 1, [-36_000, 36_000], SHAPE, 0],
    ['gradientCenterX', 'Gradient Center X', '%', [0, 100], 1, [-1000, 1000], SHAPE, 50],
    ['gradientCenterY', 'Gradient Center Y', '%', [0, 100], 1, [-1000, 1000], SHAPE, 50],
    ['gradientFocalX', 'Gradient Focal X', '%', [0, 100], 1, [-1000, 1000], SHAPE],
    ['gradientFocalY', 'Gradient Focal Y', '%', [0, 100], 1, [-1000, 1000], SHAPE],
    ['gradientRadius', 'Gradient Size', '%', [0, 200], 1, [0, 10_000], SHAPE, 100],
    ['starOuterRoundness', 'Outer Roundness', '%', [-100, 100], 1, [-1000, 1000], SHAPE, 0],
    ['starInnerRoundness', 'Inner Roundness', '%', [-100, 100], 1, [-1000, 1000], SHAPE, 0],
    ['strokeMiterLimit', 'Miter Limit', '', [1, 20], 1, [1, 100], SHAPE, 4],
    ['morphProgress', 'Morph', '%', [0, 100], 1, [0, 100], SHAPE, 0],
  ]),
  ...styleProperties([['backgroundBlurSize', 'Background Blur Size', 'px', [0, 200], [0, 1000], 20]]),
  ...shadowStyleProperties('dropShadow', 'Drop Shadow', { opacity: 0.5, size: 24, distance: 12 }),
  ...shadowStyleProperties('innerShadow', 'Inner Shadow', { opacity: 0.5, size: 12, distance: 6 }),
  ...glowStyleProperties('outerGlow', 'Outer Glow', { opacity: 0.75, size: 24 }),
  ...glowStyleProperties('innerGlow', 'Inner Glow', { opacity: 0.75, size: 12 }),
  ...styleProperties([
    ['colorOverlayOpacity', 'Color Overlay Opacity', '', UNIT, UNIT, 1],
    ['gradientOverlayOpacity', 'Gradient Overlay Opacity', '', UNIT, UNIT, 1],
    ['gradientOverlayAngle', 'Gradient Overlay Angle', '°', [-180, 180], STYLE_ANGLE, 0],
    ['gradientOverlayCenterX', 'Gradient Overlay Center X', '%', [0, 100], [-1000, 1000], 50],
    ['gradientOverlayCenterY', 'Gradient Overlay Center Y', '%', [0, 100], [-1000, 1000], 50],
    ['gradientOverlayRadius', 'Gradient Overlay Size', '%', [0, 200], [0, 10_000], 100],
    ['patternOverlayOpacity', 'Pattern Overlay Opacity', '', UNIT, UNIT, 0.5],
    ['patternOverlayScale', 'Pattern Overlay Scale', '%', [10, 400], [1, 1000], 100],
    ['patternOverlayAngle', 'Pattern Overlay Angle', '°', [-180, 180], STYLE_ANGLE, 0],
    ['satinOpacity', 'Satin Opacity', '', UNIT, UNIT, 0.5],
    ['satinAngle', 'Satin Angle', '°', [-180, 180], STYLE_ANGLE, 19],
    ['satinDistance', 'Satin Distance', 'px', [0, 100], [0, 250], 11],
    ['satinSize', 'Satin Size', 'px', [0, 100], [0, 250], 14],
    ['layerStrokeSize', 'Stroke Size', 'px', [0, 100], [0, 250], 4],
    ['layerStrokeOpacity', 'Stroke Opacity', '', UNIT, UNIT, 1],
    ['bevelDepth', 'Bevel Depth', '%', [1, 500], [1, 1000], 100],
    ['bevelSize', 'Bevel Size', 'px', [0, 100], [0, 250], 5],
    ['bevelSoften', 'Bevel Soften', 'px', [0, 16], [0, 16], 0],
    ['bevelAngle', 'Bevel Angle', '°', [-180, 180], STYLE_ANGLE, 120],
    ['bevelAltitude', 'Bevel Altitude', '°', [0, 90], [0, 90], 30],
    ['bevelHighlightOpacity', 'Bevel Highlight Opacity', '', UNIT, UNIT, 0.75],
    ['bevelShadowOpacity', 'Bevel Shadow Opacity', '', UNIT, UNIT, 0.75],
    ['fillOpacity', 'Fill Opacity', '', UNIT, UNIT, 1],
  ]),
]

/**
 * Keeps the table's order. Computed once, so it and the other derived lists do not follow later
 * changes to the table.
 */
export const PROPERTY_KEYS: readonly string[] = PROPERTY_DEFINITIONS.map(({ key }) => key)

/**
 * Covers the "transform" group alone. `z`, `rotationX` and the rest of "transform3d" are missing
 * here, although `isTransformProperty` returns true for them.
 */
export const TRANSFORM_PROPERTY_KEYS: readonly string[] = keysOfGroup('transform')

/**
 * Gathers the numbers of all layer styles, from the background blur to `fillOpacity`; the switches
 * such as `satinEnabled` are in the discrete catalogue.
 */
export const STYLE_PROPERTY_KEYS: readonly string[] = keysOfGroup('style')

/**
 * Should two rows share a key, the later would replace the earlier here while both stayed in the
 * table; the tests guard against such duplicates.
 */
const DEFINITION_BY_KEY: ReadonlyMap<string, PropertyDefinition> = new Map(
  PROPERTY_DEFINITIONS.map((definition) => [definition.key, definition]),
)

/** The definition of a numeric property; discrete, colour and list keys have none. */
export function propertyDefinition(key: string): PropertyDefinition | undefined {
  return DEFINITION_BY_KEY.get(key)
}

/** As `propertyDefinition`, for keys that the catalogue is known to hold. */
export function numericProperty(key: string): PropertyDefinition {
  // Turns a missing definition into an error that names the key, so a misspelt constant shows at
  // the call and not later as an undefined range.
  const definition = propertyDefinition(key)
  if (!definition) throw new Error(`No numeric property is called "${key}".`)
  return definition
}

/** Whether the key is a number of a layer's `transform`. */
export function isTransformProperty(key: string): boolean {
  // An unknown key gives an undefined group and so false, not an error. Discrete and colour keys
  // end the same way.
  const group = propertyDefinition(key)?.group
  return group === 'transform' || group === 'transform3d'
}

/**
 * Lists each group once, in the order in which it first appears, since a Set keeps insertion
 * order. Joining the groups gives back `PROPERTY_KEYS` only while the rows of a group are
 * adjacent; a "text" row placed after "shape" would move forward in the grouped view.
 */
export const PROPERTY_GROUPS: readonly {
  id: PropertyGroup
  properties: readonly string[]
}[] = [...new Set(PROPERTY_DEFINITIONS.map(({ group }) => group))].map((id) => ({
  id,
  properties: keysOfGroup(id),
}))

/**
 * The shorthand of one ordinary row. Its key must be a key of the description table, which ties
 * each row to its text. The slider range comes before `decimals` and the limits after it; both are
 * number pairs, so the compiler cannot notice if they are swapped.
 */
type PropertyRow = [
  key: keyof typeof PROPERTY_DESCRIPTIONS,
  label: string,
  unit: PropertyUnit,
  range: Range,
  decimals: number,
  limits: Range,
  appliesTo: LayerKinds,
  defaultValue?: number,
]

/**
 * Expands rows that share a group. The `fontSize` row with [8, 500], 0, [1, 2000] and 60 becomes
 * min 8, max 500, no decimals, limits 1 to 2000 and a default of 60.
 */
function properties(group: PropertyGroup, rows: PropertyRow[]): PropertyDefinition[] {
  // The default is compared with undefined because 0 is a common default, as for `rotation`, and a
  // plain truth test would drop it. A row without one, such as `width`, gets no `defaultValue`
  // property at all.
  return rows.map(([key, label, unit, [min, max], decimals, limits, appliesTo, defaultValue]) => ({
    key,
    label,
    group,
    unit,
    min,
    max,
    decimals,
    limits,
    ...(defaultValue !== undefined && { defaultValue }),
    appliesTo,
    description: PROPERTY_DESCRIPTIONS[key],
  }))
}

/**
 * Shorter than `PropertyRow`: group and layer kinds are fixed for styles and the decimals follow
 * from the unit. The default is required here, since it is what a style starts from when switched
 * on.
 */
type StyleRow = [
  key: keyof typeof PROPERTY_DESCRIPTIONS,
  label: string,
  unit: PropertyUnit,
  range: Range,
  limits: Range,
  defaultValue: number,
]

/**
 * For styles whose descriptions are in the shared table; the shadow and glow builders write their
 * own.
 */
function styleProperties(rows: StyleRow[]): PropertyDefinition[] {
  // The row is spread into the first six parameters of `styleProperty` and the description fills
  // the seventh, so the order of `StyleRow` must match that parameter list.
  return rows.map((row) => styleProperty(...row, PROPERTY_DESCRIPTIONS[row[0]]))
}

/**
 * Makes the X and Y offsets of one corner from its spoken name. "Top Left" gives the keys
 * `cornerPinTopLeftX` and `cornerPinTopLeftY`; `replace` with a string removes one space, which is
 * as many as each name has. A default of 0 leaves the corner where it rests, and positive values
 * move it right or down.
 */
function cornerPinProperties(corner: string): PropertyDefinition[] {
  return (['X', 'Y'] as const).map((axis) => ({
    key: `cornerPin${corner.replace(' ', '')}${axis}`,
    label: `Corner Pin ${corner} ${axis}`,
    group: 'cornerPin',
    unit: 'px',
    min: -2000,
    max: 2000,
    decimals: 1,
    limits: [-32_768, 32_768],
    defaultValue: 0,
    appliesTo: CORNER_PINNABLE,
    description: `How far the ${corner.toLowerCase()} corner is pinned ${axis === 'X' ? 'right' : 'down'} of where it rests, in layer pixels.`,
  }))
}

/**
 * The single place where a style's number gets its group and layer kinds; both the row form and
 * the shadow and glow builders end here.
 */
function styleProperty(
  key: string,
  label: string,
  unit: PropertyUnit,
  [min, max]: Range,
  limits: Range,
  defaultValue: number,
  description: string,
): PropertyDefinition {
  // Unitless styles are opacities from 0 to 1, where one decimal could not show a default such as
  // 0.75. Pixels, percentages and degrees make do with one.
  const decimals = unit === '' ? 2 : 1
  return {
    key,
    label,
    group: 'style',
    unit,
    min,
    max,
    decimals,
    limits,
    defaultValue,
    appliesTo: STYLED,
    description,
  }
}

/**
 * Makes the opacity, size and spread that shadows and glows have in common. With the prefix
 * "outerGlow" the keys are `outerGlowOpacity`, `outerGlowSize` and `outerGlowSpread`. The prefix
 * is a plain string, so the compiler does not check these keys against the description table.
 * Spread starts at 0 for each style, and only opacity and size differ.
 */
function glowStyleProperties(
  prefix: string,
  label: string,
  defaults: { opacity: number; size: number },
): PropertyDefinition[] {
  // Lowercase for use within a sentence: "Outer Glow" reads "How far the outer glow blurs, in
  // pixels."
  const name = label.toLowerCase()
  return [
    styleProperty(
      `${prefix}Opacity`,
      `${label} Opacity`,
      '',
      UNIT,
      UNIT,
      defaults.opacity,
      `${label} opacity, 0 to 1.`,
    ),
    styleProperty(
      `${prefix}Size`,
      `${label} Size`,
      'px',
      [0, 200],
      [0, 1000],
      defaults.size,
      `How far the ${name} blurs, in pixels.`,
    ),
    styleProperty(
      `${prefix}Spread`,
      `${label} Spread`,
      '%',
      [0, 100],
      [0, 100],
      0,
      `Percent of the ${name}'s size that stays solid (a choke inside the layer).`,
    ),
  ]
}

/**
 * A shadow is a glow with a direction: the three shared numbers come first, then angle and
 * distance, five in all. The drop shadow starts at opacity 0.5, size 24 and distance 12, the inner
 * shadow at half that size and distance.
 */
function shadowStyleProperties(
  prefix: string,
  label: string,
  defaults: { opacity: number; size: number; distance: number },
): PropertyDefinition[] {
  // `defaults` is passed on whole; the glow builder reads opacity and size from it and leaves
  // `distance` to the row below.
  return [
    ...glowStyleProperties(prefix, label, defaults),
    styleProperty(
      `${prefix}Angle`,
      `${label} Angle`,
      '°',
      [-180, 180],
      STYLE_ANGLE,
      120,
      'Where the light comes from, degrees anticlockwise from the right (120: upper left).',
    ),
    styleProperty(
      `${prefix}Distance`,
      `${label} Distance`,
      'px',
      [0, 200],
      [0, 10_000],
      defaults.distance,
      `How far the ${label.toLowerCase()} falls from the layer, in pixels.`,
    ),
  ]
}

/**
 * Scans the whole table and returns a new array in table order. It is hoisted but reads
 * `PROPERTY_DEFINITIONS`, so it can be called only once that constant has been set, as the derived
 * lists above do. A group without rows gives an empty array.
 */
export function keysOfGroup(group: PropertyGroup): string[] {
  return PROPERTY_DEFINITIONS.filter((definition) => definition.group === group).map(({ key }) => key)
}
