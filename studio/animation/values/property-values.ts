/*
 * Works out what a property of an item is worth at one frame. The value starts from the item's own
 * field or its keys, then passes through link, behaviours and expression, each step taking what
 * the one before gave. Steps may read other properties, items and frames through the same entry
 * point, so the session they share holds caches, and marks for the steps under way that cut loops.
 * Values being dragged come before all of this. For many items at once there is a shorter way,
 * which reads the fields of those at rest directly.
 */
import { isTransformProperty } from '@quobrix/agent-core/catalogue/properties'
import type {
  DiscreteValue,
  ItemKeyframes,
  ItemTransform,
  TimelineItem,
  VectorProperty,
} from '@/document/records'
import { propertyAccess } from '../properties/property-access'
import { isVectorProperty, VECTOR_COMPONENTS, vectorPropertyOf } from '../properties/vector-components'
import type { DrivenValue, EvaluationSession, ExpressionResult, SessionContext } from '../records'
import { isDrivenValue, isSameShape } from './axes'
import { type BehaviourContext, moveByBehaviours, orientationOnPath } from './behaviour-motion'
import { fittedTransform } from './fitted-transform'
import {
  areColorKeys,
  discreteValueAt,
  evaluateLane,
  interpolateColorKeyframes,
  interpolateLane,
} from './interpolation'
import { type LaneIndex, laneIndexOf } from './lane-index'
import { isSettled } from './session-caches'

const EXPRESSION_CYCLE = 'This expression depends on its own value'
const WRONG_VALUE_TYPE = 'Expression result has the wrong value type'

/** The context at another frame of its timeline; what is being dragged counts for its own frame alone. */
export function atFrame(context: SessionContext, globalFrame: number): SessionContext {
  // The same frame gives back the same object, drag included. Any other frame gets a copy that
  // still shares the session, which is why cache keys must name the frame.
  if (globalFrame === context.globalFrame) return context
  return { ...context, globalFrame, getPreviewTransform: undefined, getPreview3D: undefined }
}

/** Any property of any item with all that drives it, at the context's frame; undefined where there is none. */
export function propertyValueAt(
  itemId: string,
  property: string,
  context: SessionContext,
): DrivenValue | DiscreteValue | undefined {
  const item = context.getItem(itemId)
  if (!item) return undefined
  // Vectors skip the drag check below, since their components come back through this function one
  // at a time and meet it there.
  if (isVectorProperty(property)) return vectorValueAt(item, property, context)
  // A dragged value wins over keys and drivers alike. The test is against undefined, so a drag to
  // 0 holds.
  const previewed = previewValue(item.id, property, context)
  if (previewed !== undefined) return previewed

  const keyframes = context.getKeyframes(item.id)
  const index = keyframes && laneIndexOf(keyframes)
  // When the whole vector has drivers, a component is cut from the driven vector instead of its
  // own keys. Drivers of the component itself then run on top of that.
  const vector = vectorPropertyOf(property)
  const start =
    vector && index?.driven.has(vector)
      ? componentOf(item, property, drivenVector(item, vector, index, context), context)
      : keyedValueAt(item, property, index, context)
  // Only numbers go on to the drivers here; a switched value or a colour text is returned as the
  // keys left it.
  if (!index?.driven.has(property) || typeof start !== 'number') return start
  return driveValue(item.id, property, start, context)
}

/** An item at a moment, with what counts for all of its properties. */
export interface StandingItem {
  id: string
  /** Missing where more than its own fields may count: keys, drivers, or that it is gone. */
  atRest?: TimelineItem
  /** Being dragged right now. */
  preview: Partial<ItemTransform> | undefined
}

/**
 * One 3D preview hook takes every item off the short way, because it may change any of them. A
 * plain drag does not, as its values are kept beside the item. Take the list anew for each
 * context, since it holds the state of one moment.
 */
export function itemsStandingAt(itemIds: readonly string[], context: SessionContext): StandingItem[] {
  return itemIds.map((id) => ({
    id,
    atRest: context.getKeyframes(id) || context.getPreview3D ? undefined : context.getItem(id),
    preview: context.getPreviewTransform?.(id),
  }))
}

