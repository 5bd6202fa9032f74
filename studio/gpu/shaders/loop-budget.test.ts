/*
 * Pins down the exact text that instrumentLoopBudget() weaves into WGSL, spaces included, and the
 * positions it reports for it.
 */
import { expect, it } from 'vitest'
import { instrumentLoopBudget } from './loop-budget'

const TICK = ' if (fx_tick()) {'

it('counts every function and loop, and tells where it wrote', () => {
  const source = `fn sum() -> f32 {
  for (var i = 0; i < 9; i++) { if (i > 2) { continue; } }
  return 1.0;
}
fn idle() { while (true) {} }`
  const { code, insertions } = instrumentLoopBudget(source, {})
  expect(code).toBe(`fn sum() -> f32 {${TICK} return f32(); }
  for (var i = 0; i < 9; i++) {${TICK} break; } if (i > 2) { continue; } }
  return 1.0;
}
fn idle() {${TICK} return; } while (true) {${TICK} break; }} }`)
  expect(insertions.map(({ line, column }) => [line, column])).toEqual([
    [1, 18],
    [2, 32],
    [5, 12],
    [5, 27],
  ])
})

it('leaves a loop that ends its function with a result', () => {
  const { code } = instrumentLoopBudget('fn f() -> vec2<f32> { loop { return a; } }', {})
  // The loop's brace is the last thing before the function's own, so a break would run into the
  // end without a result.
  expect(code).toContain(`loop {${TICK} return vec2<f32>(); }`)
})

it('counts loops that wait for their workgroup apart', () => {
  const source = 'fn pass() { loop { workgroupBarrier(); } loop { a(); } }'
  // Only the loop with the barrier takes the shared count; the other one keeps fx_tick() even
  // inside a uniform function.
  const { code } = instrumentLoopBudget(source, { uniformFunctions: new Set(['pass']) })
  expect(code).toBe(
    'fn pass(fx_ub: ptr<function, i32>) { loop { if (*fx_ub <= 0) { fx_budget = -1; break; } *fx_ub -= 1;' +
      ` workgroupBarrier(); } loop {${TICK} break; } a(); } }`,
  )
})

it('puts the hook before each discard, and leaves unreadable code alone', () => {
  const hooked = instrumentLoopBudget('fn f() { discard; }', { discardHook: 'note(); ' })
  expect(hooked).toMatchObject({ discards: true, code: expect.stringContaining('note(); discard;') })
  // The comment is never closed, so tokenizing fails and the source comes back as it was.
  const open = 'fn f() { /* loop {}'
  expect(instrumentLoopBudget(open, {})).toEqual({ code: open, insertions: [], discards: false })
})
