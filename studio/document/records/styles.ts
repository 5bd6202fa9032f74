/*
 * Turns the stored looks of a layer, from shadows and glows to overlays, bevel and stroke, into
 * typed values, or into nothing where they cannot be used. Each reader is a table of fields handed
 * to `recordOf`, mostly with the names that must be present, and the types are inferred from the
 * readers, so table and type cannot drift apart. `readLayerStyles` joins them all at the end.
 * Numbers are read in two ways: `numberFitting` refuses what lies beyond the limits of a property,
 * while other styles leave such values to the shared `numberOfProperty`.
 */
import { BLEND_MODES, PAINT_BLEND_MODES } from '@quobrix/agent-core/catalogue/paint-blend-modes'
import { numericProperty } from '@quobrix/agent-core/catalogue/properties'
import { parseHexColor } from '@/base/color'
import {
  choiceOf,
  type Found,
  type Reader,
  readColor,
  readFlag,
  recordOf,
  withDefault,
} from '../values/field-readers'
import { numberOfProperty } from '../values/property-readers'
import { type Fields, isNumber } from '../values/stored-fields'
import { normalizeGradientStops, readGradientType } from './shapes'

/**
 * The choices come from the catalogue, so a mode added there is accepted here and enters the types
 * below without a second list.
 */
export const readPaintBlendMode = choiceOf(...PAINT_BLEND_MODES)
export const readBlendMode = choiceOf(...BLEND_MODES)

export type PaintBlendMode = Found<typeof readPaintBlendMode>
export type BlendMode = Found<typeof readBlendMode>

/** On unless false. */
const readSwitchedOff: Reader<boolean> = (value) => (value === false ? value : undefined)

/** Styles keep their opacity apart from their colour. */
const readOpaqueColor: Reader<string> = (value) => {
  const text = typeof value === 'string' ? value.trim() : ''
  // At most seven characters are kept, so alpha digits behind `#112233` would fall away instead of
  // competing with the separate opacity field.
  return parseHexColor(text) ? text.slice(0, 7) : undefined
}

/** A number beyond the limits of its property is none. */
function numberFitting(property: string): Reader<number> {
  const [low, high] = numericProperty(property).limits
  // Both limits belong to the range. A value outside is refused, not moved to the nearest limit,
  // so a required field with such a number costs the whole style.
  return (value) => (isNumber(value) && value >= low && value <= high ? value : undefined)
}

/**
 * The fields that a glow or shadow must bring. `enabled` is not among them, because its absence
 * already means on.
 */
const GLOW = ['color', 'opacity', 'size', 'spread'] as const
const SHADOW = [...GLOW, 'distance', 'angle'] as const

type ShadowKind = 'dropShadow' | 'innerShadow'

/** Sizes in px, `spread` in percent. */
const glowFields = (kind: ShadowKind | 'outerGlow' | 'innerGlow') => ({
  enabled: readSwitchedOff,
  color: readOpaqueColor,
  opacity: numberFitting(`${kind}Opacity`),
  size: numberFitting(`${kind}Size`),
  spread: numberFitting(`${kind}Spread`),
})

/**
 * The kind is the prefix of the property whose limits apply: for `dropShadow`, `distance` is held
 * to the limits of `dropShadowDistance`.
 */
const shadowFields = (kind: ShadowKind) => ({
  ...glowFields(kind),
  distance: numberFitting(`${kind}Distance`),
  /** Where the light comes from, anticlockwise from the right. */
  angle: numberFitting(`${kind}Angle`),
})

const normalizeShadowStyle = (kind: ShadowKind) => recordOf(shadowFields(kind), SHADOW)

/**
 * Drops a wrong optional field and keeps the rest, which for opacity and blending is too lenient;
 * the exported reader below compares those two again.
 */
const readGradientOverlay = recordOf(
  {
    enabled: readSwitchedOff,
    opacity: numberFitting('gradientOverlayOpacity'),
    blendMode: readPaintBlendMode,
    fillType: readGradientType,
    gradientStops: normalizeGradientStops,
    gradientAngle: numberFitting('gradientOverlayAngle'),
    gradientCenterX: numberFitting('gradientOverlayCenterX'),
    gradientCenterY: numberFitting('gradientOverlayCenterY'),
    gradientFocalX: numberFitting('gradientFocalX'),
    gradientFocalY: numberFitting('gradientFocalY'),
    gradientRadius: numberFitting('gradientOverlayRadius'),
  },
  ['fillType', 'gradientStops'],
)

export interface GradientOverlayStyle extends Found<typeof readGradientOverlay> {}

/** Nothing where its opacity or blending is given and wrong. */
export const normalizeGradientOverlayStyle: Reader<GradientOverlayStyle> = (value) => {
  const overlay = readGradientOverlay(value)
  if (!overlay) return undefined
  // Taken from the raw value, since the reader has already dropped what it could not use. Given
  // `blendMode: 'nonsense'`, the overlay holds undefined, the two differ and the style is refused.
  // Without a `blendMode` both sides are undefined and it passes.
  const { opacity, blendMode } = value as Fields
  return overlay.opacity === opacity && overlay.blendMode === blendMode ? overlay : undefined
}

