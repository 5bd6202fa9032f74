/*
 * Turns one StyleRow into the control that edits it. Number and colour rows go straight to a
 * property by its name and ignore the callbacks. The other kinds read the style through
 * settingsOf. Blend, choice and switch rows send one change for all layers to onCommit, while
 * gradients build a patch for each layer with patchOf.
 */
import { entriesOf } from '@/base/entries-of'
import type { TextIn } from '@/base/translate'
import type { ItemPatch } from '@/document/core/item-patch'
import type { GradientStop, PaintBlendMode, TimelineItem } from '@/document/records'
import { Segmented } from '@/ui/kit/segmented'
import {
  CompactSelectTrigger,
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
} from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../choice-rows'
import { sharedValue } from '../mixed-value'
import { ColorRow, NumberRow } from '../property-fields'
import { PropertyRow } from '../property-rows'
import { GradientRows } from '../shape/gradient-rows'
import type { StyleRow } from './style-rows'

interface StyleSettingRowProps {
  row: StyleRow
  items: readonly TimelineItem[]
  itemIds: readonly string[]
  /**
   * Must return an object even for a layer that lacks the style, since fields are read from it
   * directly.
   */
  settingsOf(item: TimelineItem): Readonly<Record<string, unknown>>
  patchOf(item: TimelineItem, change: object): ItemPatch
  /**
   * Receives only the changed field, such as { invert: true }; merging it with the rest of the
   * style is left to the caller.
   */
  onCommit(change: object): void
}

/** As they are grouped where pictures are made. */
const GROUPS: Readonly<Record<TextIn<'editor.layerStyles.blendGroups'>, readonly PaintBlendMode[]>> = {
  normal: ['normal', 'dissolve', 'dancing-dissolve'],
  darken: [
    ...(['darken', 'multiply', 'color-burn', 'classic-color-burn'] as const),
    ...(['linear-burn', 'darker-color'] as const),
  ],
  lighten: [
    ...(['lighten', 'screen', 'color-dodge', 'classic-color-dodge'] as const),
    ...(['linear-dodge', 'lighter-color'] as const),
  ],
  contrast: [
    ...(['overlay', 'soft-light', 'hard-light', 'vivid-light'] as const),
    ...(['linear-light', 'pin-light', 'hard-mix'] as const),
  ],
  difference: ['difference', 'classic-difference', 'exclusion', 'subtract', 'divide'],
  color: ['hue', 'saturation', 'color', 'luminosity'],
}

interface BlendChoiceRowProps {
  label: string
  value: PaintBlendMode | 'mixed'
  onChange(mode: PaintBlendMode): void
}

/** Numbers and colours are properties that can be keyed, the rest is written into the style. */
export function StyleSettingRow(props: StyleSettingRowProps) {
  const { row, items, itemIds, settingsOf, patchOf, onCommit } = props
  const translate = useTranslate()
  // Handled first because a gradient row has no label; past this point every remaining kind has
  // one. Its stops go through patchOf, so each layer can receive stops of its own.
  if (row.kind === 'gradient') {
    return (
      <GradientRows
        items={items}
        stopsOf={(item) => settingsOf(item).gradientStops as GradientStop[]}
        command="SET_LAYER_STYLE"
        patchOf={(item, gradientStops) => patchOf(item, { gradientStops })}
      />
    )
  }
  const label = translate(`editor.layerStyles.${row.label}`)
  if (row.kind === 'number') return <NumberRow itemIds={itemIds} property={row.property} label={label} />
  if (row.kind === 'color') return <ColorRow itemIds={itemIds} property={row.property} label={label} />
  // What a missing field counts as. For a switch this is false unless the row says isOnUnset, so
  // knocksOut starts on and invert starts off. A choice takes its first value, such as 'smooth'
  // for technique, and a blend takes 'normal'.
  const unset =
    row.kind === 'switch' ? row.isOnUnset === true : row.kind === 'choice' ? row.values[0]![0] : 'normal'
  // The default is filled in for each layer before comparing, so a layer without a blend mode and
  // one set to 'normal' agree instead of showing as mixed. It has to be ?? and not ||, or a stored
  // false for knocksOut would read as true.
  const value = sharedValue(items.map((item) => settingsOf(item)[row.field] ?? unset))
  if (row.kind === 'blend') {
    return (
      <BlendChoiceRow
        label={label}
        value={value as PaintBlendMode | 'mixed'}
        onChange={(mode) => onCommit({ [row.field]: mode })}
      />
    )
  }
  // The switch gets true, false or 'mixed'. Rows without a hint pass undefined as their tooltip.
  if (row.kind === 'switch') {
    return (
      <SwitchRow
        label={label}
        tooltip={row.hint && translate(`editor.layerStyles.${row.hint}`)}
        checked={value as boolean | 'mixed'}
        onChange={(isOn) => onCommit({ [row.field]: isOn })}
      />
    )
  }
  const options = row.values.map(([option, key]) => [option, translate(key)] as const)
  // The value is typed unknown, since it comes from a loose record. 'mixed' passes through as text
  // and equals none of the options.
  const shown = String(value)
  const choose = (next: string) => onCommit({ [row.field]: next })
  // The test goes by field name, and in STYLE_ROWS only the stroke has a 'position'. Its three
  // options are laid out side by side, and other choices use ChoiceRow.
  if (row.field !== 'position') {
    return <ChoiceRow label={label} value={shown} options={options} onChange={choose} />
  }
  return (
    <PropertyRow label={label}>
      <Segmented label={label} value={shown} options={options} onChange={choose} />
    </PropertyRow>
  )
}

/**
 * Shows the shared blend mode and reports a new one without keeping it. For 'mixed' no entry is
 * marked and the placeholder stands in, and the guard stops a falsy value from reaching onChange.
 */
function BlendChoiceRow({ label, value, onChange }: BlendChoiceRowProps) {
  const translate = useTranslate()
  return (
    <PropertyRow label={label}>
      <Select
        value={value === 'mixed' ? '' : value}
        onValueChange={(mode) => mode && onChange(mode as PaintBlendMode)}
      >
        <CompactSelectTrigger aria-label={label} placeholder={translate('editor.shapeSection.mixed')} />
        <SelectContent>
          {entriesOf(GROUPS).map(([group, modes]) => (
            <SelectGroup key={group}>
              <SelectLabel>{translate(`editor.layerStyles.blendGroups.${group}`)}</SelectLabel>
              {modes.map((mode) => (
                <SelectItem key={mode} value={mode}>
                  {translate(`editor.blendModes.${mode}`)}
                </SelectItem>
              ))}
            </SelectGroup>
          ))}
        </SelectContent>
      </Select>
    </PropertyRow>
  )
}
