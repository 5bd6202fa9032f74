import type {
  ExtraFill,
  ExtraStroke,
  FractionPair,
  GradientGeometry,
  PathSubpath,
  PathVertex,
  ShapeBoolean,
  ShapeGeometry,
  ShapeOperator,
  ShapePart,
  ShapeRepeater,
} from '../records'
import {
  choiceOf,
  type FieldReaders,
  listOf,
  numberWithin,
  type Reader,
  readColor,
  readFlag,
  readNumber,
  recordOf,
  wholeWithin,
} from '../values/field-readers'
import { normalizeGradientStops } from '../values/paint'
import { isNumber, isRecord } from '../values/stored-fields'

const MAX_PARTS = 12
/** A part in a part in a part in the shape. */
const MAX_PART_DEPTH = 3

export const readShapeType = choiceOf(
  'rectangle',
  'circle',
  'ellipse',
  'triangle',
  'star',
  'polygon',
  'heart',
  'path',
)

export const readFillType = choiceOf('solid', 'linear', 'radial', 'conic', 'diamond')

const readPair: Reader<FractionPair> = (value) =>
  Array.isArray(value) && value.length === 2 && value.every(isNumber) ? (value as FractionPair) : undefined

const readVertex: Reader<PathVertex> = (value) => {
  const position = isRecord(value) && readPair(value.position)
  if (!position) return undefined
  const feather = readNumber(value.feather)
  const tangentMode = choiceOf('corner', 'smooth', 'continuous', 'broken')(value.tangentMode)
  return {
    position,
    inHandle: readPair(value.inHandle) ?? [0, 0],
    outHandle: readPair(value.outHandle) ?? [0, 0],
    ...(feather !== undefined && { feather }),
    ...(tangentMode && { tangentMode }),
  }
}

export const readVertices = listOf(readVertex)

export const readSubpaths = listOf(
  recordOf<PathSubpath>({ vertices: readVertices, closed: readFlag }, ['vertices']),
)

export const readGradientStops: Reader<NonNullable<ExtraFill['gradientStops']>> = (value) =>
  normalizeGradientStops(value) ?? undefined

const GRADIENT_GEOMETRY: FieldReaders<GradientGeometry> = {
  gradientAngle: readNumber,
  gradientCenterX: readNumber,
  gradientCenterY: readNumber,
  gradientFocalX: readNumber,
  gradientFocalY: readNumber,
  gradientRadius: readNumber,
}

const readOpacity = numberWithin(0, 1)

export const readExtraFills = listOf(
  recordOf<ExtraFill>(
    {
      ...GRADIENT_GEOMETRY,
      color: readColor,
      opacity: readOpacity,
      enabled: readFlag,
      fillType: readFillType,
      gradientStops: readGradientStops,
    },
    ['color'],
  ),
)

export const readExtraStrokes = listOf(
  recordOf<ExtraStroke>(
    {
      color: readColor,
      width: numberWithin(0, 1000),
      opacity: readOpacity,
      enabled: readFlag,
      behindFill: readFlag,
      dash: numberWithin(0, 10_000),
      gap: numberWithin(0, 10_000),
      dashOffset: readNumber,
    },
    ['color', 'width'],
  ),
)

type Operator<Type extends ShapeOperator['type']> = Extract<ShapeOperator, { type: Type }>

const OPERATORS: { [Type in ShapeOperator['type']]: Reader<Operator<Type>> } = {
  offset: operator('offset', ['amount'], {
    amount: numberWithin(-1000, 1000),
    join: choiceOf('miter', 'round', 'bevel'),
    miterLimit: numberWithin(1, 100),
  }),
  roundCorners: operator('roundCorners', ['radius'], { radius: numberWithin(0, 10_000) }),
  zigZag: operator('zigZag', ['size', 'ridges'], {
    size: numberWithin(0, 1000),
    ridges: wholeWithin(0, 100),
    smooth: readFlag,
  }),
  puckerBloat: operator('puckerBloat', ['amount'], { amount: numberWithin(-100, 100) }),
  twist: operator('twist', ['angle'], { angle: readNumber, centerX: readNumber, centerY: readNumber }),
  wiggle: operator('wiggle', ['size', 'detail', 'speed'], {
    size: numberWithin(0, 1000),
    detail: wholeWithin(1, 20),
    speed: numberWithin(0, 100),
    correlation: numberWithin(0, 100),
    seed: wholeWithin(0, 99_999),
    smooth: readFlag,
  }),
}

