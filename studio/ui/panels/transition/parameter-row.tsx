import { RotateCcw } from 'lucide'
import { Button } from '@/ui/kit/button'
import { ColorField } from '@/ui/kit/color-field'
import { createIcon } from '@/ui/kit/icon'
import { NumberField } from '@/ui/kit/number-field'
import { CompactSelectTrigger, Select, SelectContent, SelectItem } from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertyRow } from '../inspector/property-rows'

const ResetIcon = createIcon(RotateCcw, 'ResetIcon')

type Value = number | string | boolean

interface Parameter {
  key: string
  type: string
  label: string
  description?: string
  standard: Value
  min?: number
  max?: number
  step?: number
  unit?: string
  options?: readonly { value: string; label: string }[]
}

interface ParameterRowProps {
  parameter: Parameter
  /** Undefined while the parameter follows its default. */
  stored: unknown
  onShow(value: Value): void
  onCommit(value: Value): void
  onCancel(): void
  onReset(): void
}

/** One setting of a transition, with the way back to its default. */
export function ParameterRow(props: ParameterRowProps) {
  const { parameter, stored, onReset } = props
  const translate = useTranslate()
  const { label, description, standard } = parameter
  const reset = translate('editor.transitionPanel.resetParam', { label })
  return (
    <PropertyRow
      label={label}
      tooltip={description}
      headerAction={
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={reset}
          data-tooltip={reset}
          disabled={stored === undefined || stored === standard}
          onClick={onReset}
        >
          <ResetIcon />
        </Button>
      }
    >
      <ParameterControl {...props} />
    </PropertyRow>
  )
}

function ParameterControl({ parameter, stored, onShow, onCommit, onCancel }: ParameterRowProps) {
  const translate = useTranslate()
  const { type, label, standard, min = 0, max = 1, step = 0.01, unit, options = [] } = parameter
  const value = stored ?? standard
  switch (type) {
    case 'color':
      return (
        <ColorField
          label={translate('editor.transitionPanel.paramColorAria', { label })}
          color={String(value)}
          onLiveChange={onShow}
          onCommit={onCommit}
        />
      )
    case 'boolean':
      return <Switch aria-label={label} checked={value === true} onCheckedChange={onCommit} />
    case 'select':
      return (
        <Select value={String(value)} onValueChange={onCommit}>
          <CompactSelectTrigger aria-label={label} />
          <SelectContent>
            {options.map((option) => (
              <SelectItem key={option.value} value={option.value}>
                {option.label}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      )
    default: {
      const number = Number(value)
      return (
        <NumberField
          label={label}
          value={Number.isFinite(number) ? number : Number(standard)}
          min={min}
          max={max}
          step={step}
          unit={unit === 'px' ? unit : undefined}
          onLiveChange={onShow}
          onCommit={onCommit}
          onCancel={onCancel}
        />
      )
    }
  }
}
