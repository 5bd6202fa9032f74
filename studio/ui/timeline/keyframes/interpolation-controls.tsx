import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import { Button } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

interface InterpolationOption {
  value: EasingId
  label: string
}

interface InterpolationControlsProps {
  options: readonly InterpolationOption[]
  selected: EasingId | null
  disabled: boolean
  onSelect(value: EasingId): void
}

const curve = (d: string, name: string) => createIcon([['path', { d }]], name, { tint: false })

const ICONS: Partial<Record<EasingId, IconComponent>> = {
  linear: curve('M4 20 20 4', 'LinearIcon'),
  'ease-in': curve('M4 20C13 20 20 13 20 4', 'EaseInIcon'),
  'ease-out': curve('M4 20C4 11 11 4 20 4', 'EaseOutIcon'),
  'ease-in-out': curve('M4 20C13 20 11 4 20 4', 'EaseInOutIcon'),
  hold: curve('M4 20H20V4', 'HoldIcon'),
}

export const INTERPOLATION_IDS: readonly EasingId[] = ['linear', 'ease-in', 'ease-out', 'ease-in-out', 'hold']

/** How the selected keys move on to the next. */
export function InterpolationControls(props: InterpolationControlsProps) {
  const { options, selected, disabled, onSelect } = props
  const translate = useTranslate()
  if (options.length === 0) return null
  return (
    <fieldset
      className="quobrix-interpolation"
      aria-label={translate('timeline.keyframeEditor.interpolationControls')}
    >
      {options.map(({ value, label }) => {
        const Icon = ICONS[value]
        return (
          <Button
            key={value}
            variant="ghost"
            size="icon-xs"
            data-tooltip={label}
            aria-label={translate('timeline.keyframeEditor.setInterpolationTo', { label })}
            aria-pressed={value === selected}
            disabled={disabled}
            onClick={() => onSelect(value)}
          >
            {Icon && <Icon />}
          </Button>
        )
      })}
    </fieldset>
  )
}
