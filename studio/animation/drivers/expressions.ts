/*
 * Gives scripted properties and text selectors their values. A source is parsed once and cached.
 * One with a simple form is worked out directly, and the rest run in a sandbox that is imported on
 * first need. Both kinds of run go through `runBody`, which compiles the body, sets up the host
 * job and runs it within limits. They share the one module-level engine. Until it is there,
 * sandbox runs answer with an error, so callers ask for it or wait for it beforehand. Errors
 * caught here come back as messages.
 */
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { shortTextHash } from '@/base/text-hash'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { DrivenValue, ExpressionContext, ExpressionResult, ExpressionRunContext } from '../records'
import { isDrivenValue } from '../values/axes'
import { evaluateInPlace, makeEvaluationSession } from '../values/evaluation-session'
import { defineExpressionBody, runUnlessTired } from './expression-bodies'
import { HOST_FUNCTIONS, layerReference, NUMERIC_HOST_FUNCTIONS, withHostJob } from './expression-host'
import type { MachineAnswer } from './expression-machine'
import type { ExpressionSandbox } from './expression-sandbox'
import { type SimpleExpression, simpleExpression } from './expression-simple'
import { expressionBody, parseExpression } from './expression-source'
import { takeTurn } from './expression-turns'

export { rewriteExpressionReferences, scanExpressionDependencies } from './expression-references'

export interface ExpressionEngine {
  sandbox: ExpressionSandbox
}

const NOT_READY = 'Expressions are still loading'
const WRONG_VALUE = 'The expression does not return a number here'
const TOO_LONG = 'The expression takes too long'
const MOST_UNITS = 4096
/** Rounds of loops, as the sandbox counts them. */
const SELECTOR_ALLOWANCE = 20_000_000
/**
 * Added for each unit: 100 units may use 20,000,000 + 100 * 50,000 = 25,000,000 rounds, and the
 * most units 224,800,000.
 */
const UNIT_ALLOWANCE = 50_000
const WARM_FRAMES = 24
const MOST_WARM = 4096
const WARMING_LAYERS: readonly TimelineItem[] = [
  {
    id: 'warm-1',
    type: 'shape',
    shapeType: 'rectangle',
    label: 'Layer',
    trackId: '',
    from: 0,
    durationInFrames: WARM_FRAMES,
  },
]

const log = createLogger('Expressions')
/**
 * Set only once the sandbox is complete, so synchronous callers can take its presence as
 * readiness.
 */
let engine: ExpressionEngine | undefined
/**
 * Kept after it resolves, so later calls get the same engine.
 */
let loading: Promise<ExpressionEngine> | undefined

/** Loads the sandbox once. Until then only simple expressions have a value. */
export function loadExpressionEngine(): Promise<ExpressionEngine> {
  // Calls made during the start share one promise. A failed start clears it, so the next call
  // tries again, while those already waiting still see the error.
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
  // Disabled expressions don't count. A scripted text selector needs the sandbox even where its
  // source is simple, because selector runs use only the body.
  const needsSandbox =
    keyframes.some(({ expressions }) =>
      expressions?.some(({ enabled, source }) => enabled && !isSimple(source)),
    ) || items.some(hasScriptedText)
  if (!needsSandbox) return true
  // Nobody waits for this promise, so a failure has to be handled here.
  loadExpressionEngine().catch((error) => log.error('The expression engine could not start', error))
  return false
}

/** With an error the value is the one from before the expression. */
export function evaluateExpression(source: string, context: ExpressionRunContext): ExpressionResult {
  return takeTurn(context, () => {
    try {
      const { simple, body } = prepared(source)
      // A simple form can still answer null for this context, and then the sandbox takes over. The
      // test is for null, so a result of 0 stands.
      const value = simple?.(context, seedOf(context)) ?? null
      return value === null ? runSandboxExpression(body, context) : { value }
    } catch (error) {
      return { value: context.preValue, error: messageOf(error) }
    }
  })
}

