import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { dependsThroughParentsOrLinks, drivesTransformElsewhere } from '@/animation/drivers/dependencies'
import type { GetItem, GetKeyframes, TransformResolver, TransformSession } from '@/animation/records'
import { pivotOf, radians } from '@/animation/values/box-matrix'
import { createTransformResolver } from '@/animation/values/item-transform'
import {
  bindTransformParent,
  createTransformSession,
  localAndWorldTransform,
  worldTransformOf,
} from '@/animation/values/parents'
import type { Point } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { runHistoryCommand } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { isIn3D } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { Canvas, ItemTransform, TransformParent } from '@/document/records'
import { editableItem } from '../keys/editable-item'
import { openEvaluationSession, openTransformSource } from '../keys/evaluation-context'
import { isAnimated } from '../keys/is-animated'
import { editingPorts } from '../ports'

/** Stays where it shows, goes onto the parent, or counts its own values in the parent's space again. */
export type ParentBehavior = 'preserve-world' | 'snap-to-parent' | 'restore-local'

interface ParentChange {
  childItemIds: readonly string[]
  parentItemId?: string
  behavior?: ParentBehavior
  /** Of the timeline, at which the poses are taken. */
  frame: number
  canvas: Canvas
}

/** Without a parent id it detaches. False, and nothing changes, when one of the layers cannot be bound so. */
export function setTransformParentForItems(change: ParentChange): boolean {
  return runAtOnce(setTransformParentInSteps(change))
}

/** The same with pauses, as each text among thousands may have to be laid out for it. */
export function* setTransformParentInSteps({
  childItemIds,
  parentItemId,
  behavior = 'preserve-world',
  frame,
  canvas,
}: ParentChange): Generator<void, boolean> {
  const childIds = [...new Set(childItemIds)]
  if (childIds.some((id) => !canTakeParent(id, parentItemId))) return false
  const patches = new Map<string, ItemPatch>()
  const moving = new Set(childIds)
  const pose = {
    frame,
    canvas,
    resolver: openTransformResolver(frame, canvas),
    session: createTransformSession(),
  }
  for (const id of childIds) {
    const isFree = !parentItemId && (behavior === 'restore-local' || !parentOf(id))
    const plan = planParentBinding(id, { parentItemId, behavior, moving, ...pose })
    if (plan.status === 'invalid') return false
    if (isFree) patches.set(id, { transformParent: undefined })
    else patches.set(id, parentItemId ? { transformParent: plan.binding } : freedLayer(id, plan.binding))
    yield
  }
  return applyTransformParents(patches, parentItemId, behavior === 'preserve-world' ? pose : undefined)
}

interface ParentRequest {
  parentItemId?: string
  /** Where the parent stands, when that is known. */
  parentWorld?: ItemTransform
  behavior?: ParentBehavior
  frame: number
  canvas: Canvas
  /** Of that frame, as the session that all layers share. */
  resolver: TransformResolver
  session: TransformSession
  /** The layers that change parents together. */
  moving?: ReadonlySet<string>
}

export function planParentBinding(
  childId: string,
  request: ParentRequest,
): { status: 'update'; binding: TransformParent } | { status: 'invalid' } {
  const { parentItemId, behavior = 'preserve-world', frame, canvas, resolver, session, moving } = request
  const child = resolver.getItem(childId)
  const parent = resolver.getItem(parentItemId ?? '')
  if (!child || (parentItemId && !parent)) return { status: 'invalid' }
  const { local, world } = localAndWorldTransform(child, resolver, moving, session)
  const parentWorld = request.parentWorld ?? (parent && worldTransformOf(parent, resolver, session))
  const keeps3D = behavior === 'preserve-world' && isIn3D(child) && parentItemId
  const binding = bindTransformParent({
    childLocal: local,
    childWorld: parentWorld ? placeUnder(behavior, local, world, parentWorld) : world,
    parentItemId,
    parentWorld,
    parentReference3D: keeps3D ? editingPorts.parentReference3DAt(parentItemId, frame, canvas) : undefined,
  })
  return { status: 'update', binding }
}

