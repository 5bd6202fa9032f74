/*
 * Decides whether an expression may be stored on a property, and gives a coded reason when it may
 * not. The source is parsed, its free names are compared with the known vocabulary, its references
 * are looked up, and last the channel graph is searched for a loop; the first problem ends the
 * check. Lookups for which the caller gave no data are passed over, so a check with little context
 * can accept more than a full one.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { full } from 'acorn-walk'
import { newReason, reasonOf } from '@/base/text-error'
import type { CompositionIndex } from '@/document/compositions/composition-rules'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import {
  channelGraphOf,
  compositionNamed,
  cycleThrough,
  type Driver,
  type DriverScope,
  driversOf,
  expressionSources,
} from './driver-graph'
import { type ExpressionDependency, layerIndexOf, scanExpressionDependencies } from './expression-references'
import { expressionBody, parseExpression } from './expression-source'
import { EXPRESSION_NAMES, SCRIPT_NAMES } from './expression-vocabulary'

export interface ExpressionCheck {
  itemId: string
  property: string
  source: string
  keyframes?: readonly ItemKeyframes[]
  /** All exist when left out. */
  exists?(itemId: string): boolean
  /** In evaluation order; names and numbers of layers are not looked up without them. */
  layers?: readonly TimelineItem[]
  compositions?: CompositionIndex
  /** Allowed besides those of the language. */
  names?: readonly string[]
}

export interface ExpressionProblem extends Reason {
  code: 'invalid' | 'missing_reference' | 'dependency_cycle'
  /** The layers of the loop, from first to last. */
  cycle?: string[]
  /**
   * For a layer sought with layer() this is the name or number from the source as text, not an id.
   */
  missingItemId?: string
}

/** What keeps an expression from being stored: no script, unknown names, layers that are not there, a loop. */
export function checkExpression(check: ExpressionCheck): ExpressionProblem | null {
  const { itemId, property, source, keyframes = [], layers = [], compositions, names = [] } = check
  try {
    expressionBody(source)
  } catch (error) {
    return { code: 'invalid', ...newReason('errors.expressionInvalid', { reason: (error as Error).message }) }
  }
  // Stands after the try because it parses the source again: a syntax error here would be thrown,
  // not returned.
  const unknown = unknownName(source, new Set(names))
  if (unknown) return { code: 'invalid', ...newReason('errors.expressionName', { name: unknown }) }

  for (const dependency of scanExpressionDependencies(source)) {
    const problem = missingReference(dependency, check)
    if (problem) return problem
  }
  const cycle = findExpressionCycle(itemId, property, source, keyframes, layers, compositions)
  if (!cycle) return null
  const reason = newReason('errors.expressionLoop', { layers: describeCycle(cycle, layers) })
  return { code: 'dependency_cycle', ...reason, cycle }
}

/** The layers through which the expression would come back to its own property. */
export function findExpressionCycle(
  itemId: string,
  property: string,
  source: string,
  keyframes: readonly ItemKeyframes[],
  items: readonly TimelineItem[],
  compositions?: CompositionIndex,
): string[] | null {
  const scope: DriverScope = { layers: items, compositions }
  const sources = expressionSources(source, scope)
  // Without sources no edge leads from the property to another, so no loop can pass through it.
  if (sources.length === 0) return null
  const isReplaced = (driver: Driver) =>
    driver.kind === 'expression' && driver.itemId === itemId && driver.property === property
  // The stored expression on this property is left out, or a loop through the source about to be
  // replaced would count against the new one.
  const others = keyframes
    .flatMap((container) => driversOf(container, scope))
    .filter((driver) => !isReplaced(driver))
  const own: Driver = { itemId, property, kind: 'expression', sources, isPairwise: false }
  return cycleThrough(channelGraphOf([...others, own]), { itemId, property })
}

/**
 * An empty label falls back to the id, as an item that is not in the list does.
 */
export function describeCycle(cycle: readonly string[], items: readonly TimelineItem[]): string {
  return cycle.map((id) => items.find((item) => item.id === id)?.label || id).join(' → ')
}

/**
 * Compares the names that are read with those bound anywhere in the source. Blocks are not told
 * apart, so a name bound in one counts as known in another. One unknown name is returned at a
 * time.
 */
function unknownName(source: string, allowed: ReadonlySet<string>): string | undefined {
  const used = new Set<string>()
  const own = new Set<string>()
  full(parseExpression(source), (node, _state, type) => {
    // The walker reports a name that is read as Identifier, but one that is declared or assigned
    // as a pattern: in `total = n`, total goes to `own` and n to `used`.
    if (node.type === 'Identifier') (type === 'Identifier' ? used : own).add(node.name)
  })
  return [...used].find(
    (name) => !own.has(name) && !EXPRESSION_NAMES.has(name) && !SCRIPT_NAMES.has(name) && !allowed.has(name),
  )
}

function missingReference(
  dependency: ExpressionDependency,
  { exists, layers, compositions }: ExpressionCheck,
): ExpressionProblem | null {
  const missing = (reason: Reason, missingItemId?: string): ExpressionProblem => ({
    code: 'missing_reference',
    ...reason,
    ...(missingItemId !== undefined && { missingItemId }),
  })
  if (dependency.kind === 'item') {
    const { itemId } = dependency
    return exists && !exists(itemId)
      ? missing(reasonOf(`There is no layer with the id “${itemId}”.`, 'errors.expressionGone'), itemId)
      : null
  }
  const { comp } = dependency
  const named = comp === undefined ? undefined : compositionNamed(compositions, comp)
  if (comp !== undefined && compositions && !named)
    return missing(newReason('errors.expressionComposition', { name: String(comp) }))
  if (dependency.kind === 'comp') return null
  // A layer of a named composition is sought in that composition, not among the layers around the
  // expression. Without an index `named` is undefined and the layer goes unchecked.
  const within = comp === undefined ? layers : named?.layers
  const { layer } = dependency
  if (!within || layerIndexOf(within, layer) >= 0) return null
  return missing(newReason('errors.expressionLayer', { name: String(layer) }), String(layer))
}