/** A draft or a stored expression in its place, at the context's frame. */
export function evaluatePropertyExpression(
  itemId: string,
  property: string,
  source: string,
  context: ExpressionContext,
): ExpressionResult {
  // A session that is already under way is reused; otherwise this one evaluation gets its own.
  const session = context.session ?? makeEvaluationSession(evaluateExpression)
  return evaluateInPlace(itemId, property, source, { ...context, session })
}

export interface SelectorRun {
  /** What the selectors before it give each unit, in percent. */
  selectorValues: readonly number[]
  globalFrame: number
  fps: number
  seed: number | string
}

/** One number a unit of the text. */
export function runTextSelectorExpression(
  itemId: string,
  source: string,
  { selectorValues, globalFrame, fps, seed }: SelectorRun,
): { values: number[] } | { error: string } {
  // Units past the limit are cut off, so 5000 units give at most 4096 values.
  const units = selectorValues.slice(0, MOST_UNITS)
  if (!engine) return { error: NOT_READY }
  // An empty text can't take the way below: splitting an empty answer gives one piece, which
  // `Number` turns into 0.
  if (units.length === 0) return { values: [] }
  const context: ExpressionRunContext = {
    preValue: 0,
    globalFrame,
    fps,
    seed: String(seed),
    itemId,
    property: 'opacity',
    resolveProperty: () => null,
  }
  try {
    const answer = runBody(prepared(source).body, context, (sandbox, slot) =>
      sandbox.call(
        'runText',
        [slot, globalFrame, seedOf(context), layerReference(context, itemId), units.length, units.join()],
        'text',
        SELECTOR_ALLOWANCE + units.length * UNIT_ALLOWANCE,
      ),
    )
    if (!answer.ok) return { error: answer.message }
    const values = String(answer.value).split(',').map(Number)
    // The answer "0,50,100" fits three units. A missing number, a surplus one or one that is not
    // finite fails the whole run, so units never get each other's values.
    const isWhole = values.length === units.length && values.every(Number.isFinite)
    return isWhole ? { values } : { error: WRONG_VALUE }
  } catch (error) {
    return { error: messageOf(error) }
  }
}

/**
 * Keys join the kind and the source, because the same source runs with other values for a vector
 * than for a number.
 */
const warm = new Set<string>()
let warmGeneration = -1

/** Runs new expressions before they are played, so that the first frames do not wait. Answers how many. */
export async function warmExpressions(
  list: readonly { source: string; vector: boolean }[],
  budgetMs = 40,
): Promise<number> {
  const { sandbox } = await loadExpressionEngine()
  // Another sandbox generation makes the old marks worthless. A full set is emptied too, which
  // costs only repeated warming.
  if (sandbox.generation !== warmGeneration || warm.size >= MOST_WARM) {
    warm.clear()
    warmGeneration = sandbox.generation
  }
  // The budget starts after the engine has loaded, so loading does not use it up.
  const end = performance.now() + budgetMs
  let count = 0
  for (const { source, vector } of list) {
    const key = `${vector}:${source}`
    if (warm.has(key)) continue
    // What is left stays unmarked, and a later call takes it up. An expression that has begun is
    // marked even if the time ends before its 24 frames, or if it fails.
    if (performance.now() > end) break
    for (let frame = 0; frame < WARM_FRAMES && performance.now() <= end; frame++) {
      evaluateExpression(source, warmingContext(frame, vector ? { x: 0, y: 0 } : 0, vector))
    }
    warm.add(key)
    count++
  }
  return count
}

async function startEngine(): Promise<ExpressionEngine> {
  // Imported here, so that neither module is loaded before an expression needs the sandbox.
  const [{ createExpressionSandbox }, { EXPRESSION_PRELUDE }] = await Promise.all([
    import('./expression-sandbox'),
    import('./expression-language'),
  ])
  const sandbox = await createExpressionSandbox({
    prelude: EXPRESSION_PRELUDE,
    hostFunctions: HOST_FUNCTIONS,
    numericHostFunctions: NUMERIC_HOST_FUNCTIONS,
  })
  engine = { sandbox }
  return engine
}

interface PreparedExpression {
  simple: SimpleExpression | null
  body: string
}

