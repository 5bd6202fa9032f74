import { Select, SelectContent, SelectItem, SelectTrigger } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'

interface ExportSelectProps<Value extends string> {
  id: string
  /** With `Hint` behind it the tooltip, with `Option.<value>` the name of an option. */
  textKey: string
  value: Value
  /** Their labels stand where the language has none. */
  options: readonly { value: Value; label: string }[]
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
      <Select value={value} onValueChange={(next) => onChange(next as Value)}>
        <SelectTrigger id={id} />
        <SelectContent>
          {options.map((option) => (
            <SelectItem key={option.value} value={option.value}>
              {translate(`${textKey}Option.${option.value}`, { defaultValue: option.label })}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  )
}
