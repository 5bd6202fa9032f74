/*
 * Shows the current choice on a button that opens a menu of options. The open state is held here,
 * so that the rows exist only while the menu is open; Options then reads them and hands them to
 * RowBlocks with a fixed row height. A pick goes to onChange, and the button changes once the
 * owner passes a new name.
 */
import { type ReactNode, useState } from 'react'
import { classNames } from './class-names'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from './dropdown-menu'
import { ChevronDownIcon } from './icons'
import './long-choice.css'
import { RowBlocks } from './row-blocks'

export const MENU_ROW_PX = 24

interface LongChoiceProps {
  label: string
  value: string
  /** What is chosen, for the closed list. */
  name: ReactNode
  /**
   * Only marks the button for styling; the name is shown all the same.
   */
  isEmpty?: boolean
  disabled?: boolean
  className?: string
  /** Asked once the list opens. */
  readOptions(): readonly (readonly [value: string, name: ReactNode])[]
  onChange(value: string): void
}

/** A choice between as many clips as a film can have: its rows are made when it opens, near what is seen. */
export function LongChoice({ label, name, isEmpty, disabled, className, ...list }: LongChoiceProps) {
  // Options is mounted anew at each opening, so it never shows rows read for an earlier one.
  const [isOpen, setOpen] = useState(false)
  return (
    <DropdownMenu open={isOpen} onOpenChange={setOpen}>
      <DropdownMenuTrigger asChild>
        <button
          type="button"
          className={classNames('quobrix-field quobrix-compact-field quobrix-long-choice', className)}
          disabled={disabled}
          aria-label={typeof name === 'string' ? `${label}: ${name}` : label}
          data-empty={isEmpty || undefined}
        >
          <span data-tooltip="">{name}</span>
          <ChevronDownIcon size={12} />
        </button>
      </DropdownMenuTrigger>
      {isOpen && (
        <DropdownMenuContent align="end" className="quobrix-long-list">
          <Options {...list} />
        </DropdownMenuContent>
      )}
    </DropdownMenu>
  )
}

/**
 * A component of its own, so that readOptions is called when the list is drawn and not with the
 * closed button. It runs again at each drawing of the open list.
 */
function Options({
  value,
  readOptions,
  onChange,
}: Pick<LongChoiceProps, 'value' | 'readOptions' | 'onChange'>) {
  return (
    <DropdownMenuRadioGroup value={value} onValueChange={onChange}>
      <RowBlocks rows={readOptions()} rowHeight={MENU_ROW_PX}>
        {([option, name]) => (
          <DropdownMenuRadioItem key={option} value={option}>
            {name}
          </DropdownMenuRadioItem>
        )}
      </RowBlocks>
    </DropdownMenuRadioGroup>
  )
}
