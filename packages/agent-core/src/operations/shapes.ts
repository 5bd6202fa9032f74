/*
 * Describes the requests that add a shape to a track or restyle shapes there are. Both take the
 * same style, in which each field is optional, so a request names just what it sets. Ranges come
 * mostly from the shared limit tables, and one field schema often serves several properties.
 * Outlines may be combined from parts that hold parts themselves; the nesting is unrolled to a
 * fixed depth, with one schema per level. The larger schemas are built on first use, which puts
 * off that unrolling until a style is parsed.
 */
import { z } from 'zod'
import { LINE_CAPS, LINE_JOINS } from '../catalogue/discrete-properties'
import {
  EXTRA_STROKE_LIMITS,
  GRADIENT_STOP_LIMITS,
  OPERATOR_LIMITS,
  OUTLINE_LIMITS,
  PART_LIMITS,
  REPEATER_LIMITS,
} from '../catalogue/setting-limits'
import { colorSchema, frameSchema, idSchema, idsSchema, unitSchema } from '../fields'
import {
  flag,
  lengthSchema,
  madeOnUse,
  numberBetween,
  optionalColor,
  optionalShare,
  wholeBetween,
} from './shared-fields'

/**
 * Levels count from 0, so the parts in a style's `shapeBooleans` can nest four deep: 0, 1, 2 and
 * 3. A morph target is itself at level 0, which leaves three levels beneath it.
 */
const MAX_PART_DEPTH = 3

/**
 * `as const` keeps the literal names for `z.enum`. Parts add `path` to this list; a new shape
 * cannot start as one.
 */
const SHAPES = ['rectangle', 'circle', 'ellipse', 'triangle', 'star', 'polygon', 'heart'] as const

/** Percent of the box. */
const placement = numberBetween(PART_LIMITS.x).optional()
/**
 * Takes its range from the corner radius but also bounds the gradient radius and the dash and gap
 * of extra strokes, so a change to that limit reaches them too.
 */
const pixels = numberBetween(OUTLINE_LIMITS.cornerRadius).optional()
const turns = numberBetween(PART_LIMITS.rotation).optional()
/**
 * One range for the shape's own stroke and for the extra ones.
 */
const dashOffset = numberBetween(EXTRA_STROKE_LIMITS.dashOffset).optional()
const join = z.enum(LINE_JOINS).optional()
/**
 * The limit of the offset operator also holds for the `strokeMiterLimit` of a style.
 */
const miterLimit = numberBetween(OPERATOR_LIMITS.offset.miterLimit).optional()
const gradientType = z.enum(['solid', 'linear', 'radial', 'conic', 'diamond']).optional()

const gradientStop = z.strictObject({
  position: numberBetween(GRADIENT_STOP_LIMITS.position),
  color: colorSchema,
  opacity: optionalShare,
})

export type RequestedGradientStop = z.infer<typeof gradientStop>

/**
 * At least two stops, as one gives nothing to blend. Each position is checked by itself; neither
 * their order nor repeats are judged here.
 */
export const gradientStops = z.array(gradientStop).min(2).max(32).optional()

/** Degrees clockwise and percent of the box; without a focal point the gradient starts at its centre. */
export const gradientGeometry = {
  gradientAngle: z.number().min(-360).max(360).optional(),
  gradientCenterX: placement,
  gradientCenterY: placement,
  gradientFocalX: placement,
  gradientFocalY: placement,
  gradientRadius: pixels,
}

/** A fill over the shape's own. */
const extraFill = z.strictObject({
  color: colorSchema,
  opacity: optionalShare,
  enabled: flag,
  fillType: gradientType,
  gradientStops,
  ...gradientGeometry,
})

/** A stroke under the shape's own; with `behindFill` it lies beneath the fills too. */
const extraStroke = z.strictObject({
  color: colorSchema,
  width: numberBetween(EXTRA_STROKE_LIMITS.width),
  opacity: optionalShare,
  enabled: flag,
  behindFill: flag,
  dash: pixels,
  gap: pixels,
  dashOffset,
})

