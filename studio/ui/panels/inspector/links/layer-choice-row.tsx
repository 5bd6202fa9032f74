import type { TimelineItem } from '@/document/records'
import { ChoiceRow } from '../choice-rows'

const NONE = '-'

interface LayerChoiceRowProps {
  label: string
  value: string | undefined
  layers: readonly TimelineItem[]
  /** The entry for no layer; without it one must be chosen. */
  none?: string
  /** Stands where the clips differ. */
  placeholder?: string
  onChange(itemId: string | undefined): void
}

export function LayerChoiceRow({ label, value, layers, none, placeholder, onChange }: LayerChoiceRowProps) {
  return (
    <ChoiceRow<string>
      label={label}
      value={value ?? NONE}
      placeholder={placeholder}
      options={[
        ...(none ? [[NONE, none] as const] : []),
        ...layers.map((layer) => [layer.id, layer.label || layer.id] as const),
      ]}
      onChange={(id) => onChange(id === NONE ? undefined : id)}
    />
  )
}
