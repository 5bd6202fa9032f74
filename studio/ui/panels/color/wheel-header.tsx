/*
 * Draws the head of a colour wheel: its label, whatever the caller sets beside it, and a reset
 * button that the caller switches off when there is nothing to reset.
 */
import { RotateCcw } from 'lucide'
import type { ReactNode } from 'react'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'

const ResetIcon = createIcon(RotateCcw, 'ResetIcon')

interface WheelHeaderProps {
  label: string
  /** Stands beside the label. */
  children?: ReactNode
  resetLabel: string
  disabled: boolean
  onReset(): void
}

export function WheelHeader({ label, children, resetLabel, disabled, onReset }: WheelHeaderProps) {
  return (
    <header className="quobrix-wheel-header">
      <h3>{label}</h3>
      {children}
      <IconButton icon={ResetIcon} label={resetLabel} disabled={disabled} onClick={onReset} />
    </header>
  )
}
