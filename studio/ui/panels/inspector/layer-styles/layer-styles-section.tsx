/*
 * Lists a switchable entry for each style in STYLE_ROWS, then fill opacity and knockout. An entry
 * reads its live switch and, while that is on, draws its settings through StyleSettingRow. Changes
 * to the style objects are merged by mergingInto and sent with commitPatch. A switch that is
 * step-keyed goes to commitStepped instead, after the style it switches has been put in place.
 */
import { HistoryStore } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import type { LayerStyles, TimelineItem } from '@/document/records'
import { mergeLayerStyles } from '@/executor/edits/finishing/layer-style-patch'
import { useTranslate } from '@/ui/kit/use-translate'
import { DiscreteKeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { ChoiceRow } from '../choice-rows'
import { idsOf } from '../clip-ids'
import { useLiveValues } from '../live-values'
import { mixedPropertyValue } from '../mixed-value'
import { commitPatch, commitStepped } from '../property-edits'
import { NumberRow } from '../property-fields'
import { PropertySection } from '../property-rows'
import { SettingGroup } from '../setting-group'
import { useIsStepKeyed } from '../stepped-rows'
import { STYLE_ROWS, type StyleName } from './style-rows'
import { StyleSettingRow } from './style-setting-row'

type StyledItem = TimelineItem & { layerStyles?: LayerStyles }

const KNOCKOUTS = ['none', 'shallow', 'deep'] as const

export function LayerStylesSection({ items }: { items: readonly StyledItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // mergingInto is called anew for every change, so its cache lasts for one commit and cannot hand
  // out results of an earlier one.
  const mergeInto = (change: Parameters<typeof mergeLayerStyles>[1]) =>
    commitPatch(itemIds, mergingInto(change), 'SET_LAYER_STYLE')
  return (
    <PropertySection
      title={translate('keyframes.groups.style')}
      defaultOpen={items.some(({ layerStyles }) => layerStyles !== undefined)}
    >
      {(Object.keys(STYLE_ROWS) as StyleName[]).map((name) => (
        <StyleEntry key={name} name={name} items={items} itemIds={itemIds} />
      ))}
      <NumberRow
        itemIds={itemIds}
        property="fillOpacity"
        label={translate('editor.layerStyles.fill')}
        tooltip={translate('editor.layerStyles.fillHint')}
      />
      <ChoiceRow
        label={translate('editor.layerStyles.knockout')}
        value={mixedPropertyValue<string>(items, (item) => item.layerStyles?.knockout, 'none')}
        options={KNOCKOUTS.map((knockout) => [
          knockout,
          translate(`editor.layerStyles.knockouts.${knockout}`),
        ])}
        onChange={(knockout) => mergeInto({ knockout: knockout as (typeof KNOCKOUTS)[number] })}
      />
    </PropertySection>
  )
}

/** Layers that share their styles, as those that were changed together do, go on sharing them. */
function mergingInto(change: Parameters<typeof mergeLayerStyles>[1]): (item: StyledItem) => ItemPatch {
  // The cache goes by object identity. Three layers of which two hold the same styles object lead
  // to two merges, and those two get the same result back. Layers without styles share the key
  // undefined and so one result too.
  const merged = new Map<LayerStyles | undefined, LayerStyles | undefined>()
  return ({ layerStyles }) => {
    // has is asked rather than get, because undefined can be a stored result and would look like a
    // missing one.
    if (!merged.has(layerStyles)) merged.set(layerStyles, mergeLayerStyles(layerStyles, change))
    return { layerStyles: merged.get(layerStyles) }
  }
}

interface StyleEntryProps {
  name: StyleName
  items: readonly StyledItem[]
  itemIds: readonly string[]
}

function StyleEntry({ name, items, itemIds }: StyleEntryProps) {
  const translate = useTranslate()
  // Stroke properties carry the prefix layerStroke, so the general pattern does not fit them. For
  // the others the name is enough: dropShadow gives dropShadowEnabled.
  const property = name === 'stroke' ? 'layerStrokeEnabled' : `${name}Enabled`
  // The first live value speaks for all chosen layers, and anything but true counts as off.
  const isOn = useLiveValues(itemIds, property)[0] === true
  const isKeyed = useIsStepKeyed(itemIds, property)
  const commit = (change: object) => commitPatch(itemIds, mergingInto({ [name]: change }), 'SET_LAYER_STYLE')
  const toggle = (next: boolean) => {
    if (!isKeyed) return commit({ enabled: next })
    // Both writes run inside one group, so they go to history together under one command.
    HistoryStore.getState().group({ type: 'SET_LAYER_STYLE' }, () => {
      // Keys only switch what is there.
      if (items.some(({ layerStyles }) => !layerStyles?.[name])) commit({})
      // This comes after the commit above because a key needs a style to act on. The empty change
      // adds the missing style without naming a setting.
      commitStepped(itemIds, property, next)
    })
  }
  return (
    <SettingGroup
      name={translate(`editor.layerStyles.kinds.${name}`)}
      checked={isOn}
      keyToggle={<DiscreteKeyframeToggleButton itemIds={itemIds} property={property} />}
      onToggle={toggle}
    >
      {isOn &&
        STYLE_ROWS[name].map((row) => (
          <StyleSettingRow
            key={row.kind === 'gradient' ? row.kind : 'property' in row ? row.property : row.field}
            row={row}
            items={items}
            itemIds={itemIds}
            settingsOf={(item) => settingsOf(item, name)}
            patchOf={({ layerStyles }, change) => ({
              layerStyles: mergeLayerStyles(layerStyles, { [name]: change }),
            })}
            onCommit={commit}
          />
        ))}
    </SettingGroup>
  )
}

/** What keys switch on may not be there yet: then it is drawn as it would start. */
function settingsOf({ layerStyles }: StyledItem, name: StyleName): Readonly<Record<string, unknown>> {
  // A missing style is merged from an empty change just for display, so the rows show starting
  // values while the layer stays untouched.
  const settings = layerStyles?.[name] ?? mergeLayerStyles(undefined, { [name]: {} })?.[name]
  // Spreading undefined gives an empty object, so callers can read a field without checking first.
  return { ...settings }
}
