import { expect, test } from 'vitest'
import { evaluateExpression, loadExpressionEngine } from './expressions'

test('loads under the policy of the studio', async () => {
  const meta = document.createElement('meta')
  meta.httpEquiv = 'Content-Security-Policy'
  meta.content = "script-src 'self' 'wasm-unsafe-eval'; connect-src 'self' ws:"
  document.head.append(meta)
  const t = performance.now()
  await loadExpressionEngine()
  console.log('loaded', performance.now() - t)
  const context = { preValue: 1, globalFrame: 30, fps: 30, resolveProperty: () => 0 }
  expect(evaluateExpression('let sum = 0; for (let i = 0; i < 4; i++) sum += i; sum', context)).toEqual({
    value: 6,
  })
  expect(evaluateExpression('(function f() { return f() + 1 })()', context)).toEqual({ value: 6 })
})
