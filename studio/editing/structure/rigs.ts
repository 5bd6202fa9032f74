/*
 * Gives a layer extra weighted parents, and lets a chain of transform parents reach for a target
 * item. Each exported change first looks for a reason to refuse and returns it with nothing
 * written; otherwise its store writes run inside one runHistoryCommand. The rig itself goes
 * through updateRig, while the keys of its weights live in KeyframesStore and are removed or moved
 * in the same command. The bones of a chain are not stored: the root's rig names just the tip,
 * target, bend and weight, and the layers between are found by walking up transformParent.
 */
import { dependsThroughParentsOrLinks } from '@/animation/drivers/dependencies'
import { pivotOf } from '@/animation/values/box-matrix'
import {
  bindTransformParent,
  IK_WEIGHT_LANE,
  rigParentLane,
  weightedParentTransform,
  worldTransformOf,
} from '@/animation/values/parents'
import { clampUnit } from '@/base/clamp'
import { endsOf } from '@/base/known-entries'
import { runHistoryCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { Canvas, Rig, RigIk, RigParent, TimelineItem } from '@/document/records'
import { editableItem } from '../keys/editable-item'
import type { Outcome } from '../records'
import { openLookUps, openTransformResolver } from './parents'

type Bend = RigIk['bend']

export type RigRefusal = 'missing' | 'no-place' | 'is-parent' | 'loop' | 'not-below' | 'other-chain'

type RigOutcome = Outcome<object, RigRefusal>

/** One more parent, taking its share from the others; the layer stays where it is. */
export function addRigParent({
  itemId,
  parentItemId,
  frame,
  canvas,
  weight = 1,
}: {
  itemId: string
  parentItemId: string
  /** Of the timeline. */
  frame: number
  canvas: Canvas
  weight?: number
}): Outcome<{ id: string }, RigRefusal> {
  const reason = rigParentRefusal(itemId, parentItemId)
  const child = editableItem(itemId)
  const parent = ItemsStore.getState().itemById.get(parentItemId)
  if (reason || !child || !parent) return { ok: false, reason: reason ?? 'missing' }
  const share = clampUnit(weight)
  const resolver = openTransformResolver(frame, canvas)
  const { local, world } = weightedParentTransform(child, share, resolver)
  const binding = bindTransformParent({
    childLocal: local,
    childWorld: world,
    parentItemId,
    parentWorld: worldTransformOf(parent, resolver),
  })
  const parents = child.rig?.parents ?? []
  const id = freeRigParentId(parentItemId, parents)
  runHistoryCommand(
    'ADD_RIG_PARENT',
    () => updateRig(child, { parents: [...parents, { id, weight: share, binding }] }),
    { itemId, parentItemId },
  )
  return { ok: true, id }
}

export function setRigParentWeight(itemId: string, rigParentId: string, weight: number): RigOutcome {
  return changeRigParents('SET_RIG_PARENT_WEIGHT', itemId, rigParentId, (parents) =>
    parents.map((parent) => (parent.id === rigParentId ? { ...parent, weight: clampUnit(weight) } : parent)),
  )
}

/** With the keys of its weight. */
export function removeRigParent(itemId: string, rigParentId: string): RigOutcome {
  return changeRigParents('REMOVE_RIG_PARENT', itemId, rigParentId, (parents) => {
    // Ids are handed out again: once parent `a` is gone, freeRigParentId can give `a` to the next
    // one on that item, which would pick up any keys left in this lane.
    KeyframesStore.getState()._removeKeyframesForProperty(itemId, rigParentLane(rigParentId))
    return parents.filter((parent) => parent.id !== rigParentId)
  })
}

/** The layers from `bones` parents above the tip down to it reach for the target. */
export function setRigIk(
  tipItemId: string,
  ik: {
    targetItemId: string
    bones: number
    bend?: Bend
    weight?: number
    /** Where the bend is read off when none is named. */
    at?: { frame: number; canvas: Canvas }
  },
): Outcome<{ rootId: string }, RigRefusal> {
  // Rounded and at least 1, so 0.4 gives one bone and 2.6 gives three; a chain of three bones
  // holds four layers, the tip among them.
  const chain = chainAbove(tipItemId, Math.max(1, Math.round(ik.bones)))
  const root = chain?.[0]
  if (!chain || !root) return { ok: false, reason: 'not-below' }
  const { targetItemId } = ik
  const reason = rigIkRefusal(root.id, tipItemId, targetItemId)
  if (reason) return { ok: false, reason }
  // Looked up by tip, because another bone count means another root: going from 1 bone to 2, the
  // rig still sits one parent below the new root. Its bend and weight carry over unless they are
  // named.
  const previousRoot = ItemsStore.getState().items.find((item) => item.rig?.ik?.tipItemId === tipItemId)
  const previous = previousRoot?.rig?.ik
  const bend = ik.bend ?? previous?.bend ?? (ik.at ? bendAt(chain, ik.at) : 'clockwise')
  const weight = clampUnit(ik.weight ?? previous?.weight ?? 1)
  runHistoryCommand(
    'SET_RIG_IK',
    () => {
      // The root served another tip until now, and the keys of that chain's weight must not drive
      // the new one. With the same tip they stay.
      if (root.rig?.ik && root.rig.ik.tipItemId !== tipItemId) {
        KeyframesStore.getState()._removeKeyframesForProperty(root.id, IK_WEIGHT_LANE)
      }
      if (previousRoot && previousRoot.id !== root.id) moveIkToRoot(previousRoot, root)
      updateRig(root, { ik: { tipItemId, targetItemId, bend, weight } })
    },
    { tipItemId, targetItemId, rootId: root.id },
  )
  return { ok: true, rootId: root.id }
}

export function removeRigIk(rootId: string): RigOutcome {
  const root = editableItem(rootId)
  if (!root?.rig?.ik) return { ok: false, reason: 'missing' }
  runHistoryCommand(
    'REMOVE_RIG_IK',
    () => {
      KeyframesStore.getState()._removeKeyframesForProperty(rootId, IK_WEIGHT_LANE)
      updateRig(root, { ik: undefined })
    },
    { rootId },
  )
  return { ok: true }
}

/** Why a layer cannot follow another one as well. */
export function rigParentRefusal(childId: string, parentId: string): RigRefusal | undefined {
  // The child must pass editableItem, whereas the parent just has to be found. Being in the rig
  // already is no ground for refusal; the parent then gets a second id.
  const child = editableItem(childId)
  const { getItem, getKeyframes } = openLookUps()
  const parent = getItem(parentId)
  if (!child || !parent) return 'missing'
  if (child.type === 'audio' || parent.type === 'audio') return 'no-place'
  if (child.transformParent?.parentItemId === parentId) return 'is-parent'
  return dependsThroughParentsOrLinks(childId, parentId, getItem, getKeyframes) ? 'loop' : undefined
}

/** Why the chain from the root to the tip cannot reach for the target. */
export function rigIkRefusal(rootId: string, tipId: string, targetId: string): RigRefusal | undefined {
  const { getItem, getKeyframes } = openLookUps()
  const root = editableItem(rootId)
  if (!root || !getItem(tipId) || !getItem(targetId)) return 'missing'
  const bones = bonesBetween(rootId, tipId)
  if (bones.length === 0) return 'not-below'
  if (targetId === tipId || dependsThroughParentsOrLinks(rootId, targetId, getItem, getKeyframes))
    return 'loop'
  // A chain with this root or this tip does not count, since setRigIk replaces or moves it. Bones
  // leave out the tip: for A > B > C with the tip C they are A and B, so another chain rooted at B
  // clashes, while one rooted at C does not.
  const isTaken = ItemsStore.getState().items.some(({ id, rig }) => {
    if (!rig?.ik || id === rootId || rig.ik.tipItemId === tipId) return false
    return bonesBetween(id, rig.ik.tipItemId).some((bone) => bones.includes(bone))
  })
  return isTaken ? 'other-chain' : undefined
}

function changeRigParents(
  command: StepName,
  itemId: string,
  rigParentId: string,
  change: (parents: RigParent[]) => RigParent[],
): RigOutcome {
  const item = editableItem(itemId)
  const parents = item?.rig?.parents ?? []
  if (!item || !parents.some((parent) => parent.id === rigParentId)) return { ok: false, reason: 'missing' }
  runHistoryCommand(
    command,
    () => {
      const next = change(parents)
      // An empty array would count as present in updateRig and keep the rig alive, so undefined
      // stands for no parents.
      updateRig(item, { parents: next.length > 0 ? next : undefined })
    },
    { itemId, rigParentId },
  )
  return { ok: true }
}

/** A field set to undefined goes, and so does an empty rig. */
function updateRig({ id }: TimelineItem, patch: Partial<Rig>): void {
  const { itemById, _updateItem } = ItemsStore.getState()
  // Read from the store, as the item passed in may be older. A key absent from the patch keeps its
  // field, and one set to undefined overrides it: `{ ik: undefined }` on a rig with both leaves
  // the parents.
  const { parents, ik } = { ...itemById.get(id)?.rig, ...patch }
  const rig = { ...(parents && { parents }), ...(ik && { ik }) }
  _updateItem(id, { rig: parents || ik ? rig : undefined })
}

/** The keys of its weight keep their place on the timeline. */
function moveIkToRoot(from: TimelineItem, to: TimelineItem): void {
  const { getKeyframesForItem, _removeKeyframesForProperty, _replaceLaneKeyframes } =
    KeyframesStore.getState()
  const lane = getKeyframesForItem(from.id)?.properties.find(({ property }) => property === IK_WEIGHT_LANE)
  // Key frames count from the start of their item. From a root starting at 30 to one starting at
  // 10, frame 5 becomes 25, and both are frame 35 of the timeline.
  const keyframes = (lane?.keyframes ?? []).map((key) => ({ ...key, frame: key.frame + from.from - to.from }))
  updateRig(from, { ik: undefined })
  _removeKeyframesForProperty(from.id, IK_WEIGHT_LANE)
  _removeKeyframesForProperty(to.id, IK_WEIGHT_LANE)
  if (keyframes.length > 0) {
    _replaceLaneKeyframes(to.id, { kind: 'scalar', property: IK_WEIGHT_LANE, keyframes })
  }
}

/** From so many parents above the tip down to it; null when it has fewer. */
function chainAbove(tipId: string, bones: number): TimelineItem[] | null {
  const { itemById } = ItemsStore.getState()
  const chain: TimelineItem[] = []
  // Stops once it holds one layer more than `bones`, or at a layer seen before, so a loop of
  // parents cannot hang it.
  for (let item = itemById.get(tipId); item && chain.length <= bones && !chain.includes(item); ) {
    chain.unshift(item)
    item = itemById.get(item.transformParent?.parentItemId ?? '')
  }
  return chain.length > bones ? chain : null
}

/** The ids from the root down to the tip's parent; none when the tip does not hang on the root. */
function bonesBetween(rootId: string, tipId: string): string[] {
  const { itemById } = ItemsStore.getState()
  const bones: string[] = []
  let id = itemById.get(tipId)?.transformParent?.parentItemId
  // Starts at the tip's parent, so a tip equal to the root gives no bones unless the parents loop.
  // What was gathered is dropped if the walk ends without meeting the root.
  while (id && !bones.includes(id)) {
    bones.unshift(id)
    if (id === rootId) return bones
    id = itemById.get(id)?.transformParent?.parentItemId
  }
  return []
}

/** The side to which the joints lie off the line from the root to the tip. */
function bendAt(chain: readonly TimelineItem[], { frame, canvas }: { frame: number; canvas: Canvas }): Bend {
  const resolver = openTransformResolver(frame, canvas)
  const joints = chain.map((item) => pivotOf(worldTransformOf(item, resolver)))
  const [root, tip] = endsOf(joints)
  // Sums cross products with the line from root to tip, to which both ends add 0. For root (0, 0),
  // tip (10, 0) and a joint at (5, 3) the sum is 30, so clockwise; at (5, -3) it is -30, so
  // counterclockwise. A straight chain gives 0 and counts as clockwise.
  const bulge = joints.reduce(
    (sum, { x, y }) => sum + (tip.x - root.x) * (y - root.y) - (tip.y - root.y) * (x - root.x),
    0,
  )
  return bulge < 0 ? 'counterclockwise' : 'clockwise'
}

/** Part of a lane key: only letters that may stand there, and no two alike. */
function freeRigParentId(parentItemId: string, parents: readonly RigParent[]): string {
  const base = parentItemId.replaceAll(/[^A-Za-z0-9_.-]/g, '-')
  const taken = new Set(parents.map((parent) => parent.id))
  // For the parent `a:b` the ids run `a-b`, `a-b-2`, `a-b-3`, and the first free one is taken.
  let id = base
  for (let number = 2; taken.has(id); number++) id = `${base}-${number}`
  return id
}
