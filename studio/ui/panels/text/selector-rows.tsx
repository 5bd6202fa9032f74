/*
 * Draws the settings of one selector of a text animator and writes edits back into the text item.
 * Range, stagger and wiggly selectors are drawn from a table that names a kind of control for each
 * field, while an expression selector gets a text box whose draft is checked before it is
 * committed. Edits of plain values run through one patch builder that finds the selector by
 * animator id and selector id. Fields that can have keys go another way: their row gets a property
 * path and no value.
 */
import { errorText } from '@/base/text-error'
import { keysIn, type NamedValues, type TextIn } from '@/base/translate'
import './selector-rows.css'
import { useState } from 'react'
import { checkExpression } from '@/animation/drivers/expression-checks'
import type { TextItem, TextSelector } from '@/document/records'
import { IconButton } from '@/ui/kit/button'
import { CompactTextarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../inspector/choice-rows'
import { PlainNumberRow } from '../inspector/plain-number-row'
import { commitPatch } from '../inspector/property-edits'
import { NumberRow } from '../inspector/property-fields'
import { PropertyRow, RemoveIcon } from '../inspector/property-rows'
import { animatorFieldFormat, withSelector } from './animator-fields'

/**
 * Counted by `length` on the untrimmed draft, so 2048 code units still pass and 2049 are refused.
 */
const LONGEST = 2048

interface ExpressionAmountProps {
  itemId: string
  amount: string
  onCommit(amount: string): void
}

const BASES = ['characters', 'characters-excluding-spaces', 'words', 'lines'] as const
const MODES = ['add', 'subtract', 'intersect', 'min', 'max', 'difference'] as const

/**
 * Expression selectors have no rows in the table, so they are left out here. A type added to
 * TextSelector makes ROWS fail to compile until it gets its rows.
 */
type SelectorType = Exclude<TextSelector['type'], 'expression'>
/**
 * One name serves as translation key and as field of the selector. The compiler checks the first
 * use alone, because the value is read through a cast to a plain record.
 */
type Field = TextIn<'textAnimators.selectorSettings'>

/**
 * `kind` picks the control in SelectorRow. A keyed row carries no range, since its format is
 * looked up from the property path.
 */
type Row =
  /** It can have keys. */
  | { kind: 'keyed'; field: Field }
  | { kind: 'number'; field: Field; min: number; max: number; unit?: string }
  | { kind: 'choice'; field: Field; values: NamedValues }
  | { kind: 'switch'; field: Field }

/**
 * Number rows here don't scale: what is shown as 50% is stored as 50, unlike the animator's single
 * percentages, which are stored as fractions.
 */
const percent = { min: 0, max: 100, unit: '%' }
const signed = { min: -100, max: 100, unit: '%' }
/**
 * Typed as Row so that `kind` stays the literal 'number' and doesn't widen to string. Two of the
 * lists below share this object.
 */
const seed: Row = { kind: 'number', field: 'randomSeed', min: 0, max: 10_000 }
/**
 * keyed('start', 'end') gives two rows, { kind: 'keyed', field: 'start' } and the same for 'end',
 * ready to be spread into a list.
 */
const keyed = (...fields: Field[]): Row[] => fields.map((field) => ({ kind: 'keyed', field }))

/**
 * The order of a list is the order on screen. A field may stand just once in a list, because it is
 * the React key of its row. The first value of a choice is what an unset field shows, so
 * reordering values changes that too.
 */
const ROWS: Readonly<Record<SelectorType, readonly Row[]>> = {
  range: [
    { kind: 'choice', field: 'units', values: keysIn('textPanel.units', ['percentage', 'index']) },
    ...keyed('start', 'end', 'offset', 'amount'),
    {
      kind: 'choice',
      field: 'shape',
      values: keysIn('textPanel.shapes', ['square', 'ramp-up', 'ramp-down', 'triangle', 'round', 'smooth']),
    },
    { kind: 'number', field: 'smoothness', ...percent },
    { kind: 'number', field: 'easeHigh', ...signed },
    { kind: 'number', field: 'easeLow', ...signed },
    { kind: 'switch', field: 'randomizeOrder' },
    seed,
  ],
  stagger: [
    { kind: 'number', field: 'delayFrames', min: 0, max: 1000 },
    { kind: 'number', field: 'durationFrames', min: 1, max: 1000 },
    { kind: 'number', field: 'startFrame', min: -100_000, max: 100_000 },
    {
      kind: 'choice',
      field: 'easing',
      values: keysIn('textPanel.easings', ['linear', 'ease-in', 'ease-out', 'ease-in-out']),
    },
    {
      kind: 'choice',
      field: 'order',
      values: keysIn('textMotion.orders', ['forward', 'backward', 'center', 'random']),
    },
    { kind: 'choice', field: 'direction', values: keysIn('textMotion.slots', ['in', 'out']) },
    { kind: 'choice', field: 'anchor', values: keysIn('captionEditor', ['start', 'end']) },
  ],
  wiggly: [
    ...keyed('maxAmount', 'minAmount', 'wigglesPerSecond', 'correlation', 'temporalPhase', 'spatialPhase'),
    { kind: 'switch', field: 'lockDimensions' },
    seed,
  ],
}

interface SelectorRowsProps {
  item: TextItem
  animatorId: string
  selector: TextSelector
  onRemove?(): void
}

/** Which letters an animator moves, how far and when. */
export function SelectorRows({ item, animatorId, selector, onRemove }: SelectorRowsProps) {
  const translate = useTranslate()
  const { id, type, basedOn, mode } = selector
  // Takes the item as an argument, so that a caller can patch the item it is handed and not the
  // one from this render. `fields` is a bare object: the compiler doesn't check its names against
  // the selector.
  const patchOf = (text: TextItem, fields: object) => withSelector(text, animatorId, id, fields)
  const change = (fields: object) => commitPatch([item.id], (text) => patchOf(text as TextItem, fields))
  // The expression box has the stored script as its key: when that script changes, from wherever,
  // the box is built anew and its draft starts from the new text. A keyed field is addressed by a
  // path such as textAnimator:a1:selector:s1:start.
  return (
    <section className="quobrix-text-selector" aria-label={translate(`textAnimators.${type}`)}>
      <header>
        <h4>{translate(`textAnimators.${type}`)}</h4>
        {onRemove && (
          <IconButton
            label={translate('textAnimators.removeSelector')}
            icon={RemoveIcon}
            onClick={onRemove}
          />
        )}
      </header>
      <ChoiceRow
        label={translate('textAnimators.basedOn')}
        value={basedOn}
        options={BASES.map((value) => [value, translate(`textAnimators.basedOnOptions.${value}`)])}
        onChange={(next) => change({ basedOn: next })}
      />
      <ChoiceRow
        label={translate('textAnimators.mode')}
        value={mode}
        options={MODES.map((value) => [value, translate(`textAnimators.modes.${value}`)])}
        onChange={(next) => change({ mode: next })}
      />
      {type === 'expression' ? (
        <ExpressionAmount
          key={selector.amount}
          itemId={item.id}
          amount={selector.amount}
          onCommit={(amount) => change({ amount })}
        />
      ) : (
        ROWS[type].map((row) => (
          <SelectorRow
            key={row.field}
            row={row}
            item={item}
            property={`textAnimator:${animatorId}:selector:${id}:${row.field}`}
            label={translate(`textAnimators.selectorSettings.${row.field}`)}
            value={(selector as Record<string, unknown>)[row.field]}
            patchOf={(text, value) => patchOf(text, { [row.field]: value })}
            onChange={(value) => change({ [row.field]: value })}
          />
        ))
      )}
    </section>
  )
}

/**
 * `patchOf` serves number rows, `onChange` serves switches and choices, and keyed rows use neither
 * of them nor `value`.
 */
interface SelectorRowProps {
  row: Row
  item: TextItem
  /** Of its keys. */
  property: string
  label: string
  value: unknown
  patchOf(item: TextItem, value: number): Partial<TextItem>
  onChange(value: string | boolean | undefined): void
}

function SelectorRow({ row, item, property, label, value, patchOf, onChange }: SelectorRowProps) {
  const translate = useTranslate()
  switch (row.kind) {
    case 'keyed':
      return (
        <NumberRow
          itemIds={[item.id]}
          property={property}
          label={label}
          format={animatorFieldFormat(property)}
        />
      )
    // `read` ignores the item it may be handed and gives the value from this render; an unset
    // field reads as 0.
    case 'number': {
      const { min, max, unit } = row
      return (
        <PlainNumberRow
          items={[item]}
          label={label}
          min={min}
          max={max}
          unit={unit}
          read={() => Number(value ?? 0)}
          patchOf={patchOf}
        />
      )
    }
    // Just a stored `true` shows as on, so an unset field shows as off.
    case 'switch':
      return <SwitchRow label={label} checked={value === true} onChange={onChange} />
    // An unset field shows the first option. For `anchor` that is 'start', and choosing it stores
    // undefined again, while 'end' is stored as it is. Other fields store the first option by
    // name.
    case 'choice':
      return (
        <ChoiceRow
          label={label}
          value={String(value ?? row.values[0]![0])}
          options={row.values.map(([option, key]) => [option, translate(key)])}
          onChange={(next) => onChange(row.field === 'anchor' && next === 'start' ? undefined : next)}
        />
      )
  }
}

/** A script that tells how far each unit moves; only a valid one is stored. */
function ExpressionAmount({ itemId, amount, onCommit }: ExpressionAmountProps) {
  const translate = useTranslate()
  // `amount` is read on the first render alone; later values get in through the key that
  // SelectorRows sets. The local draft lets a faulty script stay in the box while the item keeps
  // its last valid one.
  const [draft, setDraft] = useState(amount)
  const label = translate('textAnimators.expressionSettings.amount')
  // Worked out anew on each render, so the message follows the typing and the blur handler judges
  // the same draft that is shown.
  const problem = problemOf(itemId, draft, translate)
  // The draft is committed when the box loses focus, not at each key press, and then just if it
  // has no problem and differs from the stored script. Leaving the box unchanged thus makes no
  // edit.
  return (
    <>
      <PropertyRow label={label} layout="stacked">
        <CompactTextarea
          className="quobrix-text-expression"
          aria-label={label}
          aria-invalid={problem !== null}
          spellCheck={false}
          rows={3}
          value={draft}
          onChange={({ target }) => setDraft(target.value)}
          onBlur={() => problem === null && draft !== amount && onCommit(draft)}
        />
      </PropertyRow>
      <p className="quobrix-effects-empty" role={problem === null ? undefined : 'alert'}>
        {problem ?? translate('textAnimators.expressionSettings.hint')}
      </p>
    </>
  )
}

/**
 * Gives the message to show, or null for a script that may be stored. The empty and length tests
 * come first, so the checker sees neither blank nor overlong text.
 */
function problemOf(
  itemId: string,
  source: string,
  translate: ReturnType<typeof useTranslate>,
): string | null {
  if (source.trim() === '') return translate('textAnimators.expressionSettings.empty')
  if (source.length > LONGEST) return translate('textAnimators.expressionSettings.tooLong')
  // The script is checked as one for the item's opacity, not under the path of this selector.
  const problem = checkExpression({ itemId, property: 'opacity', source })
  return problem && errorText(problem)
}
