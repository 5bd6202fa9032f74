/*
 * Changes items, their effects and their sound effects in the timeline stores, as named history
 * steps. Commands first drop what may not be edited and return before `runHistoryCommand` when
 * nothing is left, so a refused edit leaves no step. Within one command the transition, keyframe
 * and item stores are written together, so one undo takes back all of them. `addTopTrack` is the
 * exception: it writes the tracks without a step of its own.
 */
import { type PropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { newId } from '@/base/ids'
import { compositionContainsEdited } from '../compositions/compositions'
import type { AudioEffectStage, EffectEntry, ItemKeyframes, TimelineItem, Track, TrackKind } from '../records'
import { runHistoryCommand } from './history'
import type { StepName } from './history-labels'
import type { ItemPatch } from './item-patch'
import { ItemsStore } from './items-store'
import { KeyframesStore } from './keyframes-store'
import { isTrackLocked } from './open-timeline'
import { patchRecord } from './patch-record'
import { createTrack } from './tracks'
import { TransitionsStore } from './transitions-store'

/** Here and in `addItems`, items on a missing or locked track and clips that would play inside themselves stay out. */
export function addItem(item: TimelineItem): void {
  addItems([item])
}

export function addItems(items: readonly TimelineItem[]): void {
  // The tracks come from the store at the time of the call, so a new track must be stored before
  // its items are added.
  const { tracks, _addItems } = ItemsStore.getState()
  // Each item is tested by itself: those that fail are dropped and the others go in. The step
  // records only the ids of those placed.
  const placed = items.filter(
    ({ trackId, compositionId }) =>
      tracks.some((track) => track.id === trackId) &&
      !isTrackLocked(trackId) &&
      !(compositionId && compositionContainsEdited(compositionId)),
  )
  if (placed.length === 0) return
  runHistoryCommand('ADD_ITEMS', () => _addItems(placed), { ids: placed.map((item) => item.id) })
}

/** The list holds the new track. See in `itemById` whether the item went in. */
export function addItemOnNewTrack(item: TimelineItem, tracks: Track[]): void {
  runHistoryCommand(
    'ADD_ITEM_ON_NEW_TRACK',
    () => {
      // Tracks first, since `addItem` looks for the item's track in the store and would drop the
      // item otherwise. Its own history command runs inside this one, and a single undo takes back
      // both.
      ItemsStore.getState().setTracks(tracks)
      addItem(item)
    },
    { id: item.id, trackId: item.trackId },
  )
}

/** A patch field set to undefined clears the field. */
export function updateItem(id: string, patch: ItemPatch): void {
  updateItems([[id, patch]])
}

/** Those on locked tracks stay as they are. */
export function updateItems(patches: readonly (readonly [id: string, patch: ItemPatch])[]): void {
  // Both ends of a move count: the item must exist on an unlocked track, and a patch that names a
  // `trackId` may not lead to a locked one. A refused patch is dropped whole, with its other
  // fields.
  const allowed = patches.filter(
    ([id, { trackId }]) => isEditable(id) && (trackId === undefined || !isTrackLocked(trackId)),
  )
  if (allowed.length === 0) return
  runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState()._updateItems(allowed), {
    ids: allowed.map(([id]) => id),
  })
}

/** With their keys and transitions; the gaps stay. */
export function removeItems(ids: readonly string[]): void {
  // Ids without an item are dropped here as well, because `isEditable` asks for a stored item.
  const gone = ids.filter(isEditable)
  if (gone.length === 0) return
  runHistoryCommand(
    'REMOVE_ITEMS',
    () => {
      // All three stores are cleared in the same command, so no transition or key outlives its
      // clip.
      TransitionsStore.getState()._removeTransitionsForItems(gone)
      KeyframesStore.getState()._removeKeyframesForItems(gone)
      ItemsStore.getState()._removeItems(gone)
    },
    { ids: gone },
  )
}

/** A track above all others, inside the command of the layer that it is for. */
export function addTopTrack(kind: TrackKind = 'video'): Track {
  const { tracks, setTracks } = ItemsStore.getState()
  // A lower order lies higher. The fold starts at 1, so without tracks the new one gets 1 - 1 = 0;
  // with orders 0 and 2 the least is 0 and it gets -1.
  const top = tracks.reduce((order, track) => Math.min(order, track.order), 1)
  const track = createTrack({ tracks, kind, order: top - 1 })
  setTracks([track, ...tracks])
  return track
}

/** Answers the id of the entry; empty when the item takes no edits. */
export function addEffect(itemId: string, effect: EffectEntry['effect']): string {
  // Tested here although `changeEffects` tests it too: that one refuses in silence, and the id of
  // an entry that was never stored would be answered.
  if (!isEditable(itemId)) return ''
  const entry: EffectEntry = { id: newId(), effect }
  changeEffects('ADD_EFFECT', itemId, entry.id, (effects) => [...effects, entry])
  return entry.id
}

/**
 * An unknown `effectId` leaves each entry as it is, which `changeEffects` takes as no change, so
 * the item is not written.
 */
