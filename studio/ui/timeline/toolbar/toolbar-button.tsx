import type { HotkeyCommand } from '@/base/hotkeys'
import { Button } from '@/ui/kit/button'
import type { IconComponent } from '@/ui/kit/icon'
import { tooltipWithKeys, useHotkeyText } from '../hotkey-text'

interface ToolbarButtonProps {
  icon: IconComponent
  label: string
  hotkey?: HotkeyCommand
  /** Given for a switch. */
  isPressed?: boolean
  disabled?: boolean
  onClick(): void
}

/** An icon whose tooltip tells its name and its key. */
export function ToolbarButton({
  icon: Icon,
  label,
  hotkey,
  isPressed,
  disabled,
  onClick,
}: ToolbarButtonProps) {
  const keys = useHotkeyText(hotkey)
  return (
    <Button
      variant="ghost"
      size="icon-xs"
      aria-label={label}
      aria-pressed={isPressed}
      aria-keyshortcuts={keys || undefined}
      data-tooltip={tooltipWithKeys(label, keys)}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon />
    </Button>
  )
}
