/*
 * Builds the inspector rows for the geometry of shapes and writes their changes back to the items.
 * OutlineRows takes the fields of the shared shape type from OUTLINE_FIELDS and edits the item
 * itself, so its outlineOf and patchOf pass values through unchanged. OutlineNumberRow and
 * DirectionRow learn from their caller where to read and how to wrap a change, which lets PartRows
 * use them for a shape nested in another one.
 */
import { firstOf } from '@/base/known-entries'
import type { ItemPatch } from '@/document/core/item-patch'
import type { ShapeGeometry, ShapeItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { CatalogueRows } from '../catalogue-rows'
import { ChoiceRow } from '../choice-rows'
import { idsOf } from '../clip-ids'
import { PlainNumberRow } from '../plain-number-row'
import { commitPatch } from '../property-edits'
import { NumberRow } from '../property-fields'
import { OUTLINE_FIELDS, OUTLINE_NUMBERS, outlineNumberOf } from './shape-numbers'

/** Each follows the corner radius until it is set. */
const CORNERS = ['cornerTopLeft', 'cornerTopRight', 'cornerBottomRight', 'cornerBottomLeft']
/**
 * The options appear in this order, and each word is also the last part of its label's text key.
 */
const DIRECTIONS = ['up', 'down', 'left', 'right'] as const

/** The numbers of shapes of one kind; their corner radius stands with the layout. */
export function OutlineRows({ shapes }: { shapes: readonly ShapeItem[] }) {
  // Hooks run before the early return below, so their order is the same on every render.
  const translate = useTranslate()
  const itemIds = idsOf(shapes)
  // The list must hold at least one shape: the cast only satisfies the type checker, and
  // destructuring a missing first entry throws.
  const [{ shapeType }] = shapes as readonly [ShapeItem]
  // Shapes of different types share no set of outline fields, so a rectangle selected with a star
  // shows none of these rows.
  if (shapes.some((shape) => shape.shapeType !== shapeType)) return null
  // Types without an entry, such as a circle, end with an empty list. Leaving out the corner
  // radius gives a polygon its points alone and a rectangle no number here.
  const fields = OUTLINE_FIELDS[shapeType]?.filter((field) => field !== 'cornerRadius') ?? []
  return (
    <>
      {fields.map((field) =>
        field.startsWith('star') ? (
          <NumberRow
            key={field}
            itemIds={itemIds}
            property={field}
            label={translate(`editor.shapeOperators.${field}`)}
          />
        ) : (
          <OutlineNumberRow
            key={field}
            shapes={shapes}
            field={field}
            outlineOf={(shape) => shape}
            patchOf={(_, change) => change}
          />
        ),
      )}
      {shapeType === 'rectangle' && <CatalogueRows itemIds={itemIds} properties={CORNERS} />}
      {shapeType === 'triangle' && (
        <DirectionRow
          shapes={shapes}
          value={firstOf(shapes).direction}
          patchOf={(_, direction) => ({ direction })}
        />
      )}
    </>
  )
}

interface OutlineNumberRowProps {
  shapes: readonly ShapeItem[]
  field: keyof typeof OUTLINE_NUMBERS
  /**
   * May return undefined for a shape without this outline; the row then reads undefined instead of
   * a fallback number.
   */
  outlineOf(shape: ShapeItem): ShapeGeometry | undefined
  /**
   * Gets the changed field alone and returns the patch for the whole item.
   */
  patchOf(shape: ShapeItem, change: Partial<ShapeGeometry>): ItemPatch
}

/** A number of an outline that has no keys. */
export function OutlineNumberRow({ shapes, field, outlineOf, patchOf }: OutlineNumberRowProps) {
  const translate = useTranslate()
  // The scale is held back because read and patchOf convert here; the row receives just step,
  // limits and unit, all in shown units.
  const { scale, ...format } = OUTLINE_NUMBERS[field]
  return (
    <PlainNumberRow
      items={shapes}
      label={translate(`editor.shapeOperators.${field}`)}
      {...format}
      command="SET_SHAPE_PROPERTY"
      read={(shape) => {
        const outline = outlineOf(shape)
        // Rounds the shown value to two decimals: a stored inner radius of 0.33333 with scale 100
        // becomes 33.333 and shows as 33.33. An edit to 40 is divided by 100 again and stored as
        // 0.4.
        return outline && Math.round(outlineNumberOf(outline, field) * scale * 100) / 100
      }}
      patchOf={(shape, shown) => patchOf(shape, { [field]: shown / scale })}
    />
  )
}

/**
 * One value is shown for all shapes, but patchOf gets the shape it patches, so a choice applies to
 * the whole selection.
 */
interface DirectionRowProps {
  shapes: readonly ShapeItem[]
  value: ShapeGeometry['direction']
  patchOf(shape: ShapeItem, direction: ShapeGeometry['direction']): ItemPatch
}

/** Where a triangle points. */
export function DirectionRow({ shapes, value = 'up', patchOf }: DirectionRowProps) {
  // A missing direction has already become 'up' through the parameter's default; nothing is stored
  // until a choice is made.
  const translate = useTranslate()
  return (
    <ChoiceRow
      label={translate('editor.shapeOperators.direction')}
      value={value}
      options={DIRECTIONS.map((direction) => [direction, translate(`editor.shapeOperators.${direction}`)])}
      onChange={(direction) =>
        commitPatch(idsOf(shapes), (shape) => patchOf(shape as ShapeItem, direction), 'SET_SHAPE_PROPERTY')
      }
    />
  )
}
