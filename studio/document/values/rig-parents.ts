import { isRecord } from '@quobrix/agent-core/plain-data'
import type { ItemTransform, RigParent, TransformParent } from '../records'
import { type Reader, readText, recordOf } from './field-readers'
import { isNumber, numberOr } from './stored-fields'

/** Numbers and switches; the same record when nothing else is in it. */
export const readTransform: Reader<ItemTransform> = (value) => {
  if (!isRecord(value)) return undefined
  const isUsable = (field: unknown) => isNumber(field) || typeof field === 'boolean'
  if (Object.values(value).every(isUsable)) return value as unknown as ItemTransform
  const usable = Object.entries(value).filter(([, field]) => isUsable(field))
  return Object.fromEntries(usable) as unknown as ItemTransform
}

/** A transform that places a box. */
const readPose: Reader<ItemTransform> = (value) => {
  const pose = readTransform(value)
  const places = pose && [pose.x, pose.y, pose.width, pose.height, pose.rotation, pose.opacity]
  return places?.every(isNumber) ? pose : undefined
}

/** The bond is lost without the child's two poses. With an empty parent's id they keep a freed layer in its place. */
export const readTransformParent = recordOf<TransformParent>(
  {
    parentItemId: (value) => (typeof value === 'string' ? value : undefined),
    childLocalReference: readPose,
    childWorldReference: readPose,
    parentReference: readPose,
    parentReference3D: (value) =>
      Array.isArray(value) && value.length === 16 && value.every(isNumber) ? value : undefined,
  },
  ['parentItemId', 'childLocalReference', 'childWorldReference'],
)

/** A weighted parent as a load leaves it; null without a layer to follow and the poses of its binding. */
export function normalizeRigParentEntry(value: unknown): RigParent | null {
  const id = isRecord(value) && readText(value.id)
  const binding = isRecord(value) ? readTransformParent(value.binding) : undefined
  return id && binding?.parentItemId ? { id, weight: numberOr(value.weight, 1, [0, 1]), binding } : null
}
