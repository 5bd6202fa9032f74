/*
 * Judges an expression for a property and works out what the property is worth with or without it.
 * A draft is first checked against the document's keyframes, items, layers and compositions, and
 * is evaluated at the given frame if that finds no problem. The answer holds either an error text
 * or a value, and the other is null.
 */
import { checkExpression } from '@/animation/drivers/expression-checks'
import { evaluatePropertyExpression } from '@/animation/drivers/expressions'
import type { DrivenValue } from '@/animation/records'
import { valueBeforeExpression } from '@/animation/values/property-values'
import { errorText } from '@/base/text-error'
import { compositionIndex } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { layersInOrder } from '@/document/core/tracks'
import { openEvaluationSession, openExpressionContext } from '@/editing/keys/evaluation-context'

/** What a draft comes to at a frame of the timeline, or why it cannot stand there. */
export function checkPropertyExpression({
  itemId,
  property,
  source,
  frame,
}: {
  itemId: string
  property: string
  source: string
  frame: number
}): { error: string; value: null } | { error: null; value: DrivenValue } {
  const { items, itemById, tracks } = ItemsStore.getState()
  const problem = checkExpression({
    itemId,
    property,
    source,
    keyframes: KeyframesStore.getState().keyframes,
    exists: (id) => itemById.has(id),
    layers: layersInOrder(items, tracks),
    compositions: compositionIndex(),
  })
  // Returns before evaluation, so a source that fails the check is not run.
  if (problem) return { error: errorText(problem), value: null }
  const { value, error } = evaluatePropertyExpression(itemId, property, source, openExpressionContext(frame))
  return error ? { error, value: null } : { error: null, value }
}

/** What the property is worth without the expression. */
export function valueWithoutExpression(
  itemId: string,
  property: string,
  frame: number,
): DrivenValue | undefined {
  const item = ItemsStore.getState().itemById.get(itemId)
  // The session comes after the spread so that this newly opened one replaces any that the context
  // brings.
  const context = { ...openExpressionContext(frame), session: openEvaluationSession() }
  // An unknown item gives undefined rather than an error.
  return item && valueBeforeExpression(item, property, context)
}
