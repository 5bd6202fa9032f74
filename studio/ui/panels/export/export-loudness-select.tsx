import type { ExportSettings } from '@/media/records'
import { ExportSelect } from './export-select'

type Loudness = NonNullable<ExportSettings['loudness']>

const TARGETS: readonly { value: Loudness; label: string }[] = [
  { value: 'off', label: 'As mixed' },
  { value: 'social', label: 'Social media (−14 LUFS)' },
  { value: 'web', label: 'Web (−16 LUFS)' },
]

interface ExportLoudnessSelectProps {
  value: Loudness
  onChange(value: Loudness): void
}

export function ExportLoudnessSelect({ value, onChange }: ExportLoudnessSelectProps) {
  return (
    <ExportSelect
      id="export-loudness"
      textKey="export.settings.loudness"
      value={value}
      options={TARGETS}
      onChange={onChange}
    />
  )
}
