/*
 * A select for the loudness target of an export, built from ExportSelect and a fixed list of
 * targets.
 */
import { keysIn } from '@/base/translate'
import type { ExportSettings } from '@/media/records'
import { ExportSelect } from './export-select'

type Loudness = NonNullable<ExportSettings['loudness']>

/**
 * Built once on load, as the entries carry translation keys; ExportSelect turns them into text
 * when it renders.
 */
const TARGETS = keysIn('export.settings.loudnessOption', ['off', 'social', 'web'])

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