/** What the items have, each value once. Of those at rest it reads thousands in a millisecond. */
export function distinctValuesAt(
  items: readonly StandingItem[],
  property: string,
  context: SessionContext,
): readonly (DrivenValue | DiscreteValue | undefined)[] {
  // Null for vectors, which sends them through the full evaluation for each item.
  const access = isVectorProperty(property) ? null : propertyAccess(property)
  // The cast to 'x' only satisfies the types; the name may be that of any transform property.
  const placed = isTransformProperty(property) ? (property as 'x') : null
  const values = new Set<DrivenValue | DiscreteValue | undefined>()
  let last: DrivenValue | DiscreteValue | undefined
  for (const { id, atRest, preview } of items) {
    const value =
      atRest && access
        ? ((placed && preview?.[placed]) ?? access.read(atRest, context.canvas))
        : propertyValueAt(id, property, context)
    // Runs of equal values skip the Set. The size check is there for a leading undefined, which
    // equals the initial `last` and would otherwise be lost. Vectors are compared by reference, so
    // equal ones stay separate.
    if (value !== last || values.size === 0) values.add(value)
    last = value
  }
  return [...values]
}

/** The value so far through the property's link, its behaviours and its expression. */
export function driveValue<Value extends DrivenValue>(
  itemId: string,
  property: string,
  value: Value,
  context: SessionContext,
): Value {
  // The order matters: behaviours move the linked value, and the expression sees the moved one. If
  // the expression fails, its error is dropped here and the moved value stands.
  const linked = resolveLinkedProperty(itemId, property, value, context)
  const moved = applyBehaviours(itemId, property, linked, context)
  return applyExpression(itemId, property, moved, context).value as Value
}

/** The value of the linked property, as it was `timeOffsetFrames` ago. */
function resolveLinkedProperty<Value extends DrivenValue>(
  itemId: string,
  property: string,
  value: Value,
  context: SessionContext,
): Value {
  const keyframes = context.getKeyframes(itemId)
  const link = keyframes && laneIndexOf(keyframes).links.get(property)
  // A link whose source item is gone leaves the value as it was.
  if (!link || !context.getItem(link.sourceItemId)) return value
  const { session, globalFrame } = context
  const cache = (typeof value === 'number' ? session.cache : session.vectorCache) as Map<string, Value>
  // The mark for loops leaves out the frame on purpose. A property linked to itself with an offset
  // would otherwise ask for a new frame at each visit and never meet its own mark.
  const key = `${itemId}:${property}`
  const frameKey = `${key}@${globalFrame}`
  const known = cache.get(frameKey)
  if (known !== undefined) return known
  if (endsLoop(session, key)) return value
  return keepUnlessLooped(session, key, cache, frameKey, () => {
    // A positive offset lags: at frame 100 with an offset of 10 the source is read at frame 90,
    // without any drag.
    const moved = atFrame(context, globalFrame - link.timeOffsetFrames)
    const source = propertyValueAt(link.sourceItemId, link.sourceProperty, moved)
    // A source of another kind, such as a vector for a number, is ignored in favour of the
    // property's own value.
    return isDrivenValue(source) && isSameShape(source, value) ? (source as Value) : value
  })
}

function applyBehaviours<Value extends DrivenValue>(
  itemId: string,
  property: string,
  value: Value,
  context: SessionContext,
): Value {
  const item = context.getItem(itemId)
  const itemKeyframes = context.getKeyframes(itemId)
  if (!item || !itemKeyframes) return value
  const index = laneIndexOf(itemKeyframes)
  const behaviours = index.behaviours.get(property) ?? []
  // Rotation has work to do even without behaviours of its own, since those of the position may
  // turn the layer along its path.
  const turnsOnPath = property === 'rotation' && index.behaviours.has('position')
  if (behaviours.length === 0 && !turnsOnPath) return value
  const { session } = context
  const cache = session.behaviourCache as Map<string, Value>
  const cacheKey = stepKey(itemId, property, value, context)
  const known = cache.get(cacheKey)
  if (known !== undefined) return known
  // The prefix keeps this mark apart from those of the link and the expression of the same
  // property, which lie in the same set.
  const key = `behaviour:${itemId}:${property}`
  if (endsLoop(session, key)) return value
  return keepUnlessLooped(session, key, cache, cacheKey, () => {
    const reader = behaviourContext(item, itemKeyframes, property, value, context)
    // The path's orientation, where there is one, replaces the rotation so far, and the rotation's
    // own behaviours start from it.
    const start = (turnsOnPath ? orientationOnPath(reader) : null) ?? value
    return moveByBehaviours(behaviours, start, reader) as Value
  })
}

