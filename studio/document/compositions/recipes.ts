/*
 * Plans what a recipe's layers become in the timeline without changing anything itself: the
 * functions return new plans and track lists for the caller to apply. Layers are known by their
 * node name, and the record of item ids by node, kept in the controller's recipe, is what a later
 * run is compared with.
 */
import type { RecipeSpec } from '@quobrix/agent-core/plan/recipes'
import { itemEnd } from '../core/item-rules'
import type { ControllerItem, Placed, TimelineItem, Track } from '../records'

export interface RecipeLayer<Item extends TimelineItem = TimelineItem> {
  node: string
  item: Item
  /** The node that it hangs on. */
  parent?: string
}

export interface RecipePlan<Item extends TimelineItem = TimelineItem> {
  layers: RecipeLayer<Item>[]
  /** By node. */
  itemIds: Record<string, string>
  controls: RecipeSpec['controls']
}

/**
 * `update` and `create` name nodes, while `remove` names items, since a removed layer may have no
 * node in the new run.
 */
export interface RecipeRegenerationPlan {
  update: string[]
  create: string[]
  /** Item ids. */
  remove: string[]
  skipped: { node: string; itemId: string; reason: 'protected' | 'deleted' }[]
}

const CONTROLLER_NODE = '_recipe'

/** A controller whose layers a recipe made, so that it can make them again. */
export function isRecipeGroup(item: TimelineItem): item is ControllerItem & { recipe: RecipeSpec } {
  return item.type === 'controller' && item.recipe !== undefined
}

/** The plan under a controller that lasts as long as its layers; it has no track yet. */
export function wrapRecipeInController<Item extends TimelineItem>(
  { layers, itemIds, controls }: RecipePlan<Item>,
  recipe: Pick<RecipeSpec, 'name' | 'values' | 'source' | 'safeArea'>,
  canvas: { width: number; height: number },
  controllerId: string,
): RecipePlan<Item | Placed<ControllerItem>> {
  // Needs at least one layer: the minimum of an empty list is Infinity.
  const from = Math.min(...layers.map(({ item }) => item.from))
  const end = Math.max(...layers.map(({ item }) => itemEnd(item)))
  // The recipe keeps the ids of its layers only; the controller's own id is added just to the
  // returned plan.
  const controller: Placed<ControllerItem> = {
    id: controllerId,
    type: 'controller',
    controllerKind: 'null',
    trackId: '',
    from,
    durationInFrames: Math.max(1, end - from),
    label: recipe.name,
    transform: { x: 0, y: 0, width: canvas.width, height: canvas.height, rotation: 0, opacity: 1 },
    recipe: { version: 1, ...recipe, controls, layers: { ...itemIds } },
  }
  return {
    layers: [
      { node: CONTROLLER_NODE, item: controller },
      ...layers.map((layer) => ({ ...layer, parent: layer.parent ?? CONTROLLER_NODE })),
    ],
    itemIds: { ...itemIds, [CONTROLLER_NODE]: controllerId },
    controls,
  }
}

/** What a recipe may do to the layers that it made before: never touch protected ones or bring back deleted ones. */
export function planRecipeRegeneration(
  nodes: readonly Pick<RecipeLayer, 'node' | 'item'>[],
  itemIds: Readonly<Record<string, string>>,
  itemOf: (id: string) => TimelineItem | undefined,
): RecipeRegenerationPlan {
  const plan: RecipeRegenerationPlan = { update: [], create: [], remove: [], skipped: [] }
  for (const { node, item } of nodes) {
    // Looks at own keys only, so a node called `toString` does not find an inherited one.
    const itemId = Object.hasOwn(itemIds, node) ? itemIds[node]! : undefined
    const existing = itemId === undefined ? undefined : itemOf(itemId)
    if (itemId === undefined) plan.create.push(node)
    else if (!existing) plan.skipped.push({ node, itemId, reason: 'deleted' })
    else if (existing.ownership?.protected) plan.skipped.push({ node, itemId, reason: 'protected' })
    else if (existing.type === item.type) plan.update.push(node)
    else {
      // An item cannot be updated into another type, so the old one goes and the node is made
      // anew. It stands in both lists.
      plan.remove.push(itemId)
      plan.create.push(node)
    }
  }
  const wanted = new Set(nodes.map(({ node }) => node))
  // Deals with nodes that the recipe no longer makes. Those whose item is already gone need
  // nothing and are not listed as skipped.
  for (const [node, itemId] of Object.entries(itemIds)) {
    const existing = wanted.has(node) ? undefined : itemOf(itemId)
    if (existing?.ownership?.protected) plan.skipped.push({ node, itemId, reason: 'protected' })
    else if (existing) plan.remove.push(itemId)
  }
  return plan
}

/** The new tracks of a recipe's layers among the others, each right above the layer before it. */
export function orderRecipeTracks(
  tracks: readonly Track[],
  layers: readonly ({ trackId: string } | { newTrack: Track })[],
): Track[] {
  const isTopLevel = (track: Track) => track.parentTrackId === undefined
  const positions = new Map(tracks.filter(isTopLevel).map((track) => [track, track.order]))
  const orderOf = new Map(Array.from(positions, ([track, order]) => [track.id, order]))
  // Tracks that are unknown or lie within another track give no position.
  const used = layers.flatMap((layer) => ('trackId' in layer ? (orderOf.get(layer.trackId) ?? []) : []))
  // New layers that come before any used track start from just beneath the lowest used one; with
  // none used, they start from the top.
  let position = used.length > 0 ? Math.max(...used) + 1 : Math.min(0, ...positions.values())
  for (const layer of layers) {
    if ('trackId' in layer) position = orderOf.get(layer.trackId) ?? position
    else {
      // Halves the way to the next whole number above in the stack, so new tracks never collide
      // with whole orders: from 2 come 1.5, 1.25 and so on, each above the last but still below
      // track 1.
      position = (position + Math.ceil(position) - 1) / 2
      positions.set(layer.newTrack, position)
    }
  }
  // Fractions last only until here: sorted tracks are copied with whole orders from 0. Tracks
  // inside others keep their order and follow at the end.
  const ordered = [...positions].sort(([, a], [, b]) => a - b).map(([track], order) => ({ ...track, order }))
  return [...ordered, ...tracks.filter((track) => !isTopLevel(track))]
}
