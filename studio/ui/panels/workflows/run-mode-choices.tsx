/*
 * Offers the run modes as a radio group, one item for each entry of RUN_MODES. It keeps no choice
 * of its own: the mode comes from the caller and a pick goes back through onChange.
 */
import * as Radio from 'radix-ui/radio-group'
import { useId } from 'react'
import type { RunMode } from '@/conversation/records'
import { RUN_MODES, runModeInfo } from '@/creation/home/blueprints'
import { useTranslate } from '@/ui/kit/use-translate'
import './run-mode-choices.css'

interface RunModeChoicesProps {
  mode: RunMode
  fullAccess?: boolean
  onChange(mode: RunMode): void
}

/** How far the agent may go without asking. */
export function RunModeChoices({ mode, fullAccess = false, onChange }: RunModeChoicesProps) {
  const translate = useTranslate()
  // Sets the label and hint ids of this instance apart from those of another on the same page;
  // mode "x" gets the prefix, then "-x" and "-x-hint".
  const id = useId()
  // Radix reports the value as a plain string; the cast holds because the items take their values
  // from RUN_MODES.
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
