import type { ExpressionResult, ExpressionRunContext } from '../records'

/** Expressions that wait for one another; the stack of a worker holds about forty. */
const MOST_NESTED = 16
const MOST_TURNS = 400
const TOO_DEEP = 'Too many expressions read one another here'

let nesting = 0
/** Where a row of expressions became too long. */
let postponed: ExpressionRunContext | null = null

/**
 * Runs an expression that may read properties with expressions of their own. Where such a row gets too long, as in a
 * trail of hundreds of layers, its far end is worked out first: the pass keeps the values, so the next try gets by.
 */
export function takeTurn(context: ExpressionRunContext, run: () => ExpressionResult): ExpressionResult {
  if (nesting > 0) return runNested(context, run)
  const waiting: ExpressionRunContext[] = []
  for (let turn = 0; turn < MOST_TURNS; turn++) {
    const next = waiting.at(-1)
    const result = settle(() => {
      if (!next) return runNested(context, run)
      next.resolveProperty(next.itemId!, next.property!)
      return null
    })
    if (postponed) {
      waiting.push(postponed)
      postponed = null
    } else if (result) return result
    else waiting.pop()
  }
  return { value: context.preValue, error: TOO_DEEP }
}

function runNested(context: ExpressionRunContext, run: () => ExpressionResult): ExpressionResult {
  if (nesting > MOST_NESTED) {
    postponed = context
    throw new Error(TOO_DEEP)
  }
  nesting++
  try {
    const result = run()
    // Whatever a script made of the failure below it counts for nothing.
    if (postponed) throw new Error(TOO_DEEP)
    return result
  } finally {
    nesting--
  }
}

/** Null where it was cut off on the way, or failed as it will again where it is read. */
function settle(work: () => ExpressionResult | null): ExpressionResult | null {
  nesting++
  try {
    return work()
  } catch {
    return null
  } finally {
    nesting--
  }
}
