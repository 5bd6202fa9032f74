/*
 * Draws one command as a native button with an icon, a label and an optional small description,
 * named by its label alone for assistive technology.
 */
import type { IconComponent } from '@/ui/kit/icon'
import './action-row.css'

interface ActionRowProps {
  icon: IconComponent
  label: string
  description?: string
  /**
   * Left out, the button has no aria-pressed and is a plain command; false makes it a toggle that
   * is off.
   */
  isPressed?: boolean
  isDestructive?: boolean
  onClick(): void
}

/** A command in the popover of a line or a word. */
export function ActionRow(props: ActionRowProps) {
  const { icon: Icon, label, description, isPressed, isDestructive, onClick } = props
  return (
    <button
      type="button"
      className="quobrix-menu-row"
      aria-label={label}
      aria-pressed={isPressed}
      data-variant={isDestructive ? 'destructive' : 'default'}
      onClick={onClick}
    >
      <Icon size={14} />
      <span>
        {label}
        {description && <small>{description}</small>}
      </span>
    </button>
  )
}
