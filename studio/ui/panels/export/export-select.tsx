import { keyIn, type TextIn } from '@/base/translate'
import { Choice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'

type Option = TextIn<`${'export.settings.colorSpace' | 'export.settings.loudness'}Option`>

interface ExportSelectProps<Value extends Option> {
  id: string
  /** With `Hint` behind it the tooltip, with `Option.<value>` the name of an option. */
  textKey: 'export.settings.colorSpace' | 'export.settings.loudness'
  value: Value
  options: readonly Value[]
  onChange(value: Value): void
}

/** A labelled row of the export settings. */
export function ExportSelect<Value extends Option>(props: ExportSelectProps<Value>) {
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
        options={options.map((option) => [option, translate(keyIn(`${textKey}Option`, option))])}
        onChange={onChange}
      />
    </div>
  )
}
