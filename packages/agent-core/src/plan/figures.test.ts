/*
 * Pins the arithmetic and the wording of the plan figures with small inputs whose results can be
 * worked out by hand. Contents pass through the real schemas, so defaults such as an empty
 * narration or the platform `other` are in place before a figure is taken. The tests climb from
 * single lengths and prices, through the timing and pricing of whole plans, to the sentence and
 * data that describe a plan. The shared price list has no `generation` function, so generated
 * parts have no price unless a test adds one.
 */
import { describe, expect, it } from 'vitest'
import * as figures from './figures'
import { type PlanContent, type ProjectPlan, planContentSchema, projectPlanSchema } from './records'

const prices: figures.PlanPrices = {
  tts: { minimum: 2, perCharacter: 0.1 },
  avatar: { '480p': { perSecond: 1.1 }, '720p': { perSecond: 3 } },
}
/**
 * The words are joined by single spaces, so `text(26)` has 26 words but 129 characters; lengths go
 * by the first count and voice prices by the second.
 */
const text = (count: number) => Array(count).fill('word').join(' ')
const footage = { kind: 'footage', description: 'A street' }
const presenter = { kind: 'avatar', description: 'Ana', modelId: 'portrait' }

/**
 * Scenes get the ids s1, s2 and so on, and a footage visual that costs nothing; both can be
 * overridden, as the given scene is spread last.
 */
function contentOf(scenes: object[], fields: object = {}): PlanContent {
  return planContentSchema.parse({
    title: 'Launch',
    brief: { goal: 'Sell' },
    scenes: scenes.map((scene, index) => ({ id: `s${index + 1}`, beat: 'Beat', visual: footage, ...scene })),
    ...fields,
  })
}

// 27 words at 2.6 a second take 10.38 seconds, which rounds to 10.5. One calm word gives 0.5,
// since the two-second minimum belongs to scenes and not to narration alone.
it.each([
  [26, 'steady', 10],
  [27, 'steady', 10.5],
  [10, 'brisk', 3.5],
  [1, 'calm', 0.5],
  [0, 'calm', 0],
] as const)('speaks %i words at %s pace in %d seconds', (count, pacing, seconds) => {
  expect(figures.narrationSeconds(text(count), pacing)).toBe(seconds)
})

it('writes lengths as minutes and seconds', () => {
  // 59.6 must carry over into the minutes: rounding after the split would give 0:60.
  expect([75.5, 59.4, 59.6, 600].map(figures.formatPlanSeconds)).toEqual(['1:16', '0:59', '1:00', '10:00'])
})

it('rounds credits up, but not for the noise of a product', () => {
  expect(figures.voiceoverCredits('x'.repeat(30), prices.tts)).toBe(3)
  expect(figures.voiceoverCredits('x'.repeat(31), prices.tts)).toBe(4)
  expect(figures.voiceoverCredits('', prices.tts)).toBe(2)
  expect(figures.voiceoverCredits('', { minimum: 0, perCharacter: 1 })).toBe(0)
  // A part of a second is charged as a whole one: 0.2 becomes 1 second at 3 credits.
  expect(figures.avatarCredits(0.2, '720p', prices.avatar)).toBe(3)
  expect(figures.avatarCredits(10, '480p', prices.avatar)).toBe(11)
})

it('times the scenes by their own pace, the brief or their fixed length', () => {
  // With `tiktok` the plan is brisk, so 30 words take 10 seconds; 23 calm words also take 10. The
  // fixed 0.5 stays below the two-second minimum, which only the last, empty scene receives.
  const content = contentOf(
    [{ narration: text(30) }, { narration: text(23), pacing: 'calm' }, { seconds: 0.5 }, {}],
    { brief: { goal: 'Sell', platform: 'tiktok', lengthSeconds: 30 } },
  )
  const timing = figures.planTiming(content)
  expect(timing.scenes.map(({ start, end }) => [start, end])).toEqual([
    [0, 10],
    [10, 20],
    [20, 20.5],
    [20.5, 22.5],
  ])
  expect(timing).toMatchObject({ totalSeconds: 22.5, targetSeconds: 30, overSeconds: -7.5 })
  const pace = figures.planPacing(content)
  // The span reaches to the target of 30, as the scenes end earlier, at 22.5.
  expect(pace.spanSeconds).toBe(30)
  expect(pace.points[1]).toMatchObject({ wordsPerSecond: 2.3, pacing: 'calm', ownPacing: true })
  expect(pace.points[2]).toMatchObject({ wordsPerSecond: 0, pacing: 'brisk', ownPacing: false })
})

