/*
 * Keeps references between layers alive when pieces of a cut layer disappear. The removed layers
 * are matched with the surviving pieces of the same origin and type, and an id lookup from removed
 * layer to nearest piece then drives the rewriting of items, keyframe drivers and marker triggers,
 * store by store. The survivors are read from the live store, so the removal must already be done,
 * while the removed layers are passed in by the caller. The helpers at the end hand back the same
 * object where no id changed, which lets callers compare by identity.
 */
import { rewriteExpressionReferences } from '@/animation/drivers/expressions'
import { groupBy } from '@/base/group-by'
import { type ItemPatch, patchBetween } from '@/document/core/item-patch'
import { type IdLookup, itemEnd, keepList, remapItemReferences } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { patchRecord } from '@/document/core/patch-record'
import type {
  EditorSnapshot,
  ItemChanges,
  ItemKeyframes,
  LayerBehaviour,
  MarkerTrigger,
  Rig,
  TimelineItem,
  TransformParent,
} from '@/document/records'

/** Answers the layer that takes over from the one with this id, or the id itself. */
type Successor = (id: string, layer: TimelineItem) => string

/** Points transform parents and rigs at the layers that take over from others, without a change of pose. */
export function rebindLayers(successor: Successor): void {
  const { items, _updateItems } = ItemsStore.getState()
  // Layers with neither a parent nor a rig are skipped, so they get no patch at all.
  const bound = items.filter(({ transformParent, rig }) => transformParent || rig)
  const patches = bound.map((layer) => {
    // The successor also receives the layer that holds the reference, so two layers naming the
    // same parent can be given different ones.
    const follow = (id: string) => successor(id, layer)
    // Only a bond that the layer already has goes into the patch; a key with undefined could wipe
    // or add a field.
    const patch: ItemPatch = {
      ...(layer.transformParent && { transformParent: rebindParent(layer.transformParent, follow) }),
      ...(layer.rig && { rig: rebindRig(layer.rig, follow) }),
    }
    return [layer.id, patch] as const
  })
  _updateItems(patches)
}

/** After an edit that took pieces of cut layers away. */
export function handBondsOfRemoved(before: EditorSnapshot, { removed }: ItemChanges): void {
  if (removed.length === 0) return
  // The removed layers come from the snapshot, because their place, type and origin can no longer
  // be read from the store.
  const gone = new Set(removed)
  handBondsToPiecesLeft(before.items.filter(({ id }) => gone.has(id)))
}

/** Whatever names one of these layers names the nearest piece of it that is left. */
export function handBondsToPiecesLeft(removed: readonly TimelineItem[]): void {
  const heirs = findHeirs(removed)
  if (heirs) handBondsToHeirs(removed, heirs)
}

export function handBondsToHeirs(removed: readonly TimelineItem[], heirs: IdLookup): void {
  // An id without an heir answers itself, so references to layers that still exist stay as they
  // are.
  const follow = (id: string) => heirs.get(id) ?? id
  // A plain text search picks the expressions worth rewriting; a script that contains none of the
  // removed ids is left untouched.
  const names = (script: string) => removed.some(({ id }) => script.includes(id))
  rebindLayers(follow)
  // Read again after rebindLayers has written, so that the patches below start from layers with
  // their new parents.
  const { items, _updateItems } = ItemsStore.getState()
  _updateItems(
    items.flatMap((layer) => {
      const next = remapItemReferences(layer, heirs)
      if (next === layer) return []
      const { captionSource, source, captionLook, alignedTo } = layer
      // These four fields come last and from the old layer, so they keep their values even where
      // the remapping changed them in next.
      return [[layer.id, { ...patchBetween(layer, next), captionSource, source, captionLook, alignedTo }]]
    }),
  )
  const { keyframes, setKeyframes } = KeyframesStore.getState()
  const rebound = keyframes.map((container) => rebindDrivers(container, follow, names))
  // The store is written only if at least one container was replaced by a new object.
  if (rebound.some((container, at) => container !== keyframes[at])) setKeyframes(rebound)
  changeTriggers((trigger) => patchRecord(trigger, { itemId: follow(trigger.itemId) }))
}

/** Changes the triggers of all markers. */
export function changeTriggers(change: (trigger: MarkerTrigger) => MarkerTrigger): void {
  const { markers, setMarkers } = MarkersStore.getState()
  const next = markers.map((marker) => patchRecord(marker, { triggers: changeList(marker.triggers, change) }))
  if (next.some((marker, at) => marker !== markers[at])) setMarkers(next)
}

