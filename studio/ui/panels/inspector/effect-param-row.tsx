/*
 * Chooses the row that edits one parameter of one effect. Animatable parameters go to rows that
 * address them by a property key; the others get a control by type and write the effect itself,
 * through `updateEffect` or, for plain numbers, through a patch of the clip's effect list. Both of
 * those ways rely on `withParam`, which replaces one value and carries the rest along.
 */
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { useMemo } from 'react'
import { isEffectParamVisible } from '@/animation/values/effect-values'
import { useStore } from '@/base/use-store'
import { updateEffect } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import type { EffectEntry, EffectParamSpec, GpuEffectDefinition, TimelineItem } from '@/document/records'
import { completeEffectParams, isAnimatableEffectParam } from '@/document/values/effect-params'
import { effectParamLabel, effectParamOptions } from '@/locales/catalogue-names'
import { TextField } from '@/ui/kit/text-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from './choice-rows'
import type { FieldFormat } from './field-format'
import { PlainNumberRow } from './plain-number-row'
import { ColorRow, NumberRow } from './property-fields'
import { PropertyRow } from './property-rows'

interface EffectParamRowProps {
  item: TimelineItem
  entry: EffectEntry
  definition: GpuEffectDefinition
  param: string
  spec: EffectParamSpec
}

/** Nothing for a parameter that does not act now, nor for one with an editor of its own. */
export function EffectParamRow({ item, entry, definition, param, spec }: EffectParamRowProps) {
  useTranslate()
  // Keeps one array for as long as the id is the same, and stands above the early return because
  // hooks may not be skipped.
  const itemIds = useMemo(() => [item.id], [item.id])
  const { type } = spec
  const label = effectParamLabel(definition, param, spec)
  const { gpuEffectType } = entry.effect
  if (type === 'json' || !isEffectParamVisible(entry, param)) return null
  // Read from the completed parameters, while `withParam` writes into the stored ones, so editing
  // one parameter does not store the completed values of the others.
  const value = completeEffectParams(gpuEffectType, entry.effect.params)[param]
  const change = (next: number | boolean | string) =>
    updateEffect(item.id, entry.id, { effect: withParam(entry, param, next).effect })

  if (isAnimatableEffectParam(gpuEffectType, param)) {
    // The entry id is part of the key, so two effects of the same type on a clip are keyed
    // separately.
    const property = effectPropertyKey(gpuEffectType, entry.id, param)
    return type === 'color' ? (
      <ColorRow itemIds={itemIds} property={property} label={label} />
    ) : (
      <NumberRow itemIds={itemIds} property={property} label={label} format={formatOf(spec)} />
    )
  }
  switch (type) {
    // The patch works on the effects of the item it is given and swaps only the entry with this
    // id. Other effects keep their identity, and a clip without a list stays without one.
    case 'number':
      return (
        <PlainNumberRow
          items={[item]}
          label={label}
          {...formatOf(spec)}
          read={() => Number(value)}
          patchOf={({ effects }, next) => ({
            effects: effects?.map((other) => (other.id === entry.id ? withParam(other, param, next) : other)),
          })}
        />
      )
    case 'boolean':
      return <SwitchRow label={label} checked={value === true} onChange={change} />
    case 'select':
      return (
        <ChoiceRow
          label={label}
          value={String(value)}
          options={effectParamOptions(definition, spec)}
          onChange={change}
        />
      )
    case 'layer':
      return <LayerRow item={item} label={label} spec={spec} value={String(value)} onChange={change} />
    // Whatever has no control of its own is edited as text, which includes a colour that cannot be
    // animated.
    default:
      return (
        <PropertyRow label={label}>
          <TextField label={label} value={String(value)} onCommit={change} />
        </PropertyRow>
      )
  }
}

/**
 * Represents the lack of a layer id in the choice list. `LayerRow` translates it in both
 * directions, so this word itself is never passed to `onChange`.
 */
const NO_LAYER = 'none'

function LayerRow({
  item,
  label,
  spec,
  value,
  onChange,
}: {
  item: TimelineItem
  label: string
  spec: EffectParamSpec
  value: string
  onChange(itemId: string): void
}) {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const isSound = spec.layerKind === 'audio'
  // The clip itself is not offered. Among an audio, a video, an image and a text item, a parameter
  // of the audio kind offers the first two, other kinds the last three.
  const layers = items.filter(
    ({ id, type }) => id !== item.id && (isSound ? type === 'audio' || type === 'video' : type !== 'audio'),
  )
  // Only the wording depends on `emptyLayer`; what is stored for this choice is the same in both
  // cases.
  const none =
    spec.emptyLayer === 'self'
      ? translate('editor.inspector.thisLayer')
      : translate('editor.inspector.noLayer')
  return (
    <ChoiceRow
      label={label}
      value={value || NO_LAYER}
      options={[[NO_LAYER, none], ...layers.map((layer) => [layer.id, layer.label] as const)]}
      onChange={(id) => onChange(id === NO_LAYER ? '' : id)}
    />
  )
}

/**
 * Scale 1 means the number is shown exactly as stored, with no conversion to percent; a parameter
 * without a step moves by 1.
 */
function formatOf({ min, max, step = 1, unit }: EffectParamSpec): FieldFormat {
  return { scale: 1, step, unit, min, max }
}

/**
 * Copies each level down to the parameters and leaves the given entry untouched. Setting `size` to
 * 5 in `{ amount: 1, size: 2 }` gives `{ amount: 1, size: 5 }`.
 */
function withParam(entry: EffectEntry, param: string, value: number | boolean | string): EffectEntry {
  return { ...entry, effect: { ...entry.effect, params: { ...entry.effect.params, [param]: value } } }
}
