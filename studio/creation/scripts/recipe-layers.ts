/*
 * Turns the layers that stand from a script's last run into those of its new scene, updating,
 * removing and creating as a regeneration plan says. Nested compositions go through the same steps
 * first, each inside its own temporary timeline state, and their results are joined to those of
 * the outer scene. The stores are the shared state, so the order counts: old layers are replaced
 * and removed before new ones look for a track, and animation, expressions and transitions follow
 * once the layers are in place.
 */
import { applyTransitionPreset } from '@/animation/presets/transition-presets'
import { bindTransformParent } from '@/animation/values/parents'
import { lookUp } from '@/base/known-entries'
import { compositionIndex, countItemReferences } from '@/document/compositions/compositions'
import {
  orderRecipeTracks,
  planRecipeRegeneration,
  type RecipeRegenerationPlan,
} from '@/document/compositions/recipes'
import { CompositionsStore } from '@/document/core/compositions-store'
import { removeItems } from '@/document/core/item-commands'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { mergeRebuiltItem } from '@/document/core/ownership'
import { createTrack } from '@/document/core/tracks'
import type { Canvas, ControllerItem, ItemTransform, TimelineItem, Track } from '@/document/records'
import { trackNameOf } from '@/executor/edits/scene/scene-tracks'
import {
  applySceneExpressions,
  buildSceneComposition,
  EMPTY_TIMELINE,
  nestedCompositionCanvas,
  sceneKeyframes,
  withTimelineState,
} from '@/executor/edits/scene/script-compositions'
import type { SceneComposition, SceneLayer, ScriptScene } from '@/executor/records'
import { splitTurn } from './node-items'
import { applyScriptScene, markAsMade } from './place-scene'
import { addScriptAnimation, clearScriptAnimation } from './recipe-animation'

/**
 * Passed on to nested compositions with canvas and made replaced; recorded and existed stay the
 * same at every depth, so both have to cover the whole project and not just one timeline.
 */
export interface RebuildContext {
  canvas: Canvas
  /** Layers of the last run, by node. */
  recorded: Readonly<Record<string, string>>
  /** Marks new layers; the agent's own edit marks them itself. */
  made?: string
  /** The same inside compositions, which no edit marks. */
  inside: string
  /** Item ids of the project before the rebuild. */
  existed: ReadonlySet<string>
}

/**
 * Item ids, with those of nested compositions after those of the scene itself.
 */
export interface RebuiltLayers {
  created: string[]
  updated: string[]
  removed: string[]
  skipped: RecipeRegenerationPlan['skipped']
}

/** Brings the layers of an earlier run to those of the scene, on the timeline that the stores hold. */
export function reconcileScene(
  scene: ScriptScene,
  context: RebuildContext,
  group?: ControllerItem,
): RebuiltLayers {
  const nested = scene.compositions.map((composition) => reconcileComposition(composition, context))
  // This map keeps the layers as they were before the changes below; the plan and the merge both
  // need the old items.
  const { itemById } = ItemsStore.getState()
  // What lies on another timeline by now is made anew here.
  const recorded = Object.fromEntries(
    Object.entries(context.recorded).filter(([, id]) => itemById.get(id) || !context.existed.has(id)),
  )
  // A recorded id that was nowhere in the project before the rebuild stays in the record although
  // the lookup finds nothing for it. That lets the plan tell a deleted layer from one that merely
  // lies on another timeline, whose id was filtered out above.
  const plan = planRecipeRegeneration(scene.layers, recorded, (id) => itemById.get(id))
  const layerByNode = new Map(scene.layers.map((layer) => [layer.node, layer]))
  const updated = plan.update.map((node) => lookUp(layerByNode, node))
  const created = plan.create.map((node) => lookUp(layerByNode, node))
  const withParent = openParentBinding(scene, context.canvas, group)

  for (const layer of updated) {
    const existing = lookUp(itemById, recorded[layer.node]!)
    // Goes by the ownership of the old item, so it runs before the merged item takes its place.
    clearScriptAnimation(existing)
    // The track comes from the standing item, so a layer that was moved to another track is not
    // pulled back.
    const next = { ...withParent(layer, existing), trackId: existing.trackId }
    replaceItem(mergeRebuiltItem(next as TimelineItem, existing))
  }
  // Runs before placement, which reads the items afresh: the time that removed layers took up on a
  // shared track then counts as free.
  removeWithCompositions(plan.remove)
  placeCreated(scene.layers, created, withParent, context)

  // Layers that the plan skipped are left out, so they get neither new keys nor expressions.
  const touched = new Set([...updated, ...created].map(({ item }) => item.id))
  // Read again, because created layers are missing from the earlier map and updated ones have been
  // replaced since.
  const now = ItemsStore.getState().itemById
  for (const container of sceneKeyframes(scene)) {
    const item = touched.has(container.itemId) && now.get(container.itemId)
    if (item) addScriptAnimation(item, container)
  }
  applySceneExpressions(scene, touched)
  for (const { leftItemId, rightItemId, presetId, durationFrames } of scene.transitions) {
    const request = {
      leftClipId: leftItemId,
      rightClipId: rightItemId,
      presetId,
      durationFrames,
      alignment: 0,
    }
    // A beat that the person moved away has no cut for it.
    applyTransitionPreset(request, context.canvas.fps)
  }
  return {
    created: [...created.map(({ item }) => item.id), ...nested.flatMap((part) => part.created)],
    updated: [...updated.map(({ item }) => item.id), ...nested.flatMap((part) => part.updated)],
    removed: [...plan.remove, ...nested.flatMap((part) => part.removed)],
    skipped: [...plan.skipped, ...nested.flatMap((part) => part.skipped)],
  }
}

