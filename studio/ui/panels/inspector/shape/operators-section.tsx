/*
 * Lets the user edit what alters the outline of the selected shapes: combined parts, a morph, a
 * list of operators and a repeater, plus a button that folds several shapes into one. What is
 * shown comes mostly from the first shape, while edits go to all selected ones. Combined parts and
 * operators share `ShapeList`, which checks changes to the list against the keyframes before it
 * commits, because keys name entries by their place. Morph and repeater are single records and are
 * patched directly.
 */
import { Plus } from 'lucide'
import { type ReactNode, useMemo } from 'react'
import { entriesOf } from '@/base/entries-of'
import { firstOf } from '@/base/known-entries'
import type { TextIn } from '@/base/translate'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { patchRecord } from '@/document/core/patch-record'
import type { ShapeBoolean, ShapeItem, ShapeOperator, ShapeType } from '@/document/records'
import { isShapeListLocked } from '@/editing/keys/lanes'
import { isOutlineTooDetailed } from '@/render/shapes/operated-outline'
import { Button, IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../choice-rows'
import { idsOf } from '../clip-ids'
import { useAtPlayhead } from '../live-values'
import { commitPatch } from '../property-edits'
import { NumberRow } from '../property-fields'
import { PropertySection } from '../property-rows'
import { SettingGroup } from '../setting-group'
import { combineShapes, foldableShapes, MOST_PARTS } from './combine-shapes'
import { ListEntry, moveListEntry } from './list-entry'
import { OperatorRows } from './operator-rows'
import { PartRows } from './part-rows'
import { refusesNewOrder, tellListLocked } from './shape-lists'
import { NEW_MORPH, NEW_REPEATER, OPERATORS, PART_SHAPES, REPEATER_NUMBERS } from './shape-numbers'

const AddIcon = createIcon(Plus, 'AddIcon')
const OPERATION_KINDS = ['union', 'subtract', 'intersect', 'exclude'] as const
/**
 * The order of the table is the order of the menu.
 */
const OPERATOR_TYPES = Object.keys(OPERATORS) as ShapeOperator['type'][]

/** What changes the outline of the shapes, in the order in which it is worked out. */
export function OperatorsSection({ shapes }: { shapes: readonly ShapeItem[] }) {
  const translate = useTranslate()
  // The cast tells the compiler that there is a first shape; the section must not be rendered with
  // an empty selection.
  const [first] = shapes as readonly [ShapeItem]
  // Only the count is kept for the label; a click works out the shapes afresh. The label adds 1
  // for the first shape, into which the others are combined: 2 foldable shapes read as 3.
  const foldable = useAtPlayhead(() => foldableShapes(shapes).length)
  const isTooDetailed = useMemo(() => shapes.some(isDrawnInPart), [shapes])
  // One stored setting, even a repeater that is switched off, is enough for the section to start
  // open.
  const isUsed = first.shapeOperators ?? first.shapeBooleans ?? first.shapeRepeater ?? first.shapeMorph
  return (
    <PropertySection title={translate('editor.shapeOperators.title')} defaultOpen={isUsed !== undefined}>
      {foldable > 0 && (
        <Button variant="secondary" size="xs" onClick={() => combineShapes(first, foldableShapes(shapes))}>
          {translate('editor.shapeOperators.combineShapes', { count: foldable + 1 })}
        </Button>
      )}
      {isTooDetailed && (
        <p className="quobrix-effects-empty">{translate('editor.shapeOperators.tooDetailed')}</p>
      )}
      <Booleans shapes={shapes} />
      <Morph shapes={shapes} />
      <Operators shapes={shapes} />
      <Repeater shapes={shapes} />
    </PropertySection>
  )
}

function isDrawnInPart(shape: ShapeItem): boolean {
  // A shape without a transform or a size is measured as 0 by 0.
  const { width = 0, height = 0 } = shape.transform ?? {}
  return isOutlineTooDetailed(shape, { width, height })
}

function Booleans({ shapes }: { shapes: readonly ShapeItem[] }) {
  const translate = useTranslate()
  // A new part starts as a subtraction with width and height 50. Its rows read each shape's part
  // at the same index, which may be missing where a shape has a shorter list.
  return (
    <ShapeList<ShapeBoolean, ShapeType>
      shapes={shapes}
      prefix="shapeBoolean"
      title={translate('editor.shapeOperators.combine')}
      addLabel={translate('editor.shapeOperators.addShape')}
      kinds={PART_SHAPES}
      create={(shapeType) => ({ shapeType, operation: 'subtract', width: 50, height: 50 }) as ShapeBoolean}
      kindOf={({ shapeType }) => shapeType}
      rows={(part, index, patchOf) => (
        <>
          <ChoiceRow
            label={translate('editor.shapeOperators.operation')}
            value={part.operation}
            options={OPERATION_KINDS.map((operation) => [
              operation,
              translate(`editor.shapeOperators.${operation}`),
            ])}
            onChange={(operation) =>
              commitPatch(
                idsOf(shapes),
                (shape) => patchOf(shape as ShapeItem, { operation }),
                'SET_SHAPE_OPERATORS',
              )
            }
          />
          <PartRows
            shapes={shapes}
            part={part}
            keyPrefix={`shapeBoolean:${index}`}
            partOf={(shape) => shape.shapeBooleans?.[index]}
            patchOf={patchOf}
          />
        </>
      )}
    />
  )
}

function Operators({ shapes }: { shapes: readonly ShapeItem[] }) {
  const translate = useTranslate()
  // `fresh` is the table's own object, handed out at each addition, so entries must be replaced
  // and never changed in place.
  return (
    <ShapeList<ShapeOperator, ShapeOperator['type']>
      shapes={shapes}
      prefix="shapeOperator"
      title={translate('editor.shapeOperators.operators')}
      addLabel={translate('editor.shapeOperators.add')}
      hint={translate('editor.shapeOperators.hint')}
      kinds={OPERATOR_TYPES}
      create={(type) => OPERATORS[type].fresh}
      kindOf={({ type }) => type}
      rows={(operator, index, patchOf) => (
        <OperatorRows shapes={shapes} operator={operator} index={index} patchOf={patchOf} />
      )}
    />
  )
}

interface ShapeListProps<Entry, Kind> {
  shapes: readonly ShapeItem[]
  /**
   * The prefix serves twice: it begins the keys of the entries, as in `shapeOperator:0:…`, and
   * with an 's' it names the field that holds the list.
   */
  prefix: 'shapeOperator' | 'shapeBoolean'
  title: string
  addLabel: string
  /** Stands in place of an empty list. */
  hint?: string
  kinds: readonly Kind[]
  create(kind: Kind): Entry
  kindOf(entry: Entry): Kind
  /**
   * The `patchOf` handed over is bound to the entry's index and returns the shape's whole list
   * with that one entry changed.
   */
  rows(
    entry: Entry,
    index: number,
    patchOf: (shape: ShapeItem, change: object) => Partial<ShapeItem>,
  ): ReactNode
}

/** The list of the first shape; a change of its order goes to all. */
function ShapeList<Entry extends ShapeOperator | ShapeBoolean, Kind extends TextIn<'editor.shapeOperators'>>(
  props: ShapeListProps<Entry, Kind>,
) {
  const { shapes, prefix, title, addLabel, hint, kinds, create, kindOf, rows } = props
  const translate = useTranslate()
  const field = `${prefix}s` as const
  const listOf = (shape: ShapeItem) => (shape[field] ?? []) as Entry[]
  const list = listOf(firstOf(shapes))
  // Writes one list to all the shapes, in place of what each had. The keyframes are asked first,
  // with the new length, and a locked list is reported instead of changed. An empty list is stored
  // as undefined, so the field does not count as used when the section decides whether to start
  // open.
  const commit = (next: readonly Entry[]) => {
    const { keyframesByItemId } = KeyframesStore.getState()
    if (isShapeListLocked(shapes, keyframesByItemId, prefix, next.length)) return tellListLocked()
    commitPatch(idsOf(shapes), () => ({ [field]: next.length > 0 ? next : undefined }), 'SET_SHAPE_OPERATORS')
  }
  // Adding, moving and removing go through this further check, since each can change which entry a
  // place stands for. The switch calls `commit` directly, as it leaves every entry in its place.
  const reorder = (next: readonly Entry[]) => {
    if (!refusesNewOrder(shapes, prefix)) commit(next)
  }
  return (
    <>
      <header className="quobrix-shape-list-header">
        <h4>{title}</h4>
        <ButtonMenu
          button={<IconButton icon={AddIcon} label={addLabel} disabled={list.length >= MOST_PARTS} />}
          align="end"
        >
          {kinds.map((kind) => (
            <DropdownMenuItem key={kind} onSelect={() => reorder([...list, create(kind)])}>
              {translate(`editor.shapeOperators.${kind}`)}
            </DropdownMenuItem>
          ))}
        </ButtonMenu>
      </header>
      {list.length === 0 && hint && <p className="quobrix-effects-empty">{hint}</p>}
      {list.map((entry, index) => {
        // Changes the entry at this index and passes the others on as they are. The rows run it on
        // each shape's own list, so a shape without that entry keeps its list; the switch runs it
        // on the first shape's list, which then goes to all.
        const changeIn = (entries: readonly Entry[], change: object) =>
          entries.map((other, at) => (at === index ? patchRecord<Entry>(other, change) : other))
        // A missing `enabled` means on, so only false is ever written and switching on sets
        // undefined. The rows of an entry that is off are not rendered.
        const isOn = entry.enabled !== false
        return (
          <ListEntry
            // biome-ignore lint/suspicious/noArrayIndexKey: an entry is known by its place, as its keys are.
            key={index}
            name={`${index + 1} · ${translate(`editor.shapeOperators.${kindOf(entry)}`)}`}
            enabled={isOn}
            index={index}
            count={list.length}
            onMove={(step) => reorder(moveListEntry(list, index, step))}
            onRemove={() => reorder(list.toSpliced(index, 1))}
            onToggle={(next) => commit(changeIn(list, { enabled: next ? undefined : false }))}
          >
            {isOn && rows(entry, index, (shape, change) => ({ [field]: changeIn(listOf(shape), change) }))}
          </ListEntry>
        )
      })}
    </>
  )
}

function Morph({ shapes }: { shapes: readonly ShapeItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(shapes)
  const [{ shapeMorph }] = shapes as readonly [ShapeItem]
  // Switching the morph off removes the record, and switching it on again starts from `NEW_MORPH`.
  // `morphProgress` is a property of its own, so the switch does not touch it and its row needs no
  // stored morph. Rows that patch a shape without a morph fill in the rest from `NEW_MORPH`.
  return (
    <SettingGroup
      name={translate('editor.shapeOperators.morph')}
      checked={shapeMorph !== undefined}
      onToggle={(isOn) =>
        commitPatch(itemIds, () => ({ shapeMorph: isOn ? NEW_MORPH : undefined }), 'SET_SHAPE_OPERATORS')
      }
    >
      {shapeMorph && (
        <PartRows
          shapes={shapes}
          part={shapeMorph}
          keyPrefix="shapeMorph"
          partOf={(shape) => shape.shapeMorph}
          patchOf={(shape, change) => ({ shapeMorph: { ...(shape.shapeMorph ?? NEW_MORPH), ...change } })}
        />
      )}
      <NumberRow
        itemIds={itemIds}
        property="morphProgress"
        label={translate('editor.shapeOperators.progress')}
      />
    </SettingGroup>
  )
}

/** Switched off, it keeps its numbers. */
function Repeater({ shapes }: { shapes: readonly ShapeItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(shapes)
  const [{ shapeRepeater }] = shapes as readonly [ShapeItem]
  // Later spreads win: defaults first, then what the shape has, then the change. A shape without a
  // repeater thus gets a complete one, while one that was switched off comes back with its own
  // numbers.
  const commit = (change: Partial<typeof NEW_REPEATER>) =>
    commitPatch(
      itemIds,
      (shape) => ({
        shapeRepeater: patchRecord({ ...NEW_REPEATER, ...(shape as ShapeItem).shapeRepeater }, change),
      }),
      'SET_SHAPE_OPERATORS',
    )
  // The switch shows on only if a repeater is stored and not disabled. A missing stack order shows
  // as 'below'.
  return (
    <SettingGroup
      name={translate('editor.shapeOperators.repeater')}
      checked={shapeRepeater !== undefined && shapeRepeater.enabled !== false}
      onToggle={(isOn) => commit({ enabled: isOn ? undefined : false })}
    >
      {entriesOf(REPEATER_NUMBERS).map(([field, format]) => (
        <NumberRow
          key={field}
          itemIds={itemIds}
          property={`shapeRepeater:${field}`}
          label={translate(`editor.shapeOperators.${field}`)}
          format={format}
        />
      ))}
      <ChoiceRow
        label={translate('editor.shapeOperators.stack')}
        value={shapeRepeater?.stack ?? 'below'}
        options={(['below', 'above'] as const).map((stack) => [
          stack,
          translate(`editor.shapeOperators.${stack}`),
        ])}
        onChange={(stack) => commit({ stack })}
      />
    </SettingGroup>
  )
}
