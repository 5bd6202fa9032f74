/*
 * Reads the shape fields of a stored record, value by value, into the types the editor works with.
 * Small readers for numbers, flags, choices and colours are put together into readers for records
 * and lists, so the result is made of known fields whose values passed a check. Nested shapes run
 * in a circle: `normalizeShapeDefinition` reads a part with the table from `partReaders`, and that
 * table holds a `readShapeBooleans` reader one level deeper. The depth handed along ends the
 * circle. Nothing here keeps state between calls.
 */
import {
  EXTRA_STROKE_LIMITS,
  OPERATOR_LIMITS,
  OUTLINE_LIMITS,
  REPEATER_LIMITS,
} from '@quobrix/agent-core/catalogue/setting-limits'
import { isRecord } from '@quobrix/agent-core/plain-data'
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
import { isNumber } from '../values/stored-fields'

/**
 * Handed to `listOf` for operators and for booleans. Vertices, subpaths, fills and strokes are
 * read without this limit.
 */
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

/**
 * Exactly two numbers: `[0.5, 1]` passes, while `[0.5]` and `[0, 1, 2]` give undefined. The array
 * itself is handed on, not a copy.
 */
const readPair: Reader<FractionPair> = (value) =>
  Array.isArray(value) && value.length === 2 && value.every(isNumber) ? (value as FractionPair) : undefined

/**
 * A vertex stands or falls with its position. Handles that are missing or malformed become `[0,
 * 0]`, so `{ position: [0.5, 0.5] }` is read as a point with both handles at zero.
 */
