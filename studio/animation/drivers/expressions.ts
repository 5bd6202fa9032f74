import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { shortTextHash } from '@/base/text-hash'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { ExpressionContext, ExpressionResult, ExpressionRunContext, PropertyValue } from '../records'
import { evaluateInPlace, makeEvaluationSession } from '../values/evaluation-session'
import { defineExpressionBody, runUnlessTired } from './expression-bodies'
import { HOST_FUNCTIONS, layerReference, NUMERIC_HOST_FUNCTIONS, withHostJob } from './expression-host'
import type { ExpressionSandbox } from './expression-sandbox'
import { type SimpleExpression, simpleExpression } from './expression-simple'
import { expressionBody, parseExpression } from './expression-source'

export { rewriteExpressionReferences, scanExpressionDependencies } from './expression-references'

export interface ExpressionEngine {
  sandbox: ExpressionSandbox
}

const NOT_READY = 'Expressions are still loading'
const WRONG_VALUE = 'The expression does not return a number here'
const TOO_LONG = 'The expression takes too long'
const MOST_UNITS = 4096
const ALLOWANCE_PER_UNIT = 50_000
const WARM_FRAMES = 24
const MOST_WARM = 4096

const log = createLogger('Expressions')
let engine: ExpressionEngine | undefined
let loading: Promise<ExpressionEngine> | undefined

/** Loads the sandbox once. Until then only simple expressions have a value. */
export function loadExpressionEngine(): Promise<ExpressionEngine> {
  loading ??= startEngine().catch((error) => {
    loading = undefined
    throw error
  })
  return loading
}

/** True when what these need is ready; else it is on its way, and their expressions leave the keyed values. */
export function expressionRuntimeNeeds(
  keyframes: readonly ItemKeyframes[],
  items: readonly TimelineItem[],
): boolean {
  if (engine) return true
  const needsSandbox =
    keyframes.some(({ expressions }) =>
      expressions?.some(({ enabled, source }) => enabled && !prepared(source).simple),
    ) || items.some(hasScriptedText)
  if (!needsSandbox) return true
  loadExpressionEngine().catch((error) => log.error('The expression engine could not start', error))
  return false
}

/** Never throws: with an error the value is the one from before the expression. */
export function evaluateExpression(source: string, context: ExpressionRunContext): ExpressionResult {
  const { preValue } = context
  try {
    const { simple, body } = prepared(source)
    const value = simple?.(context, seedOf(context)) ?? null
    return value === null ? runSandboxExpression(body, context) : { value }
  } catch (error) {
    return { value: preValue, error: (error instanceof Error && error.message) || 'Expression failed' }
  }
}
