import { LINE_CAPS, LINE_JOINS } from '@quobrix/agent-core/catalogue/discrete-properties'
import {
  EXTRA_STROKE_LIMITS,
  OPERATOR_LIMITS,
  OUTLINE_LIMITS,
  REPEATER_LIMITS,
} from '@quobrix/agent-core/catalogue/setting-limits'
import { parseHexColor } from '@/base/color'
import type { Rect } from '@/base/geometry'
import {
  choiceOf,
  eitherOf,
  type Found,
  listOf,
  numberWithin,
  type Reader,
  type RecordOf,
  readColor,
  readFlag,
  readNumber,
  readText,
  recordOf,
  wholeWithin,
} from '../values/field-readers'
import { isNumber } from '../values/stored-fields'
import type { PictureFields } from './items'
import { type PathVertex, readPair, readVertex } from './placement'
import type { BlendMode } from './styles'

const MAX_GRADIENT_STOPS = 32
const MAX_PARTS = 12
/** A part in a part in a part in the shape. */
const MAX_PART_DEPTH = 3

const readOpacity = numberWithin(0, 1)

export const readGradientType = choiceOf('linear', 'radial', 'conic', 'diamond')

export type GradientType = Found<typeof readGradientType>

const readFillType = eitherOf(choiceOf('solid'), readGradientType)

const readGradientStop = recordOf(
  {
    position: numberWithin(0, 100),
    color: (value) => (typeof value === 'string' && parseHexColor(value.trim()) ? value.trim() : undefined),
    /** Opaque when absent. */
    opacity: (value) => (isNumber(value) && value < 1 ? Math.max(0, value) : undefined),
  },
  ['position', 'color'],
)

export interface GradientStop extends Found<typeof readGradientStop> {}

/** 2 to 32 stops by position. */
export const normalizeGradientStops: Reader<GradientStop[]> = (value) => {
  const stops = Array.isArray(value) ? listOf(readGradientStop)(value.slice(0, MAX_GRADIENT_STOPS)) : []
  return stops && stops.length > 1 ? stops.sort((a, b) => a.position - b.position) : undefined
}

/** Centres and radius in percent of the box. */
export const GRADIENT_GEOMETRY = {
  gradientAngle: readNumber,
  gradientCenterX: readNumber,
  gradientCenterY: readNumber,
  gradientFocalX: readNumber,
  gradientFocalY: readNumber,
  gradientRadius: readNumber,
}

export interface GradientGeometry extends RecordOf<typeof GRADIENT_GEOMETRY> {}

const readExtraFill = recordOf(
  {
    ...GRADIENT_GEOMETRY,
    color: readColor,
    opacity: readOpacity,
    enabled: readFlag,
    fillType: readFillType,
    gradientStops: normalizeGradientStops,
  },
  ['color'],
)

export interface ExtraFill extends Found<typeof readExtraFill> {}

const readExtraStroke = recordOf(
  {
    color: readColor,
    width: numberWithin(...EXTRA_STROKE_LIMITS.width),
    opacity: readOpacity,
    enabled: readFlag,
    behindFill: readFlag,
    dash: numberWithin(...EXTRA_STROKE_LIMITS.dash),
    gap: numberWithin(...EXTRA_STROKE_LIMITS.gap),
    dashOffset: readNumber,
  },
  ['color', 'width'],
)

export interface ExtraStroke extends Found<typeof readExtraStroke> {}

/** The paint of a shape. */
const SHAPE_STYLE = {
  ...GRADIENT_GEOMETRY,
  fillEnabled: readFlag,
  fillColor: readText,
  fillType: readFillType,
  gradientStops: normalizeGradientStops,
  gradientStartColor: readText,
  gradientEndColor: readText,
  fillRule: choiceOf('nonzero', 'evenodd'),
  strokeEnabled: readFlag,
  strokeColor: readText,
  strokeWidth: readNumber,
  strokeLineCap: choiceOf(...LINE_CAPS),
  strokeLineJoin: choiceOf(...LINE_JOINS),
  strokeMiterLimit: readNumber,
  /** Up to three pairs of dash and gap, px; a gap left unset is as long as its dash. */
  strokeDash: readNumber,
  strokeGap: readNumber,
  strokeDash2: readNumber,
  strokeGap2: readNumber,
  strokeDash3: readNumber,
  strokeGap3: readNumber,
  strokeDashOffset: readNumber,
  extraFills: listOf(readExtraFill),
  extraStrokes: listOf(readExtraStroke),
}