function applyExpression(
  itemId: string,
  property: string,
  value: DrivenValue,
  context: SessionContext,
): ExpressionResult {
  const keyframes = context.getKeyframes(itemId)
  const expression = keyframes && laneIndexOf(keyframes).expressions.get(property)
  if (!expression) return { value }
  const { session } = context
  const cacheKey = stepKey(itemId, property, value, context)
  const known = session.expressionCache.get(cacheKey)
  if (known !== undefined) return { value: known }
  // Failures are remembered apart from values, so a broken expression is not run again for the
  // same frame and starting value.
  const failed = session.expressionErrors.get(cacheKey)
  if (failed !== undefined) return { value, error: failed }
  const key = `expression:${itemId}:${property}`
  // The inner visit answers with the value it was given, so the expression already running can
  // still finish.
  if (endsLoop(session, key)) return { value, error: EXPRESSION_CYCLE }

  // Taken before the run, so that isSettled can tell afterwards whether loops were cut meanwhile.
  const loops = session.loops.cut
  session.active.add(key)
  let result: ExpressionResult
  try {
    result = session.runExpression({
      itemId,
      property,
      source: expression.source,
      preValue: value,
      context,
    })
  } finally {
    // The mark must go even when the run throws, or later reads in this session would be taken for
    // a loop.
    session.active.delete(key)
  }
  // An expression may not change the kind of value: a number has to stay a number and a vector a
  // vector.
  if (!result.error && !(isDrivenValue(result.value) && isSameShape(result.value, value))) {
    result = { value, error: WRONG_VALUE_TYPE }
  }
  const { error } = result
  if (isSettled(session, loops)) {
    if (error) session.expressionErrors.set(cacheKey, error)
    else session.expressionCache.set(cacheKey, result.value)
  }
  // On an error the value from before the expression is returned, whatever the run produced.
  return error ? { value, error } : { value: result.value }
}

/** The value of keys and link alone: where behaviours start, at any frame. */
function valueBeforeBehaviours(
  item: TimelineItem,
  property: string,
  context: SessionContext,
): DrivenValue | undefined {
  const keyframes = context.getKeyframes(item.id)
  const index = keyframes && laneIndexOf(keyframes)
  const keyed = isVectorProperty(property)
    ? keyedVector(item, property, index, context)
    : keyedValueAt(item, property, index, context)
  // Switched values have no behaviours to start, so they end here as undefined.
  if (!isDrivenValue(keyed)) return undefined
  return index?.links.has(property) ? resolveLinkedProperty(item.id, property, keyed, context) : keyed
}

/** The value that an expression of the property starts from, at any frame. */
export function valueBeforeExpression(
  item: TimelineItem,
  property: string,
  context: SessionContext,
): DrivenValue | undefined {
  const start = valueBeforeBehaviours(item, property, context)
  return start === undefined ? undefined : applyBehaviours(item.id, property, start, context)
}

/** Names one step of a property's way to its value. */
function stepKey(
  itemId: string,
  property: string,
  value: DrivenValue,
  { globalFrame }: SessionContext,
): string {
  // The starting value is part of the name because one step can be asked for from different starts
  // at the same frame. Item `a` with x at 10 in frame 25 gives `a:x@25=10`.
  const start = typeof value === 'number' ? value : `${value.x},${value.y}`
  return `${itemId}:${property}@${globalFrame}=${start}`
}

function behaviourContext(
  item: TimelineItem,
  itemKeyframes: ItemKeyframes,
  property: string,
  value: DrivenValue,
  context: SessionContext,
): BehaviourContext {
  return {
    item,
    itemKeyframes,
    globalFrame: context.globalFrame,
    fps: Math.max(1, context.canvas.fps),
    getItem: context.getItem,
    // Reads with all drivers applied, at the current frame unless another is given.
    resolveProperty: (itemId, key, frame = context.globalFrame) =>
      propertyValueAt(itemId, key, atFrame(context, frame)),
    // Stops short of this property's behaviours, so that one of them can sample its own start at
    // other frames without calling itself.
    preBehaviourValueAt: (frame) => valueBeforeBehaviours(item, property, atFrame(context, frame)) ?? value,
    session: context.session,
    springs: context.springs ?? context.session.springs,
  }
}

/**
 * Each component goes the full way, with drag and drivers. Scale is told in percent of the fitted
 * size: a width of 200 where the fit is 400 gives 50.
 */
function vectorValueAt(item: TimelineItem, property: VectorProperty, context: SessionContext) {
  const fit = fittedTransform(item, context.canvas)
  const [first, second] = VECTOR_COMPONENTS[property]
  const x = Number(propertyValueAt(item.id, first, context))
  const y = Number(propertyValueAt(item.id, second, context))
  return property === 'scale' ? { x: percentOf(x, fit.width), y: percentOf(y, fit.height) } : { x, y }
}

