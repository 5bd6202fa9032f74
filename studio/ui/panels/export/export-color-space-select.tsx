/*
 * Offers the colour spaces of an export as a select. `keysIn` supplies the options as entries that
 * begin with the colour space, which the filter relies on.
 */
import { keysIn } from '@/base/translate'
import type { ExportColorSpace } from '@/media/records'
import { ExportSelect } from './export-select'

const COLOR_SPACES = keysIn('export.settings.colorSpaceOption', [
  'srgb',
  'rec709',
  'display-p3',
  'rec2020',
  'hdr-pq',
  'hdr-hlg',
])

interface ExportColorSpaceSelectProps {
  value: ExportColorSpace
  onChange(value: ExportColorSpace): void
  /** For compositions that work in it. */
  allowDisplayP3?: boolean
}

export function ExportColorSpaceSelect(props: ExportColorSpaceSelectProps) {
  const { value, onChange, allowDisplayP3 = false } = props
  // Display P3 is left out unless the caller allows it, matching `choicesFor`, which turns it into
  // sRGB for other projects.
  const offered = COLOR_SPACES.filter(([space]) => space !== 'display-p3' || allowDisplayP3)
  return (
    <ExportSelect
      id="export-color-space"
      textKey="export.settings.colorSpace"
      value={value}
      options={offered}
      onChange={onChange}
    />
  )
}
