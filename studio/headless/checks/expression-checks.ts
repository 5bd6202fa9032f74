/*
 * Runs scripts in an expression sandbox to see that they keep to their limits, and times
 * expressions as frames would evaluate them. The checks go through a table of cases in one shared
 * sandbox and compare answers as JSON text. The benchmark goes through evaluateExpression instead,
 * once the engine is loaded, and returns times and failures rather than verdicts.
 */
import { createExpressionSandbox, type ExpressionSandbox } from '@/animation/drivers/expression-sandbox'
import { evaluateExpression, loadExpressionEngine } from '@/animation/drivers/expressions'

export interface StudioCheck {
  name: string
  ok: boolean
  /** What was seen. */
  detail: string
}

interface ExpressionCase {
  name: string
  source: string
  expect: ReturnType<ExpressionSandbox['evaluate']>
  /**
   * Without it the case may take as long as it likes.
   */
  maxMs?: number
}

/**
 * Answers are compared as text, so the wording and the order of the keys both count.
 */
const TOO_LONG = { ok: false, message: 'This takes too long to run' } as const

/**
 * The endless loop catches whatever is thrown inside it, so a stop that scripts can catch would
 * not end it. The endless search spends its time backtracking within a single test call, not in
 * steps of the script.
 */
const CASES: readonly ExpressionCase[] = [
  {
    name: 'script: last statement',
    source: 'const a = [1, 2]; ({ a })',
    expect: { ok: true, value: { a: [1, 2] } },
  },
  {
    name: 'script: no page',
    source: 'typeof window + typeof fetch',
    expect: { ok: true, value: 'undefinedundefined' },
  },
  {
    name: 'script: endless loop',
    source: 'for (;;) { try { for (;;); } catch {} }',
    expect: TOO_LONG,
    maxMs: 5000,
  },
  {
    name: 'script: endless search',
    source: '/^(a+)+$/.test("a".repeat(40) + "b")',
    expect: TOO_LONG,
    maxMs: 5000,
  },
  { name: 'script: memory', source: '"a".repeat(1e9)', expect: { ok: false, message: 'out of memory' } },
]

const BENCHMARK_SOURCES = [
  'wiggle(2, 30)',
  '[value[0] + Math.sin(time * 4) * 50, value[1]]',
  'let sum = 0; for (let i = 0; i < 20; i++) sum += noise(time + i); [value[0] + sum, value[1]]',
]

/** Whether scripts keep to their limits in this browser. */
export async function expressionChecks(): Promise<StudioCheck[]> {
  const sandbox = await createExpressionSandbox()
  try {
    const checks = CASES.map(({ name, source, expect, maxMs = Number.POSITIVE_INFINITY }): StudioCheck => {
      const startedAt = performance.now()
      // The cases share the sandbox, so those after the endless loop also show that it still
      // answers once a script was stopped.
      const answer = JSON.stringify(sandbox.evaluate(source))
      const milliseconds = performance.now() - startedAt
      const ok = answer === JSON.stringify(expect) && milliseconds <= maxMs
      return { name, ok, detail: `${answer} after ${Math.round(milliseconds)} ms` }
    })
    // The seed is the same on each call, so both rolls must give the same two numbers.
    const roll = () => JSON.stringify(sandbox.evaluate('[Math.random(), Math.random()]', { seed: 11 }))
    const detail = roll()
    return [...checks, { name: 'script: seeded random repeats', ok: detail === roll(), detail }]
  } finally {
    sandbox.dispose()
  }
}

/** Milliseconds of each frame with so many expressions on it. */
export async function expressionBenchmark({ expressions = 100, frames = 300, fps = 30 } = {}): Promise<{
  expressions: number
  milliseconds: number[]
  /** Frames on which one failed. */
  failures: number
}> {
  await loadExpressionEngine()
  let failures = 0
  const milliseconds = Array.from({ length: frames }, (_, globalFrame) => {
    const startedAt = performance.now()
    // The sources take turns: of 100 expressions the first source gets 34, the other two 33 each.
    const results = Array.from({ length: expressions }, (_, index) =>
      evaluateExpression(BENCHMARK_SOURCES[index % BENCHMARK_SOURCES.length]!, {
        preValue: { x: 960 + index, y: 540 - index },
        globalFrame,
        fps,
        seed: `${index}`,
        resolveProperty: () => null,
      }),
    )
    // A frame counts once, however many of its expressions fail.
    if (results.some(({ error }) => error !== undefined)) failures++
    return performance.now() - startedAt
  })
  return { expressions, milliseconds, failures }
}
