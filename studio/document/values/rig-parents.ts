import type { ItemTransform, RigParent, TransformParent } from '../records'
import { isNumber, isRecord, numberOr } from './stored-fields'

/** A weighted parent as a load leaves it; null without a layer to follow and the poses of its binding. */
export function normalizeRigParentEntry(value: unknown): RigParent | null {
  if (!isRecord(value) || typeof value.id !== 'string' || !value.id || !isRecord(value.binding)) return null
  const { parentItemId, childLocalReference, childWorldReference, parentReference } = value.binding
  if (typeof parentItemId !== 'string' || !parentItemId) return null
  if (!isPose(childLocalReference) || !isPose(childWorldReference)) return null
  const binding = {
    parentItemId,
    childLocalReference,
    childWorldReference,
    ...(isPose(parentReference) && { parentReference }),
  } as TransformParent
  return { id: value.id, weight: numberOr(value.weight, 1, [0, 1]), binding }
}

function isPose(value: unknown): value is ItemTransform {
  return (
    isRecord(value) &&
    [value.x, value.y, value.width, value.height, value.rotation, value.opacity].every(isNumber)
  )
}
