/*
 * Edits the additional fills and strokes of the selected shapes as lists. One generic component
 * handles adding, moving, removing and switching for both, and each wrapper supplies the field,
 * the key prefix, a fresh entry and the rows. The first shape decides which entries are shown, but
 * a change is worked out for each shape from its own list.
 */
import { Plus } from 'lucide'
import type { ReactNode } from 'react'
import { firstOf } from '@/base/known-entries'
import type { ItemPatch } from '@/document/core/item-patch'
import { patchRecord } from '@/document/core/patch-record'
import type { ExtraFill, ExtraStroke, ShapeItem } from '@/document/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { idsOf } from '../clip-ids'
import { commitPatch } from '../property-edits'
import { FillRows } from './fill-rows'
import { ListEntry, moveListEntry } from './list-entry'
import { refusesNewOrder } from './shape-lists'
import { ExtraStrokeRows } from './stroke-rows'

const AddIcon = createIcon(Plus, 'AddIcon')
/**
 * Both the add button and the list that is written back keep to this limit.
 */
const MOST_PAINTS = 8

export function ExtraFills({ shapes }: { shapes: readonly ShapeItem[] }) {
  return (
    <ExtraPaints<ExtraFill>
      shapes={shapes}
      field="extraFills"
      prefix="extraFill"
      fresh={{ color: '#ffffff', opacity: 0.5 }}
      rows={(index, having, patchOf) => (
        <FillRows
          shapes={having}
          paintOf={({ extraFills }) => extraFills![index]!}
          colorKey={`extraFill:${index}:color`}
          opacityKey={`extraFill:${index}:opacity`}
          patchOf={patchOf}
        />
      )}
    />
  )
}

export function ExtraStrokes({ shapes }: { shapes: readonly ShapeItem[] }) {
  return (
    <ExtraPaints<ExtraStroke>
      shapes={shapes}
      field="extraStrokes"
      prefix="extraStroke"
      fresh={{ color: '#ffffff', width: 8 }}
      rows={(index, having, patchOf) => <ExtraStrokeRows shapes={having} index={index} patchOf={patchOf} />}
    />
  )
}

/**
 * The field names the list on the shape, and the prefix starts the property keys of its entries,
 * as in extraFill:0:color; the two have to belong together.
 */
interface ExtraPaintsProps<Paint> {
  shapes: readonly ShapeItem[]
  field: 'extraFills' | 'extraStrokes'
  prefix: 'extraFill' | 'extraStroke'
  fresh: Paint
  rows(
    index: number,
    /** The shapes whose list is long enough. */
    having: readonly ShapeItem[],
    patchOf: (shape: ShapeItem, change: Partial<Paint>) => ItemPatch,
  ): ReactNode
}

/** The list of the first shape; each shape's own entry at the same place follows. */
function ExtraPaints<Paint extends ExtraFill | ExtraStroke>(props: ExtraPaintsProps<Paint>) {
  const { shapes, field, prefix, fresh, rows } = props
  const translate = useTranslate()
  const listOf = (shape: ShapeItem) => (shape[field] ?? []) as Paint[]
  // Needs at least one shape. With lists of 3 and 1 entries, three are shown, and the rows of the
  // third get the first shape alone.
  const paints = listOf(firstOf(shapes))
  // Each shape's list is changed by itself. Adding to lists of 2 and 8 gives 3 and 8, because the
  // result is cut to the limit and the longer list stays as it was.
  const commit = (change: (list: Paint[]) => Paint[]) =>
    commitPatch(
      idsOf(shapes),
      (shape) => {
        const next = change(listOf(shape as ShapeItem))
        // An emptied list is stored as undefined, which listOf reads as an empty list again.
        return { [field]: next.length > 0 ? next : undefined }
      },
      'SET_SHAPE_PROPERTY',
    )
  // Moving or removing shifts the entries behind it, and their property keys hold the index, so
  // this asks first and does nothing when refused. Adding at the end and switching leave the
  // places alone and commit directly.
  const reorder = (change: (list: Paint[]) => Paint[]) => {
    if (!refusesNewOrder(shapes, prefix)) commit(change)
  }
  return (
    <>
      {paints.map((paint, index) => {
        // Replaces the entry at this place and keeps the others as they are. A list that is too
        // short comes back with the same entries, so switching the third paint leaves a shape with
        // one paint unchanged. Being on is stored as undefined, since a paint counts as enabled
        // unless it says false.
        const changeIn = (list: readonly Paint[], change: Partial<Paint>) =>
          list.map((entry, at) => (at === index ? patchRecord<Paint>(entry, change) : entry))
        return (
          <ListEntry
            // biome-ignore lint/suspicious/noArrayIndexKey: a paint is known by its place, as its keys are.
            key={index}
            name={translate(`editor.shapePaints.${prefix}`, { number: index + 1 })}
            enabled={paint.enabled !== false}
            index={index}
            count={paints.length}
            onMove={(step) => reorder((list) => moveListEntry(list, index, step))}
            onRemove={() => reorder((list) => list.toSpliced(index, 1))}
            onToggle={(isOn) =>
              commit((list) => changeIn(list, { enabled: isOn ? undefined : false } as Partial<Paint>))
            }
          >
            {rows(
              index,
              shapes.filter((shape) => listOf(shape).length > index),
              (shape, change) => ({ [field]: changeIn(listOf(shape), change) }),
            )}
          </ListEntry>
        )
      })}
      <Button
        variant="ghost"
        size="xs"
        disabled={paints.length >= MOST_PAINTS}
        onClick={() => commit((list) => [...list, fresh].slice(0, MOST_PAINTS))}
      >
        <AddIcon />
        {translate(`editor.shapePaints.${prefix}Add`)}
      </Button>
    </>
  )
}
