/*
 * Finds the lowest and highest number that a field of a shape's nested list or setting takes. The
 * key alone settles which table of limits applies, except for an operator, where the item must be
 * looked at too, since the operator's type decides.
 */
import type { NestedList, NestedSetting, PropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import {
  EXTRA_STROKE_LIMITS,
  GRADIENT_STOP_LIMITS,
  type NumberLimits,
  OPERATOR_LIMITS,
  PART_LIMITS,
  REPEATER_LIMITS,
} from '@quobrix/agent-core/catalogue/setting-limits'
import type { TimelineItem } from '@/document/records'

type FieldLimits = Readonly<Record<string, NumberLimits>>

const NESTED_LIMITS: Readonly<Record<Exclude<NestedList | NestedSetting, 'shapeOperator'>, FieldLimits>> = {
  gradientStop: GRADIENT_STOP_LIMITS,
  extraFill: { opacity: [0, 1] },
  extraStroke: EXTRA_STROKE_LIMITS,
  shapeBoolean: PART_LIMITS,
  shapeMorph: PART_LIMITS,
  shapeRepeater: REPEATER_LIMITS,
}

/** What a number in the lists and settings of a shape accepts; each kind of operator has limits of its own. */
export function nestedLimits(
  item: TimelineItem,
  key: Extract<PropertyKey, { kind: 'listField' | 'settingField' }>,
): [low: number, high: number] | null {
  const limits = fieldLimitsOf(item, key)[key.field]
  // The copy keeps callers from changing the shared tables. A field without limits gives null;
  // `opacity` of an `extraFill` gives [0, 1].
  return limits ? [...limits] : null
}

function fieldLimitsOf(item: TimelineItem, key: Parameters<typeof nestedLimits>[1]): FieldLimits {
  if (key.kind === 'settingField') return NESTED_LIMITS[key.setting]
  if (key.list !== 'shapeOperator') return NESTED_LIMITS[key.list]
  const operator = item.type === 'shape' ? item.shapeOperators?.[key.index] : undefined
  // With no operator at that index, the empty table makes `nestedLimits` return null.
  return operator ? OPERATOR_LIMITS[operator.type] : {}
}
