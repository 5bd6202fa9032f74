/*
 * Shows the settings of one shape operator. Its numbers come from the `OPERATORS` table for its
 * type and are edited as properties named by the operator's place in the list. Join, seed and
 * point style have no such property here: they are patched into each shape through `patchOf`,
 * under one command. The values of those three are read from the `operator` given, not from each
 * shape.
 */
import { entriesOf } from '@/base/entries-of'
import type { TextIn } from '@/base/translate'
import type { ItemPatch } from '@/document/core/item-patch'
import type { ShapeItem, ShapeOperator } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../choice-rows'
import { idsOf } from '../clip-ids'
import { PlainNumberRow } from '../plain-number-row'
import { commitPatch } from '../property-edits'
import { NumberRow } from '../property-fields'
import { OPERATORS } from './shape-numbers'

interface OperatorRowsProps {
  shapes: readonly ShapeItem[]
  operator: ShapeOperator
  index: number
  patchOf(shape: ShapeItem, change: object): ItemPatch
}

export function OperatorRows({ shapes, operator, index, patchOf }: OperatorRowsProps) {
  const translate = useTranslate()
  const itemIds = idsOf(shapes)
  const commit = (change: object) =>
    commitPatch(itemIds, (shape) => patchOf(shape as ShapeItem, change), 'SET_SHAPE_OPERATORS')
  // Each value is also the last part of its translation key, so a new option needs a text of the
  // same name.
  const optionsOf = <Value extends TextIn<'editor.shapeOperators'>>(values: readonly Value[]) =>
    values.map((value) => [value, translate(`editor.shapeOperators.${value}`)] as const)
  // An offset without a join counts as mitred. Other types get 'miter' too, so that the filter
  // below hides none of their numbers.
  const { join = 'miter' } = operator.type === 'offset' ? operator : {}
  const numbers = entriesOf(OPERATORS[operator.type].numbers)
  // The miter limit is shown only while the join is 'miter'. Hiding the row leaves the stored
  // number alone. A typed seed is rounded, so 12.6 is stored as 13.
  return (
    <>
      {numbers
        .filter(([field]) => field !== 'miterLimit' || join === 'miter')
        .map(([field, format]) => (
          <NumberRow
            key={field}
            itemIds={itemIds}
            property={`shapeOperator:${index}:${field}`}
            label={translate(`editor.shapeOperators.${field}`)}
            format={format}
          />
        ))}
      {operator.type === 'offset' && (
        <ChoiceRow
          label={translate('editor.shapeOperators.join')}
          value={join}
          options={optionsOf(['miter', 'round', 'bevel'])}
          onChange={(next) => commit({ join: next })}
        />
      )}
      {operator.type === 'wiggle' && (
        <PlainNumberRow
          items={shapes}
          label={translate('editor.shapeOperators.seed')}
          min={0}
          max={99_999}
          command="SET_SHAPE_OPERATORS"
          read={() => operator.seed}
          patchOf={(shape, seed) => patchOf(shape, { seed: Math.round(seed) })}
        />
      )}
      {(operator.type === 'zigZag' || operator.type === 'wiggle') && (
        <ChoiceRow
          label={translate('editor.shapeOperators.points')}
          value={operator.smooth ? 'smooth' : 'corner'}
          options={optionsOf(['corner', 'smooth'])}
          onChange={(next) => commit({ smooth: next === 'smooth' })}
        />
      )}
    </>
  )
}
