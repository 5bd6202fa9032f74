import type { ItemPatch } from '@/document/core/item-patch'
import type { GradientStop, PaintBlendMode, TimelineItem } from '@/document/records'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../choice-rows'
import { ColorRow, NumberRow } from '../property-fields'
import { PropertyRow } from '../property-rows'
import { GradientRows } from '../shape/gradient-rows'
import { BlendChoiceRow } from './blend-choice-row'
import type { StyleRow } from './style-rows'

interface StyleSettingRowProps {
  row: StyleRow
  items: readonly TimelineItem[]
  itemIds: readonly string[]
  /** Of the first layer. */
  settings: Readonly<Record<string, unknown>>
  patchOf(item: TimelineItem, change: object): ItemPatch
  onCommit(change: object): void
}

/** Numbers and colours are properties that can be keyed, the rest is written into the style. */
export function StyleSettingRow(props: StyleSettingRowProps) {
  const { row, items, itemIds, settings, patchOf, onCommit } = props
  const translate = useTranslate()
  if (row.kind === 'gradient') {
    return (
      <GradientRows
        items={items}
        stops={settings.gradientStops as GradientStop[]}
        command="SET_LAYER_STYLE"
        patchOf={(item, gradientStops) => patchOf(item, { gradientStops })}
      />
    )
  }
  const label = translate(`editor.layerStyles.${row.label}`)
  if (row.kind === 'number') return <NumberRow itemIds={itemIds} property={row.property} label={label} />
  if (row.kind === 'color') return <ColorRow itemIds={itemIds} property={row.property} label={label} />
  const value = settings[row.field]
  if (row.kind === 'blend') {
    return (
      <BlendChoiceRow
        label={label}
        value={value as PaintBlendMode | undefined}
        onChange={(mode) => onCommit({ [row.field]: mode })}
      />
    )
  }
  if (row.kind === 'switch') {
    return (
      <SwitchRow
        label={label}
        tooltip={row.hint && translate(`editor.layerStyles.${row.hint}`)}
        checked={row.isOnUnset ? value !== false : value === true}
        onChange={(isOn) => onCommit({ [row.field]: isOn })}
      />
    )
  }
  const options = row.values.map((option) => ({
    value: option,
    label: translate(`editor.layerStyles.${row.options}.${option}`),
  }))
  const shown = String(value ?? row.values[0])
  const choose = (next: string) => onCommit({ [row.field]: next })
  if (row.field !== 'position') {
    return <ChoiceRow label={label} value={shown} options={options} onChange={choose} />
  }
  return (
    <PropertyRow label={label}>
      <Segmented label={label} value={shown} options={options} onChange={choose} />
    </PropertyRow>
  )
}
