import type { ReactNode } from 'react'
import { DropdownMenuItem, DropdownMenuShortcut } from '@/ui/kit/dropdown-menu'
import type { IconComponent } from '@/ui/kit/icon'
import { CheckIcon } from '@/ui/kit/icons'
import { type CommandWords, useCommandWords } from './hotkey-text'
import './menu-row.css'

type MenuRowProps = CommandWords & {
  icon?: IconComponent
  /** Stands in the place of an icon. */
  sign?: ReactNode
  /** Given for a row that is on or off. */
  isChecked?: boolean
  disabled?: boolean
  variant?: 'default' | 'destructive'
  onSelect(): void
}

/** Icon, label, key and a place for the check mark. */
export function MenuRow(props: MenuRowProps) {
  const { icon: Icon, sign, isChecked, disabled, variant, onSelect } = props
  const { label, keys } = useCommandWords(props)
  const state = isChecked === undefined ? {} : { role: 'menuitemcheckbox', 'aria-checked': isChecked }
  return (
    <DropdownMenuItem
      {...state}
      disabled={disabled}
      variant={variant}
      aria-keyshortcuts={keys || undefined}
      onSelect={onSelect}
    >
      {Icon && <Icon size={14} />}
      {sign && <span className="quobrix-menu-mark">{sign}</span>}
      {label}
      {keys && <DropdownMenuShortcut>{keys}</DropdownMenuShortcut>}
      <span className="quobrix-menu-mark" data-place="end">
        {isChecked && <CheckIcon size={14} strokeWidth={2.25} />}
      </span>
    </DropdownMenuItem>
  )
}
