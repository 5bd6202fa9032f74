import type { ExportColorSpace } from '@/media/records'
import { ExportSelect } from './export-select'

/** By value: how it is called where the language has no text for it. */
const COLOR_SPACES: Record<ExportColorSpace, string> = {
  srgb: 'sRGB',
  rec709: 'Rec. 709 (broadcast)',
  'display-p3': 'Display P3',
  rec2020: 'Rec. 2020 (10 bit)',
  'hdr-pq': 'HDR, PQ (10 bit)',
  'hdr-hlg': 'HDR, HLG (10 bit)',
}

interface ExportColorSpaceSelectProps {
  value: ExportColorSpace
  onChange(value: ExportColorSpace): void
  /** For compositions that work in it. */
  allowDisplayP3?: boolean
}

export function ExportColorSpaceSelect(props: ExportColorSpaceSelectProps) {
  const { value, onChange, allowDisplayP3 = false } = props
  const offered = (Object.keys(COLOR_SPACES) as ExportColorSpace[]).filter(
    (space) => space !== 'display-p3' || allowDisplayP3,
  )
  return (
    <ExportSelect
      id="export-color-space"
      textKey="export.settings.colorSpace"
      value={value}
      options={offered.map((space) => ({ value: space, label: COLOR_SPACES[space] }))}
      onChange={onChange}
    />
  )
}
