import { ChevronDown } from 'lucide'
import { useState } from 'react'
import type { RunMode } from '@/conversation/records'
import { runModeInfo } from '@/creation/home/blueprints'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { RunModeChoices } from './run-mode-choices'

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
  const { label } = runModeInfo(mode, fullAccess)
  const name = translate('runMode.label', { mode: label })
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
