/*
 * Builds the rows for a shape that sits inside another one: its type, its box, its outline numbers
 * and, for a triangle, its direction. The box numbers are addressed by property name, made of the
 * caller's prefix and the field. Everything else goes through partOf and patchOf, so the caller
 * alone knows where in the item the part is stored.
 */
import { entriesOf } from '@/base/entries-of'
import type { ItemPatch } from '@/document/core/item-patch'
import type { ShapeItem, ShapePart, ShapeType } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../choice-rows'
import { idsOf } from '../clip-ids'
import { commitPatch } from '../property-edits'
import { NumberRow } from '../property-fields'
import { DirectionRow, OutlineNumberRow } from './outline-rows'
import { OUTLINE_FIELDS, PART_BOX, PART_SHAPES } from './shape-numbers'

interface PartRowsProps {
  shapes: readonly ShapeItem[]
  /**
   * Its type and direction decide which rows appear, for all shapes; the outline numbers are read
   * from each shape through partOf.
   */
  part: ShapePart
  /** Before the names of the numbers of its box. */
  keyPrefix: string
  /**
   * Undefined is allowed for a shape that has no such part.
   */
  partOf(shape: ShapeItem): ShapePart | undefined
  /**
   * The change holds only the edited fields of the part, so the caller has to merge them into the
   * part it stores.
   */
  patchOf(shape: ShapeItem, change: Partial<ShapePart>): ItemPatch
}

/** A shape inside another one. */
export function PartRows({ shapes, part, keyPrefix, partOf, patchOf }: PartRowsProps) {
  const translate = useTranslate()
  const itemIds = idsOf(shapes)
  // A path cannot be picked from PART_SHAPES, so it gets no type choice, and as OUTLINE_FIELDS has
  // no entry for it either, just its box rows remain.
  const { shapeType, direction } = part
  return (
    <>
      {shapeType !== 'path' && (
        <ChoiceRow<ShapeType>
          label={translate('editor.shapeOperators.shape')}
          value={shapeType}
          options={PART_SHAPES.map((type) => [type, translate(`editor.shapeOperators.${type}`)])}
          onChange={(next) =>
            commitPatch(
              itemIds,
              (shape) => patchOf(shape as ShapeItem, { shapeType: next }),
              'SET_SHAPE_OPERATORS',
            )
          }
        />
      )}
      {entriesOf(PART_BOX).map(([field, format]) => (
        <NumberRow
          key={field}
          itemIds={itemIds}
          property={`${keyPrefix}:${field}`}
          label={translate(`editor.shapeOperators.${field}`)}
          format={format}
        />
      ))}
      {OUTLINE_FIELDS[shapeType]?.map((field) => (
        <OutlineNumberRow key={field} shapes={shapes} field={field} outlineOf={partOf} patchOf={patchOf} />
      ))}
      {shapeType === 'triangle' && (
        <DirectionRow
          shapes={shapes}
          value={direction}
          patchOf={(shape, next) => patchOf(shape, { direction: next })}
        />
      )}
    </>
  )
}
