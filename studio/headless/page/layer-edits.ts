/*
 * Carries out edits on the layers of the open timeline, one function per kind of edit. Each starts
 * with requireLayer, so unknown ids and locked tracks are refused before any command runs. Checks
 * on fields, tracks, free room or parameters follow, and then an editing command does the change.
 * Where a command reports that it did nothing, the function throws an Error that says why. On
 * success the caller gets back the ids, and for some edits the resulting values.
 */
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { getGpuEffect } from '@/document/core/effect-registry'
import { addEffect, removeEffect, removeItems, updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { refusesEdit } from '@/document/core/open-timeline'
import { normalizeItem } from '@/document/load/normalize-timeline'
import type { EffectValues, TimelineItem } from '@/document/records'
import { completeEffectParams } from '@/document/values/effect-params'
import { followsItsClip } from '@/editing/clips/cuts'
import { moveItem } from '@/editing/clips/move'
import { splitItem } from '@/editing/clips/split'
import { trimItem } from '@/editing/clips/trim'
import { updateTransforms } from '@/editing/keys/auto-keyframes'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { addKeyframes, removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'
import { setTransformParentForItems } from '@/editing/structure/parents'
import { checkEffectParam } from '@/effects/param-checks'
import type { EditOf } from './edit-of'
import { requireFreeSpan, requireTrackFor } from './track-edits'

/** A layer of the open timeline that may be changed. */
export function requireLayer(id: string, field = 'id'): TimelineItem {
  const item = ItemsStore.getState().itemById.get(id)
  if (!item) throw new Error(`${field}: layer "${id}" does not exist.`)
  if (refusesEdit([id])) throw new Error(`${field}: layer "${id}" is on a locked track. Unlock it first.`)
  return item
}

/**
 * Normalizing the merged layer shows which updates it can hold. A field whose value comes back
 * undefined was dropped, and that refuses the whole edit, unless the update meant to clear it. The
 * id and the type can't be changed at all.
 */
export function updateLayer({ id, updates }: EditOf<'updateItem'>): object {
  const item = requireLayer(id)
  // A partial transform is merged into the present one, so { x: 10 } keeps y, width and the rest.
  // When the update holds no transform record this is false, and spreading false adds nothing.
  const transform = isRecord(updates.transform) && { transform: { ...item.transform, ...updates.transform } }
  const next = normalizeItem({ ...item, ...updates, ...transform })
  // Spreading a null or undefined result gives an empty object, so the filter below works before
  // next itself is checked.
  const stored: Partial<Record<string, unknown>> = { ...next }
  const refused = Object.entries(updates).filter(
    ([field, value]) =>
      field === 'id' || field === 'type' || (stored[field] === undefined && !isCleared(value)),
  )
  if (!next || refused.length > 0) {
    const fields = refused.map(([field, value]) => `${field}=${JSON.stringify(value)}`).join(', ')
    throw new Error(`updateItem("${id}") was rejected: a ${item.type} layer can't have ${fields}.`)
  }
  if (next.trackId !== item.trackId) requireTrackFor(item, next.trackId)
  requireFreeSpan(next.trackId, next.from, next.durationInFrames, id)
  // Writes only the fields that were asked for, but with their normalized values. Other fields
  // that normalizing may have altered stay as they are in the store.
  updateItem(id, Object.fromEntries(Object.keys(updates).map((field) => [field, stored[field]])))
  return { id }
}

/** An empty list is stored as none. */
function isCleared(value: unknown): boolean {
  return value === null || (Array.isArray(value) && value.length === 0)
}

/**
 * Without a trackId the layer stays on its track. Captions that follow a clip may still change
 * track, as only a new start frame is refused for them.
 */
export function moveLayer({ id, from, trackId }: EditOf<'moveItem'>): object {
  const item = requireLayer(id)
  const target = trackId ?? item.trackId
  if (from !== item.from && followsItsClip(item)) {
    throw new Error(`moveItem("${id}") was rejected: captions follow their clip. Move that clip.`)
  }
  requireTrackFor(item, target)
  requireFreeSpan(target, from, item.durationInFrames, id)
  if (moveItem(id, from, target, { isExact: true }).ok) return { id, from, trackId: target }
  throw new Error(`moveItem("${id}") was rejected: a clip that is linked with it has no room there.`)
}

/**
 * All ids are checked before anything is removed, so one unknown or locked layer leaves the others
 * in place too.
 */
export function removeLayers({ ids }: EditOf<'removeItems'>): object {
  for (const id of ids) requireLayer(id, 'ids')
  removeItems(ids)
  return { ids }
}

export function splitLayer({ id, frame }: EditOf<'split'>): object {
  requireLayer(id)
  const pieces = splitItem(id, frame)
  if (pieces.ok) return { leftId: pieces.leftItem.id, rightId: pieces.rightItem.id }
  throw new Error(
    `split: layer "${id}" can't be cut at frame ${frame}: it must run across it, outside of transitions.`,
  )
}

/**
 * The amount counts the frames to take away at either end. With 10, trimStart passes 10 because
 * the start moves later, and trimEnd passes -10 because the end moves earlier.
 */
export function trimLayer({ op, id, amount }: EditOf<'trimStart' | 'trimEnd'>): object {
  const { durationInFrames: before } = requireLayer(id)
  const trimmed =
    op === 'trimStart'
      ? trimItem(id, 'start', amount, { isExact: true })
      : trimItem(id, 'end', -amount, { isExact: true })
  if (trimmed.ok) {
    // Read again from the store, since the layer fetched before the trim still has the old start
    // and length.
    const { from, durationInFrames } = ItemsStore.getState().itemById.get(id)!
    return { id, from, durationInFrames }
  }
  throw new Error(`${op}: layer "${id}" has ${before} frames, so ${amount} can't be taken away.`)
}

export function setLayerTransform({ id, transform }: EditOf<'setTransform'>): object {
  requireLayer(id)
  updateTransforms(new Map([[id, transform]]))
  return { id }
}

/**
 * A null parent is handed on as undefined. Without a frame, the layer's own first frame is used.
 */
export function parentLayer({ id, parentItemId, behavior, frame }: EditOf<'setTransformParent'>): object {
  const item = requireLayer(id)
  const isSet = setTransformParentForItems({
    childItemIds: [id],
    parentItemId: parentItemId ?? undefined,
    behavior,
    frame: frame ?? item.from,
    canvas: openTimelineCanvas(),
  })
  if (isSet) return { id, parentItemId }
  throw new Error(
    `setTransformParent: "${id}" can't follow "${parentItemId}": one of them is a sound, is missing, or follows the other already.`,
  )
}

/**
 * The effect may come nested under effect or with its fields directly on the edit. Its type must
 * be registered, because the lookup below is asserted and not checked.
 */
export function addLayerEffect(edit: EditOf<'addEffect'>): object {
  const { itemId } = edit
  const { gpuEffectType, params = {} } = 'effect' in edit ? edit.effect : edit
  requireLayer(itemId, 'itemId')
  const specs = getGpuEffect(gpuEffectType)!.params
  // Every given parameter is checked before the effect is added, so a bad one leaves the layer
  // without a half-configured effect.
  for (const [name, value] of Object.entries(params)) {
    const spec = specs[name]
    const refusal = spec
      ? checkEffectParam(name, spec, value)
      : `${gpuEffectType} has no parameter ${name}. It has ${Object.keys(specs).join(', ')}.`
    if (refusal) throw new Error(`addEffect: ${refusal}`)
  }
  const values = completeEffectParams(gpuEffectType, params as EffectValues)
  return { itemId, effectId: addEffect(itemId, { type: 'gpu-effect', gpuEffectType, params: values }) }
}

export function removeLayerEffect({ itemId, effectId }: EditOf<'removeEffect'>): object {
  const { effects = [] } = requireLayer(itemId, 'itemId')
  if (!effects.some((entry) => entry.id === effectId)) {
    throw new Error(`effectId: layer "${itemId}" has no effect "${effectId}".`)
  }
  removeEffect(itemId, effectId)
  return { itemId, effectId }
}

/** The frame counts from the layer's first. */
export function addLayerKeyframe({ op: _, ...key }: EditOf<'addKeyframe'>): object {
  const { itemId, property, frame } = key
  const { type, durationInFrames } = requireLayer(itemId, 'itemId')
  // Only a known property that excludes this layer type is refused here. For a property without a
  // definition the comparison is with undefined, so the decision is left to addKeyframes.
  if (propertyDefinition(property)?.appliesTo.includes(type) === false) {
    throw new Error(`property: a ${type} layer has no ${property}.`)
  }
  // One key goes in, so at most the first id matters. An empty result means that the key was not
  // taken.
  const [keyframeId] = addKeyframes([key])
  if (keyframeId) return { itemId, keyframeId }
  throw new Error(
    `addKeyframe: ${property} of "${itemId}" takes no key at frame ${frame} of its ${durationInFrames}: a transition covers it, or time remapping rules it out.`,
  )
}

export function removeLayerKeyframes({ itemId, property }: EditOf<'removeKeyframes'>): object {
  requireLayer(itemId, 'itemId')
  removeKeyframesForProperty(itemId, property)
  return { itemId, property }
}
