/*
 * Draws the control that suits one generation setting: segmented buttons or a select for a choice,
 * a switch for a boolean, a field for a number. Nothing is stored here; a change goes up through
 * `onChange`. An undefined value means that the model's own holds, and the controls then fall back
 * to the default in the spec. The number field can also return to that state through `onClear`.
 */
import { entryWhere } from '@/base/list-entries'
import { validateGenerationParams } from '@/creation/generation/generation-params'
import type { GenerationSetting, SettingValue } from '@/creation/generation/records'
import { NumberInput } from '@/ui/kit/number-input'
import { Segmented } from '@/ui/kit/segmented'
import { CompactChoice } from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { Labelled } from './labelled'

/**
 * Picks the members of the union with the given `type`, so each control sees just the fields of
 * its own kind of setting.
 */
type SettingOf<Type extends GenerationSetting['type']> = Extract<GenerationSetting, { type: Type }>

interface SettingControlProps<Setting = GenerationSetting> {
  spec: Setting
  /** Undefined where the model's own value holds. */
  value: SettingValue | undefined
  onChange(value: SettingValue): void
}

/** What fits in one row of the panel. */
const MOST_RADIO_OPTIONS = 4
/**
 * Counted over all labels together: four labels of 6 letters make 24 and still get buttons, while
 * one letter more leads to the select.
 */
const MOST_RADIO_LETTERS = 24

/**
 * `spec` is taken apart from the rest so that the switch on its type narrows it for each control.
 * `onClear` is passed along to each of them, but only the number field uses it.
 */
export function SettingControl(props: SettingControlProps & { onClear(): void }) {
  const { spec, ...rest } = props
  switch (spec.type) {
    case 'choice':
      return <ChoiceSettingControl spec={spec} {...rest} />
    case 'boolean':
      return <BooleanSettingControl spec={spec} {...rest} />
    default:
      return <NumberSettingControl spec={spec} {...rest} />
  }
}

/**
 * The id from `Labelled` is ignored here, because `Segmented` gets its name from the label text.
 */
export function SegmentedChoice<Id extends string>(props: {
  label: string
  options: readonly { id: Id; label: string }[]
  value: Id
  onChange(id: Id): void
}) {
  const { label, options, value, onChange } = props
  return (
    <Labelled label={label}>
      {() => (
        <Segmented
          label={label}
          value={value}
          options={options.map((option) => [option.id, option.label])}
          onChange={onChange}
        />
      )}
    </Labelled>
  )
}

function ChoiceSettingControl({ spec, value, onChange }: SettingControlProps<SettingOf<'choice'>>) {
  // The controls work with string ids while option values may be of other types: 5 is shown under
  // the id '5', and `choose` finds the option again to pass on the original 5. Options therefore
  // have to differ in their string form.
  const options = spec.options.map((option) => ({ id: String(option.value), label: option.label }))
  const shown = String(value ?? spec.default ?? '')
  const choose = (id: string) =>
    onChange(entryWhere(spec.options, (option) => String(option.value) === id).value)
  const letters = options.reduce((sum, { label }) => sum + label.length, 0)
  if (options.length <= MOST_RADIO_OPTIONS && letters <= MOST_RADIO_LETTERS) {
    return <SegmentedChoice label={spec.label} options={options} value={shown} onChange={choose} />
  }
  return (
    <Labelled label={spec.label}>
      {(labelId) => (
        <CompactChoice
          aria-labelledby={labelId}
          value={shown}
          options={options.map(({ id, label }) => [id, label])}
          onChange={choose}
        />
      )}
    </Labelled>
  )
}

/**
 * Only a true value turns the switch on; with neither a value nor a default it shows as off.
 */
function BooleanSettingControl({ spec, value, onChange }: SettingControlProps<SettingOf<'boolean'>>) {
  const { label, description } = spec
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is its control.
    <label className="quobrix-generate-switch">
      <span>
        {label}
        {description && <small>{description}</small>}
      </span>
      <Switch checked={(value ?? spec.default) === true} onCheckedChange={onChange} />
    </label>
  )
}

function NumberSettingControl(
  props: SettingControlProps<SettingOf<'integer' | 'number'>> & { onClear(): void },
) {
  const { spec, value, onChange, onClear } = props
  const translate = useTranslate()
  // An emptied field gives null and clears the setting, so the default returns as the placeholder.
  // A typed number goes up only if it passes the check, and then as the checked value; a refused
  // one leaves the setting as it was.
  const take = (typed: number | null) => {
    if (typed === null) return onClear()
    const checked = validateGenerationParams(spec, typed)
    if ('value' in checked) onChange(checked.value)
  }
  return (
    <Labelled label={spec.label}>
      {(labelId) => (
        <NumberInput
          className="quobrix-compact-field"
          inputMode={spec.type === 'integer' ? 'numeric' : 'decimal'}
          aria-labelledby={labelId}
          aria-valuemin={spec.min}
          aria-valuemax={spec.max}
          role="spinbutton"
          placeholder={String(spec.default ?? translate('editor.generate.random'))}
          value={typeof value === 'number' ? value : null}
          onChange={take}
        />
      )}
    </Labelled>
  )
}