function drivenVector(
  item: TimelineItem,
  property: VectorProperty,
  index: LaneIndex,
  context: SessionContext,
) {
  return driveValue(item.id, property, keyedVector(item, property, index, context), context)
}

/**
 * Must read the keys alone. Going through the full evaluation would lead back to the driven vector
 * that this pair is the start of.
 */
function keyedVector(
  item: TimelineItem,
  property: VectorProperty,
  index: LaneIndex | undefined,
  context: SessionContext,
) {
  const fit = fittedTransform(item, context.canvas)
  const [first, second] = VECTOR_COMPONENTS[property]
  const x = Number(keyedValueAt(item, first, index, context))
  const y = Number(keyedValueAt(item, second, index, context))
  return property === 'scale' ? { x: percentOf(x, fit.width), y: percentOf(y, fit.height) } : { x, y }
}

function componentOf(
  item: TimelineItem,
  component: string,
  { x, y }: { x: number; y: number },
  context: SessionContext,
): number {
  const fit = fittedTransform(item, context.canvas)
  // Undoes the percentage of a scale: 50 of a fitted width of 400 is 200 again.
  if (component === 'width') return (fit.width * x) / 100
  if (component === 'height') return (fit.height * y) / 100
  return component === 'x' || component === 'anchorX' ? x : y
}

/** Base and keys alone. */
function keyedValueAt(
  item: TimelineItem,
  property: string,
  index: LaneIndex | undefined,
  context: SessionContext,
): DrivenValue | DiscreteValue | undefined {
  // A function, so the field is read only on the branches that need it.
  const base = () => propertyAccess(property)?.read(item, context.canvas)
  if (!index) return base()
  // Keys count from the item's start: for an item from 30, frame 55 of the timeline is its frame
  // 25.
  const frame = context.globalFrame - item.from
  const { fps } = context.canvas
  // A lane of the property itself comes first, then switched keys, then the lane of the vector it
  // belongs to.
  const lane = index.lanes.get(property)
  if (lane) {
    return areColorKeys(lane.keyframes)
      ? interpolateColorKeyframes(lane.keyframes, frame, String(base() ?? ''), lane.colorInterpolation)
      : evaluateLane(lane.keyframes, frame, 0, fps)
  }
  const switched = index.discrete.get(property)
  if (switched) return discreteValueAt(switched.keyframes, frame, base() as DiscreteValue)
  // Keys of a place may carry its depth.
  const vector = property === 'z' ? 'position' : vectorPropertyOf(property)
  const vectorLane = vector && index.vectors.get(vector)
  if (!vectorLane) return base()
  const point = interpolateLane(vector, vectorLane.keyframes, frame, { x: 0, y: 0 }, fps)
  // Position keys without a depth leave z to the item's own field.
  if (property === 'z') return point.z ?? base()
  return componentOf(item, property, point, context)
}

/** A number that is being dragged right now. */
function previewValue(itemId: string, property: string, context: SessionContext): number | undefined {
  if (!context.getPreviewTransform && !context.getPreview3D) return undefined
  if (!isTransformProperty(property)) return undefined
  const field = property as 'x'
  // The plain drag is asked before the 3D one, field by field, so each can supply what the other
  // lacks.
  return context.getPreviewTransform?.(itemId)?.[field] ?? context.getPreview3D?.(itemId)?.[field]
}

function percentOf(value: number, full: number): number {
  // A fitted size of 0 counts as full scale, which avoids dividing by it.
  return full === 0 ? 100 : (value / full) * 100
}

/** True on the second visit, which answers with the value so far. */
function endsLoop(session: EvaluationSession, key: string): boolean {
  if (!session.active.has(key)) return false
  // The count tells the steps still under way that something beneath them was answered early, so
  // their results may not be fit to keep.
  session.loops.cut++
  return true
}

/** Works with the key marked as under way. */
function keepUnlessLooped<Value>(
  session: EvaluationSession,
  key: string,
  cache: Map<string, Value>,
  cacheKey: string,
  work: () => Value,
): Value {
  const loops = session.loops.cut
  session.active.add(key)
  try {
    const value = work()
    // A value reached while a loop was cut can depend on where the reading began, so it is
    // returned but kept only if isSettled agrees.
    if (isSettled(session, loops)) cache.set(cacheKey, value)
    return value
  } finally {
    session.active.delete(key)
  }
}
