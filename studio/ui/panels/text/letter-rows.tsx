import { AlignVerticalJustifyCenter, AlignVerticalJustifyEnd, AlignVerticalJustifyStart } from 'lucide'
import type { TextItem } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { createIcon } from '@/ui/kit/icon'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { DiscreteKeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { ChoiceRow, SwitchRow } from '../inspector/choice-rows'
import { useLiveValues } from '../inspector/live-values'
import { mixedPropertyValue, sharedValue } from '../inspector/mixed-value'
import { commitPatch, commitStepped } from '../inspector/property-edits'
import { PropertyRow } from '../inspector/property-rows'
import { SteppedChoiceRow, SteppedSwitchRow } from '../inspector/stepped-rows'
import { FontImportRow } from './font-import-row'

/** Also where the lines of a text in columns begin. */
export const PLACES = [
  { value: 'top', name: 'alignTop', icon: createIcon(AlignVerticalJustifyStart, 'AlignTopIcon') },
  { value: 'middle', name: 'alignMiddle', icon: createIcon(AlignVerticalJustifyCenter, 'AlignMiddleIcon') },
  { value: 'bottom', name: 'alignBottom', icon: createIcon(AlignVerticalJustifyEnd, 'AlignBottomIcon') },
] as const
/** Columns of text stand beside each other: what is above and below for lines is to their sides. */
const COLUMN_PLACES = {
  'vertical-rl': { alignLeft: 'bottom', alignCenter: 'middle', alignRight: 'top' },
  'vertical-lr': { alignLeft: 'top', alignCenter: 'middle', alignRight: 'bottom' },
} as const
const CAPS = ['normal', 'all-caps', 'small-caps'] as const

interface LetterRowsProps {
  items: readonly TextItem[]
  itemIds: readonly string[]
}

/** How the letters are written and where the text stands in its box. */
export function LetterRows({ items, itemIds }: LetterRowsProps) {
  const translate = useTranslate()
  const [style] = useLiveValues(itemIds, 'fontStyle')
  return (
    <>
      <FontImportRow itemIds={itemIds} />
      <SwitchRow
        label={translate('textPanel.italic')}
        checked={style === 'italic'}
        headerAction={<DiscreteKeyframeToggleButton itemIds={itemIds} property="fontStyle" />}
        onChange={(isOn) => commitStepped(itemIds, 'fontStyle', isOn ? 'italic' : 'normal')}
      />
      <SteppedSwitchRow itemIds={itemIds} property="underline" label={translate('captionEditor.underline')} />
      <SteppedSwitchRow
        itemIds={itemIds}
        property="strikethrough"
        label={translate('editor.textSection.strikethrough')}
      />
      <SteppedChoiceRow
        itemIds={itemIds}
        property="caps"
        label={translate('editor.textSection.caps')}
        fallback="normal"
        options={CAPS.map((value) => ({
          value,
          label: translate(`editor.textSection.capsOptions.${value}`),
        }))}
      />
      <PlaceInBoxRow items={items} itemIds={itemIds} />
    </>
  )
}

function PlaceInBoxRow({ items, itemIds }: LetterRowsProps) {
  const translate = useTranslate()
  const label = translate('textPanel.placeInBox')
  const value = sharedValue(items.map((item) => item.verticalAlign ?? textDefaults.verticalAlign))
  const mode = mixedPropertyValue(items, (item) => (item as TextItem).writingMode, textDefaults.writingMode)
  const change = (next: typeof value) => {
    if (next !== 'mixed') commitPatch(itemIds, () => ({ verticalAlign: next }))
  }
  if (mode === 'vertical-rl' || mode === 'vertical-lr') {
    return (
      <ChoiceRow<'top' | 'middle' | 'bottom'>
        label={label}
        value={value}
        options={Object.entries(COLUMN_PLACES[mode]).map(([name, place]) => ({
          value: place,
          label: translate(`editor.textSection.${name}`),
        }))}
        onChange={(next) => change(next)}
      />
    )
  }
  return (
    <PropertyRow label={label}>
      <Segmented<typeof value>
        label={label}
        value={value}
        options={PLACES.map(({ value: place, name, icon: Icon }) => ({
          value: place,
          label: <Icon size={14} />,
          name: translate(`editor.textSection.${name}`),
        }))}
        onChange={(next) => change(next)}
      />
    </PropertyRow>
  )
}
