/*
 * Renders one export setting as a label, a tooltip and a select, generic over the setting's string
 * values.
 */
import type { NamedValues } from '@/base/translate'
import { Choice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'

interface ExportSelectProps<Value extends string> {
  /**
   * Joins the label to the select through htmlFor, so it has to be unique on the page.
   */
  id: string
  /** With `Hint` behind it the tooltip. */
  textKey: 'export.settings.colorSpace' | 'export.settings.loudness'
  value: Value
  /**
   * Pairs of value and translation key; only the key is translated, so onChange receives the plain
   * value.
   */
  options: NamedValues<Value>
  onChange(value: Value): void
}

/** A labelled row of the export settings. */
export function ExportSelect<Value extends string>(props: ExportSelectProps<Value>) {
  const { id, textKey, value, options, onChange } = props
  const translate = useTranslate()
  return (
    <div className="quobrix-export-row">
      <label htmlFor={id} data-tooltip={translate(`${textKey}Hint`)}>
        {translate(textKey)}
      </label>
      <Choice
        id={id}
        value={value}
        options={options.map(([option, key]) => [option, translate(key)])}
        onChange={onChange}
      />
    </div>
  )
}