/** With a pose, 3D layers too keep the place that they have then. */
function applyTransformParents(
  patches: ReadonlyMap<string, ItemPatch>,
  parentItemId?: string,
  pose?: { frame: number; canvas: Canvas },
): boolean {
  if (patches.size === 0) return false
  const childItemIds = [...patches.keys()]
  return runHistoryCommand(
    patches.size === 1 ? 'SET_TRANSFORM_PARENT' : 'SET_TRANSFORM_PARENTS',
    () => {
      const rebase = pose && editingPorts.rebaseLayerKeys(childItemIds, pose.frame, pose.canvas)
      ItemsStore.getState()._updateItems([...patches])
      rebase?.()
      return true
    },
    { childItemIds, parentItemId },
  )
}

/** All layers of the open timeline at a frame; `getItem` may put others in their place. */
export function openTransformResolver(
  frame: number,
  canvas: Canvas,
  getItem: GetItem = openLookUps().getItem,
): TransformResolver {
  return createTransformResolver({
    ...openTransformSource(),
    frame,
    canvas,
    getItem,
    // The zoom of a marker passes, a binding stays.
    markers: undefined,
    evaluationSession: openEvaluationSession(),
  })
}

/** What rules need to look up items and keys of the open timeline. */
export function openLookUps(): { getItem: GetItem; getKeyframes: GetKeyframes } {
  const { itemById } = ItemsStore.getState()
  return { getItem: (id) => itemById.get(id), getKeyframes: KeyframesStore.getState().getKeyframesForItem }
}

function canTakeParent(childId: string, parentItemId: string | undefined): boolean {
  const child = editableItem(childId)
  if (!child || child.type === 'audio') return false
  if (!parentItemId) return true
  const { getItem, getKeyframes } = openLookUps()
  const parent = getItem(parentItemId)
  return (
    parent !== undefined &&
    parent.type !== 'audio' &&
    !dependsThroughParentsOrLinks(childId, parentItemId, getItem, getKeyframes) &&
    !drivesTransformElsewhere(childId, parentItemId, getItem, getKeyframes)
  )
}

/**
 * A layer without a parent stands where its own values say. Only where something animates it, in space, or at another
 * size than its own, the binding goes on holding it in its place.
 */
function freedLayer(itemId: string, binding: TransformParent): ItemPatch {
  const { childLocalReference: own, childWorldReference: shown } = binding
  const layer = lookUp(ItemsStore.getState().itemById, itemId)
  const shift = { x: shown.x - own.x, y: shown.y - own.y, rotation: shown.rotation - own.rotation }
  const isResized = !isNear(shown.width, own.width) || !isNear(shown.height, own.height)
  if (isResized || !isNear(shown.skew ?? 0, own.skew ?? 0)) return { transformParent: binding }
  if (Object.values(shift).every((change) => isNear(change, 0))) return { transformParent: undefined }
  const { transform } = layer
  if (!transform || isIn3D(layer) || layer.rig || isAnimated(layer)) return { transformParent: binding }
  const { x, y, rotation } = transform
  return {
    transformParent: undefined,
    transform: { ...transform, x: x + shift.x, y: y + shift.y, rotation: rotation + shift.rotation },
  }
}

function isNear(a: number, b: number): boolean {
  return Math.abs(a - b) < 1e-6
}

function parentOf(itemId: string): TransformParent | undefined {
  return ItemsStore.getState().itemById.get(itemId)?.transformParent
}

/** Where the child stands right after it was bound. */
function placeUnder(
  behavior: ParentBehavior,
  local: ItemTransform,
  world: ItemTransform,
  parentWorld: ItemTransform,
): ItemTransform {
  const target = pivotOf(parentWorld)
  if (behavior === 'preserve-world') return world
  if (behavior === 'snap-to-parent') return movePivot(world, target)
  const turn = radians(parentWorld.rotation)
  const own = pivotOf(local)
  const turned = { ...local, rotation: local.rotation + parentWorld.rotation }
  return movePivot(turned, {
    x: target.x + own.x * Math.cos(turn) - own.y * Math.sin(turn),
    y: target.y + own.x * Math.sin(turn) + own.y * Math.cos(turn),
  })
}

function movePivot(transform: ItemTransform, to: Point): ItemTransform {
  const from = pivotOf(transform)
  return { ...transform, x: transform.x + to.x - from.x, y: transform.y + to.y - from.y }
}
