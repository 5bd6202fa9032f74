import { expect, it } from 'vitest'
import { evaluatePlanScript } from './evaluate-script'

const canvas = { width: 1920, height: 1080, fps: 30 }
const evaluate = (source: string, values = {}) => evaluatePlanScript(source, { canvas, duration: 5, values })

async function planOf(source: string, values?: object) {
  const answer = await evaluate(source, values)
  if (!answer.ok) throw new Error(answer.message)
  return answer.plan
}

it('turns builders into a plan and starts afresh for each script', async () => {
  const source = `
    const title = text('Hi ' + duration, { color: 'rgba(255, 0, 0, 0.5)', fontWeight: 700 })
    row([title, rect({ width: 10 })], { gap: 4 })
    anim.stagger([title, 'shape1'], 'fadeIn', { at: 1, each: 0.5 })
    text(String(Math.random()))`
  const plan = await planOf(source)
  expect(plan.nodes.map(({ id }) => id)).toEqual(['text1', 'shape1', 'group1', 'text2'])
  expect(plan.nodes[0]).toMatchObject({ content: 'Hi 5', color: '#ff000080', fontWeight: 'bold' })
  expect(plan.nodes[2]).toMatchObject({ children: ['text1', 'shape1'], layout: 'row' })
  expect(plan.animations).toEqual([
    { recipe: 'fadeIn', node: 'text1', at: 1 },
    { recipe: 'fadeIn', node: 'shape1', at: 1.5 },
  ])
  expect(await planOf(source)).toEqual(plan)
})

it('reads settings, and plays beats with room for their transitions', async () => {
  const plan = await planOf(
    `const name = param('name', 'Ada')
    beats([
      { id: 'one', duration: 2, build: () => { text(name) } },
      { id: 'two', duration: 3, build: () => [text('b')] },
    ], { transition: 'soft-dissolve', at: 1 })`,
    { name: 'Grace' },
  )
  expect(plan.controls).toEqual([{ id: 'name', label: 'name', kind: 'text', default: 'Ada' }])
  expect(plan.nodes[0]).toMatchObject({ content: 'Grace' })
  expect(plan.nodes[1]).toMatchObject({ at: 1, children: ['text1'], composition: { duration: 2.5 } })
  expect(plan.nodes[3]).toMatchObject({ at: 3, children: ['text2'], composition: { duration: 3 } })
  expect(plan.sequences).toEqual([
    { beats: ['one', 'two'], transitions: [{ preset: 'soft-dissolve', duration: 0.5 }] },
  ])
})

it.each([
  ['while (true) {}', 'This takes too long to run'],
  ['text("a")\nfetch("https://example.com")', "'fetch' is not defined (line 2)"],
  ["text('a', {", '(line 1)'],
  ['return {}', '`nodes` is missing'],
  ["text('a', { fontsize: 3 })", 'did you mean `fontSize`?'],
  ["text('a', { color: 'red-ish' })", '“red-ish” is no colour'],
  ['anim.pop(undefined)', 'anim.pop takes a node'],
])('refuses %s', async (source, message) => {
  const answer = await evaluate(source)
  expect(answer).toMatchObject({ ok: false, message: expect.stringContaining(message) })
})
