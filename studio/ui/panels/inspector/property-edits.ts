/*
 * Turns what the inspector's fields change into a preview or into an undo step. Previews go to
 * `PreviewOverrideStore` and leave the document alone. Commits of properties and patches meet in
 * `commitEdit`, which groups the writes in the history and clears the preview afterwards. Items
 * are looked up by id when the work is done, so a change builds on what the store has then and not
 * on what a view last drew.
 */
import { isTransformProperty, propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { applyAnimatedEffectParams } from '@/animation/drivers/effect-parameters'
import { propertyAccess } from '@/animation/properties/property-access'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { HistoryStore } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { updateItem, updateItems } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { DiscreteValue, EffectEntry, GraphicItem, ItemTransform, TimelineItem } from '@/document/records'
import { fieldPathOf } from '@/document/values/field-paths'
import { TIME_LANES } from '@/editing/clips/time-lanes'
import { setDiscreteKeyframes } from '@/editing/keys/keyframe-commands'
import { removeOrphanedKeys } from '@/editing/keys/orphaned-keys'
import {
  type PropertyWrite,
  writeLaneKeyframes,
  writePropertiesAtFrame,
} from '@/editing/keys/property-writer'
import type { PropertyValue } from '@/editing/records'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { idsOf } from './clip-ids'

/** New values by property, for each item by itself. */
export type PropertyChanges = (item: TimelineItem) => Readonly<Record<string, PropertyValue>>

/** Shows the values while a control is dragged; the document keeps its own. */
export function previewProperties(itemIds: readonly string[], changesOf: PropertyChanges): void {
  // The preview takes transforms apart from other fields. A transform needs only the values that
  // change, whereas the rest becomes whole fields, so one set of changes may be split over both.
  const transforms: Record<string, Partial<ItemTransform>> = {}
  const patches: Record<string, ItemPatch> = {}
  for (const item of currentItems(itemIds)) {
    const changes = Object.entries(changesOf(item))
    const placed = changes.filter(([property]) => isTransformProperty(property))
    const others = changes.filter(([property]) => !isTransformProperty(property))
    if (placed.length > 0) transforms[item.id] = Object.fromEntries(placed)
    if (others.length > 0) patches[item.id] = patchAtPlayhead(item, others)
  }
  const { setTransformPreview, setPropertiesPreviewNew } = PreviewOverrideStore.getState()
  setTransformPreview(transforms)
  setPropertiesPreviewNew(patches)
}

/** The same for fields that are no properties. */
export function previewPatch<Item extends TimelineItem>(
  items: readonly Item[],
  patchOf: (item: Item) => ItemPatch,
): void {
  // Items that have been deleted since the view was drawn drop out here.
  const patches = currentItems(idsOf(items)).map((item) => [item.id, patchOf(item as Item)] as const)
  PreviewOverrideStore.getState().setPropertiesPreviewNew(Object.fromEntries(patches))
}

export function cancelPreview(itemIds: readonly string[]): void {
  // Commits through `commitEdit` do this by themselves; controls call it when a change is given
  // up.
  PreviewOverrideStore.getState().clearPreviewForItems(itemIds)
}

/** One undo step; properties with keys are keyed at the playhead, and so are those that have nothing but keys. */
export function commitProperties(itemIds: readonly string[], changesOf: PropertyChanges): void {
  const { currentFrame } = PlaybackStore.getState()
  const [first] = currentItems(itemIds)
  // The undo step is named after the first property of the first item, even when the changes hold
  // more.
  const [property = ''] = first ? Object.keys(changesOf(first)) : []
  commitEdit(commandOf(property), itemIds, (items) => {
    const keyed: PropertyWrite[] = []
    const others: PropertyWrite[] = []
    for (const item of items) {
      const changes = changesOf(item)
      for (const property in changes) {
        const write = { item, property, value: changes[property]! }
        if (hasOnlyKeys(property)) keyed.push(write)
        else others.push(write)
      }
    }
    writeLaneKeyframes(keyed, currentFrame)
    writePropertiesAtFrame(others, currentFrame)
    // Comes last, so that a control is marked as edited only once its value has been written.
    for (const { item, property } of others) if (item.type === 'graphic') keepEditedControl(item, property)
  })
}

/** For properties that hold a value until the next key: with keys on one of the items, all are keyed. */
export function commitStepped(itemIds: readonly string[], property: string, value: DiscreteValue): void {
  const { getDiscreteKeyframesForProperty } = KeyframesStore.getState()
  // One keyed item is enough to key them all; without any keys the value takes the same way as
  // other properties.
  if (itemIds.every((id) => getDiscreteKeyframesForProperty(id, property).length === 0)) {
    commitProperties(itemIds, () => ({ [property]: value }))
    return
  }
  const { currentFrame } = PlaybackStore.getState()
  // Keys count from the start of their clip, and a playhead outside it is moved to the nearest
  // frame inside. For a clip from 100 that lasts 50 frames, playhead 120 gives 20, 90 gives 0 and
  // 200 gives 49.
  setDiscreteKeyframes(
    currentItems(itemIds).map(({ id, from, durationInFrames }) => ({
      itemId: id,
      property,
      frame: Math.min(durationInFrames - 1, Math.max(0, currentFrame - from)),
      value,
    })),
  )
}

/** For fields that have no keys. */
export function commitPatch(
  itemIds: readonly string[],
  patchOf: (item: TimelineItem) => ItemPatch,
  type: StepName = 'SET_PROPERTY',
): void {
  // A patch may take away what some keys belonged to, which can be told only after the update.
  // Both happen in the same group, so one undo brings back the fields together with their keys.
  commitEdit(type, itemIds, (items) => {
    updateItems(items.map((item) => [item.id, patchOf(item)]))
    for (const { id } of items) removeOrphanedKeys(id)
  })
}

/** One undo step over the items as they are now. */
export function commitEdit(
  type: StepName,
  itemIds: readonly string[],
  edit: (items: readonly TimelineItem[]) => void,
): void {
  // The count is of the ids asked for, including those whose item is gone.
  HistoryStore.getState().group({ type, payload: { count: itemIds.length } }, () => {
    edit(currentItems(itemIds))
  })
  // The committed values must be there before the ones that were tried out go.
  queueMicrotask(() => cancelPreview(itemIds))
}

function hasOnlyKeys(property: string): boolean {
  // A key that does not parse has no kind and is then judged by the time lanes alone.
  const kind = parsePropertyKey(property)?.kind
  return TIME_LANES.has(property) || kind === 'morph' || kind === 'puppetPin'
}

/**
 * Undefined is allowed in the type so that `includes` accepts the kind of a key that does not
 * parse; it is not in the list, so such a key is no shape.
 */
const SHAPE_KINDS: readonly (string | undefined)[] = ['listField', 'settingField', 'listColor']

/** What the history calls a change of the property. */
function commandOf(property: string): StepName {
  // The root of the path is asked first: a property of a layer style or material gets that name
  // whatever its group in the catalogue.
  const root = fieldPathOf(property)?.[0]
  if (root === 'layerStyles') return 'SET_LAYER_STYLE'
  if (root === 'material') return 'SET_MATERIAL'
  const isOfShape =
    propertyDefinition(property)?.group === 'shape' || SHAPE_KINDS.includes(parsePropertyKey(property)?.kind)
  return isOfShape ? 'SET_SHAPE_PROPERTY' : 'SET_PROPERTY'
}

function currentItems(itemIds: readonly string[]): TimelineItem[] {
  const { itemById } = ItemsStore.getState()
  // Keeps the order of the ids and leaves out those without an item.
  return itemIds.flatMap((id) => itemById.get(id) ?? [])
}

/** Whole fields as they show at the playhead, so that their other values stay while one is tried out. */
function patchAtPlayhead(item: TimelineItem, changes: readonly [string, PropertyValue][]): ItemPatch {
  // Counted from the start of the clip, as its keys are: playhead 120 in a clip from 100 is frame
  // 20.
  const frame = PlaybackStore.getState().currentFrame - item.from
  const { fps } = useTimelineStore.getState()
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const evaluated = evaluateItemAtFrame(item, keyframes, frame, fps)
  // The animated parameters of effects are worked out in a step of their own. An item without
  // effects does not gain an empty list by it.
  const effects = applyAnimatedEffectParams(item.effects ?? [], keyframes, frame, fps) as EffectEntry[]
  const before: TimelineItem = item.effects ? { ...evaluated, effects } : evaluated
  // Each write builds on the one before, so two changes within one field both last. A property
  // without access leaves the item as it was.
  const after = changes.reduce(
    (next, [property, value]) => propertyAccess(property)?.write(next, value) ?? next,
    before,
  )
  // Fields are compared by identity, so a `write` has to return new objects along its path; one
  // that altered a list in place would be missed here. Changing one effect parameter yields the
  // whole `effects` list and no other field.
  const fields = (Object.keys(after) as (keyof TimelineItem)[]).filter(
    (field) => after[field] !== before[field],
  )
  return Object.fromEntries(fields.map((field) => [field, after[field]])) as ItemPatch
}

/** What a person sets by hand stays when the scene is made anew. */
function keepEditedControl({ id, editedControls = [] }: GraphicItem, property: string): void {
  const parsed = parsePropertyKey(property)
  // Other properties of a graphic are not noted, and a control already in the list causes no
  // further write.
  if (parsed?.kind !== 'graphicControl' || editedControls.includes(parsed.controlId)) return
  updateItem(id, { editedControls: [...editedControls, parsed.controlId] })
}
