/*
 * Holds the tables from which the shape rows are built: how each number is shown and limited,
 * which numbers an outline has, and what new operators, repeaters and morphs start as. Small
 * builders turn pairs of limits into formats. Step and limits are in shown units, and a stored
 * value times the scale gives the shown one. Rows that read an outline field get a number even
 * when it is unset, through outlineNumberOf.
 */
import {
  type NumberLimits,
  OPERATOR_LIMITS,
  OUTLINE_LIMITS,
  PART_LIMITS,
  REPEATER_LIMITS,
} from '@quobrix/agent-core/catalogue/setting-limits'
import type { TextIn } from '@/base/translate'
import type { ShapeGeometry, ShapeOperator, ShapePart, ShapeRepeater, ShapeType } from '@/document/records'
import type { FieldFormat } from '../field-format'

type Numbers<Field extends string> = Readonly<Record<Field, FieldFormat>>
/**
 * Field names are tied to the texts of editor.shapeOperators, so the name of a number also finds
 * its label.
 */
type NamedNumbers = Partial<Numbers<TextIn<'editor.shapeOperators'>>>

/**
 * The base of the other builders: a scale of 1 shows the value as stored. A finer step is passed
 * where whole numbers are too coarse, such as 0.1 for the speed of a wiggle.
 */
const count = ([min, max]: NumberLimits, step = 1): FieldFormat => ({ scale: 1, step, min, max })
const px = (limits: NumberLimits): FieldFormat => ({ ...count(limits), unit: 'px' })
const degrees = (limits: NumberLimits): FieldFormat => ({ ...count(limits), unit: '°' })
/**
 * Adds the unit without converting: a stored 50 shows as 50 %. With share, a stored 0.5 shows as
 * 50 % and limits of 0 to 1 become 0 to 100.
 */
const percent = (limits: NumberLimits): FieldFormat => ({ ...count(limits), unit: '%' })
/** Stored as a share, read in percent. */
const share = ([min, max]: NumberLimits): FieldFormat => ({ ...percent([min * 100, max * 100]), scale: 100 })

/** The box of a part, in percent of its shape's. */
export const PART_BOX: Numbers<'x' | 'y' | 'width' | 'height' | 'rotation'> = {
  x: percent(PART_LIMITS.x),
  y: percent(PART_LIMITS.y),
  width: percent(PART_LIMITS.width),
  height: percent(PART_LIMITS.height),
  rotation: degrees(PART_LIMITS.rotation),
}

type OutlineField = 'cornerRadius' | 'points' | 'innerRadius' | 'starOuterRoundness' | 'starInnerRoundness'

/**
 * Every outline field needs an entry, or the type check fails; OutlineNumberRow relies on this
 * when it destructures the format.
 */
export const OUTLINE_NUMBERS: Numbers<OutlineField> = {
  cornerRadius: px(OUTLINE_LIMITS.cornerRadius),
  points: count(OUTLINE_LIMITS.points),
  innerRadius: share(OUTLINE_LIMITS.innerRadius),
  starOuterRoundness: percent([-100, 100]),
  starInnerRoundness: percent([-100, 100]),
}

/**
 * The order of the fields is the order of their rows. Types left out, such as circle, heart and
 * path, have no outline numbers, so readers have to cope with undefined.
 */
export const OUTLINE_FIELDS: Partial<Record<ShapeType, readonly OutlineField[]>> = {
  rectangle: ['cornerRadius'],
  triangle: ['cornerRadius'],
  star: ['points', 'innerRadius', 'starOuterRoundness', 'starInnerRoundness'],
  polygon: ['points', 'cornerRadius'],
}

/** What shapes without the field are drawn with. */
export function outlineNumberOf({ shapeType, ...shape }: ShapeGeometry, field: OutlineField): number {
  // A polygon without points counts as having 6 and other types 5; a missing inner radius is 0.5,
  // shown as 50 %. Fields not named here fall back to 0.
  const unset = { points: shapeType === 'polygon' ? 6 : 5, innerRadius: 0.5 } as Partial<typeof shape>
  // Only a missing value falls back; a stored 0 stays 0.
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

const { offset, roundCorners, zigZag, puckerBloat, twist, wiggle } = OPERATOR_LIMITS

/** What an operator starts as, and its numbers that can be keyed. */
export const OPERATORS: {
  /**
   * The mapped type demands an entry for each operator type and ties its fresh value to the
   * variant of the same name, so a new type does not compile until it is described here.
   */
  [Type in ShapeOperator['type']]: {
    fresh: Extract<ShapeOperator, { type: Type }>
    numbers: NamedNumbers
  }
} = {
  offset: {
    fresh: { type: 'offset', amount: 10 },
    numbers: { amount: px(offset.amount), miterLimit: count(offset.miterLimit) },
  },
  roundCorners: { fresh: { type: 'roundCorners', radius: 20 }, numbers: { radius: px(roundCorners.radius) } },
  zigZag: {
    fresh: { type: 'zigZag', size: 10, ridges: 5 },
    numbers: { size: px(zigZag.size), ridges: count(zigZag.ridges) },
  },
  puckerBloat: {
    fresh: { type: 'puckerBloat', amount: 20 },
    numbers: { amount: percent(puckerBloat.amount) },
  },
  twist: {
    fresh: { type: 'twist', angle: 45 },
    numbers: {
      angle: degrees(twist.angle),
      centerX: percent(twist.centerX),
      centerY: percent(twist.centerY),
    },
  },
  wiggle: {
    fresh: { type: 'wiggle', size: 10, detail: 3, speed: 2 },
    numbers: {
      size: px(wiggle.size),
      detail: count(wiggle.detail),
      speed: count(wiggle.speed, 0.1),
      correlation: percent(wiggle.correlation),
    },
  },
}

export const NEW_REPEATER: ShapeRepeater = { copies: 3, positionX: 100 }

/**
 * Mixes two ways of storing percent: scale is stored as the percent itself, the two opacities as
 * shares that are multiplied by 100 for display.
 */
export const REPEATER_NUMBERS: NamedNumbers = {
  copies: count(REPEATER_LIMITS.copies),
  offset: count(REPEATER_LIMITS.offset, 0.1),
  positionX: px(REPEATER_LIMITS.positionX),
  positionY: px(REPEATER_LIMITS.positionY),
  rotation: degrees(REPEATER_LIMITS.rotation),
  scale: percent(REPEATER_LIMITS.scale),
  anchorX: px(REPEATER_LIMITS.anchorX),
  anchorY: px(REPEATER_LIMITS.anchorY),
  startOpacity: share(REPEATER_LIMITS.startOpacity),
  endOpacity: share(REPEATER_LIMITS.endOpacity),
}
