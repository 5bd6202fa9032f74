/*
 * Decides whether an edit changes an item's own value or a key of it, and commits the result as
 * one undoable step. The planning functions only read: they turn a timeline frame into a clip
 * frame and answer an operation, or nothing where the item itself should change. The commit
 * functions take such operations along with transforms or mask points and write them all inside
 * one history command. A property takes a key when it already has some or is armed in the store
 * here, and new keys are kept out of transition regions.
 */
import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import { fittedTransform } from '@/animation/values/fitted-transform'
import { propertyKeysOf } from '@/animation/values/interpolation'
import type { Point } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { runHistoryCommand } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isOutsideTransitionRegion } from '@/document/core/transition-repair'
import type {
  ItemKeyframes,
  ItemTransform,
  PathVertex,
  TimelineItem,
  VectorProperty,
} from '@/document/records'
import type { AutoKeyframeOperation } from '../records'
import { editableItem } from './editable-item'
import { openTimelineCanvas } from './evaluation-context'

const log = createLogger('Timeline')

/** Properties that take a key from an edit although they have none yet. */
export const AutoKeyingStore = createStore<{
  /**
   * Entries have the form that `armedKey` builds, such as `A:opacity`.
   */
  armed: ReadonlySet<string>
  setArmed(properties: readonly { itemId: string; property: string }[], on: boolean): void
}>((set, get) => ({
  armed: new Set(),
  setArmed(properties, on) {
    // The change is made on a copy, so a set that was read from the store earlier stays as it was.
    const armed = new Set(get().armed)
    for (const { itemId, property } of properties) {
      if (on) armed.add(armedKey(itemId, property))
      else armed.delete(armedKey(itemId, property))
    }
    set({ armed })
  },
}))

type TransformOperation = 'move' | 'resize' | 'rotate' | 'opacity' | 'corner_radius' | 'transform'

interface TransformCommit {
  itemUpdates?: ReadonlyMap<string, ItemPatch>
  autoKeyframeOperations?: readonly AutoKeyframeOperation[]
  /** What the step is called. */
  operation?: string
}

/**
 * Commits a drag on the canvas: transforms, what goes with them, and keys. The step counts the layers with a transform,
 * which is empty where keys alone change.
 */
export function updateTransforms(
  transforms: ReadonlyMap<string, Partial<ItemTransform>>,
  { itemUpdates = new Map(), autoKeyframeOperations = [], operation }: TransformCommit = {},
): void {
  const moved = onlyEditable(transforms)
  // Layers with an empty patch are not rewritten, yet they stay in `moved` and so in the count of
  // the step.
  const rewritten = new Map(
    Array.from(moved)
      .filter(([, patch]) => Object.keys(patch).length > 0)
      .map(([id, patch]) => [id, completeTransform(id, patch)]),
  )
  const updated = onlyEditable(itemUpdates)
  // Operations are filtered by the same test as the two maps, so keys of a layer that cannot be
  // edited are dropped as well.
  const keyed = autoKeyframeOperations.filter(({ itemId }) => editableItem(itemId))
  // Returning before the history command keeps an edit without effect from leaving an empty step
  // to undo.
  if (moved.size === 0 && updated.size === 0 && keyed.length === 0) return
  // The fields of all layers are pooled: one layer that moves and another that is resized make the
  // step a `transform`.
  const fields = [...moved.values()].flatMap((patch) => Object.keys(patch))
  runHistoryCommand(
    'UPDATE_TRANSFORMS',
    () => {
      // Transforms and keys are written within the same command, so undo cannot part them.
      ItemsStore.getState()._updateItemsTransformMap(rewritten, updated)
      writeAutoKeyframes(keyed)
    },
    {
      count: moved.size,
      operation: operation ?? classifyTransformOperation(fields),
      itemUpdateCount: updated.size,
      autoKeyframeOperationCount: keyed.length,
    },
  )
}

