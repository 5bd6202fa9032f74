/*
 * Writes a finished script scene into the document's stores: shaders, nested compositions, tracks
 * and items, then parenting, animation, property edits and transitions. Nested scenes go through
 * the same function against an empty timeline, and what they leave there is stored as a
 * composition. The order matters, since the later steps look up items the earlier ones added.
 * Parenting also comes before the keyframes, which are merged into whatever the binding has left
 * on a layer.
 */
import { addLaneKeys, lanesOf } from '@/animation/presets/layer-lanes'
import { applyTransitionPreset } from '@/animation/presets/transition-presets'
import { lookUp } from '@/base/known-entries'
import { entryWhere } from '@/base/list-entries'
import { CompositionsStore } from '@/document/core/compositions-store'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { ShadersStore } from '@/document/core/shaders-store'
import type { Canvas, ItemKeyframes, TimelineItem } from '@/document/records'
import { setTransformParentForItems } from '@/editing/structure/parents'
import { refuseInvalid } from '@/executor/core/errors'
import { applyPropertyEdits } from '@/executor/edits/properties'
import { scriptTracks } from '@/executor/edits/scene/scene-tracks'
import {
  applySceneExpressions,
  buildSceneComposition,
  EMPTY_TIMELINE,
  nestedCompositionCanvas,
  sceneKeyframes,
  withTimelineState,
} from '@/executor/edits/scene/script-compositions'
import type { ScriptScene } from '@/executor/records'
import { splitTurn } from './node-items'

/** Puts the scene on new tracks of the open timeline, inside the caller's undo step. */
export function applyScriptScene(scene: ScriptScene, canvas: Canvas, callId: string): void {
  addSceneShaders(scene)
  // The inner call writes to the same stores as the outer one, so withTimelineState gives it an
  // empty timeline and hands back the resulting state. Deeper nesting is handled by the recursion,
  // so inner compositions are added before the one that holds them.
  for (const composition of scene.compositions) {
    const state = withTimelineState(EMPTY_TIMELINE, () =>
      applyScriptScene(composition.scene, nestedCompositionCanvas(composition, canvas), callId),
    )
    const items = state.items.map((item) => markAsMade(item, callId))
    CompositionsStore.getState().addComposition(buildSceneComposition(composition, { ...state, items }))
  }
  if (scene.layers.length > 0) {
    // Tracks are set before the items because each item is given the id of its track from trackOf.
    const { tracks, trackOf } = scriptTracks(scene.layers, ItemsStore.getState().tracks, canvas)
    ItemsStore.getState().setTracks(tracks)
    ItemsStore.getState()._addItems(
      scene.layers.map((layer) => ({ ...layer.item, trackId: lookUp(trackOf, layer) })),
    )
  }
  bindSceneParents(scene, canvas)
  for (const container of sceneKeyframes(scene)) addAnimation(container)
  applySceneExpressions(scene)
  applyPropertyEdits(scene.edits.map(({ itemId, set }) => ({ itemIds: [itemId], set })))
  placeTransitions(scene, canvas.fps)
}

export function addSceneShaders({ shaders = [] }: ScriptScene): void {
  if (shaders.length === 0) return
  const { shaders: known, setShaders } = ShadersStore.getState()
  // New shaders are appended, so those the document already has stay in place.
  setShaders([...known, ...shaders])
}

export function markAsMade(item: TimelineItem, callId: string): TimelineItem {
  // Other ownership fields are kept; only madeByAgent is replaced.
  return { ...item, ownership: { ...item.ownership, madeByAgent: { callId } } }
}

/** Besides what the layer has by now, such as the turned keys of a 3D child. */
function addAnimation({ expressions: _expressions, ...container }: ItemKeyframes): void {
  const { setItemKeyframes, getKeyframesForItem } = KeyframesStore.getState()
  const current = getKeyframesForItem(container.itemId) ?? { itemId: container.itemId, properties: [] }
  // Existing behaviours come first and the scene's are added after them, so neither set is lost.
  // Expressions are left out of the container here because applySceneExpressions deals with them
  // afterwards.
  const behaviours = [...(current.behaviours ?? []), ...(container.behaviours ?? [])]
  const lanes = lanesOf(container)
  const keyed = lanes.length > 0 ? addLaneKeys(current, lanes) : current
  setItemKeyframes(behaviours.length > 0 ? { ...keyed, behaviours } : keyed)
}

function placeTransitions({ transitions }: ScriptScene, fps: number): void {
  for (const { leftItemId, rightItemId, presetId, durationFrames } of transitions) {
    // The left beat runs on past the cut; the right one has nothing before its first frame.
    const request = {
      leftClipId: leftItemId,
      rightClipId: rightItemId,
      presetId,
      durationFrames,
      alignment: 0,
    }
    // A skipped transition is refused with its reason, so the script is not reported as done with
    // a transition missing.
    const result = applyTransitionPreset(request, fps)
    if (result.status === 'skipped')
      refuseInvalid(`The transition ${presetId} does not fit: ${result.reason}.`)
  }
}

/** Layers follow their group from where the script laid both out; what turns or sizes it takes them along. */
function bindSceneParents({ layers }: ScriptScene, canvas: Canvas): void {
  // Layers without a parent add nothing, and the set keeps one entry per group however many
  // children name it.
  const parents = new Set(layers.flatMap((layer) => layer.parent ?? []))
  const groups = layers.filter(({ node }) => parents.has(node)).map(({ item }) => item)
  const { _updateItems } = ItemsStore.getState()
  // Groups are straightened before binding and get their turn back afterwards. A group at 30
  // degrees is at 0 while its children are bound, then returns to 30, so the binding is made
  // against the layout and the turn then acts on the children.
  _updateItems(groups.map(({ id, transform }) => [id, { transform: splitTurn(transform).box }]))
  for (const parent of parents) {
    const { id: parentItemId, from, label } = entryWhere(layers, ({ node }) => node === parent).item
    const childItemIds = layers.filter((layer) => layer.parent === parent).map(({ item }) => item.id)
    // The binding has to report success for each group; otherwise the scene is refused.
    if (setTransformParentForItems({ childItemIds, parentItemId, frame: from, canvas })) continue
    refuseInvalid(`The layers in “${label}” could not be parented to it.`)
  }
  // The items are read again here because a lookup taken before the binding would lack the new
  // transformParent values.
  const { itemById } = ItemsStore.getState()
  // The turn is spread over the group's current transform, not the scene's original one, so
  // changes made while binding survive. Layers marked inParentPlane keep their binding but lose
  // its parentReference3D; a layer without a binding gets no patch.
  _updateItems([
    ...groups.map(({ id, transform }): [string, ItemPatch] => [
      id,
      { transform: { ...lookUp(itemById, id).transform!, ...splitTurn(transform).turn } },
    ]),
    ...layers.flatMap(({ item, inParentPlane }): [string, ItemPatch][] => {
      const binding = inParentPlane && itemById.get(item.id)?.transformParent
      if (!binding) return []
      const { parentReference3D: _, ...transformParent } = binding
      return [[item.id, { transformParent }]]
    }),
  ])
}
