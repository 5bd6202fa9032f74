/*
 * Edits the speed and influence of both sides of the selected keys as a draft in local state. The
 * draft starts from one key, changes with the fields and reaches the keys through
 * setSelectedVelocity only on apply, so closing without it changes nothing.
 */
import { useState } from 'react'
import type { TemporalHandle } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { KeyframeEditorStore } from './editor-store'
import { KeyDialog, KeyDialogNumber } from './key-dialog'
import type { KeySheet } from './key-sheet'
import { setSelectedVelocity } from './key-timing'

const SIDES = ['in', 'out'] as const
/**
 * Fills in for a side that has no ease yet.
 */
const UNSET: TemporalHandle = { influence: 33.3, speed: 0 }

/** How fast the value arrives at the selected keys and leaves them, and how long that holds. */
export function VelocityDialog({ sheet, onClose }: { sheet: KeySheet; onClose(): void }) {
  const translate = useTranslate()
  // Read once, when the dialog opens: a later change of the selection does not overwrite what was
  // typed. Of several keys the one selected first gives the numbers, yet applying sets the whole
  // selection.
  const [velocity, setVelocity] = useState(() => {
    const [first = ''] = KeyframeEditorStore.getState().selectedIds
    const ease = sheet.metaById.get(first)?.keyframe.temporalEase
    // Each side falls back by itself, so a key eased only on the way in keeps that and gets the
    // default for the way out.
    return { in: ease?.in ?? UNSET, out: ease?.out ?? UNSET }
  })
  return (
    <KeyDialog
      title={translate('timeline.keyframeEditor.keyframeVelocity')}
      onApply={() => setSelectedVelocity(velocity)}
      onClose={onClose}
    >
      {SIDES.map((side) => (
        <fieldset key={side}>
          <legend>{translate(`timeline.keyframeEditor.velocity.${side}`)}</legend>
          <KeyDialogNumber
            label={translate('timeline.keyframeEditor.velocity.speed')}
            value={velocity[side].speed}
            min={0}
            unit={translate('timeline.keyframeEditor.velocity.perSecond')}
            onChange={(speed) => setVelocity({ ...velocity, [side]: { ...velocity[side], speed } })}
          />
          <KeyDialogNumber
            label={translate('timeline.keyframeEditor.velocity.influence')}
            value={velocity[side].influence}
            min={0.1}
            max={100}
            step={0.1}
            unit="%"
            onChange={(influence) => setVelocity({ ...velocity, [side]: { ...velocity[side], influence } })}
          />
        </fieldset>
      ))}
    </KeyDialog>
  )
}
