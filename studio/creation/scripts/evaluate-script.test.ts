/*
 * Runs small scene scripts through `evaluatePlanScript` and compares the plans or refusals that
 * come back. `evaluate` gives them a fixed canvas and a length of 5 seconds, and `planOf` unwraps
 * the answer where a plan is expected. The plan tests cover ids, settings, beats and nested
 * compositions; the table at the end pins the wording of refusals, which the writer of a script
 * reads to mend it.
 */
import { expect, it } from 'vitest'
import { evaluatePlanScript } from './evaluate-script'

const canvas = { width: 1920, height: 1080, fps: 30 }
const evaluate = (source: string, values = {}) => evaluatePlanScript(source, { canvas, duration: 5, values })

/**
 * Throws the refusal's own message, so a script that fails by accident shows its reason in the
 * test report instead of a missing plan.
 */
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
  // Ids count up per kind in the order of the calls: the rect inside `row` is built before the row
  // itself, so `shape1` comes before `group1`.
  expect(plan.nodes.map(({ id }) => id)).toEqual(['text1', 'shape1', 'group1', 'text2'])
  // Half opacity becomes the last two hex digits: 0.5 × 255 rounds to 128, which is 80. The 5 is
  // the duration that `evaluate` passes.
  expect(plan.nodes[0]).toMatchObject({ content: 'Hi 5', color: '#ff000080', fontWeight: 'bold' })
  expect(plan.nodes[2]).toMatchObject({ children: ['text1', 'shape1'], layout: 'row' })
  expect(plan.animations).toEqual([
    { recipe: 'fadeIn', node: 'text1', at: 1 },
    { recipe: 'fadeIn', node: 'shape1', at: 1.5 },
  ])
  // A second run gives the same ids and the same `Math.random()` text, so neither the counters nor
  // the seed carry over.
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
  // The first beat starts at 1 and lasts 2 seconds plus the 0.5 of its transition, until 3.5. The
  // second starts at 3, so the two overlap while they dissolve.
  expect(plan.nodes[1]).toMatchObject({ at: 1, children: ['text1'], composition: { duration: 2.5 } })
  expect(plan.nodes[3]).toMatchObject({ at: 3, children: ['text2'], composition: { duration: 3 } })
  expect(plan.sequences).toEqual([
    { beats: ['one', 'two'], transitions: [{ preset: 'soft-dissolve', duration: 0.5 }] },
  ])
})

it('keeps the cameras, lights and settings of a beat in its composition', async () => {
  const plan = await planOf(`
    camera({ id: 'outer' })
    beats([{ id: 'bean', duration: 2, build: () => {
      primitive('sphere')
      precomp([text('a')], { id: 'inner', cameras: [camera({ id: 'innermost' })] })
      anim.orbit(camera({ id: 'cam' }))
      light({ id: 'sun' })
      scene3d({ exposure: 1 })
    } }])`)
  const beat = plan.nodes.find(({ id }) => id === 'bean')
  // `toMatchObject` wants arrays of equal length, so this also shows that `innermost` stays with
  // the inner composition.
  expect(beat).toMatchObject({ cameras: [{ id: 'cam' }], lights: [{ id: 'sun' }] })
  expect(beat).toMatchObject({ composition: { scene3d: { exposure: 1 } } })
  expect(plan).toMatchObject({ cameras: [{ id: 'outer' }], lights: [] })
  expect(plan.scene3d).toBeUndefined()
})

it('takes a list through a builder, and the format of a number in both places', async () => {
  // `map` also hands the index and the whole list to `text`, which must not take them for options.
  const plan = await planOf(`['a', 'b'].map(text); counter(1, { suffix: ' km', counter: { prefix: '~' } })`)
  expect(plan.nodes.slice(0, 2)).toMatchObject([{ content: 'a' }, { content: 'b' }])
  expect(plan.nodes[2]).toMatchObject({ counter: { value: 1, prefix: '~', suffix: ' km' } })
})

it.each([
  ['while (true) {}', 'This takes too long to run'],
  ['text("a")\nfetch("https://example.com")', "'fetch' is not defined (line 2)"],
  ["text('a', {", '(line 1)'],
  ['return {}', '`nodes` is missing'],
  ["text('a', { fontsize: 3 })", 'did you mean `fontSize`?'],
  ["text('a', { color: 'red-ish' })", '“red-ish” is no colour'],
  ["text('a', { size: 3 })", 'did you mean `fontSize`?'],
  ["anim.fade(text('a'))", 'anim has no fade; it has fadeIn, fadeOut,'],
  ["beats([{ id: 'a', duration: 2 }])", 'Beat “a” has no build'],
  ['anim.pop(undefined)', 'anim.pop takes a node'],
  [
    "text('a')\nlight('ambient', { intensity: 20 })",
    'light takes 1 of these 2 values. Write light(options): a light; lightType says which. (line 2)',
  ],
  ["light('ambient')", 'light takes no "ambient" as options.'],
  ['line({ y: 170, width: 520 })', 'line takes no options as [x, y]. Write line([x, y], [x, y], options)'],
  ["anim.fadeIn(text('a'), 0.5)", 'anim.fadeIn takes no 0.5 as options.'],
  ["beats([{ id: 'a', duration: 1, build() {} }], { ambiance: true })", 'beats has no ambiance option.'],
  ['counter(0, { counter: { sufix: "%" } })', 'did you mean `suffix`?'],
])('refuses %s', async (source, message) => {
  const answer = await evaluate(source)
  // Matches a part of the message, so the wording around it can change freely.
  expect(answer).toMatchObject({ ok: false, message: expect.stringContaining(message) })
})