const shapeOperator = madeOnUse(() => {
  const { offset, roundCorners, zigZag, puckerBloat, twist, wiggle } = OPERATOR_LIMITS
  // Each operator is strict, so a setting of another one is refused: `ridges` fits `zigZag` but
  // not `wiggle`.
  return z.discriminatedUnion('type', [
    z.strictObject({
      type: z.literal('offset'),
      amount: numberBetween(offset.amount),
      join,
      miterLimit,
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('roundCorners'),
      radius: numberBetween(roundCorners.radius),
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('zigZag'),
      size: numberBetween(zigZag.size),
      ridges: wholeBetween(zigZag.ridges),
      smooth: flag,
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('puckerBloat'),
      amount: numberBetween(puckerBloat.amount),
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('twist'),
      angle: numberBetween(twist.angle),
      centerX: numberBetween(twist.centerX).optional(),
      centerY: numberBetween(twist.centerY).optional(),
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('wiggle'),
      size: numberBetween(wiggle.size),
      detail: wholeBetween(wiggle.detail),
      speed: numberBetween(wiggle.speed),
      correlation: numberBetween(wiggle.correlation).optional(),
      seed: wholeBetween(wiggle.seed).optional(),
      smooth: flag,
      enabled: flag,
    }),
  ])
})

const shapeRepeater = madeOnUse(() => {
  const limits = REPEATER_LIMITS
  // Hides the outer `pixels` on purpose of range: here the bounds are those of `positionX`, and
  // they hold for the other position and both anchors as well.
  const pixels = numberBetween(limits.positionX).optional()
  return z.strictObject({
    copies: wholeBetween(limits.copies),
    offset: numberBetween(limits.offset).optional(),
    positionX: pixels,
    positionY: pixels,
    rotation: turns,
    scale: numberBetween(limits.scale).optional(),
    anchorX: pixels,
    anchorY: pixels,
    startOpacity: optionalShare,
    endOpacity: optionalShare,
    stack: z.enum(['above', 'below']).optional(),
    enabled: flag,
  })
})

const size = numberBetween(PART_LIMITS.width).optional()
const points = wholeBetween(OUTLINE_LIMITS.points).optional()
const innerRadius = numberBetween(OUTLINE_LIMITS.innerRadius).optional()
const direction = z.enum(['up', 'down', 'left', 'right']).optional()
/**
 * Kept required because each entry of `pathSubpaths` needs its own; a part adds `optional` itself.
 * Two points are the least that make a line.
 */
const vertices = z
  .array(z.tuple([unitSchema, unitSchema]))
  .min(2)
  .max(256)
const shapeOperators = z.array(shapeOperator).max(12).optional()

/** Place and size in percent of the shape's own box, vertices in shares of the part's. */
const plainPartFields = {
  shapeType: z.enum([...SHAPES, 'path']),
  x: placement,
  y: placement,
  width: size,
  height: size,
  rotation: turns,
  cornerRadius: pixels,
  points,
  innerRadius,
  starOuterRoundness: placement,
  starInnerRoundness: placement,
  direction,
  vertices: vertices.optional(),
  pathSubpaths: z
    .array(z.strictObject({ vertices, closed: flag }))
    .max(64)
    .optional(),
  shapeOperators,
  shapeRepeater: shapeRepeater.optional(),
}

const booleanOperation = z.enum(['union', 'subtract', 'intersect', 'exclude'])

/**
 * Written by hand because the schema refers to itself through functions, where inference would go
 * round in a circle. Only the nested list is spelled out, so keep it in step with
 * `shapeBooleanSchema`; the plain fields follow from their schema.
 */
export interface RequestedShapePart extends z.infer<z.ZodObject<typeof plainPartFields>> {
  shapeBooleans?: (RequestedShapePart & { operation: z.infer<typeof booleanOperation>; enabled?: boolean })[]
}

type ShapeBoolean = NonNullable<RequestedShapePart['shapeBooleans']>[number]