/**
 * Works on the composition's own items, tracks and keyframes and then stores the rebuilt whole. A
 * composition that is gone from the store is built from an empty timeline, and all layers of its
 * scene count as created.
 */
function reconcileComposition(composition: SceneComposition, context: RebuildContext): RebuiltLayers {
  const { compositionId, scene } = composition
  const { getComposition, addComposition, updateComposition } = CompositionsStore.getState()
  const existing = getComposition(compositionId)
  const canvas = nestedCompositionCanvas(composition, context.canvas)
  // Layers in here are marked with the inside value even when the outer ones get no mark.
  const inner = { ...context, canvas, made: context.inside }
  let result: RebuiltLayers = { created: [], updated: [], removed: [], skipped: [] }
  const { items = [], tracks = [], keyframes = [] } = existing ?? EMPTY_TIMELINE
  const state = withTimelineState({ items, tracks, keyframes }, () => {
    if (existing) result = reconcileScene(scene, inner)
    else {
      applyScriptScene(scene, canvas, context.inside)
      result.created = scene.layers.map(({ item }) => item.id)
    }
  })
  const created = new Set(result.created)
  // The created ids can include those of deeper compositions; these match no item of this timeline
  // and change nothing.
  const marked = state.items.map((item) => (created.has(item.id) ? markAsMade(item, context.inside) : item))
  const built = buildSceneComposition(composition, { ...state, items: marked })
  if (existing) updateComposition(compositionId, built)
  else addComposition(built)
  return result
}

/** Layers follow their group from where the script laid both out, whatever moved since. */
function openParentBinding({ layers }: ScriptScene, { width, height }: Canvas, group?: ControllerItem) {
  const layerByNode = new Map(layers.map((layer) => [layer.node, layer]))
  return ({ item, parent }: SceneLayer, existing?: TimelineItem): TimelineItem => {
    const holder = parent === undefined ? undefined : layerByNode.get(parent)?.item
    // Without a named parent the layer follows the group. A named parent that is not among the
    // layers does not fall back to the group: the item is returned unbound.
    const parentItemId = parent === undefined ? group?.id : holder?.id
    if (!parentItemId) return item
    // The group counts as lying over the full canvas, such as 1920 by 1080 at 0, 0, wherever it is
    // now. The script's layout is thus the reference for the binding.
    const canvasBox: ItemTransform = { x: 0, y: 0, width, height, rotation: 0, opacity: 1 }
    const transformParent = bindTransformParent({
      childLocal: item.transform,
      childWorld: item.transform,
      parentItemId,
      parentWorld: holder ? splitTurn(holder.transform).box : canvasBox,
      parentReference3D: existing?.transformParent?.parentReference3D,
    })
    return { ...item, transformParent }
  }
}

