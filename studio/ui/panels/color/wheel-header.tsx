import { RotateCcw } from 'lucide'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'

const ResetIcon = createIcon(RotateCcw, 'ResetIcon')

interface WheelHeaderProps {
  label: string
  resetLabel: string
  disabled: boolean
  onReset(): void
}

export function WheelHeader({ label, resetLabel, disabled, onReset }: WheelHeaderProps) {
  return (
    <header className="quobrix-wheel-header">
      <h4>{label}</h4>
      <Button
        variant="ghost"
        size="icon-xs"
        aria-label={resetLabel}
        data-tooltip={resetLabel}
        disabled={disabled}
        onClick={onReset}
      >
        <ResetIcon />
      </Button>
    </header>
  )
}
