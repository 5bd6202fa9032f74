/*
 * Puts effects on the selected clips that can take them, or on a new adjustment layer when there
 * are none. Both ways give every added entry a new id, so that one library entry can be added
 * repeatedly.
 */
import { idSeries, newId } from '@/base/ids'
import { setEffects } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import type { EffectEntry, TimelineItem } from '@/document/records'
import { addLayer } from '@/ui/shell/editor/add-layer'
import { selectedClips } from './selected-clips'

const WITHOUT_EFFECTS: ReadonlySet<string> = new Set(['audio', 'controller', 'camera', 'light', 'model'])

export function takesEffects({ type }: Pick<TimelineItem, 'type'>): boolean {
  return !WITHOUT_EFFECTS.has(type)
}

/** To the selected clips; without any, as a layer that changes all below it. */
export function addEffects(label: string, effects: readonly EffectEntry[]): void {
  // A selection of only audio clips, for example, is empty after this filter and leads to a new
  // layer too.
  const clips = selectedClips().filter(takesEffects)
  if (clips.length > 0) addEffectsTo(clips, effects)
  else
    addLayer({ itemType: 'adjustment', label, effects: effects.map((entry) => ({ ...entry, id: newId() })) })
}

/**
 * Does not check the kind of the items; callers filter with takesEffects where that matters.
 */
export function addEffectsTo(
  items: readonly Pick<TimelineItem, 'id'>[],
  effects: readonly Omit<EffectEntry, 'id'>[],
): void {
  const { itemById } = ItemsStore.getState()
  const nextId = idSeries()
  // Called once for each item, so that no two items share an entry id. Only a switched-off state
  // is written down; otherwise the field is left out.
  const added = () =>
    effects.map(({ effect, enabled }) => ({ id: nextId(), effect, ...(enabled === false && { enabled }) }))
  setEffects(
    'ADD_EFFECT',
    items.map(({ id }) => ({ itemId: id, effects: [...(itemById.get(id)?.effects ?? []), ...added()] })),
  )
}