const readVertex: Reader<PathVertex> = (value) => {
  const position = isRecord(value) && readPair(value.position)
  if (!position) return undefined
  // Compared with undefined further down, because a feather of 0 is a value to keep and a plain
  // truth test would drop it.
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

/**
 * The second argument of `recordOf` names the required fields: a subpath has to have its vertices,
 * but may come without `closed`.
 */
export const readSubpaths = listOf(
  recordOf<PathSubpath>({ vertices: readVertices, closed: readFlag }, ['vertices']),
)

/**
 * Turns a null from the normalizer into undefined, which is how a reader says that it has no
 * value.
 */
export const readGradientStops: Reader<NonNullable<ExtraFill['gradientStops']>> = (value) =>
  normalizeGradientStops(value) ?? undefined

/**
 * Spread into the reader of an extra fill, where none of these is required. They take numbers
 * without a range.
 */
const GRADIENT_GEOMETRY: FieldReaders<GradientGeometry> = {
  gradientAngle: readNumber,
  gradientCenterX: readNumber,
  gradientCenterY: readNumber,
  gradientFocalX: readNumber,
  gradientFocalY: readNumber,
  gradientRadius: readNumber,
}

/**
 * Shared by fills, strokes and both ends of a repeater, so one range holds for all of them.
 */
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

/**
 * Colour and width are both required. `dash` and `gap` have limits from the catalogue, whereas
 * `dashOffset` takes a number without a range.
 */
export const readExtraStrokes = listOf(
  recordOf<ExtraStroke>(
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
  ),
)

const { offset, roundCorners, zigZag, puckerBloat, wiggle } = OPERATOR_LIMITS

/**
 * Picks the one member of the union with this `type`, which ties each key of the table below to a
 * reader of the matching operator.
 */
type Operator<Type extends ShapeOperator['type']> = Extract<ShapeOperator, { type: Type }>

/**
 * The mapped type asks for an entry per operator type, so a type added to `ShapeOperator` does not
 * compile until it has a reader here. `operator` can be called before its place in the file
 * because function declarations are hoisted; the limits taken apart above are constants and have
 * to come first.
 */
const OPERATORS: { [Type in ShapeOperator['type']]: Reader<Operator<Type>> } = {
  offset: operator('offset', ['amount'], {
    amount: numberWithin(...offset.amount),
    join: choiceOf('miter', 'round', 'bevel'),
    miterLimit: numberWithin(...offset.miterLimit),
  }),
  roundCorners: operator('roundCorners', ['radius'], { radius: numberWithin(...roundCorners.radius) }),
  zigZag: operator('zigZag', ['size', 'ridges'], {
    size: numberWithin(...zigZag.size),
    ridges: wholeWithin(...zigZag.ridges),
    smooth: readFlag,
  }),
  puckerBloat: operator('puckerBloat', ['amount'], { amount: numberWithin(...puckerBloat.amount) }),
  twist: operator('twist', ['angle'], { angle: readNumber, centerX: readNumber, centerY: readNumber }),
  wiggle: operator('wiggle', ['size', 'detail', 'speed'], {
    size: numberWithin(...wiggle.size),
    detail: wholeWithin(...wiggle.detail),
    speed: numberWithin(...wiggle.speed),
    correlation: numberWithin(...wiggle.correlation),
    seed: wholeWithin(...wiggle.seed),
    smooth: readFlag,
  }),
}

/**
 * The entry's own `type` chooses the reader. An entry that is no record, or whose type is not in
 * the table, gives undefined.
 */
export const readShapeOperators = listOf<ShapeOperator>((value) => {
  const type = isRecord(value) ? value.type : undefined
  // `hasOwn` keeps names that every object inherits from passing as operators: with a plain
  // lookup, a type of `toString` would find a function and call it.
  return typeof type === 'string' && Object.hasOwn(OPERATORS, type)
    ? OPERATORS[type as ShapeOperator['type']](value)
    : undefined
}, MAX_PARTS)

/**
 * `copies` is the one required field; a repeater may come without the rest.
 */
export const readShapeRepeater = recordOf<ShapeRepeater>(
  {
    copies: wholeWithin(...REPEATER_LIMITS.copies),
    offset: readNumber,
    positionX: readNumber,
    positionY: readNumber,
    rotation: readNumber,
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

const readRadius = numberWithin(...OUTLINE_LIMITS.cornerRadius)

/** The numbers of a shape's outline. */
export const GEOMETRY_NUMBERS = {
  cornerRadius: readRadius,
  cornerTopLeft: readRadius,
  cornerTopRight: readRadius,
  cornerBottomRight: readRadius,
  cornerBottomLeft: readRadius,
  points: wholeWithin(...OUTLINE_LIMITS.points),
  innerRadius: numberWithin(...OUTLINE_LIMITS.innerRadius),
  starOuterRoundness: readNumber,
  starInnerRoundness: readNumber,
} as const satisfies Partial<FieldReaders<ShapeGeometry>>

export const readTriangleDirection = choiceOf('up', 'down', 'left', 'right')

/** A shape within a shape or what one morphs into; a path needs its vertices. */
export function normalizeShapeDefinition(value: unknown, depth = 0): ShapePart | undefined {
  // Depths 0 to 3 are read. A boolean inside a part of depth 3 arrives here with depth 4 and gives
  // undefined, which also bounds the recursion for deeply nested input.
  if (depth > MAX_PART_DEPTH) return undefined
  // The table is built for each call, since its reader for nested booleans carries the depth.
  const part = recordOf<ShapePart>(partReaders(depth), ['shapeType'])(value)
  // A path may bring either `pathVertices`, with handles, or `vertices`, which are bare pairs.
  // With neither there is no outline to follow, so the whole part is dropped.
  return part && (part.shapeType !== 'path' || part.pathVertices || part.vertices) ? part : undefined
}

/**
 * `depth` is that of the parts in this list, not of the shape that holds them.
 */
export function readShapeBooleans(depth = 0): Reader<ShapeBoolean[]> {
  return listOf((value) => {
    const part = normalizeShapeDefinition(value, depth)
    // The part reader knows neither of these two fields, so they are read from the raw value. The
    // empty object lets a value that is no record be taken apart without throwing.
    const { operation, enabled } = isRecord(value) ? value : {}
    const kind = choiceOf('union', 'subtract', 'intersect', 'exclude')(operation)
    // Without a valid part or a known operation the entry is undefined. `enabled` is copied just
    // when it is a boolean, so `false` survives and a missing one stays missing.
    return part && kind && { ...part, operation: kind, ...(typeof enabled === 'boolean' && { enabled }) }
  }, MAX_PARTS)
}

/**
 * Making the reader for the next level does not run it: `readShapeBooleans` answers a function,
 * and the next table is built when an entry is read. Otherwise this call would never end.
 */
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

/**
 * Adds the two fields that the operators share, so a caller lists just its own. `type` is left out
 * of `required`, as the table lookup has matched it already.
 */
function operator<Type extends ShapeOperator['type']>(
  type: Type,
  required: readonly (keyof Operator<Type> & string)[],
  readers: Omit<FieldReaders<Operator<Type>>, 'type' | 'enabled'>,
): Reader<Operator<Type>> {
  const fields = { type: choiceOf(type), enabled: readFlag, ...readers }
  // The cast is for the compiler alone, which cannot follow the spread of a generic type.
  return recordOf(fields as unknown as FieldReaders<Operator<Type>>, required)
}
