/*
 * Asks for the numbers of a keyframe assistant and hands them to the caller as one object, with a
 * tolerance for smoothing or a frequency and a magnitude for wiggling. Edits stay in the dialog's
 * own state until it is applied, so closing it without that leaves the remembered settings as they
 * were.
 */
import { useState } from 'react'
import type { KeyframeAssistant } from '@/animation/drivers/keyframe-assistant'
import { useTranslate } from '@/ui/kit/use-translate'
import { KeyDialog, KeyDialogNumber } from './key-dialog'

interface AssistantDialogProps {
  type: 'smooth' | 'wiggle'
  onRun(assistant: KeyframeAssistant): void
  onClose(): void
}

/** The settings are those of the last time. */
const chosen = { tolerance: 1, frequency: 5, magnitude: 20 }

export function AssistantDialog({ type, onRun, onClose }: AssistantDialogProps) {
  const translate = useTranslate()
  const [settings, setSettings] = useState(chosen)
  const field = (name: keyof typeof chosen, min: number, unit?: string) => (
    <KeyDialogNumber
      label={translate(`timeline.keyframeEditor.assistant.${name}`)}
      value={settings[name]}
      min={min}
      step={0.1}
      unit={unit}
      onChange={(value) => setSettings({ ...settings, [name]: value })}
    />
  )
  const run = () => {
    // Written into the shared object in place, so the next dialog to mount starts from these
    // numbers. The settings of the other type are carried along unchanged.
    Object.assign(chosen, settings)
    const { tolerance, frequency, magnitude } = settings
    onRun(type === 'smooth' ? { type, tolerance } : { type, frequency, magnitude })
  }
  return (
    <KeyDialog
      title={translate(`timeline.keyframeEditor.assistant.${type === 'smooth' ? 'smoother' : 'wiggler'}`)}
      onApply={run}
      onClose={onClose}
    >
      {type === 'smooth' ? (
        field('tolerance', 0)
      ) : (
        <>
          {field('frequency', 0.1, translate('timeline.keyframeEditor.assistant.perSecond'))}
          {field('magnitude', 0)}
        </>
      )}
    </KeyDialog>
  )
}
