/*
 * Shows a slider-like number for each axis of the typeface and a toggle for each of its features,
 * grouped by kind. Family and pressed state come from the first selected text, while edits go to
 * all the selected ones. The options are worked out again when the family changes or when more
 * font files have loaded. Feature toggles read the store at the click, so they act on what the
 * texts have then.
 */
import { useMemo, useSyncExternalStore } from 'react'
import { lookUp } from '@/base/known-entries'
import type { TextIn } from '@/base/translate'
import { translateOr } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import type { TextItem } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { fontAxisName } from '@/locales/catalogue-names'
import {
  type FontAxis,
  type FontFeatureGroup,
  fontAxisValue,
  fontOptionsOf,
  groupFontFeatures,
} from '@/text/fonts/catalogue'
import { fontLoadGeneration, subscribeFontFamiliesLoaded } from '@/text/fonts/load-notices'
import { useTranslate } from '@/ui/kit/use-translate'
import { commitPatch } from '../inspector/property-edits'
import { NumberRow } from '../inspector/property-fields'
import { PropertyRow, PropertySection } from '../inspector/property-rows'
import './font-settings-section.css'
import { idsOf } from '../inspector/clip-ids'

/** More of them fold away. */
const MOST_UNFOLDED = 8
/**
 * Leads from the catalogue's group names to the translation keys, which differ for some: Numbers
 * is 'figures' and Spacing is 'position'.
 */
const GROUP_IDS: Readonly<Record<FontFeatureGroup, TextIn<'editor.fontSettings.groups'>>> = {
  Ligatures: 'ligatures',
  Numbers: 'figures',
  Capitals: 'capitals',
  Alternates: 'alternates',
  Spacing: 'position',
  Other: 'other',
}
/** Fonts apply these unless they are told not to. */
const ON_BY_DEFAULT: ReadonlySet<string> = new Set(['kern', 'liga', 'clig', 'calt'])

/** What the typeface offers beyond its letters. */
export function FontSettingsSection({ items }: { items: readonly TextItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // The cast promises at least one item; with an empty list the next line would throw.
  const [first] = items as readonly [TextItem]
  const family = first.fontFamily ?? textDefaults.fontFamily
  // More features can come to light with the family's files.
  const generation = useSyncExternalStore(subscribeFontFamiliesLoaded, () => fontLoadGeneration())
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above.
  const { features, axes } = useMemo(() => fontOptionsOf(family), [family, generation])
  // Depends on the features alone, so it is grouped anew only when fontOptionsOf has given another
  // list.
  const groups = useMemo(() => groupFontFeatures(features), [features])
  return (
    <PropertySection title={translate('textPanel.fontSettings')} defaultOpen={false}>
      {axes.map((axis) => (
        <AxisRow key={axis.tag} itemIds={itemIds} axis={axis} />
      ))}
      {groups.map(({ group, tags }) => {
        const label = translate(`editor.fontSettings.groups.${GROUP_IDS[group]}`)
        const buttons = tags.map((tag) => (
          <FeatureButton
            key={tag}
            tag={tag}
            isOn={isFeatureOn(first, tag)}
            onToggle={() => toggleFeature(itemIds, tag)}
          />
        ))
        // A group of 8 stands open in a row; one of 9 folds into a details element that shows the
        // count in its summary.
        return tags.length <= MOST_UNFOLDED ? (
          <PropertyRow key={group} label={label} layout="stacked">
            <div className="quobrix-font-features">{buttons}</div>
          </PropertyRow>
        ) : (
          <details key={group} className="quobrix-font-feature-group">
            <summary>{`${label} (${tags.length})`}</summary>
            <div className="quobrix-font-features">{buttons}</div>
          </details>
        )
      })}
    </PropertySection>
  )
}

interface AxisRowProps {
  itemIds: readonly string[]
  axis: FontAxis
}

function AxisRow({ itemIds, axis }: AxisRowProps) {
  const { tag, min, max } = axis
  // Wide axes move in whole numbers, narrow ones in tenths: a range from 100 to 900 gets step 1,
  // one from 0 to 1 gets 0.1. A range of exactly 10 still counts as narrow.
  return (
    <NumberRow
      itemIds={itemIds}
      property={`fontAxis:${tag}`}
      label={fontAxisName(tag)}
      format={{ scale: 1, step: max - min > 10 ? 1 : 0.1, min, max }}
      // The letters have what their weight gives them, and start to move from there.
      initialOf={(id) => fontAxisValue(lookUp(ItemsStore.getState().itemById, id) as TextItem, axis)}
    />
  )
}

function FeatureButton({ tag, isOn, onToggle }: { tag: string; isOn: boolean; onToggle(): void }) {
  const translate = useTranslate()
  // Matches numbered tags only: 'ss03' gives the parts 'ss' and '03', is named as stylistic set 3
  // and shows "3" on the button. A tag such as 'kern' does not match and is shown as it is, with a
  // translated name if there is one.
  const numbered = /^(ss|cv)(\d\d)$/.exec(tag)
  const name = numbered
    ? translate(`editor.fontSettings.${numbered[1] === 'ss' ? 'stylisticSet' : 'characterVariant'}`, {
        number: Number(numbered[2]),
      })
    : translateOr(`textPanel.features.${tag}`, tag)
  return (
    <button
      type="button"
      className="quobrix-segmented-item"
      aria-label={name}
      aria-pressed={isOn}
      data-tooltip={`${name} (${tag})`}
      onClick={onToggle}
    >
      {numbered ? String(Number(numbered[2])) : tag}
    </button>
  )
}

/** As the first one has it now, the opposite for all. */
function toggleFeature(itemIds: readonly string[], tag: string): void {
  // Read from the store and not from the props, so a second quick click sees the result of the
  // first. An empty selection or another type of item ends here.
  const first = ItemsStore.getState().itemById.get(itemIds[0]!)
  if (first?.type !== 'text') return
  // Off is stored as 0 and not removed, because a missing entry would turn 'liga' on again. In a
  // mixed selection with the first text on, all of them go off.
  const value = isFeatureOn(first, tag) ? 0 : 1
  commitPatch(
    itemIds,
    (item) => ({ fontFeatures: { ...(item as TextItem).fontFeatures, [tag]: value } }),
    'SET_FONT_FEATURE',
  )
}

function isFeatureOn({ fontFeatures }: TextItem, tag: string): boolean {
  // Only a missing entry falls back to the default. A stored 0 is off, and any number above 0 is
  // on, so 2 counts as on too.
  const value = fontFeatures?.[tag]
  return value === undefined ? ON_BY_DEFAULT.has(tag) : value > 0
}
