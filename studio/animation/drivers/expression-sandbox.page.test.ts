/*
 * Loads the engine in a page whose policy blocks `Function`, then checks that a loop gives its sum
 * and that endless recursion comes back as an error.
 */
import { expect, test } from 'vitest'
import { evaluateExpression, loadExpressionEngine } from './expressions'

test('the engine starts in a page that forbids generated code', async () => {
  const policy = document.createElement('meta')
  policy.httpEquiv = 'Content-Security-Policy'
  policy.content = "script-src 'self' 'wasm-unsafe-eval'; connect-src 'self' ws:"
  document.head.append(policy)
  // Shows that the policy is in force before the engine loads.
  expect(() => Function('return 1')).toThrow()

  await loadExpressionEngine()
  const run = { preValue: 1, globalFrame: 30, fps: 30, resolveProperty: () => 0 }
  expect(evaluateExpression('let sum = 0; for (let i = 0; i < 4; i++) sum += i; sum', run)).toEqual({
    value: 6,
  })
  expect(evaluateExpression('(function again() { again() })()', run).error).toBe('stack overflow')
})