/**
 * Indexed by depth. Styles and morph targets share these instances, so each level is built once.
 */
const booleansByDepth: z.ZodType<ShapeBoolean>[] = []

/** A part that is combined with the outline it belongs to. */
function shapeBooleanSchema(depth: number): z.ZodType<ShapeBoolean> {
  // The right side is worked out before it is stored, and it asks for the next level first. A call
  // with 0 thus fills the entries in the order 3, 2, 1, 0, and ends because level 3 asks for no
  // further one.
  booleansByDepth[depth] ??= z.strictObject({
    ...shapePartFields(depth),
    operation: booleanOperation,
    enabled: flag,
  })
  return booleansByDepth[depth]
}

/** The parts of a part lie one deeper; those of the deepest have none. */
function shapePartFields(depth: number) {
  // At the deepest level the field stays known to the strict object, so an empty list still passes
  // while any entry is refused. Dropping the field instead would refuse the empty list as an
  // unknown key.
  const shapeBooleans: z.ZodType<ShapeBoolean[]> =
    depth < MAX_PART_DEPTH ? z.array(shapeBooleanSchema(depth + 1)).max(12) : z.array(z.never()).max(0)
  return { ...plainPartFields, shapeBooleans: shapeBooleans.optional() }
}

/** A list takes the place of the shape's own; null removes the repeater or the morph. */
const shapeStyle = madeOnUse(() =>
  z.strictObject({
    fillColor: optionalColor,
    fillEnabled: flag,
    fillType: gradientType,
    gradientStops,
    gradientStartColor: optionalColor,
    gradientEndColor: optionalColor,
    ...gradientGeometry,
    strokeColor: optionalColor,
    strokeEnabled: flag,
    strokeWidth: z.number().min(1).max(200).optional(),
    strokeLineCap: z.enum(LINE_CAPS).optional(),
    strokeLineJoin: join,
    strokeMiterLimit: miterLimit,
    dashes: z.array(z.number().min(0).max(10_000)).max(6).optional(),
    dashOffset,
    trimPathMode: z.enum(['simultaneously', 'individually']).optional(),
    fillRule: z.enum(['nonzero', 'evenodd']).optional(),
    extraFills: z.array(extraFill).max(8).optional(),
    extraStrokes: z.array(extraStroke).max(8).optional(),
    starOuterRoundness: placement,
    starInnerRoundness: placement,
    shapeOperators,
    shapeRepeater: shapeRepeater.nullable().optional(),
    shapeBooleans: z.array(shapeBooleanSchema(0)).max(12).optional(),
    shapeMorph: z.strictObject(shapePartFields(0)).nullable().optional(),
    morphProgress: z.number().min(0).max(100).optional(),
    cornerRadius: size,
    points,
    innerRadius,
    direction,
    transitionSource: z.enum(['outgoing', 'incoming']).nullable().optional(),
  }),
)

/**
 * Here undefined and null differ: a field left out is undefined, while null is a value of its own
 * for the repeater, the morph and `transitionSource`.
 */
export type RequestedShapeStyle = z.infer<typeof shapeStyle>

export const styleShape = z.strictObject({
  type: z.literal('style_shape'),
  itemIds: idsSchema,
  style: shapeStyle,
})

/**
 * Signed, since places are measured from the canvas centre: x 0 and y 0 centre the shape.
 */
const boxPlace = z.number().min(-100_000).max(100_000)
const boxSide = z.number().min(1).max(32_768)

/**
 * `style` must be present, but `{}` is enough, as none of its fields is required.
 */
export const addShape = z.strictObject({
  type: z.literal('add_shape'),
  trackId: idSchema,
  atFrame: frameSchema,
  durationFrames: lengthSchema,
  shape: z.enum(SHAPES),
  box: z
    .strictObject({ x: boxPlace, y: boxPlace, width: boxSide, height: boxSide })
    .describe("Pixels; x and y lead from the canvas centre to the shape's."),
  style: shapeStyle,
})
