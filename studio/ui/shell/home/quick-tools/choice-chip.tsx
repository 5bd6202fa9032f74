/*
 * Draws a setting as a small button with its label and present value, and opens a menu of radio
 * items to change it. It holds no value of its own: a pick goes to the caller through onChange,
 * and the chip changes when the caller passes the new value back.
 */
import type { ReactNode } from 'react'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { ChevronDownIcon } from '@/ui/kit/icons'
import './choice-chip.css'

interface ChoiceChipProps {
  icon?: ReactNode
  label: string
  /**
   * The id of the present choice. If no choice has it, the chip shows the id itself instead of a
   * label.
   */
  value: string
  /**
   * Ids must be unique, as they serve as keys and tell the radio items apart.
   */
  choices: readonly { id: string; label: string; hint?: string }[]
  onChange(id: string): void
  disabled?: boolean
}

/** A setting with its value; its menu offers the others. */
export function ChoiceChip({ icon, label, value, choices, onChange, disabled }: ChoiceChipProps) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger className="quobrix-choice-chip" disabled={disabled}>
        {icon}
        <span>{label}</span>
        <strong>{choices.find(({ id }) => id === value)?.label ?? value}</strong>
        <ChevronDownIcon size={12} />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        <DropdownMenuLabel>{label}</DropdownMenuLabel>
        <DropdownMenuRadioGroup value={value} onValueChange={onChange}>
          {choices.map((choice) => (
            <DropdownMenuRadioItem key={choice.id} value={choice.id} className="quobrix-choice">
              <span>{choice.label}</span>
              {choice.hint && <small>{choice.hint}</small>}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