export function updateEffect(
  itemId: string,
  effectId: string,
  patch: Partial<Pick<EffectEntry, 'effect' | 'enabled'>>,
): void {
  changeEffects('UPDATE_EFFECT', itemId, effectId, (effects) =>
    effects.map((entry) => (entry.id === effectId ? patchRecord<EffectEntry>(entry, patch) : entry)),
  )
}

/** All effects that items have from now on. The keys and drivers of those that go, go with them. */
export function setEffects(
  name: StepName,
  stacks: readonly { itemId: string; effects: EffectEntry[] }[],
): void {
  const allowed = stacks.filter(({ itemId }) => isEditable(itemId))
  if (allowed.length === 0) return
  runHistoryCommand(name, () => {
    const { itemById, _updateItems } = ItemsStore.getState()
    const left = allowed.flatMap(({ itemId, effects }) => {
      const stay = new Set(effects.map(({ id }) => id))
      // Only ids count: with `blur` and `glow` stored and `glow` given, the keys of `blur` go.
      // Entries that were merely moved or edited keep theirs.
      const gone = itemById.get(itemId)?.effects?.flatMap(({ id }) => (stay.has(id) ? [] : id)) ?? []
      if (gone.length === 0) return []
      return keysWithout(itemId, (key) => key.kind === 'effect' && gone.includes(key.effectId))
    })
    KeyframesStore.getState().setItemKeyframes(...left)
    // An emptied list is stored as undefined, which takes the field off the item.
    _updateItems(
      allowed.map(({ itemId, effects }) => [itemId, { effects: effects.length > 0 ? effects : undefined }]),
    )
  })
}

/**
 * Goes through `setEffects` because `changeEffects` clears no keys. An unknown item gives an empty
 * list here and is refused there.
 */
export function removeEffect(itemId: string, effectId: string): void {
  const effects = ItemsStore.getState().itemById.get(itemId)?.effects ?? []
  setEffects('REMOVE_EFFECT', [{ itemId, effects: effects.filter(({ id }) => id !== effectId) }])
}

/**
 * Takes the whole chain as it shall be, so a stage is removed by leaving it out.
 */
export function setAudioEffects(itemId: string, effects: readonly AudioEffectStage[]): void {
  if (!isEditable(itemId)) return
  runHistoryCommand(
    'SET_AUDIO_EFFECTS',
    () => {
      const ids = new Set(effects.map((stage) => stage.id))
      // Asks which ids stay, not which go, so `audioMix` keys of a stage that is no longer on the
      // item are cleared as well.
      const left = keysWithout(itemId, (key) => key.kind === 'audioMix' && !ids.has(key.effectId))
      KeyframesStore.getState().setItemKeyframes(...left)
      ItemsStore.getState()._updateItem(itemId, {
        audioEffects: effects.length > 0 ? [...effects] : undefined,
      })
    },
    { itemId, count: effects.length },
  )
}

function isEditable(itemId: string): boolean {
  const item = ItemsStore.getState().itemById.get(itemId)
  return item !== undefined && !isTrackLocked(item.trackId)
}

/**
 * The common path for adding and updating an entry. It leaves keys and drivers alone, so a
 * `change` that drops entries would strand their keys.
 */
function changeEffects(
  name: StepName,
  itemId: string,
  effectId: string,
  change: (effects: EffectEntry[]) => EffectEntry[],
): void {
  if (!isEditable(itemId)) return
  runHistoryCommand(
    name,
    () => {
      const effects = ItemsStore.getState().itemById.get(itemId)?.effects ?? []
      const next = change(effects)
      // `change` builds a new array each time, so the entries are compared by identity. The length
      // comes first, since a list that only lost its last entry would pass the entry test.
      if (next.length === effects.length && next.every((entry, at) => entry === effects[at])) return
      ItemsStore.getState()._updateItem(itemId, { effects: next.length > 0 ? next : undefined })
    },
    { itemId, effectId },
  )
}

/** What is left of the item's keys and drivers; empty when all stay. */
function keysWithout(itemId: string, isGone: (key: PropertyKey) => boolean): ItemKeyframes[] {
  const container = KeyframesStore.getState().getKeyframesForItem(itemId)
  if (!container) return []
  // A property that cannot be parsed stays, as nothing ties it to what is removed.
  const stays = (property: string) => {
    const key = parsePropertyKey(property)
    return !key || !isGone(key)
  }
  const driven = <Driver extends { targetProperty: string }>(drivers: Driver[] | undefined) =>
    drivers && keep(drivers, (driver) => stays(driver.targetProperty))
  // Lanes and drivers lie in five lists, and all follow the same rule. `keep` hands back an
  // untouched list itself, so the container comes back unchanged too and the comparison below can
  // tell that nothing went.
  const next = patchRecord<ItemKeyframes>(container, {
    properties: keep(container.properties, (lane) => stays(lane.property)),
    discreteProperties:
      container.discreteProperties && keep(container.discreteProperties, (lane) => stays(lane.property)),
    propertyLinks: driven(container.propertyLinks),
    expressions: driven(container.expressions),
    behaviours: driven(container.behaviours),
  })
  return next === container ? [] : [next]
}

/** The same list when all stay. */
function keep<T>(list: T[], stays: (entry: T) => boolean): T[] {
  return list.every(stays) ? list : list.filter(stays)
}
