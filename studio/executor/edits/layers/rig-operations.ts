/*
 * Sets up a layer's rig: the extra parents it follows by weight, and the chain of parents that
 * turns to reach a target. Check tests the request against the rig as it stands, and apply then
 * changes the follows first and the chain second. Both translate the refusal reasons of the rig
 * functions into messages through one table. A chain is stored on its topmost bone and names the
 * layer as its tip, so finding it from the layer takes a search.
 */
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { counted } from '@quobrix/agent-core/wording/counted'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import {
  addRigParent,
  type RigRefusal,
  removeRigIk,
  removeRigParent,
  rigIkRefusal,
  rigParentRefusal,
  setRigIk,
  setRigParentWeight,
} from '@/editing/structure/rigs'
import { findClip } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { clipName, editableClip } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'

type SetRig = Extract<EditOperation, { type: 'set_rig' }>

/**
 * The Record type demands a message for every reason, so a new RigRefusal does not compile until
 * it has one.
 */
const REFUSALS: Record<RigRefusal, string> = {
  missing: 'A layer of this rig no longer exists. Read the timeline again.',
  'no-place': 'Only visual layers and controllers can be part of a rig.',
  'is-parent': 'The layer follows that one already as its parent. Change it with set_parent.',
  loop: 'That layer already depends on this one, so this one cannot follow it.',
  'not-below': 'The layer must hang below the bones that turn for it.',
  'other-chain': 'One of these bones already turns for another chain. Remove that chain first.',
}

export const RIG_OPERATIONS: FamiliesOf<EditOperation> = {
  set_rig: {
    check: checkRig,
    describe({ itemId, follow, ik }) {
      // Parts that were not requested come out undefined and are filtered away. An empty follow
      // list and a null ik are real requests: together they read "stop its extra follows, remove
      // its chain".
      const changes = [
        follow && (follow.length === 0 ? 'stop its extra follows' : `follow ${follow.length} more layers`),
        ik === null ? 'remove its chain' : ik && `reach for ${clipName(ik.targetItemId)}`,
      ]
      return `Rig ${clipName(itemId)}: ${changes.filter(Boolean).join(', ')}`
    },
    apply({ itemId, follow, ik, atFrame }, canvas) {
      const { id, from } = editableClip(itemId)
      const frame = atFrame ?? from
      if (follow) followLayers(id, follow, { frame, canvas })
      // Null removes chains, while an undefined ik leaves them alone.
      if (ik === null) for (const root of chainRootsOf(id)) removeRigIk(root.id)
      if (!ik) return
      const targetItemId = findClip(ik.targetItemId).id
      const result = setRigIk(id, { ...ik, targetItemId, at: { frame, canvas } })
      // The result is tested even though check passed, because the follows changed just above were
      // not yet in place then.
      if (!result.ok) refuseRig(result.reason)
    },
  },
}

function checkRig({ itemId, follow, ik }: SetRig): void {
  const layer = editableClip(itemId)
  if (follow === undefined && ik === undefined) refuseInvalid('Specify follow or ik.')
  for (const { itemId: parentId } of follow ?? []) {
    const parent = findClip(parentId)
    const isFollowed = layer.rig?.parents?.some(({ binding }) => binding.parentItemId === parent.id)
    // A layer that is already followed only gets a new weight, so the test for adding a parent is
    // skipped.
    const reason = isFollowed ? undefined : rigParentRefusal(layer.id, parent.id)
    if (reason) refuseRig(reason)
  }
  if (!ik) return
  const target = findClip(ik.targetItemId)
  const parents = parentsAbove(layer)
  // Bones are counted upward from the nearest parent: with arm and group above hand, 2 bones make
  // group the root, and 3 find nothing and are refused.
  const root = parents[ik.bones - 1]
  if (!root) {
    const { length } = parents
    refuseInvalid(
      `${itemId} has ${counted(length, 'parent')} above it, so IK can turn at most ${counted(length, 'bone')}. Parent its bones with set_parent first.`,
    )
  }
  const reason = rigIkRefusal(root.id, layer.id, target.id)
  if (reason) refuseRig(reason)
}

/** The list replaces the layer's extra parents. */
function followLayers(
  itemId: string,
  follow: NonNullable<SetRig['follow']>,
  pose: Pick<Parameters<typeof addRigParent>[0], 'frame' | 'canvas'>,
): void {
  // Keyed by the found clip's id, so if a clip is listed twice the last weight wins.
  const weights = new Map(follow.map((entry) => [findClip(entry.itemId).id, entry.weight]))
  const present = editableClip(itemId).rig?.parents ?? []
  for (const { id, binding } of present) {
    if (!weights.has(binding.parentItemId)) removeRigParent(itemId, id)
  }
  for (const [parentItemId, weight] of weights) {
    // The list read before the removals still serves, since only parents missing from the request
    // were removed. A known parent keeps its binding and changes weight; only a new one is bound
    // at the given pose.
    const known = present.find(({ binding }) => binding.parentItemId === parentItemId)
    const result = known
      ? setRigParentWeight(itemId, known.id, weight)
      : addRigParent({ itemId, parentItemId, weight, ...pose })
    if (!result.ok) refuseRig(result.reason)
  }
}

/** Nearest first. */
function parentsAbove(layer: TimelineItem): TimelineItem[] {
  const { itemById } = ItemsStore.getState()
  const parents: TimelineItem[] = []
  let parent = itemById.get(layer.transformParent?.parentItemId ?? '')
  // The walk stops at a missing parent, and also at the layer itself or a parent already seen, so
  // a loop cannot keep it running.
  while (parent && parent !== layer && !parents.includes(parent)) {
    parents.push(parent)
    parent = itemById.get(parent.transformParent?.parentItemId ?? '')
  }
  return parents
}

/** Of the chains that end at the layer or begin with it. */
function chainRootsOf(itemId: string): TimelineItem[] {
  // A chain on group with hand as its tip is found from either of those two, but not from arm
  // between them.
  return ItemsStore.getState().items.filter(
    ({ id, rig }) => rig?.ik && (id === itemId || rig.ik.tipItemId === itemId),
  )
}

function refuseRig(reason: RigRefusal): never {
  return refuseInvalid(REFUSALS[reason])
}