/** A new layer joins the track of its sequence, else it gets one above the layer before it. */
function placeCreated(
  layers: readonly SceneLayer[],
  created: readonly SceneLayer[],
  withParent: (layer: SceneLayer) => TimelineItem,
  { canvas, made }: RebuildContext,
): void {
  const { itemById, items, tracks } = ItemsStore.getState()
  const isNew = new Set(created)
  const trackByKey = new Map<string, string>()
  // Sequences whose layers still stand offer their present track. If the layers of one sequence
  // now lie on different tracks, the last one in scene order decides.
  for (const { item, track } of layers) {
    const placed = itemById.get(item.id)
    if (track && placed) trackByKey.set(track, placed.trackId)
  }
  // Ends are exclusive: an item over frames 0 to 30 leaves room for one that starts at 30, but not
  // for one that starts at 29.
  const isFree = (trackId: string, item: TimelineItem) =>
    !items.some(
      (other) => other.trackId === trackId && other.from < itemEnd(item) && itemEnd(other) > item.from,
    )
  const newTracks: Track[] = []
  // Holds one place for each layer that stands or is new, in scene order, since the track order is
  // worked out from this list. Layers that are neither give no entry.
  const places = layers.flatMap((layer): ({ trackId: string } | { newTrack: Track })[] => {
    const { item, track: key, guide } = layer
    const placed = itemById.get(item.id)
    if (!isNew.has(layer)) return placed ? [{ trackId: placed.trackId }] : []
    const shared = key && trackByKey.get(key)
    if (shared && isFree(shared, item)) return [{ trackId: shared }]
    const name = trackNameOf(item, canvas, newTracks)
    const track = createTrack({ tracks: [...tracks, ...newTracks], kind: 'video', order: 0, name })
    const newTrack = { ...track, ...(guide && { guide }) }
    newTracks.push(newTrack)
    // Later layers of the same sequence find the new track here. If the old shared track was
    // occupied, this also points them away from it.
    if (key) trackByKey.set(key, newTrack.id)
    return [{ newTrack }]
  })
  // Has to filter just as the places do, because the two lists are matched by index. With A
  // standing, B deleted and C new, both have two entries and C is at 1 in each.
  const standing = layers.filter((layer) => isNew.has(layer) || itemById.get(layer.item.id))
  const added = standing.flatMap((layer, at) => {
    if (!isNew.has(layer)) return []
    const place = places[at]!
    const trackId = 'trackId' in place ? place.trackId : place.newTrack.id
    const item = { ...withParent(layer), trackId }
    return [made ? markAsMade(item, made) : item]
  })
  // Tracks go in before the items that refer to them by id.
  if (newTracks.length > 0) ItemsStore.getState().setTracks(orderRecipeTracks(tracks, places))
  if (added.length > 0) ItemsStore.getState()._addItems(added)
}

function replaceItem(item: TimelineItem): void {
  const { items, setItems } = ItemsStore.getState()
  setItems(items.map((other) => (other.id === item.id ? item : other)))
}

/** With the compositions that a script made for them and that nothing plays any more. */
function removeWithCompositions(itemIds: readonly string[]): void {
  const { itemById } = ItemsStore.getState()
  // Read before the removal, as the items can no longer be looked up afterwards.
  const played = itemIds.flatMap((id) => itemById.get(id)?.compositionId ?? [])
  removeItems(itemIds)
  const { compositions, setCompositions } = CompositionsStore.getState()
  // Counted after the removal, so the removed layers themselves do not keep a composition alive.
  // One that another layer still plays stays, and so does one without agentSettings.
  const lost = played.filter((id) => countItemReferences([id]).totalReferenceCount === 0)
  const kept = compositions.filter(({ id, agentSettings }) => !agentSettings || !lost.includes(id))
  if (kept.length < compositions.length) setCompositions(kept)
}

/** Of every timeline. */
export function projectItemIds(): Set<string> {
  // Needed before a rebuild starts: reconciling uses it to tell a layer that moved to another
  // timeline from a deleted one.
  return new Set([...compositionIndex().byId.values()].flatMap(({ layers }) => layers.map(({ id }) => id)))
}
