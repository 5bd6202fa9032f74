import { type KeyboardEvent, useEffect, useState } from 'react'
import { renameCompositionControl } from '@/document/compositions/canvas-and-controls'
import type { Composition, CompositionControl } from '@/document/records'
import { CompactInput } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertySection } from '@/ui/panels/inspector/property-rows'

/** What a compound clip lets its users change, by name. */
export function ControlNamesSection({ composition }: { composition: Composition }) {
  const translate = useTranslate()
  const controls = composition.compositionControls?.controls ?? []
  if (controls.length === 0) return null
  return (
    <PropertySection title={translate('editor.canvasPanel.controls')}>
      {controls.map((control) => (
        <CompositionControlNameInput key={control.id} compositionId={composition.id} control={control} />
      ))}
    </PropertySection>
  )
}

interface CompositionControlNameInputProps {
  compositionId: string
  control: Pick<CompositionControl, 'id' | 'name'>
}

function CompositionControlNameInput({ compositionId, control }: CompositionControlNameInputProps) {
  const translate = useTranslate()
  const { id, name } = control
  const [typed, setTyped] = useState(name)
  useEffect(() => setTyped(name), [name])
  const takeKey = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.stopPropagation()
    // Leaving the field reads what stands there.
    if (event.key === 'Escape') event.currentTarget.value = name
    event.currentTarget.blur()
  }
  return (
    <CompactInput
      aria-label={translate('editor.canvasPanel.renameControl', { name })}
      dir="auto"
      value={typed}
      onChange={(event) => setTyped(event.currentTarget.value)}
      onKeyDown={takeKey}
      onBlur={(event) => {
        const next = event.currentTarget.value.trim()
        setTyped(next || name)
        renameCompositionControl(compositionId, id, next)
      }}
    />
  )
}
