/*
 * Chooses the layer that serves as track matte for the selected clips, and the mode in which it
 * does. Both rows go through `change`, which works out a new matte for each clip from its present
 * one and stores them in one `SET_TRACK_MATTE` edit. The mode row appears only once a matte is
 * set.
 */
import { useMemo } from 'react'
import { groupBy } from '@/base/group-by'
import { firstOf } from '@/base/known-entries'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem, TrackMatte } from '@/document/records'
import { setTrackMatte } from '@/editing/structure/layer-fields'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../choice-rows'
import { mixedPropertyValue } from '../mixed-value'
import { commitEdit } from '../property-edits'
import { PropertySection } from '../property-rows'
import { LayerChoiceRow } from './layer-choice-row'

const MODES: readonly TrackMatte['mode'][] = ['alpha', 'alpha-inverted', 'luma', 'luma-inverted']

/** The layer through which these show. */
export function MatteSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = useMemo(() => new Set(items.map(({ id }) => id)), [items])
  const allItems = useStore(ItemsStore, (state) => state.items)
  const textOf = (key: TextIn<'editor.layerSection.trackMatte'>) =>
    translate(`editor.layerSection.trackMatte.${key}`)
  const matteId = mixedPropertyValue<string | undefined>(items, (item) => item.trackMatte?.itemId, undefined)
  // The selected clips are left out, so that none of them can become its own matte.
  const mattes = allItems.filter(
    ({ id, type }) => !itemIds.has(id) && !['audio', 'camera', 'light', 'adjustment'].includes(type),
  )
  // `matteOf` returning `undefined` clears the matte. A change of mode returns that for clips
  // without a matte, so they stay without one.
  const change = (matteOf: (item: TimelineItem) => TrackMatte | undefined) =>
    commitEdit('SET_TRACK_MATTE', [...itemIds], (items) => {
      // Clips that end up with equal mattes share one `setTrackMatte` call. If one clip has mode
      // `luma` and two have no matte, choosing a layer gives two groups: the first keeps `luma`,
      // the others start with `alpha`.
      for (const alike of groupBy(items, (item) => JSON.stringify(matteOf(item))).values()) {
        setTrackMatte(
          alike.map(({ id }) => id),
          matteOf(firstOf(alike)),
        )
      }
    })
  return (
    <PropertySection
      title={textOf('title')}
      defaultOpen={items.some(({ trackMatte }) => trackMatte !== undefined)}
    >
      <LayerChoiceRow
        label={textOf('layer')}
        value={matteId}
        none={textOf('none')}
        placeholder={textOf('mixed')}
        layers={mattes}
        onChange={(itemId) =>
          change(({ trackMatte }) => (itemId ? { itemId, mode: trackMatte?.mode ?? 'alpha' } : undefined))
        }
      />
      {matteId !== undefined && (
        <ChoiceRow
          label={textOf('mode')}
          value={mixedPropertyValue(items, (item) => item.trackMatte?.mode, 'alpha')}
          placeholder={textOf('mixed')}
          options={MODES.map((mode) => [mode, textOf(mode)])}
          onChange={(mode) => change(({ trackMatte }) => trackMatte && { ...trackMatte, mode })}
        />
      )}
    </PropertySection>
  )
}