export const readShapeOperators = listOf<ShapeOperator>((value) => {
  const type = isRecord(value) ? value.type : undefined
  return typeof type === 'string' && Object.hasOwn(OPERATORS, type)
    ? OPERATORS[type as ShapeOperator['type']](value)
    : undefined
}, MAX_PARTS)

export const readShapeRepeater = recordOf<ShapeRepeater>(
  {
    copies: wholeWithin(1, 100),
    offset: readNumber,
    positionX: readNumber,
    positionY: readNumber,
    rotation: readNumber,
    scale: numberWithin(1, 1000),
    anchorX: readNumber,
    anchorY: readNumber,
    startOpacity: readOpacity,
    endOpacity: readOpacity,
    stack: choiceOf('above', 'below'),
    enabled: readFlag,
  },
  ['copies'],
)

/** The numbers of a shape's outline. */
export const GEOMETRY_NUMBERS = {
  cornerRadius: numberWithin(0, 10_000),
  cornerTopLeft: numberWithin(0, 10_000),
  cornerTopRight: numberWithin(0, 10_000),
  cornerBottomRight: numberWithin(0, 10_000),
  cornerBottomLeft: numberWithin(0, 10_000),
  points: wholeWithin(3, 100),
  innerRadius: numberWithin(0.01, 1),
  starOuterRoundness: readNumber,
  starInnerRoundness: readNumber,
} as const satisfies Partial<FieldReaders<ShapeGeometry>>

export const readTriangleDirection = choiceOf('up', 'down', 'left', 'right')

/** A shape within a shape or what one morphs into; a path needs its vertices. */
export function normalizeShapeDefinition(value: unknown, depth = 0): ShapePart | undefined {
  if (depth > MAX_PART_DEPTH) return undefined
  const part = recordOf<ShapePart>(partReaders(depth), ['shapeType'])(value)
  return part && (part.shapeType !== 'path' || part.pathVertices || part.vertices) ? part : undefined
}

export function readShapeBooleans(depth = 0): Reader<ShapeBoolean[]> {
  return listOf((value) => {
    const part = normalizeShapeDefinition(value, depth)
    const { operation, enabled } = isRecord(value) ? value : {}
    const kind = choiceOf('union', 'subtract', 'intersect', 'exclude')(operation)
    return part && kind && { ...part, operation: kind, ...(typeof enabled === 'boolean' && { enabled }) }
  }, MAX_PARTS)
}

function partReaders(depth: number): FieldReaders<ShapePart> {
  return {
    ...GEOMETRY_NUMBERS,
    shapeType: readShapeType,
    direction: readTriangleDirection,
    pathVertices: readVertices,
    pathSubpaths: readSubpaths,
    pathClosed: readFlag,
    shapeOperators: readShapeOperators,
    shapeRepeater: readShapeRepeater,
    shapeBooleans: readShapeBooleans(depth + 1),
    x: readNumber,
    y: readNumber,
    width: numberWithin(0, 1000),
    height: numberWithin(0, 1000),
    rotation: readNumber,
    vertices: listOf(readPair),
  }
}

function operator<Type extends ShapeOperator['type']>(
  type: Type,
  required: readonly (keyof Operator<Type> & string)[],
  readers: Omit<FieldReaders<Operator<Type>>, 'type' | 'enabled'>,
): Reader<Operator<Type>> {
  const fields = { type: choiceOf(type), enabled: readFlag, ...readers }
  return recordOf(fields as unknown as FieldReaders<Operator<Type>>, required)
}