export function commitMaskEdit(
  itemId: string,
  {
    transform = {},
    pathVertices,
    autoKeyframeOperations = [],
  }: {
    transform?: Partial<ItemTransform>
    pathVertices?: PathVertex[]
    autoKeyframeOperations?: readonly AutoKeyframeOperation[]
  },
  { operation }: { operation?: string } = {},
): void {
  const item = editableItem(itemId)
  // Only fields that differ from the stored transform count as changed. On an item without a
  // transform, every field with a value does.
  const properties = (Object.keys(transform) as (keyof ItemTransform)[]).filter(
    (field) => transform[field] !== item?.transform?.[field],
  )
  // Given path vertices or key operations count as a change without being compared to what is
  // stored.
  const changesNothing = !pathVertices && properties.length === 0 && autoKeyframeOperations.length === 0
  if (!item || changesNothing) return
  runHistoryCommand(
    'COMMIT_MASK_EDIT',
    () => {
      const { _updateItem, _updateItemTransform } = ItemsStore.getState()
      if (pathVertices) _updateItem(itemId, { pathVertices })
      // The differing fields decide whether to write; the whole patch is what gets written, filled
      // up from the fitted position where the item had no transform.
      if (properties.length > 0) _updateItemTransform(itemId, completeTransform(itemId, transform))
      writeAutoKeyframes(autoKeyframeOperations)
    },
    {
      id: itemId,
      operation: operation ?? (pathVertices ? 'transform' : classifyTransformOperation(properties)),
      hasPathVertices: pathVertices !== undefined,
      properties,
      autoKeyframeOperationCount: autoKeyframeOperations.length,
    },
  )
}

/**
 * Names the step after the narrowest group that holds every changed field: `x` alone is a `move`,
 * `x` with `width` a `transform`.
 */
export function classifyTransformOperation(fields: readonly string[]): TransformOperation {
  // `every` is true for an empty list, so the length is tested too; no fields at all come out as
  // `transform`.
  const isOnly = (...names: string[]) => fields.length > 0 && fields.every((field) => names.includes(field))
  if (isOnly('x', 'y')) return 'move'
  if (isOnly('width', 'height')) return 'resize'
  if (isOnly('rotation')) return 'rotate'
  if (isOnly('opacity')) return 'opacity'
  return isOnly('cornerRadius') ? 'corner_radius' : 'transform'
}

type ScalarKeyPlan =
  | { handled: false }
  | { handled: true; action: 'add' }
  | { handled: true; action: 'update'; existingKeyframeId: string }

/** How an edit at a frame of the clip becomes a key; not handled, it changes the item's own value. */
export function planScalarAutoKeyframe(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  property: string,
  frame: number,
): ScalarKeyPlan {
  // The frame counts from the start of the clip here, not from the start of the timeline.
  if (!holdsFrame(item, frame)) return { handled: false }
  const keys = propertyKeysOf(keyframes, property)
  const existing = keys.find((key) => key.frame === frame)
  // An existing key is answered before the transition test, so a key inside a transition region
  // can still change its value. Only new keys are refused there.
  if (existing) return { handled: true, action: 'update', existingKeyframeId: existing.id }
  const takesKey = keys.length > 0 || isAutoKeyed(item.id, property)
  return takesKey && isOutsideTransitionRegion(item.id, frame)
    ? { handled: true, action: 'add' }
    : { handled: false }
}

/** The key to add or change for a new value; undefined where none is due. */
export function autoKeyframeOperation(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  property: string,
  value: number,
  timelineFrame: number,
): AutoKeyframeOperation | undefined {
  // A clip that begins at 100 and is edited at 110 gets its key at 10.
  const frame = timelineFrame - item.from
  const plan = planScalarAutoKeyframe(item, keyframes, property, frame)
  if (!plan.handled) return undefined
  const place = { itemId: item.id, property }
  // An update sends the value alone, which leaves the easing of the key as it was. A new key
  // starts out linear.
  return plan.action === 'update'
    ? { type: 'update', ...place, keyframeId: plan.existingKeyframeId, updates: { value } }
    : { type: 'add', ...place, frame, value, easing: 'linear' }
}

