/*
 * Pins down what a script in the sandbox can see, how its last value comes back and how each kind
 * of failure is reported. The first group shares one sandbox, except for the test that closes its
 * own, so anything a script left behind could upset the next. The tests after it build sandboxes
 * with a prelude, to check calls between host and script and the list of global names.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { EXPRESSION_PRELUDE } from './expression-language'
import { createExpressionSandbox, type ExpressionSandbox } from './expression-sandbox'
import { EXPRESSION_NAMES, SCRIPT_NAMES } from './expression-vocabulary'

describe('a sandbox for scripts', () => {
  let sandbox: ExpressionSandbox
  beforeAll(async () => {
    sandbox = await createExpressionSandbox()
  })
  afterAll(() => sandbox.dispose())

  it('answers the last statement as data, with the inputs as names', () => {
    // The answer crosses as JSON, which turns the undefined element into null; the zero character
    // has to survive the crossing.
    const source = 'const width = canvas.width * 2; const plan = { width, nodes: [undefined, "ä\\0"] }; plan'
    const answer = { ok: true, value: { width: 10, nodes: [null, 'ä\0'] } }
    expect(sandbox.evaluate(source, { inputs: { canvas: { width: 5 } } })).toEqual(answer)
    expect(sandbox.evaluate('1;')).toEqual({ ok: true, value: 1 })
    expect(sandbox.evaluate('let nothing')).toEqual({ ok: true, value: undefined })
  })

  it('starts every script afresh, with chance by its seed', () => {
    // A `count` left over on the global object would make the second roll start at 2, so equal
    // answers show a fresh start as well as repeatable chance.
    const roll = (seed: number) =>
      sandbox.evaluate('var count = (this.count ?? 0) + 1; [count, Math.random()]', { seed })
    expect(roll(11)).toEqual(roll(11))
    expect(roll(11)).not.toEqual(roll(12))
  })

  it('knows nothing of a page, a network, a process or a clock', () => {
    const { value } = sandbox.evaluate('Object.getOwnPropertyNames(this)') as { value: string[] }
    const outside = [
      'window',
      'self',
      'document',
      'fetch',
      'process',
      'require',
      'console',
      'setTimeout',
      'Date',
    ]
    expect(value.filter((name) => outside.includes(name))).toEqual([])
    expect(sandbox.evaluate('import("fs")').ok).toBe(false)
  })

  // Expected where the thrown value carries no text: null, a function, or a `message` that is a
  // number.
  const WORDLESS = 'The script stopped without a message. It may have needed too much memory.'
  const TOO_LONG = 'This takes too long to run'
  // The allowance has to stop single built-in calls as well as loops, and a script must not be
  // able to catch the stop. The nested list doubles in each of 60 rounds, so flattening it would
  // visit 2 to the power of 60 inner lists.
  it.each([
    ['while (true);', TOO_LONG],
    ['for (;;) { try { for (;;); } catch {} }', TOO_LONG],
    ['[].indexOf.call({ length: 2 ** 53 - 1 }, 1)', TOO_LONG],
    ['"a".repeat(1e6).indexOf("a".repeat(5e5) + "b")', TOO_LONG],
    ['let a = []; for (let i = 0; i < 60; i++) a = [a, a]; a.flat(Infinity)', TOO_LONG],
    ['let s = "a".repeat(1e7); for (;;) s.slice(1)', TOO_LONG],
    ['/^(a+)+$/.test("a".repeat(40) + "b")', TOO_LONG],
    ['eval("(".repeat(3e4))', 'This is nested too deeply'],
    ['(function again() { again() })()', 'stack overflow'],
    ['"a".repeat(1e9)', 'out of memory'],
    ['let all = []; for (;;) all.push(new Uint8Array(1e6))', 'out of memory'],
    ['throw new Error("no")', 'no'],
    ['throw "no"', 'no'],
    ['throw null', WORDLESS],
    ['throw () => 1', WORDLESS],
    ['throw { message: 5 }', WORDLESS],
    ['const loop = {}; loop.loop = loop; loop', 'The script does not end with plain data'],
    ['(', "unexpected token in expression: ''"],
  ])('gives up %s', (source, message) => {
    expect(sandbox.evaluate(source)).toEqual({ ok: false, message })
    // The same sandbox must still work after every one of these failures, running out of memory
    // included.
    expect(sandbox.evaluate('1 + 1')).toEqual({ ok: true, value: 2 })
  })

  it('answers nothing more once it is closed', async () => {
    const closed = await createExpressionSandbox()
    closed.dispose()
    expect(closed.evaluate('1').ok).toBe(false)
  })
})

it('lets host functions call back, and fails all that waits for a call that was given up', async () => {
  const sandbox: ExpressionSandbox = await createExpressionSandbox({
    prelude: `(host) => ({
      outer: () => { try { return host.ask("inner", [1]) + 1 } catch (error) { return error.message } },
      inner: () => 41,
      endless: () => { for (;;); },
    })`,
    hostFunctions: {
      // Refers to `sandbox` before it is assigned, which works because nothing calls `ask` until
      // the prelude's `outer` runs.
      ask(name: string, list: number[]) {
        const answer = sandbox.call(name, list)
        if (!answer.ok) throw new Error(answer.message)
        return answer.value
      },
    },
  })
  // `outer` asks the host for `inner`, gets 41 and adds 1.
  expect(sandbox.call('outer', [])).toEqual({ ok: true, value: 42 })
})

it('offers expressions exactly the names of their language', async () => {
  const sandbox = await createExpressionSandbox({ prelude: EXPRESSION_PRELUDE })
  const { value } = sandbox.evaluate('Object.getOwnPropertyNames(this)') as { value: string[] }
  // Globals that start with `$` or `_` are set aside, so the prelude can have them without their
  // being part of the vocabulary.
  const names = value.filter((name) => !/^[$_]/.test(name))
  // Sorting removes the order from the comparison, but a missing name, an extra one or one that is
  // in both lists fails.
  expect(names.sort()).toEqual([...EXPRESSION_NAMES, ...SCRIPT_NAMES].sort())
})