/**
 * Direction and the two blend modes have defaults and so are missing from the required names. The
 * other fields except `enabled` must be present and within their limits, or there is no bevel at
 * all.
 */
export const normalizeBevelStyle = recordOf(
  {
    enabled: readSwitchedOff,
    style: choiceOf('inner', 'outer', 'emboss', 'pillow'),
    technique: choiceOf('smooth', 'chisel-hard', 'chisel-soft'),
    direction: withDefault(choiceOf('up', 'down'), 'up'),
    depth: numberFitting('bevelDepth'),
    size: numberFitting('bevelSize'),
    soften: numberFitting('bevelSoften'),
    angle: numberFitting('bevelAngle'),
    altitude: numberFitting('bevelAltitude'),
    highlightColor: readOpaqueColor,
    highlightOpacity: numberFitting('bevelHighlightOpacity'),
    highlightMode: withDefault(readPaintBlendMode, 'screen'),
    shadowColor: readOpaqueColor,
    shadowOpacity: numberFitting('bevelShadowOpacity'),
    shadowMode: withDefault(readPaintBlendMode, 'multiply'),
  },
  [
    ...(['style', 'technique', 'depth', 'size', 'soften', 'angle', 'altitude'] as const),
    ...(['highlightColor', 'highlightOpacity', 'shadowColor', 'shadowOpacity'] as const),
  ],
)

export interface BevelStyle extends Found<typeof normalizeBevelStyle> {}

/**
 * Pattern and colour are enough for this style; the remaining fields may stay absent, and no
 * default is filled in here for whoever draws it.
 */
const readPatternOverlay = recordOf(
  {
    enabled: readFlag,
    pattern: choiceOf('dots', 'lines', 'checks', 'grid', 'noise'),
    color: readColor,
    opacity: numberOfProperty('patternOverlayOpacity'),
    blendMode: readPaintBlendMode,
    /** Percent of a tile of 24 px. */
    scale: numberOfProperty('patternOverlayScale'),
    angle: numberOfProperty('patternOverlayAngle'),
  },
  ['pattern', 'color'],
)

export interface PatternOverlayStyle extends Found<typeof readPatternOverlay> {}

const readSatin = recordOf(
  {
    enabled: readFlag,
    color: readColor,
    opacity: numberOfProperty('satinOpacity'),
    blendMode: readPaintBlendMode,
    angle: numberOfProperty('satinAngle'),
    distance: numberOfProperty('satinDistance'),
    size: numberOfProperty('satinSize'),
    invert: readFlag,
  },
  ['color'],
)

export interface SatinStyle extends Found<typeof readSatin> {}

const readLayerStroke = recordOf(
  {
    enabled: readFlag,
    color: readColor,
    opacity: numberOfProperty('layerStrokeOpacity'),
    size: numberOfProperty('layerStrokeSize'),
    position: choiceOf('outside', 'inside', 'center'),
  },
  ['color'],
)

export interface LayerStrokeStyle extends Found<typeof readLayerStroke> {}

/**
 * No name is required at this level, so one unusable style does not cost the layer its others. The
 * drop shadow has its own table instead of `normalizeShadowStyle` because of `knocksOut`, which is
 * stored only when false.
 */
export const readLayerStyles = recordOf({
  backgroundBlur: recordOf({ enabled: readFlag, size: numberOfProperty('backgroundBlurSize') }, ['size']),
  dropShadow: recordOf({ ...shadowFields('dropShadow'), knocksOut: readSwitchedOff }, SHADOW),
  innerShadow: normalizeShadowStyle('innerShadow'),
  outerGlow: recordOf(glowFields('outerGlow'), GLOW),
  innerGlow: recordOf(glowFields('innerGlow'), GLOW),
  colorOverlay: recordOf(
    {
      enabled: readFlag,
      color: readColor,
      opacity: numberOfProperty('colorOverlayOpacity'),
      blendMode: readPaintBlendMode,
    },
    ['color'],
  ),
  gradientOverlay: normalizeGradientOverlayStyle,
  patternOverlay: readPatternOverlay,
  satin: readSatin,
  stroke: readLayerStroke,
  bevel: normalizeBevelStyle,
  /** Of the layer's own picture, its styles excepted. */
  fillOpacity: numberOfProperty('fillOpacity'),
  knockout: choiceOf('shallow', 'deep'),
})

export type LayerStyles = Found<typeof readLayerStyles>
/**
 * Taken from the inner shadow, so the type lacks `knocksOut`, which belongs to the drop shadow
 * alone.
 */
export type ShadowStyle = NonNullable<LayerStyles['innerShadow']>
export type GlowStyle = NonNullable<LayerStyles['innerGlow']>