export interface ShapeStyle extends RecordOf<typeof SHAPE_STYLE> {}

const { offset, roundCorners, zigZag, puckerBloat, wiggle } = OPERATOR_LIMITS

/** px, degrees and percent. */
const readShapeOperator = eitherOf(
  recordOf(
    {
      type: choiceOf('offset'),
      enabled: readFlag,
      amount: numberWithin(...offset.amount),
      join: choiceOf(...LINE_JOINS),
      miterLimit: numberWithin(...offset.miterLimit),
    },
    ['type', 'amount'],
  ),
  recordOf(
    { type: choiceOf('roundCorners'), enabled: readFlag, radius: numberWithin(...roundCorners.radius) },
    ['type', 'radius'],
  ),
  recordOf(
    {
      type: choiceOf('zigZag'),
      enabled: readFlag,
      size: numberWithin(...zigZag.size),
      ridges: wholeWithin(...zigZag.ridges),
      smooth: readFlag,
    },
    ['type', 'size', 'ridges'],
  ),
  recordOf(
    { type: choiceOf('puckerBloat'), enabled: readFlag, amount: numberWithin(...puckerBloat.amount) },
    ['type', 'amount'],
  ),
  recordOf(
    {
      type: choiceOf('twist'),
      enabled: readFlag,
      angle: readNumber,
      centerX: readNumber,
      centerY: readNumber,
    },
    ['type', 'angle'],
  ),
  recordOf(
    {
      type: choiceOf('wiggle'),
      enabled: readFlag,
      size: numberWithin(...wiggle.size),
      detail: wholeWithin(...wiggle.detail),
      speed: numberWithin(...wiggle.speed),
      correlation: numberWithin(...wiggle.correlation),
      seed: wholeWithin(...wiggle.seed),
      smooth: readFlag,
    },
    ['type', 'size', 'detail', 'speed'],
  ),
)

export type ShapeOperator = Found<typeof readShapeOperator>

const readShapeRepeater = recordOf(
  {
    copies: wholeWithin(...REPEATER_LIMITS.copies),
    offset: readNumber,
    positionX: readNumber,
    positionY: readNumber,
    rotation: readNumber,
    /** Percent. */
    scale: numberWithin(...REPEATER_LIMITS.scale),
    anchorX: readNumber,
    anchorY: readNumber,
    startOpacity: readOpacity,
    endOpacity: readOpacity,
    stack: choiceOf('above', 'below'),
    enabled: readFlag,
  },
  ['copies'],
)

export interface ShapeRepeater extends Found<typeof readShapeRepeater> {}

const readSubpath = recordOf({ vertices: listOf(readVertex), closed: readFlag }, ['vertices'])

const readRadius = numberWithin(...OUTLINE_LIMITS.cornerRadius)

/** What gives a shape its outline, but for the parts that it is combined with. */
const OUTLINE = {
  shapeType: choiceOf('rectangle', 'circle', 'ellipse', 'triangle', 'star', 'polygon', 'heart', 'path'),
  cornerRadius: readRadius,
  cornerTopLeft: readRadius,
  cornerTopRight: readRadius,
  cornerBottomRight: readRadius,
  cornerBottomLeft: readRadius,
  /** Points of a star, sides of a polygon. */
  points: wholeWithin(...OUTLINE_LIMITS.points),
  /** Of a star, as a share of the outer radius. */
  innerRadius: numberWithin(...OUTLINE_LIMITS.innerRadius),
  /** Percent. */
  starOuterRoundness: readNumber,
  starInnerRoundness: readNumber,
  /** Where a triangle points. */
  direction: choiceOf('up', 'down', 'left', 'right'),
  pathVertices: listOf(readVertex),
  pathSubpaths: listOf(readSubpath),
  /** Closed unless false. */
  pathClosed: readFlag,
  shapeOperators: listOf(readShapeOperator, MAX_PARTS),
  shapeRepeater: readShapeRepeater,
}

