/*
 * Draws the plate, stroke and shadow of the chosen text items, and their typing cursor. The first
 * three come from a table whose entries hold a test, a patch for each position of the switch and
 * the names of the properties to edit. Switches show the state of the first item but write to all
 * of them. The cursor has its own component, because its patches are built from what each item
 * already has.
 */
import type { TextKey } from '@/base/translate'
import type { ItemPatch } from '@/document/core/item-patch'
import type { TextCaretSettings, TextItem } from '@/document/records'
import { normalizeTextCaret } from '@/document/records/presets'
import { useTranslate } from '@/ui/kit/use-translate'
import { keyframePropertyLabel } from '@/ui/timeline/keyframes/property-labels'
import { ChoiceRow } from '../inspector/choice-rows'
import { idsOf } from '../inspector/clip-ids'
import { PlainNumberRow } from '../inspector/plain-number-row'
import { commitPatch } from '../inspector/property-edits'
import { ColorRow, NumberRow } from '../inspector/property-fields'
import { PropertySection } from '../inspector/property-rows'
import { SettingGroup } from '../inspector/setting-group'

/**
 * `on` and `off` are complete patches, applied alike to each item. `color` and `numbers` are
 * property names for the rows, not fields of the item.
 */
interface AppearanceGroup {
  name: TextKey
  isOn(item: TextItem): boolean
  on: ItemPatch
  off: ItemPatch
  color: string
  numbers: readonly string[]
}

const GROUPS: readonly AppearanceGroup[] = [
  {
    name: 'captionEditor.plate',
    // Both a missing colour and 'transparent' count as no plate, while switching off stores
    // undefined.
    isOn: ({ backgroundColor }) => backgroundColor !== undefined && backgroundColor !== 'transparent',
    on: { backgroundColor: '#000000' },
    off: { backgroundColor: undefined },
    color: 'textBackgroundColor',
    numbers: ['backgroundRadius'],
  },
  {
    name: 'captionEditor.sections.stroke',
    // Presence decides, not width: a stroke of width 0 still shows as on.
    isOn: ({ stroke }) => stroke !== undefined,
    on: { stroke: { width: 4, color: '#000000' } },
    off: { stroke: undefined },
    color: 'textStrokeColor',
    numbers: ['strokeWidth'],
  },
  {
    name: 'captionEditor.sections.shadow',
    isOn: ({ textShadow }) => textShadow !== undefined,
    on: { textShadow: { offsetX: 0, offsetY: 4, blur: 12, color: '#000000' } },
    off: { textShadow: undefined },
    color: 'textShadowColor',
    numbers: ['textShadowOffsetX', 'textShadowOffsetY', 'textShadowBlur'],
  },
]

/** What lies behind and around the letters. */
export function TextAppearanceSection({ items }: { items: readonly TextItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // The cast promises at least one item. With an empty list `first` would be undefined, and the
  // `isOn` tests would throw.
  const [first] = items as readonly [TextItem]
  // When the first item is off and others are on, switching on gives all of them the values of
  // `on`: a stroke of 9 on the second item becomes 4.
  return (
    <PropertySection title={translate('keyframes.groups.textAppearance')} defaultOpen={false}>
      {GROUPS.map(({ name, isOn, on, off, color, numbers }) => (
        <SettingGroup
          key={name}
          name={translate(name)}
          checked={isOn(first)}
          onToggle={(checked) => commitPatch(itemIds, () => (checked ? on : off))}
        >
          <ColorRow itemIds={itemIds} property={color} label={translate('editor.inspector.color')} />
          {numbers.map((property) => (
            <NumberRow
              key={property}
              itemIds={itemIds}
              property={property}
              label={keyframePropertyLabel(property)}
            />
          ))}
        </SettingGroup>
      ))}
      <CaretSettings items={items} />
    </PropertySection>
  )
}

const CARETS: readonly TextCaretSettings['style'][] = ['bar', 'block', 'underscore']

/** The cursor that types the letters in. */
function CaretSettings({ items }: { items: readonly TextItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // Stands for all the items in the switch and the style; the number rows read each item they are
  // handed.
  const caret = items[0]?.textCaret
  // Starts from the item's own caret, or from an empty object that normalizing turns into a full
  // one, and lays the change over it. Items with different carets thus keep their differences in
  // the other fields.
  const patchOf = (item: TextItem, change: Partial<TextCaretSettings>) => ({
    textCaret: { ...normalizeTextCaret(item.textCaret ?? {})!, ...change },
  })
  // Switching on passes an empty change, so an item that already has a caret isn't reset to the
  // defaults, unlike in the groups above. Switching off drops the caret with its settings.
  return (
    <SettingGroup
      name={translate('textPanel.caret.title')}
      checked={caret !== undefined}
      onToggle={(checked) =>
        commitPatch(itemIds, (item) => (checked ? patchOf(item as TextItem, {}) : { textCaret: undefined }))
      }
    >
      <ChoiceRow
        label={translate('textPanel.caret.style')}
        value={caret?.style ?? 'bar'}
        options={CARETS.map((value) => [value, translate(`textPanel.caret.${value}`)])}
        onChange={(style) => commitPatch(itemIds, (item) => patchOf(item as TextItem, { style }))}
      />
      {(['blinkSeconds', 'holdSeconds'] as const).map((field) => (
        <PlainNumberRow
          key={field}
          items={items}
          label={translate(`textPanel.caret.${field}`)}
          unit="s"
          min={0}
          max={60}
          step={0.1}
          read={({ textCaret }) => textCaret?.[field]}
          patchOf={(item, value) => patchOf(item, { [field]: value })}
        />
      ))}
    </SettingGroup>
  )
}