export function planVectorAutoKeyframe(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  property: VectorProperty,
  value: Point,
  timelineFrame: number,
): AutoKeyframeOperation | undefined {
  const frame = timelineFrame - item.from
  if (!holdsFrame(item, frame)) return undefined
  const keys = keyframes?.vectorProperties?.find((lane) => lane.property === property)?.keyframes ?? []
  const place = { itemId: item.id, property }
  // A roving key on this frame is passed over, so the edit plans a fixed key there instead of
  // changing the roving one.
  const existing = keys.find((key) => key.frame === frame && !key.roving)
  if (existing) {
    // The new value is laid over the old one, and other fields stored in the value survive.
    return {
      type: 'vector-update',
      ...place,
      keyframeId: existing.id,
      updates: { value: { ...existing.value, ...value } },
    }
  }
  // One armed component is enough to give the whole vector a key.
  const takesKey =
    keys.length > 0 || VECTOR_COMPONENTS[property].some((component) => isAutoKeyed(item.id, component))
  return takesKey && isOutsideTransitionRegion(item.id, frame)
    ? { type: 'vector-add', ...place, frame, value, easing: 'linear' }
    : undefined
}

/**
 * Writes operations in the order given. The transition test is repeated for additions because
 * operations come in from callers and need not stem from the planners above. Answers whether at
 * least one was passed on to the store.
 */
function writeAutoKeyframes(operations: readonly AutoKeyframeOperation[]): boolean {
  const keyframes = KeyframesStore.getState()
  let hasWritten = false
  for (const operation of operations) {
    const { type, itemId, property } = operation
    if (type === 'update') {
      keyframes._updateKeyframe(itemId, property, operation.keyframeId, operation.updates)
    } else if (type === 'vector-update') {
      keyframes._updateVectorKeyframe(itemId, operation.property, operation.keyframeId, operation.updates)
    } else if (!isOutsideTransitionRegion(itemId, operation.frame)) {
      const kind = type === 'vector-add' ? 'vector auto' : 'auto'
      log.warn(`Cannot add ${kind} keyframe in transition region`, {
        itemId,
        property,
        frame: operation.frame,
      })
      // Skips this operation alone; the rest of the list is still written.
      continue
    } else if (type === 'vector-add') {
      const { frame, value, easing } = operation
      keyframes._upsertVectorKeyframe(itemId, operation.property, { frame, value, easing })
    } else {
      const { frame, value, easing, easingConfig } = operation
      keyframes._addKeyframe(itemId, property, frame, value, easing, easingConfig)
    }
    hasWritten = true
  }
  return hasWritten
}

/**
 * Keeps the order of the entries and leaves the map of the caller untouched.
 */
function onlyEditable<Value>(changes: ReadonlyMap<string, Value>): Map<string, Value> {
  return new Map([...changes].filter(([itemId]) => editableItem(itemId)))
}

/** A layer that was fitted into the canvas until now goes on from there. */
function completeTransform(itemId: string, patch: Partial<ItemTransform>): Partial<ItemTransform> {
  const item = ItemsStore.getState().itemById.get(itemId)
  // An item with a transform of its own needs no filling up, so the patch goes through as it is.
  if (!item || item.transform) return patch
  const { x, y, width, height, rotation, opacity } = fittedTransform(item, openTimelineCanvas())
  // The patch comes last and wins over the fitted values: with x 5, the fitted size stays and x
  // becomes 5.
  return { x, y, width, height, rotation, opacity, ...patch }
}

function holdsFrame(item: TimelineItem, frame: number): boolean {
  // A clip of 60 frames holds 0 to 59; frame 60 belongs to whatever comes after it.
  return frame >= 0 && frame <= item.durationInFrames - 1
}

export function isAutoKeyed(itemId: string, property: string): boolean {
  const { armed } = AutoKeyingStore.getState()
  // The size test spares building a key string while nothing is armed.
  return armed.size > 0 && armed.has(armedKey(itemId, property))
}

/**
 * Arming and asking must both go through here, or an armed property would not be found again.
 */
function armedKey(itemId: string, property: string): string {
  return `${itemId}:${property}`
}
