import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import type { Rig, TimelineItem, TransformParent } from '@/document/records'

/** Answers the layer that takes over from the one with this id, or the id itself. */
type Successor = (id: string, layer: TimelineItem) => string

/** Points transform parents and rigs at the layers that take over from others, without a change of pose. */
export function rebindLayers(successor: Successor): void {
  const { items, _updateItems } = ItemsStore.getState()
  const patches = items.flatMap((layer) => {
    if (!layer.transformParent && !layer.rig) return []
    const follow = (id: string) => successor(id, layer)
    const patch: ItemPatch = {
      ...(layer.transformParent && { transformParent: rebindParent(layer.transformParent, follow) }),
      ...(layer.rig && { rig: rebindRig(layer.rig, follow) }),
    }
    return [[layer.id, patch] as const]
  })
  _updateItems(patches)
}

function rebindParent(binding: TransformParent, follow: (id: string) => string): TransformParent {
  const parentItemId = follow(binding.parentItemId)
  return parentItemId === binding.parentItemId ? binding : { ...binding, parentItemId }
}

function rebindRig(rig: Rig, follow: (id: string) => string): Rig {
  const parents = rig.parents?.map((parent) => {
    const binding = rebindParent(parent.binding, follow)
    return binding === parent.binding ? parent : { ...parent, binding }
  })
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
