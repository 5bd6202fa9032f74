/*
 * Turns the expression calls of a plan into scene expressions, exchanging node ids for layer ids
 * both in the target and inside the source. A property of a node takes one expression: the first
 * call counts, and later ones become issues.
 */
import { rewriteExpressionReferences } from '@/animation/drivers/expressions'
import type { SceneExpression } from '@/executor/records'
import type { PlanIssue } from '../records'
import type { ScenePlan } from './plan-schema'

/** The expressions of a scene, with its nodes under the ids of their layers. */
export function collectScriptExpressions(
  { animations }: Pick<ScenePlan, 'animations'>,
  itemIds: Readonly<Record<string, string>>,
): { expressions: SceneExpression[]; issues: PlanIssue[] } {
  const expressions: SceneExpression[] = []
  const issues: PlanIssue[] = []
  const driven = new Set<string>()
  for (const [at, call] of animations.entries()) {
    if (call.recipe !== 'expression') continue
    const { node, property, source, enabled = true } = call
    const pointer = `/animations/${at}`
    // An own-key test, so that a node called `constructor` doesn't find an inherited member.
    const itemId = Object.hasOwn(itemIds, node) ? itemIds[node] : undefined
    if (driven.has(`${node} ${property}`)) {
      const message = `“${node}” has two expressions on ${property}; a property takes one.`
      issues.push({ pointer, message })
    } else if (itemId === undefined) {
      const message = `“${node}” draws no layer for an expression to drive.`
      issues.push({ pointer: `${pointer}/node`, message })
    } else {
      // An id that is no key of `itemIds` stays in the source as written.
      const mapId = (id: string) => (Object.hasOwn(itemIds, id) ? itemIds[id]! : id)
      expressions.push({ itemId, property, source: rewriteExpressionReferences(source, mapId), enabled })
    }
    // Noted even when the call was refused, so a repeat on a node without a layer is told as a
    // second expression.
    driven.add(`${node} ${property}`)
  }
  return { expressions, issues }
}
