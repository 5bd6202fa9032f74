import type { ShapeGeometry, ShapeOperator, ShapePart, ShapeRepeater, ShapeType } from '@/document/records'
import type { FieldFormat } from '../field-format'

type Numbers<Field extends string> = Readonly<Record<Field, FieldFormat>>

const PERCENT: FieldFormat = { scale: 1, step: 1, unit: '%', min: 0, max: 100 }
const SHARE: FieldFormat = { ...PERCENT, scale: 100 }
const TURN: FieldFormat = { scale: 1, step: 1, unit: '°', min: -3600, max: 3600 }
const px = (min: number, max: number): FieldFormat => ({ scale: 1, step: 1, unit: 'px', min, max })

/** The box of a part, in percent of its shape's. */
export const PART_BOX: Numbers<'x' | 'y' | 'width' | 'height' | 'rotation'> = {
  x: { ...PERCENT, min: -1000, max: 1000 },
  y: { ...PERCENT, min: -1000, max: 1000 },
  width: { ...PERCENT, max: 1000 },
  height: { ...PERCENT, max: 1000 },
  rotation: TURN,
}

type OutlineField = 'cornerRadius' | 'points' | 'innerRadius' | 'starOuterRoundness' | 'starInnerRoundness'

export const OUTLINE_NUMBERS: Numbers<OutlineField> = {
  cornerRadius: px(0, 10_000),
  points: { scale: 1, step: 1, min: 3, max: 100 },
  innerRadius: { ...SHARE, min: 1 },
  starOuterRoundness: { ...PERCENT, min: -100 },
  starInnerRoundness: { ...PERCENT, min: -100 },
}

export const OUTLINE_FIELDS: Partial<Record<ShapeType, readonly OutlineField[]>> = {
  rectangle: ['cornerRadius'],
  triangle: ['cornerRadius'],
  star: ['points', 'innerRadius', 'starOuterRoundness', 'starInnerRoundness'],
  polygon: ['points', 'cornerRadius'],
}

/** What shapes without the field are drawn with. */
export function outlineNumberOf({ shapeType, ...shape }: ShapeGeometry, field: OutlineField): number {
  const unset = { points: shapeType === 'polygon' ? 6 : 5, innerRadius: 0.5 } as Partial<typeof shape>
  return (shape[field] ?? unset[field] ?? 0) as number
}

/** All but a path, which has to be drawn. */
export const PART_SHAPES: readonly ShapeType[] = [
  'rectangle',
  'circle',
  'ellipse',
  'triangle',
  'star',
  'polygon',
  'heart',
]

export const NEW_MORPH: ShapePart = { shapeType: 'circle' }

const SIZE = px(0, 1000)

/** What an operator starts as, and its numbers that can be keyed. */
export const OPERATORS: {
  [Type in ShapeOperator['type']]: {
    fresh: Extract<ShapeOperator, { type: Type }>
    numbers: Readonly<Record<string, FieldFormat>>
  }
} = {
  offset: {
    fresh: { type: 'offset', amount: 10 },
    numbers: { amount: px(-1000, 1000), miterLimit: { scale: 1, step: 1, min: 1, max: 100 } },
  },
  roundCorners: { fresh: { type: 'roundCorners', radius: 20 }, numbers: { radius: px(0, 10_000) } },
  zigZag: {
    fresh: { type: 'zigZag', size: 10, ridges: 5 },
    numbers: { size: SIZE, ridges: { scale: 1, step: 1, min: 0, max: 100 } },
  },
  puckerBloat: {
    fresh: { type: 'puckerBloat', amount: 20 },
    numbers: { amount: { ...PERCENT, min: -100 } },
  },
  twist: {
    fresh: { type: 'twist', angle: 45 },
    numbers: {
      angle: TURN,
      centerX: { ...PERCENT, min: -1000, max: 1000 },
      centerY: { ...PERCENT, min: -1000, max: 1000 },
    },
  },
  wiggle: {
    fresh: { type: 'wiggle', size: 10, detail: 3, speed: 2 },
    numbers: {
      size: SIZE,
      detail: { scale: 1, step: 1, min: 1, max: 20 },
      speed: { scale: 1, step: 0.1, min: 0, max: 100 },
      correlation: PERCENT,
    },
  },
}

export const NEW_REPEATER: ShapeRepeater = { copies: 3, positionX: 100 }

export const REPEATER_NUMBERS: Readonly<Record<string, FieldFormat>> = {
  copies: { scale: 1, step: 1, min: 1, max: 100 },
  offset: { scale: 1, step: 0.1, min: -100, max: 100 },
  positionX: px(-10_000, 10_000),
  positionY: px(-10_000, 10_000),
  rotation: TURN,
  scale: { ...PERCENT, min: 1, max: 1000 },
  anchorX: px(-10_000, 10_000),
  anchorY: px(-10_000, 10_000),
  startOpacity: SHARE,
  endOpacity: SHARE,
}