/**
 * A source that fails to parse is not stored, so it throws again on each call.
 */
const preparedExpressions = new LruCache<string, PreparedExpression>({ maxEntries: 1000 })

/** Throws where the source is no script. */
function prepared(source: string): PreparedExpression {
  const known = preparedExpressions.get(source)
  if (known) return known
  const fresh = { simple: simpleExpression(parseExpression(source)), body: expressionBody(source) }
  preparedExpressions.set(source, fresh)
  return fresh
}

function runSandboxExpression(body: string, context: ExpressionRunContext): ExpressionResult {
  const { preValue, globalFrame, itemId = '__self' } = context
  const isVector = typeof preValue !== 'number'
  const [x, y] = isVector ? [preValue.x, preValue.y] : [preValue, 0]
  const answer = runBody<DrivenValue | string>(body, context, (sandbox, slot) => {
    // One number carries the slot and the kind: slot 5 becomes 11 for a vector and 10 for a
    // number.
    const packed = slot * 2 + Number(isVector)
    const layer = layerReference(context, itemId)
    const first = sandbox.call('run', [packed, globalFrame, x, y, seedOf(context), layer])
    if (!first.ok || !isVector) return first
    // `run` answers x, and y is fetched from what that run left behind. Nothing else may run in
    // the sandbox between the two calls.
    const second = sandbox.call('resultY', [])
    return second.ok ? { ok: true, value: { x: Number(first.value), y: Number(second.value) } } : second
  })
  if (!answer.ok) return { value: preValue, error: answer.message }
  return isDrivenValue(answer.value) ? { value: answer.value } : { value: preValue, error: WRONG_VALUE }
}

/** Compiles the body where it is new, and runs it with the project at hand. */
function runBody<Value>(
  body: string,
  context: ExpressionRunContext,
  run: (sandbox: ExpressionSandbox, slot: number) => MachineAnswer<Value>,
): MachineAnswer<Value> {
  if (!engine) return { ok: false, message: NOT_READY }
  const { sandbox } = engine
  const slot = defineExpressionBody(sandbox, body)
  // A string instead of a slot is the message of a body that could not be defined.
  if (typeof slot === 'string') return { ok: false, message: slot }
  const { itemId = '__self', property = 'x' } = context
  return withHostJob({ itemId, property, context }, () => {
    // The sandbox is shared by all contexts, so the rate is set before each run. It is at least 1,
    // even where the context says 0.
    sandbox.call('fps', [Math.max(1, context.fps)])
    // No answer at all means that the body was not run or not finished within its limits.
    return runUnlessTired(sandbox, body, () => run(sandbox, slot)) ?? { ok: false, message: TOO_LONG }
  })
}

/** 32 bits. */
function seedOf({ seed = '' }: ExpressionRunContext): number {
  // Eight hex digits, so the seed lies between 0 and 4294967295, and equal seeds give equal
  // numbers on every frame.
  return Number.parseInt(shortTextHash(seed).slice(0, 8), 16)
}

/** A source that is no script needs no engine to fail. */
function isSimple(source: string): boolean {
  try {
    return prepared(source).simple !== null
  } catch {
    return true
  }
}

function hasScriptedText(item: TimelineItem): boolean {
  return (item.textAnimators ?? []).some(
    ({ enabled, selectors }) => enabled && selectors.some(({ type }) => type === 'expression'),
  )
}

function warmingContext(globalFrame: number, value: DrivenValue, vector: boolean): ExpressionRunContext {
  return {
    preValue: value,
    globalFrame,
    fps: 30,
    seed: 'warm',
    layers: WARMING_LAYERS,
    itemId: 'warm-1',
    property: vector ? 'position' : 'rotation',
    // Each lookup gives the same value, so a warming run needs no project.
    resolveProperty: () => value,
    valueAtFrame: () => value,
    propertyKeyframes: [0, 1].map((time) => ({ time, value })),
  }
}

function messageOf(error: unknown): string {
  // An error with an empty message gets the general text too, as does a thrown value that is no
  // error.
  return (error instanceof Error && error.message) || 'Expression failed'
}