/** By removed layer, searched for once something names it: a removal of pauses takes hundreds that nothing names. */
function findHeirs(removed: readonly TimelineItem[]): IdLookup | null {
  // Answers null when no removed layer has a piece left, so that the caller can skip all
  // rewriting. The pieces are grouped once; the nearest one is worked out only when an id is asked
  // for.
  const removedById = new Map(removed.map((item) => [item.id, item]))
  const origins = new Set(removed.map(({ originId, id }) => originId ?? id))
  // A piece that was itself removed cannot be an heir, even if it has the right origin.
  const pieces = groupBy(
    ItemsStore.getState().items.filter(
      ({ id, originId }) => origins.has(originId ?? id) && !removedById.has(id),
    ),
    pieceKey,
  )
  if (pieces.size === 0 || !removed.some((item) => pieces.has(pieceKey(item)))) return null
  return {
    get(id) {
      const item = removedById.get(id)
      // An id that was not removed finds no item here and ends as undefined.
      const [heir, ...others] = (item && pieces.get(pieceKey(item))) ?? []
      if (!item || !heir) return undefined
      // The gap in frames between two spans, negative where they overlap. For a removed layer at
      // 40 to 60, a piece at 0 to 40 has distance 0 and one at 70 to 90 has 10, so the first
      // inherits.
      const distance = (piece: TimelineItem) =>
        Math.max(piece.from - itemEnd(item), item.from - itemEnd(piece))
      // Only a strictly smaller distance replaces the choice, so on a tie the piece that comes
      // first in the store's list wins.
      return others.reduce((a, b) => (distance(b) < distance(a) ? b : a), heir).id
    },
  }
}

/**
 * The type is part of the key because a picture and its sound can share an origin: 'video:drop'
 * and 'audio:drop' stay apart. A layer without an origin counts as its own.
 */
function pieceKey({ type, originId, id }: TimelineItem): string {
  return `${type}:${originId ?? id}`
}

function rebindDrivers(
  container: ItemKeyframes,
  follow: (id: string) => string,
  names: (script: string) => boolean,
): ItemKeyframes {
  const { propertyLinks, expressions, behaviours } = container
  return patchRecord<ItemKeyframes>(container, {
    propertyLinks: changeList(propertyLinks, (link) =>
      patchRecord(link, { sourceItemId: follow(link.sourceItemId) }),
    ),
    expressions: changeList(expressions, (expression) =>
      names(expression.source)
        ? patchRecord(expression, { source: rewriteExpressionReferences(expression.source, follow) })
        : expression,
    ),
    behaviours: changeList(behaviours, (behaviour) => rebindBehaviour(behaviour, follow)),
  })
}

function rebindBehaviour(behaviour: LayerBehaviour, follow: (id: string) => string): LayerBehaviour {
  // A behaviour with a path is settled here, and its other fields are not looked at.
  if ('pathItemId' in behaviour) return patchRecord(behaviour, { pathItemId: follow(behaviour.pathItemId) })
  if (!('sourceItemId' in behaviour) || !behaviour.sourceItemId) return behaviour
  return patchRecord(behaviour, { sourceItemId: follow(behaviour.sourceItemId) })
}

function changeList<Entry>(list: Entry[] | undefined, change: (entry: Entry) => Entry): Entry[] | undefined {
  // A missing list stays missing instead of becoming an empty one.
  return list && keepList(list, change)
}

function rebindParent(binding: TransformParent, follow: (id: string) => string): TransformParent {
  const parentItemId = follow(binding.parentItemId)
  // The same object comes back when the parent stays, which rebindRig relies on to see whether
  // anything changed.
  return parentItemId === binding.parentItemId ? binding : { ...binding, parentItemId }
}

function rebindRig(rig: Rig, follow: (id: string) => string): Rig {
  const parents = rig.parents?.map((parent) => {
    const binding = rebindParent(parent.binding, follow)
    return binding === parent.binding ? parent : { ...parent, binding }
  })
  // Without ik both ids are undefined and equal the missing ones below, so such a rig counts as
  // unchanged unless a parent differs.
  const tipItemId = rig.ik && follow(rig.ik.tipItemId)
  const targetItemId = rig.ik && follow(rig.ik.targetItemId)
  const keepsParents = !parents || parents.every((parent, at) => parent === rig.parents?.[at])
  if (keepsParents && tipItemId === rig.ik?.tipItemId && targetItemId === rig.ik?.targetItemId) return rig
  return {
    ...rig,
    ...(parents && { parents }),
    ...(rig.ik && tipItemId && targetItemId && { ik: { ...rig.ik, tipItemId, targetItemId } }),
  }
}