export interface ShapeGeometry extends RecordOf<typeof OUTLINE, 'shapeType'> {
  shapeBooleans?: ShapeBoolean[]
}

export type ShapeType = ShapeGeometry['shapeType']

/** A shape inside another; place and size in percent of the parent's box. */
const PART_PLACE = {
  x: readNumber,
  y: readNumber,
  width: numberWithin(0, 1000),
  height: numberWithin(0, 1000),
  rotation: readNumber,
  /** The bare corners of a path without handles. */
  vertices: listOf(readPair),
}

export interface ShapePart extends ShapeGeometry, RecordOf<typeof PART_PLACE> {}

const readCombination = recordOf(
  { operation: choiceOf('union', 'subtract', 'intersect', 'exclude'), enabled: readFlag },
  ['operation'],
)

export interface ShapeBoolean extends ShapePart, Found<typeof readCombination> {}

/** A shape within a shape or what one morphs into; a path needs its vertices. */
export function normalizeShapeDefinition(value: unknown, depth = 0): ShapePart | undefined {
  if (depth > MAX_PART_DEPTH) return undefined
  const readers = { ...OUTLINE, ...PART_PLACE, shapeBooleans: readShapeBooleans(depth + 1) }
  const part = recordOf(readers, ['shapeType'])(value)
  return part && (part.shapeType !== 'path' || part.pathVertices || part.vertices) ? part : undefined
}

function readShapeBooleans(depth = 0): Reader<ShapeBoolean[]> {
  return listOf((value) => {
    const part = normalizeShapeDefinition(value, depth)
    const combination = readCombination(value)
    return part && combination && { ...part, ...combination }
  }, MAX_PARTS)
}

/** The fields that only shapes have. */
export const SHAPE_FIELDS = {
  ...SHAPE_STYLE,
  ...OUTLINE,
  shapeBooleans: readShapeBooleans(),
  shapeMorph: (value: unknown) => normalizeShapeDefinition(value),
  /** 0 to 100. */
  morphProgress: readNumber,
  trimPathMode: choiceOf('individually'),
  /** Percent of the outline, as `trimPathEnd`. */
  trimPathStart: readNumber,
  trimPathEnd: readNumber,
  trimPathOffset: readNumber,
  taperStartLength: readNumber,
  taperEndLength: readNumber,
  taperStartWidth: readNumber,
  taperEndWidth: readNumber,
  /** A graphic layer whose picture fills the shape. */
  htmlPaint: recordOf({ itemId: readText }, ['itemId']),
  /** In a composition that plays as a transition: the clip that fills the shape. */
  transitionSource: choiceOf('outgoing', 'incoming'),
  isMask: readFlag,
  maskType: choiceOf('clip', 'alpha'),
  maskFeather: readNumber,
  maskOpacity: readNumber,
  maskInvert: readFlag,
}

/** One shape layer to be, made of text, of a drawing or of a traced picture. */
export interface ShapeDraft {
  label: string
  paths: ShapePath[]
  opacity: number
  /** For a layer with this box, in pixels of the space that the paths were drawn in. */
  style(box: Rect): ShapeStyle & Pick<PictureFields, 'masks' | 'layerStyles'>
  /** Width over height of the box in which the paint looks as it was drawn. */
  boxRatio?: number
  /** The groups around it, outermost first. */
  groups?: { key: string; label: string; opacity: number; blendMode?: BlendMode }[]
  blendMode?: BlendMode
}

/** In pixels of the box that it was drawn in. */
export interface ShapePath {
  vertices: PathVertex[]
  closed: boolean
}
