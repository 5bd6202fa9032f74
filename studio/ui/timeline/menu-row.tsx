import type { ReactNode } from 'react'
import type { HotkeyCommand } from '@/base/hotkeys'
import { DropdownMenuItem, DropdownMenuShortcut } from '@/ui/kit/dropdown-menu'
import type { IconComponent } from '@/ui/kit/icon'
import { CheckIcon } from '@/ui/kit/icons'
import { useHotkeyText } from './hotkey-text'
import './menu-row.css'

interface MenuRowProps {
  icon?: IconComponent
  /** Stands in the place of an icon. */
  sign?: ReactNode
  label: string
  hotkey?: HotkeyCommand
  /** Given for a row that is on or off. */
  isChecked?: boolean
  disabled?: boolean
  variant?: 'default' | 'destructive'
  onSelect(): void
}

/** Icon, label, key and a place for the check mark. */
export function MenuRow({ icon: Icon, sign, label, hotkey, isChecked, onSelect, ...rest }: MenuRowProps) {
  const keys = useHotkeyText(hotkey)
  const state = isChecked === undefined ? {} : { role: 'menuitemcheckbox', 'aria-checked': isChecked }
  return (
    <DropdownMenuItem {...state} {...rest} aria-keyshortcuts={keys || undefined} onSelect={onSelect}>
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
