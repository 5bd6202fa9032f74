/*
 * Turns a text into a counting number and edits how that number is written. The switch makes a
 * counter from the item's current text or drops it, and the rows below exist just while there is
 * one. The counted value is edited by property name through NumberRow, whereas decimals, style,
 * digits and affixes are patched into the counter object. Settings at their default are stored as
 * undefined, so the counter holds what differs from it.
 */
import type { TextCounter, TextItem } from '@/document/records'
import { counterFromText } from '@/text/layout/counter'
import { TextField } from '@/ui/kit/text-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../inspector/choice-rows'
import { PlainNumberRow } from '../inspector/plain-number-row'
import { commitPatch } from '../inspector/property-edits'
import { NumberRow } from '../inspector/property-fields'
import { PropertyRow, PropertySection } from '../inspector/property-rows'

/** How a number is written, shown by one. */
const NUMBER_STYLES = {
  en: '12,345.6',
  de: '12.345,6',
  fr: '12 345,6',
  ch: '12’345.6',
  in: '1,23,456.7',
  ar: '١٢٬٣٤٥٫٦',
  fa: '۱۲٬۳۴۵٫۶',
}
/**
 * The limit holds for the prefix and the suffix separately.
 */
const LONGEST_AFFIX = 40

/** A number in the text that counts. */
export function TextCounterSection({ item }: { item: TextItem }) {
  const translate = useTranslate()
  const { textCounter: counter } = item
  // Merges into the counter of the item being patched, so the other settings stay. A field given
  // as undefined overrides the stored one and thereby returns to its default.
  const change = (fields: Partial<TextCounter>) =>
    commitPatch([item.id], (text) => ({ textCounter: { ...(text as TextItem).textCounter, ...fields } }))
  // Switching off drops the whole counter, so a prefix is gone when it is switched on again. The
  // rows turn defaults into undefined: 0 decimals, the 'en' style, an empty affix, and a switch
  // that is on. The two switches therefore test for `false`, and an unset one shows as on.
  return (
    <PropertySection title={translate('editor.textCounter.title')} defaultOpen={counter !== undefined}>
      <SwitchRow
        label={translate('editor.textCounter.count')}
        checked={counter !== undefined}
        onChange={(isOn) =>
          commitPatch([item.id], (text) => ({
            textCounter: isOn ? counterFromText((text as TextItem).text) : undefined,
          }))
        }
      />
      {counter ? (
        <>
          <NumberRow
            itemIds={[item.id]}
            property="counterValue"
            label={translate('textPanel.counter.value')}
          />
          <PlainNumberRow
            items={[item]}
            label={translate('textPanel.counter.decimals')}
            min={0}
            max={6}
            read={(text) => text.textCounter?.decimals}
            patchOf={(text, decimals) => ({
              textCounter: { ...text.textCounter, decimals: decimals || undefined },
            })}
          />
          <ChoiceRow
            label={translate('textPanel.counter.numberStyle')}
            value={counter.numberStyle ?? 'en'}
            options={(Object.keys(NUMBER_STYLES) as (keyof typeof NUMBER_STYLES)[]).map((value) => [
              value,
              NUMBER_STYLES[value],
            ])}
            onChange={(style) => change({ numberStyle: style === 'en' ? undefined : style })}
          />
          {(['grouping', 'tabularDigits'] as const).map((field) => (
            <SwitchRow
              key={field}
              label={translate(`textPanel.counter.${field}`)}
              checked={counter[field] !== false}
              onChange={(isOn) => change({ [field]: isOn ? undefined : false })}
            />
          ))}
          {(['prefix', 'suffix'] as const).map((field) => (
            <PropertyRow key={field} label={translate(`textPanel.counter.${field}`)}>
              <TextField
                label={translate(`textPanel.counter.${field}`)}
                value={counter[field] ?? ''}
                maxLength={LONGEST_AFFIX}
                onCommit={(text) => change({ [field]: text || undefined })}
              />
            </PropertyRow>
          ))}
        </>
      ) : (
        <p className="quobrix-effects-empty">{translate('editor.textCounter.hint')}</p>
      )}
    </PropertySection>
  )
}
