import { z } from 'zod'
import { LINE_CAPS, LINE_JOINS } from '../catalogue/discrete-properties'
import { colorSchema, frameSchema, idSchema, idsSchema, unitSchema } from '../fields'
import { flag, lengthInFrames, madeOnUse, optionalColor, optionalShare, turns } from './shared-fields'

const MAX_PART_DEPTH = 3

const SHAPES = ['rectangle', 'circle', 'ellipse', 'triangle', 'star', 'polygon', 'heart'] as const

/** Percent of the box. */
const placement = z.number().min(-1000).max(1000).optional()
const pixels = z.number().min(0).max(10_000).optional()
const dashOffset = z.number().min(-100_000).max(100_000).optional()
const join = z.enum(LINE_JOINS).optional()
const miterLimit = z.number().min(1).max(100).optional()
const gradientType = z.enum(['solid', 'linear', 'radial', 'conic', 'diamond']).optional()

export const gradientStop = z.strictObject({
  position: z.number().min(0).max(100),
  color: colorSchema,
  opacity: optionalShare,
})

export type GradientStop = z.infer<typeof gradientStop>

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
export const extraFill = z.strictObject({
  color: colorSchema,
  opacity: optionalShare,
  enabled: flag,
  fillType: gradientType,
  gradientStops,
  ...gradientGeometry,
})

export type ExtraFill = z.infer<typeof extraFill>

/** A stroke under the shape's own; with `behindFill` it lies beneath the fills too. */
export const extraStroke = z.strictObject({
  color: colorSchema,
  width: z.number().min(0).max(1000),
  opacity: optionalShare,
  enabled: flag,
  behindFill: flag,
  dash: pixels,
  gap: pixels,
  dashOffset,
})

export type ExtraStroke = z.infer<typeof extraStroke>

export const shapeOperator = madeOnUse(() => {
  const strength = z.number().min(0).max(1000)
  return z.discriminatedUnion('type', [
    z.strictObject({
      type: z.literal('offset'),
      amount: z.number().min(-1000).max(1000),
      join,
      miterLimit,
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('roundCorners'),
      radius: z.number().min(0).max(10_000),
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('zigZag'),
      size: strength,
      ridges: z.int().min(0).max(100),
      smooth: flag,
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('puckerBloat'),
      amount: z.number().min(-100).max(100),
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('twist'),
      angle: z.number().min(-3600).max(3600),
      centerX: placement,
      centerY: placement,
      enabled: flag,
    }),
    z.strictObject({
      type: z.literal('wiggle'),
      size: strength,
      detail: z.int().min(1).max(20),
      speed: z.number().min(0).max(100),
      correlation: z.number().min(0).max(100).optional(),
      seed: z.int().min(0).max(99_999).optional(),
      smooth: flag,
      enabled: flag,
    }),
  ])
})

export type ShapeOperator = z.infer<typeof shapeOperator>

export const shapeRepeater = madeOnUse(() => {
  const pixels = z.number().min(-10_000).max(10_000).optional()
  return z.strictObject({
    copies: z.int().min(1).max(100),
    offset: z.number().min(-100).max(100).optional(),
    positionX: pixels,
    positionY: pixels,
    rotation: turns,
    scale: z.number().min(1).max(1000).optional(),
    anchorX: pixels,
    anchorY: pixels,
    startOpacity: optionalShare,
    endOpacity: optionalShare,
    stack: z.enum(['above', 'below']).optional(),
    enabled: flag,
  })
})

export type ShapeRepeater = z.infer<typeof shapeRepeater>

const size = z.number().min(0).max(1000).optional()
const points = z.int().min(3).max(100).optional()
const innerRadius = z.number().min(0.01).max(1).optional()
const direction = z.enum(['up', 'down', 'left', 'right']).optional()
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

export interface ShapePart extends z.infer<z.ZodObject<typeof plainPartFields>> {
  shapeBooleans?: ShapeBoolean[]
}

export interface ShapeBoolean extends ShapePart {
  operation: z.infer<typeof booleanOperation>
  enabled?: boolean
}

const booleansByDepth: z.ZodType<ShapeBoolean>[] = []

/** A part that is combined with the outline it belongs to. */
export function shapeBooleanSchema(depth: number): z.ZodType<ShapeBoolean> {
  booleansByDepth[depth] ??= z.strictObject({
    ...shapePartFields(depth),
    operation: booleanOperation,
    enabled: flag,
  })
  return booleansByDepth[depth]
}

/** The parts of a part lie one deeper; those of the deepest have none. */
export function shapePartFields(depth: number) {
  const shapeBooleans: z.ZodType<ShapeBoolean[]> =
    depth < MAX_PART_DEPTH ? z.array(shapeBooleanSchema(depth + 1)).max(12) : z.array(z.never()).max(0)
  return { ...plainPartFields, shapeBooleans: shapeBooleans.optional() }
}

/** A list takes the place of the shape's own; null removes the repeater or the morph. */
export const shapeStyle = madeOnUse(() =>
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

export type ShapeStyle = z.infer<typeof shapeStyle>

export const styleShape = z.strictObject({
  type: z.literal('style_shape'),
  itemIds: idsSchema,
  style: shapeStyle,
})

const boxPlace = z.number().min(-100_000).max(100_000)
const boxSide = z.number().min(1).max(32_768)

export const addShape = z.strictObject({
  type: z.literal('add_shape'),
  trackId: idSchema,
  atFrame: frameSchema,
  durationFrames: lengthInFrames,
  shape: z.enum(SHAPES),
  box: z.strictObject({ x: boxPlace, y: boxPlace, width: boxSide, height: boxSide }),
  style: shapeStyle,
})
