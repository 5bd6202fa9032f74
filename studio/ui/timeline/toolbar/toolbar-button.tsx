/*
 * Draws one toolbar command as an icon button and passes its name, key and state on to assistive
 * technology.
 */
import { Button } from '@/ui/kit/button'
import { useCommandWords } from '../hotkey-text'
import type { ToolbarCommand } from './toolbar-commands'

/** An icon whose tooltip tells its name and its key. */
export function ToolbarButton(command: ToolbarCommand) {
  // `isPressed` is undefined for a plain action, which leaves `aria-pressed` out, so only switches
  // are announced as toggles.
  const { icon: Icon, isPressed, disabled, onClick } = command
  const { label, keys, tooltip } = useCommandWords(command)
  return (
    <Button
      variant="ghost"
      size="icon-xs"
      aria-label={label}
      aria-pressed={isPressed}
      aria-keyshortcuts={keys || undefined}
      data-tooltip={tooltip}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon />
    </Button>
  )
}
