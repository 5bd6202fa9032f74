/*
 * Shows how one or more texts are fitted into their box and writes the changes back to all of
 * them. Each choice row takes its options from one table, reads the shared value through
 * `chosenIn` and commits a patch made for each item separately. Choosing the initial value removes
 * the field from the item, so items store only what departs from it. Rows that make sense only in
 * some modes follow the first text.
 */
import { keysIn } from '@/base/translate'
import type { TextItem } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { setWritingMode } from '@/text/layout/vertical'
import type { WritingMode } from '@/text/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { keyframePropertyLabel } from '@/ui/timeline/keyframes/property-labels'
import { ChoiceRow } from '../inspector/choice-rows'
import { idsOf } from '../inspector/clip-ids'
import { mixedPropertyValue } from '../inspector/mixed-value'
import { PlainNumberRow } from '../inspector/plain-number-row'
import { commitPatch } from '../inspector/property-edits'
import { NumberRow } from '../inspector/property-fields'
import { PropertySection } from '../inspector/property-rows'

/** `auto` leaves the field out. */
const CHOICES = {
  textFit: keysIn('textPanel.textFit', ['grow', 'shrink', 'fixed']),
  textWrap: keysIn('textPanel.textWrap', ['wrap', 'balance']),
  textOverflow: keysIn('textPanel.textOverflow', ['ellipsis', 'clip']),
  textDirection: keysIn('textPanel.textDirection', ['auto', 'ltr', 'rtl']),
  writingMode: keysIn('textPanel.writingMode', ['horizontal-tb', 'vertical-rl', 'vertical-lr']),
  textOrientation: keysIn('textPanel.textOrientation', ['auto', 'upright', 'sideways']),
}

/**
 * These rows edit the property by name through `NumberRow` and share their labels with the
 * keyframes, so they need no `read` or `patchOf` here.
 */
const KEYED = ['textPadding', 'paragraphSpacing', 'textIndent'] as const

/** How the text fills its box. */
export function TextLayoutSection({ items }: { items: readonly TextItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // With several texts the first one decides whether the rows for the smallest size, the
  // orientation and the combined digits are shown; an edit there still goes to all of them.
  const [first] = items as readonly [TextItem]
  const isInColumns = (first.writingMode ?? 'horizontal-tb') !== 'horizontal-tb'
  // An unset field counts as its initial value, so a text without it and one that stores that
  // value don't show up as different.
  const choiceRow = (field: ChoiceField) => (
    <ChoiceRow<string>
      key={field}
      label={translate(`textPanel.${field}.label`)}
      value={mixedPropertyValue(items, (item) => chosenIn(item as TextItem, field), initialOf(field))}
      options={CHOICES[field].map(([value, key]) => [value, translate(key)])}
      onChange={(value) => commitPatch(itemIds, (item) => patchOfChoice(item as TextItem, field, value))}
    />
  )
  // The lowest value of two number rows means that the field is taken out: 0 for the number of
  // lines, and 1 for the combined digits, where only 2 to 4 are stored.
  return (
    <PropertySection title={translate('textPanel.layout')} defaultOpen={false}>
      {choiceRow('textFit')}
      {first.textFit === 'shrink' && (
        <PlainNumberRow
          items={items}
          label={translate('textPanel.minFontSize')}
          unit="px"
          min={1}
          max={2000}
          read={(item) => item.minFontSize ?? textDefaults.minFontSize}
          patchOf={(_, minFontSize) => ({ minFontSize })}
        />
      )}
      {choiceRow('textWrap')}
      <PlainNumberRow
        items={items}
        label={translate('textPanel.maxLines')}
        min={0}
        max={100}
        read={(item) => item.maxLines}
        patchOf={(_, maxLines) => ({ maxLines: maxLines || undefined })}
      />
      {choiceRow('textOverflow')}
      {KEYED.map((property) => (
        <NumberRow
          key={property}
          itemIds={itemIds}
          property={property}
          label={keyframePropertyLabel(property)}
        />
      ))}
      {choiceRow('textDirection')}
      {choiceRow('writingMode')}
      {isInColumns && choiceRow('textOrientation')}
      {isInColumns && (
        <PlainNumberRow
          items={items}
          label={translate('textPanel.combineDigits')}
          min={1}
          max={4}
          read={(item) => item.textCombineUpright ?? 1}
          patchOf={(_, digits) => ({
            textCombineUpright: digits < 2 ? undefined : (digits as TextItem['textCombineUpright']),
          })}
        />
      )}
    </PropertySection>
  )
}

/**
 * Follows the table, so a field added there also needs a label text and a value from `initialOf`.
 */
type ChoiceField = keyof typeof CHOICES

/**
 * For the direction, “rtl” is stored as it is, while “auto” becomes undefined and clears what was
 * there.
 */
function patchOfChoice(item: TextItem, field: ChoiceField, value: string): Partial<TextItem> {
  // The writing mode leaves the common path because its patch is worked out from the whole item,
  // and therefore for each text on its own.
  if (field === 'writingMode') return setWritingMode(item, value as WritingMode)
  return { [field]: value === initialOf(field) ? undefined : value }
}

/**
 * Undefined means that the item doesn't set the field; the caller fills in the initial value. A
 * stored orientation of `mixed` is shown as “auto”, and choosing “auto” clears it.
 */
function chosenIn(item: TextItem, field: ChoiceField): string | undefined {
  // Also the name of what several layers don't share.
  return item[field] === 'mixed' ? 'auto' : item[field]
}

/**
 * Only these two fields have an `auto` option, and the defaults for texts aren't asked about them.
 */
function initialOf(field: ChoiceField): string {
  return field === 'textDirection' || field === 'textOrientation' ? 'auto' : textDefaults[field]
}