describe('planCredits', () => {
  const kinds = (content: PlanContent, given = prices) =>
    figures.planCredits(content, given).scenes.map(({ parts }) => parts.map(({ what }) => what))

  it('prices a voice only where one is generated', () => {
    const scenes = [{ narration: 'Hi' }, { narration: 'Hi', voice: 'eva' }, {}]
    expect(kinds(contentOf(scenes))).toEqual([['voiceover'], ['voiceover'], []])
    // Narration by a person removes the plan's voiceover, but a scene with a voice of its own is
    // still priced.
    expect(kinds(contentOf(scenes, { voice: { kind: 'person' } }))).toEqual([[], ['voiceover'], []])
  })

  it('prices a shared portrait once', () => {
    const scenes = [{ visual: presenter }, { visual: presenter }, { visual: { ...presenter, prompt: 'Old' } }]
    // The second scene has the same model, prompt and settings as the first; the third differs by
    // its prompt and so needs another portrait.
    expect(kinds(contentOf(scenes))).toEqual([['avatar', 'generated'], ['avatar'], ['avatar', 'generated']])
  })

  it('asks for the price of what a model makes and counts what has none', () => {
    const generated = { kind: 'generated', description: 'Waves' }
    const content = contentOf(
      [{ visual: { ...generated, modelId: 'film' }, seconds: 4 }, { visual: generated }],
      {
        music: { source: 'generated', modelId: 'tune' },
      },
    )
    const requests: unknown[] = []
    const credits = figures.planCredits(content, {
      ...prices,
      generation: (request) => {
        requests.push(request)
        return request.modelId === 'film' ? 40 : undefined
      },
    })
    // The two unpriced parts are the scene without a model, for which no price is requested, and
    // the music, whose request returns nothing.
    expect(credits).toMatchObject({ total: 40, unpriced: 2, music: { credits: null } })
    // The music is asked for over the whole plan: 4 fixed seconds and the 2-second minimum of the
    // other scene.
    expect(requests).toEqual([
      { modelId: 'film', prompt: 'Waves', params: {}, seconds: 4 },
      { modelId: 'tune', prompt: 'music bed', params: {}, seconds: 6 },
    ])
  })
})

describe('describePlan', () => {
  const first = contentOf([{ narration: 'Hi' }])
  const plan: ProjectPlan = projectPlanSchema.parse({
    ...contentOf([{ narration: text(26) }, { visual: presenter, narration: 'Hello' }], {
      title: 'Launch day',
      brief: { goal: 'Sell', platform: 'reels', frame: '1:1', lengthSeconds: 60 },
      outlines: [{ id: 'o1', title: 'Bold', summary: 'Louder', scenes: [{ beat: 'Bang', visual: footage }] }],
      comments: [
        { id: 'c', sceneId: 's1', field: 'narration', quote: 'word', start: 0, text: 'Shorter', at: 1 },
      ],
    }),
    id: 'plan',
    version: 2,
    createdAt: 1,
    updatedAt: 2,
    versions: [
      { version: 1, note: 'First plan', at: 1, by: 'agent', content: first },
      { version: 2, note: 'New plan', at: 2, by: 'agent' },
    ],
    approval: { version: 1, at: 1 },
  })
  const summary = (given: ProjectPlan | undefined, options = {}, priced = prices) =>
    figures.describePlan(given, priced, options).summary

  it('says in a line how the plan stands', () => {
    // The 17 credits are 13 for 129 characters of voice, 2 for the minimum on "Hello" and 2 for
    // one avatar second at 1.1, rounded up. The portrait is the part without a price.
    expect(summary(plan)).toBe(
      'Plan "Launch day" v2, draft (v1 was approved): 2 scenes, 0:11 of ~60 s, about 17 credits (+1 not priced here); 1:1, brisk pacing; 1 open comment, 1 outlines to choose from.',
    )
    const cheap = { ...prices, tts: { minimum: 1, perCharacter: 0 } }
    // The state follows the plan's approval of its current version 2, even while version 1 is
    // described.
    expect(summary({ ...plan, approval: { version: 2, at: 3 } }, { version: 1 }, cheap)).toBe(
      'Earlier version of plan "Launch" v1, approved: 1 scene, 0:02, about 1 credit; 16:9, steady pacing.',
    )
    expect(summary(plan, { version: 7 })).toBe('The plan has no version 7; it has v1, v2.')
    expect(figures.describePlan(undefined, prices)).toEqual({
      summary:
        'This project has no plan. Propose one with quobrix plan propose when you write new material or will spend credits.',
      data: { plan: null },
    })
  })

  it('gives the plan with its figures', () => {
    // At the brisk pace 26 words round to 8.5 seconds, and "Hello" is raised to 2, so the total is
    // 10.5 and lies 49.5 under the target.
    expect(figures.describePlan(plan, prices, { versions: true }).data).toMatchObject({
      planId: 'plan',
      version: 2,
      approved: false,
      brief: { frame: '1:1', pacing: 'brisk' },
      scenes: [
        { start: 0, end: 8.5, words: 26, pacing: 'brisk', credits: 13 },
        { start: 8.5, end: 10.5, words: 1, unpriced: true },
      ],
      outlines: [{ seconds: 2 }],
      comments: [{ id: 'c', start: 0, end: 4 }],
      totals: { seconds: 10.5, targetSeconds: 60, overSeconds: -49.5, unpriced: 1 },
      versions: [{ version: 1 }, { version: 2 }],
    })
  })
})
