/*
 * Makes a controller item over a set of layers and hangs the layers on it, leaving them where they
 * stand. The layers are checked first, then their world transforms go to a planner callback, which
 * answers with the controller and its track. From these come the parent patches, worked out one
 * layer at a time with a pause after each. The stores are written at the very end, in one history
 * command, so a refusal on the way leaves nothing half done. The binding step also serves a parent
 * that is stored already but is about to change.
 */
import type { TransformSession } from '@/animation/records'
import { bindTransformParent, createTransformSession, worldTransformOf } from '@/animation/values/parents'
import { runHistoryCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { ItemsStore } from '@/document/core/items-store'
import type {
  Canvas,
  ControllerItem,
  ItemTransform,
  TimelineItem,
  Track,
  TransformParent,
} from '@/document/records'
import { revealFrame } from '../interaction/viewport'
import type { Outcome, Refusal } from '../records'
import { trackLockRefusal } from '../refusals'
import { insertTrack } from './group-tracks'
import { openLookUps, openTransformResolver, planParentBinding } from './parents'

/**
 * The two are inserted separately, so the controller's `trackId` has to be the id of this track.
 */
export interface GroupPlan {
  controller: ControllerItem
  track: Track
}

export interface GroupRequest {
  childItemIds: readonly string[]
  /** Of the timeline. */
  frame: number
  canvas: Canvas
}

type ParentPatch = [itemId: string, patch: { transformParent: TransformParent }]

/** Binds the layers to the controller that the planner makes, without moving them. It pauses between the layers. */
export function* createGroupController(
  { childItemIds, frame, canvas }: GroupRequest,
  commandName: StepName,
  planController: (children: TimelineItem[], childWorlds: ItemTransform[]) => GroupPlan | undefined,
): Generator<void, Outcome<{ group: ControllerItem }>> {
  const { itemById } = ItemsStore.getState()
  // An id given twice counts once; otherwise the comparison of lengths below would refuse a valid
  // request.
  const ids = [...new Set(childItemIds)]
  const children = ids.flatMap((id) => itemById.get(id) ?? []).filter(canJoinGroup)
  const locked = trackLockRefusal(children.map(({ trackId }) => trackId))
  if (locked) return locked
  const noLayers: Refusal = { ok: false, reason: 'no-layers' }
  // One unknown id, sound or adjustment layer refuses the whole request: of two ids, one usable
  // layer is fewer than two.
  if (children.length === 0 || children.length < ids.length) return noLayers
  const resolver = openTransformResolver(frame, canvas)
  const session = createTransformSession()
  const childWorlds: ItemTransform[] = []
  for (const child of children) {
    childWorlds.push(worldTransformOf(child, resolver, session))
    yield
  }
  const plan = planController(children, childWorlds)
  if (!plan) return noLayers
  // Comes before the layers are bound, because their bindings are worked out against the world
  // transform of the controller as it will be stored.
  const controller = withinSharedParent(plan.controller, children, frame, canvas)
  const patches = yield* bindToParent(children, controller, frame, canvas, session)
  if (!patches) return noLayers
  runHistoryCommand(
    commandName,
    () => {
      // Read afresh, as the generator has paused since the state at the top was taken.
      const { tracks, setTracks, _addItem, _updateItems } = ItemsStore.getState()
      setTracks(insertTrack(tracks, plan.track))
      _addItem(controller)
      _updateItems(patches)
    },
    { parentItemId: controller.id, childItemIds: ids, trackId: plan.track.id },
  )
  revealFrame(controller.from)
  return { ok: true, group: controller }
}

/** Patches under which the layers stay where they are, with this version of their parent; null when one is gone. */
export function* bindToParent(
  children: readonly TimelineItem[],
  parent: TimelineItem,
  frame: number,
  canvas: Canvas,
  session: TransformSession = createTransformSession(),
): Generator<void, ParentPatch[] | null> {
  const { getItem } = openLookUps()
  // Looks up the given version in place of the stored one, so a parent that is new or has a
  // changed box counts as it will be.
  const withVersion = openTransformResolver(frame, canvas, (id) => (id === parent.id ? parent : getItem(id)))
  const parentWorld = worldTransformOf(parent, withVersion)
  // The layers themselves still hang on the stored parent.
  const resolver = getItem(parent.id) ? openTransformResolver(frame, canvas) : withVersion
  const moving = new Set(children.map((child) => child.id))
  const patches: ParentPatch[] = []
  for (const child of children) {
    const plan = planParentBinding(child.id, {
      frame,
      canvas,
      resolver,
      session,
      moving,
      parentWorld,
      parentItemId: parent.id,
    })
    // One layer that cannot be bound gives up the whole list, so that callers never write part of
    // a group.
    if (plan.status === 'invalid') return null
    patches.push([child.id, { transformParent: plan.binding }])
    yield
  }
  return patches
}

function canJoinGroup(item: TimelineItem): boolean {
  return item.type !== 'audio' && item.type !== 'adjustment'
}

/** A group made of layers that all hang on one parent hangs on it too, so that they go on moving with it. */
function withinSharedParent(
  controller: ControllerItem,
  children: readonly TimelineItem[],
  frame: number,
  canvas: Canvas,
): ControllerItem {
  // A layer without a parent adds `undefined`, so a mix of free and bound layers has two entries
  // and the controller stays free.
  const parentIds = new Set(children.map((child) => child.transformParent?.parentItemId))
  const [parentItemId] = parentIds
  const parent = ItemsStore.getState().itemById.get(parentItemId ?? '')
  const { transform } = controller
  if (parentIds.size > 1 || !parent || !transform) return controller
  // The planned box is already in world terms, so the same transform stands for both the local and
  // the world side.
  const transformParent = bindTransformParent({
    childLocal: transform,
    childWorld: transform,
    parentItemId,
    parentWorld: worldTransformOf(parent, openTransformResolver(frame, canvas)),
  })
  return { ...controller, transformParent }
}
