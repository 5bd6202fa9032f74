/*
 * Shows the current run mode on a button that opens a popover with the modes to choose from.
 * RunModePicker keeps just the open state, while the mode belongs to the caller. A pick travels
 * from the radio group through choose to the caller, and then the popover closes. The
 * RunModeChoices drawn here is the one declared below, so a change to the exported component of
 * that name does not reach this popover; the two share a stylesheet.
 */
import './run-mode-choices.css'
import { ChevronDown } from 'lucide'
import * as Radio from 'radix-ui/radio-group'
import { useId, useState } from 'react'
import type { RunMode } from '@/conversation/records'
import { RUN_MODES, runModeInfo } from '@/creation/home/blueprints'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'

interface RunModeChoicesProps {
  mode: RunMode
  fullAccess?: boolean
  onChange(mode: RunMode): void
}

const OpenIcon = createIcon(ChevronDown, 'OpenIcon')

interface RunModePickerProps {
  mode: RunMode
  fullAccess: boolean
  disabled: boolean
  onChange(mode: RunMode): void
}

export function RunModePicker({ mode, fullAccess, disabled, onChange }: RunModePickerProps) {
  const translate = useTranslate()
  const [isOpen, setIsOpen] = useState(false)
  // The button and the list take their texts from the same function with the same fullAccess, so
  // they agree on what a mode is called.
  const { label } = runModeInfo(mode, fullAccess)
  // Names both the button and the popover for assistive technology, as the bare mode label would
  // not say what it sets.
  const name = translate('runMode.label', { mode: label })
  // Closing is done by hand because a radio item, unlike a menu item, does not close the popover
  // around it.
  const choose = (next: RunMode) => {
    onChange(next)
    setIsOpen(false)
  }
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <Button variant="ghost" size="sm" disabled={disabled} aria-label={name}>
          {label}
          <OpenIcon />
        </Button>
      </PopoverTrigger>
      <PopoverContent aria-label={name} align="start">
        <RunModeChoices mode={mode} fullAccess={fullAccess} onChange={choose} />
      </PopoverContent>
    </Popover>
  )
}

/** How far the agent may go without asking. */
function RunModeChoices({ mode, fullAccess = false, onChange }: RunModeChoicesProps) {
  const translate = useTranslate()
  // Keeps the ids that tie each item to its label and hint unique in the page.
  const id = useId()
  // The value handed to onValueChange is typed as a string; each item's value stems from
  // RUN_MODES, which is what the cast relies on.
  return (
    <fieldset className="quobrix-run-modes" data-testid="run-mode-choices">
      <legend>{translate('runMode.heading')}</legend>
      <Radio.Root value={mode} onValueChange={(next) => onChange(next as RunMode)}>
        {RUN_MODES.map((value) => {
          const { label, description } = runModeInfo(value, fullAccess)
          return (
            <Radio.Item
              key={value}
              value={value}
              aria-labelledby={`${id}-${value}`}
              aria-describedby={`${id}-${value}-hint`}
            >
              <span className="quobrix-run-mode-mark" aria-hidden="true" />
              <strong id={`${id}-${value}`}>{label}</strong>
              <small id={`${id}-${value}-hint`}>{description}</small>
            </Radio.Item>
          )
        })}
      </Radio.Root>
      <p>{translate('runMode.footer')}</p>
    </fieldset>
  )
}
