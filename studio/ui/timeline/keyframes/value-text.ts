/*
 * Turns key values into text, with numbers in the format of their property's field.
 */
import { formatNumber, withUnit } from '@/ui/kit/number-text'
import { fieldFormatOf, toShown } from '@/ui/panels/inspector/field-format'
import type { RowKey } from './key-rows'

/** A key's value as its field would show it. */
export function keyValueText(property: string, { value, discreteValue }: RowKey): string {
  // Comes first and tests for undefined alone, so that false or 0 still shows.
  if (discreteValue !== undefined) return String(discreteValue)
  return typeof value === 'string' ? value : valueText(property, value)
}

export function valueText(property: string, value: number): string {
  const format = fieldFormatOf(property)
  // Converted first, so that step and unit apply to the shown value, not the stored one.
  return withUnit(formatNumber(toShown(value, format), format.step), format.unit)
}
