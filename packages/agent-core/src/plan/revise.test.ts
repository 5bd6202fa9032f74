/*
 * Checks how a plan is proposed, revised, restored and compared, by calling the plan functions on
 * one small plan and looking at what comes back. The fixtures build on one another: `proposal`,
 * `revision` and `script` parse input with the real Zod fields, `plan` is version 1 made from such
 * input, and `commented` is that plan with two comments. `revise` starts from `commented` at each
 * call, so no test sees the changes of another. Checks with `toBe` are deliberate: a call that
 * changes nothing has to return the very object it was given.
 */
import { describe, expect, it } from 'vitest'
import { z } from 'zod'
import {
  type ProjectPlan,
  planAssetIds,
  planContent,
  planContentSchema,
  projectPlanSchema,
  remapPlanAssets,
} from './records'
import {
  addPlanVersion,
  editSceneNarration,
  type PlanProposal,
  type PlanRevision,
  planChanges,
  proposePlan,
  proposePlanFields,
  restorePlanVersion,
  revisePlan,
  reviseScriptFields,
  writeScript,
  writeScriptFields,
} from './revise'

const visual = { kind: 'footage' as const, description: 'A street' }
/**
 * The plan functions take parsed input, so the tests parse too. The strict object makes a misspelt
 * field in a test throw instead of being dropped unnoticed.
 */
const proposal = (fields: z.input<z.ZodObject<typeof proposePlanFields>>): PlanProposal =>
  z.strictObject(proposePlanFields).parse(fields)
const revision = (fields: object): PlanRevision =>
  z.strictObject(reviseScriptFields).parse({ note: 'Change', ...fields })
const script = (...ids: (string | undefined)[]) =>
  z.strictObject(writeScriptFields).parse({ scenes: scenes(...ids) })
/**
 * An undefined id stands for a scene the caller leaves unnamed, which the code under test has to
 * number. Its text then reads `Beat undefined`, which is harmless here.
 */
const scenes = (...ids: (string | undefined)[]) =>
  ids.map((id) => ({ id, beat: `Beat ${id}`, narration: `Words of ${id}`, visual }))

const comment = (id: string, sceneId: string) => ({
  id,
  sceneId,
  field: 'narration' as const,
  quote: 'Words',
  start: 0,
  text: 'Shorter',
  at: 1,
})

/**
 * Scene b is named by the fact and by the alternative, and below by comment c2 as well, so that
 * removing b shows what happens to the different kinds of reference.
 */
const plan = proposePlan(
  undefined,
  proposal({
    title: 'Launch',
    brief: { goal: 'Sell' },
    scenes: scenes('a', 'b', 'c', 'd'),
    voice: { kind: 'built-in' },
    references: [{ kind: 'note', title: 'Facts', facts: [{ text: 'Fast', sceneIds: ['a', 'b'] }] }],
    alternatives: [{ sceneId: 'b', field: 'beat', options: ['One', 'Two'] }],
    outlines: [{ title: 'Bold', summary: 'Louder', scenes: [{ beat: 'Bang', visual }] }],
  }),
  { id: 'plan', at: 1 },
)
/**
 * The comments are put on directly, not through a version, so this plan is still at version 1 and
 * a first revision of it gives version 2.
 */
const commented: ProjectPlan = { ...plan, comments: [comment('c1', 'a'), comment('c2', 'b')] }
const idsOf = ({ scenes }: Pick<ProjectPlan, 'scenes'>) => scenes.map(({ id }) => id)
const revise = (fields: object) => revisePlan(commented, revision(fields), 2)

describe('proposePlan', () => {
  it('begins a plan that its own schema reads', () => {
    expect(projectPlanSchema.parse(plan)).toEqual(plan)
    expect(plan).toMatchObject({
      id: 'plan',
      version: 1,
      versions: [{ version: 1, note: 'First plan', by: 'agent', changes: [] }],
      references: [{ id: 'r1' }],
      alternatives: [{ id: 'alt1' }],
      outlines: [{ id: 'o1' }],
    })
  })

  it('replaces the plan but keeps what concerns scenes that stay', () => {
    const built = {
      ...commented,
      scenes: commented.scenes.map((scene) => ({ ...scene, build: { status: 'ready' as const } })),
    }
    const input = proposal({ title: 'Launch', brief: { goal: 'Sell' }, scenes: scenes('b', undefined) })
    // Once there is a plan, only `at` of this argument counts: the id stays `plan` and `other` is
    // ignored.
    const next = proposePlan(built, input, { id: 'other', at: 9 })
    expect(next).toMatchObject({ id: 'plan', version: 2, createdAt: 1, updatedAt: 9, references: [] })
    expect(next.versions.map(({ note }) => note)).toEqual(['First plan', 'New plan'])
    // Scene b is matched by its id and keeps its build. The unnamed scene becomes s1, a number no
    // earlier scene used, and so has no build to take over.
    expect(next.scenes.map(({ id, build }) => [id, build?.status])).toEqual([
      ['b', 'ready'],
      ['s1', undefined],
    ])
    expect(next.comments.map(({ id }) => id)).toEqual(['c2'])
    expect(next.voice).toBeUndefined()
  })

  it('starts from a saved blueprint', () => {
    const { brief, scenes: planned } = plan
    const outline = planned.map(({ id, build, markerId, ...scene }) => scene)
    // The name is 121 UTF-16 units long: 119 letters and an emoji of two. A plain cut at 120 would
    // leave half the emoji, so the title is expected to end after the 119 letters.
    const blueprint = { name: `${'n'.repeat(119)}🎬`, plan: { brief, scenes: outline } }
    const made = { id: 'p', at: 1 }
    // The proposal's own scene x wins over the four scenes of the blueprint, while title and
    // brief, which it leaves out, come from there.
    const next = proposePlan(undefined, proposal({ blueprint: 'b1', scenes: scenes('x') }), made, blueprint)
    expect(next).toMatchObject({ title: 'n'.repeat(119), brief: { goal: 'Sell' }, scenes: [{ id: 'x' }] })
    expect(next.versions[0]?.note).toBe(`From blueprint ${'n'.repeat(119)}`)
    // This input would be complete by itself, yet naming a blueprint that was not handed over is
    // refused rather than passed over.
    expect(() =>
      proposePlan(undefined, proposal({ title: 'T', brief, scenes: scenes('x'), blueprint: 'b1' }), made),
    ).toThrow('This workspace has no saved blueprint b1.')
    // The reverse case: a blueprint is handed over but the input does not name it, so it fills in
    // nothing and the brief is missing.
    expect(() => proposePlan(undefined, proposal({ title: 'T' }), made, blueprint)).toThrow(
      'plan propose takes a title, a brief and scenes, or a blueprint to start from.',
    )
  })
})

describe('revisePlan', () => {
  it('edits, removes, inserts and orders scenes', () => {
    const [x, y] = scenes('x', 'y')
    const insert = [
      { after: 'a', scene: x },
      { after: 'a', scene: y },
      { after: null, scene: { beat: 'New', visual } },
    ]
    // Inserts are applied one after the other: x goes right after a, then y goes right after a and
    // pushes x back, and the scene after null lands in front. It has no id and gets s1.
    expect(idsOf(revise({ insert }))).toEqual(['s1', 'a', 'y', 'x', 'b', 'c', 'd'])
    // The order names the three scenes left after the removal, not the four the plan began with.
    expect(idsOf(revise({ remove: ['b'], order: ['d', 'c', 'a'] }))).toEqual(['d', 'c', 'a'])

    const slow = revise({ scenes: [{ sceneId: 'a', pacing: 'calm', seconds: 4 }] })
    expect(slow.scenes[0]).toMatchObject({ narration: 'Words of a', pacing: 'calm', seconds: 4 })
    // Null takes the pacing out, key and all, while `seconds`, which the patch does not mention,
    // keeps its 4.
    const back = revisePlan(slow, revision({ scenes: [{ sceneId: 'a', pacing: null }] }), 3)
    expect(back.scenes[0]).not.toHaveProperty('pacing')
    expect(back.scenes[0]?.seconds).toBe(4)
  })

  it('takes removed scenes out of everything that names them', () => {
    // The alternative and the comment are about b alone and go entirely. The fact also supports a,
    // so it stays and loses just the one id.
    const next = revise({ remove: ['b'] })
    expect(next.alternatives).toEqual([])
    expect(next.comments.map(({ id }) => id)).toEqual(['c1'])
    expect(next.references[0]?.facts[0]?.sceneIds).toEqual(['a'])
  })

  it('changes the brief field by field and removes the voice', () => {
    const next = revise({ brief: { audience: 'Cooks', tone: ['warm'] }, voice: null })
    expect(next.brief).toMatchObject({ goal: 'Sell', audience: 'Cooks', tone: ['warm'] })
    expect(next).not.toHaveProperty('voice')
    const again = revisePlan(next, revision({ brief: { audience: null } }), 3)
    expect(again.brief).not.toHaveProperty('audience')
  })

  it('makes a version of resolved comments alone', () => {
    const next = revise({ resolveComments: ['c1'] })
    expect(next.versions.at(-1)?.changes).toEqual([{ part: 'comments', kind: 'edited' }])
    expect(next.comments.map(({ resolved }) => resolved)).toEqual([true, undefined])
  })

  it('leaves the plan as it is when nothing changes', () => {
    // The spaces around the beat are trimmed in parsing, so the edit equals what is there and no
    // version is made.
    expect(revise({ title: 'Launch', scenes: [{ sceneId: 'a', beat: ' Beat a ' }] })).toBe(commented)
  })

  it('takes an outline as the script, with ids of its own', () => {
    // The cast lets an extra `type` through, which `revisePlan` has to tolerate beside a field
    // that otherwise stands alone.
    const next = revisePlan(
      commented,
      { ...revision({ useOutline: 'o1' }), type: 'revise_script' } as never,
      2,
    )
    expect(next.scenes).toMatchObject([{ id: 's1', beat: 'Bang' }])
    expect(next).toMatchObject({ outlines: [], comments: [], alternatives: [] })
  })

  // Each row breaks one rule. In `['a', 'a', 'b', 'c']` the length is right but d is missing, so
  // counting alone would not catch it. The inserted scene b passes the revision's own checks and
  // is refused when the finished content is checked.
  it.each([
    [{ remove: ['x'] }, 'The revision names scenes the plan does not have: x. Its scenes are a, b, c, d.'],
    [
      { scenes: [{ sceneId: 'a' }, { sceneId: 'a' }] },
      'Each scene is edited once per revision; merge its changes.',
    ],
    [{ scenes: [{ sceneId: 'a' }], remove: ['a'] }, 'A scene is both edited and removed; do one.'],
    [
      { remove: ['a'], insert: [{ after: 'a', scene: { beat: 'New', visual } }] },
      'Scene a is removed; insert after another scene.',
    ],
    [{ order: ['a', 'a', 'b', 'c'] }, 'order lists every scene once: a, b, c, d.'],
    [
      { resolveComments: ['c9'] },
      'The plan has no comment c9. Read the plan (quobrix plan read) for its comments.',
    ],
    [{ backTo: 1, title: 'T' }, 'backTo returns to a version on its own; revise it afterwards.'],
    [{ useOutline: 'o1', title: 'T' }, 'useOutline takes an outline on its own; revise it afterwards.'],
    [{ useOutline: 'o7' }, 'The plan has no outline o7; its outlines are o1.'],
    [{ backTo: 7 }, 'The plan has no version 7; it has v1.'],
    [{ insert: [{ after: 'a', scene: scenes('b')[0] }] }, 'Two scenes share an ID; give each scene its own.'],
  ])('refuses %j', (fields, message) => {
    expect(() => revise(fields)).toThrow(message)
  })
})

it('writes a new script without leaving references to old scenes', () => {
  const next = writeScript(commented, script('a', undefined), 2)
  expect(idsOf(next)).toEqual(['a', 's1'])
  expect(next).toMatchObject({ alternatives: [], versions: [{}, { note: 'New script' }] })
})

it('records what the person wrote as a version of theirs', () => {
  const next = editSceneNarration(plan, 'b', 'Other words', 3)
  expect(next.versions.at(-1)).toMatchObject({
    by: 'person',
    changes: [{ part: 'scenes', sceneId: 'b', kind: 'edited', fields: ['narration'] }],
  })
  // The text is passed unparsed here, so it is the check of the content that trims it. Trimmed, it
  // equals the present narration and the same plan comes back.
  expect(editSceneNarration(next, 'b', ' Other words ', 4)).toBe(next)
})

it('restores a version with the builds of today', () => {
  const changed = revise({ scenes: [{ sceneId: 'a', narration: 'Louder' }] })
  // The markers are added after version 2 was made, so version 1 cannot know them. The restored
  // scene must take its words from version 1 and its marker from this plan.
  const built: ProjectPlan = {
    ...changed,
    scenes: changed.scenes.map((scene) => ({ ...scene, markerId: `m-${scene.id}` })),
  }
  const meta = { note: 'Back', by: 'person' as const, at: 4 }
  const restored = restorePlanVersion(built, 1, meta)
  // Going back adds a version and does not rewind: version 1 restored on top of version 2 becomes
  // version 3.
  expect(restored.version).toBe(3)
  expect(restored.scenes[0]).toMatchObject({ narration: 'Words of a', markerId: 'm-a' })
  expect(restorePlanVersion(restored, 3, meta)).toBe(restored)
})

it('keeps the last 50 versions, all but the current one with their content', () => {
  // Fifty turns on top of version 1 end at version 51. Keeping 50 drops version 1, so the list
  // starts at version 2, which was made by turn 0.
  let next = plan
  for (let turn = 0; turn < 50; turn++) {
    const content = { ...planContent(next), title: `Turn ${turn}` }
    next = addPlanVersion(next, content, { note: 'Turn', by: 'agent', at: turn })
  }
  expect(next.versions).toHaveLength(50)
  expect(next.versions[0]).toMatchObject({ version: 2, content: { title: 'Turn 0' } })
  // The content of the current version is the plan itself, so its entry holds no copy.
  expect(next.versions.filter(({ content }) => !content).map(({ version }) => version)).toEqual([51])
  expect(projectPlanSchema.safeParse(next).success).toBe(true)
})

// For b, a to a, b either scene could count as moved, and the expected b pins down how the tie is
// settled. In the last row b stays in place although its index changes, because only ids found in
// both lists are compared.
it.each([
  [['b', 'a'], ['a', 'b'], [['b', 'moved']]],
  [['a', 'b', 'c', 'd'], ['d', 'a', 'b', 'c'], [['d', 'moved']]],
  [
    ['a', 'b'],
    ['b', 'x'],
    [
      ['x', 'added'],
      ['a', 'removed'],
    ],
  ],
])('tells from %j to %j the fewest moves', (before, after, expected) => {
  const content = (ids: string[]) =>
    planContentSchema.parse({ title: 'T', brief: { goal: 'G' }, scenes: scenes(...ids) })
  const changes = planChanges(content(before), content(after))
  expect(changes.map(({ sceneId, kind }) => [sceneId, kind])).toEqual(expected)
})

it('gives a new scene no id that an earlier version holds', () => {
  const first = writeScript(plan, script(undefined, undefined), 2)
  const [, second] = first.scenes
  // Removing s2 leaves its id free in the present scenes but still held by version 2, so the next
  // unnamed scene has to become s3.
  const shorter = revisePlan(first, revision({ remove: [second!.id] }), 3)
  // After null puts the new scene first, which is why the loop can look at index 0 in both plans.
  const insert = [{ after: null, scene: scenes(undefined)[0] }]
  const longer = revisePlan(shorter, revision({ insert }), 4)
  const rewritten = writeScript(shorter, script(undefined), 4)
  for (const { scenes: later } of [longer, rewritten]) {
    expect(first.scenes.map(({ id }) => id)).not.toContain(later[0]!.id)
  }
})

it('renames and drops library assets in every version', () => {
  const withAssets = revisePlan(
    plan,
    revision({
      scenes: [{ sceneId: 'a', visual: { ...visual, assetIds: ['one', 'two'] } }],
      music: { source: 'library', assetId: 'song' },
      assets: [{ origin: 'person', kind: 'image', title: 'Logo', assetId: 'one' }],
    }),
    2,
  )
  // A further version moves the assets into the stored content of version 2 as well, so that the
  // renaming has to reach history and not just the present plan.
  const next = revisePlan(withAssets, revision({ title: 'Other' }), 3)
  // `one` is used by a scene and by the asset list but is told once.
  expect(planAssetIds(next)).toEqual(['one', 'two', 'song'])

  // An undefined answer means the asset is gone: `two` and `song` disappear, and the music keeps
  // its source without an asset id.
  const renamed = remapPlanAssets(next, (id) => (id === 'one' ? 'uno' : undefined))
  expect(planAssetIds(renamed)).toEqual(['uno'])
  expect(renamed.versions[1]?.content?.scenes[0]?.visual.assetIds).toEqual(['uno'])
  expect(renamed.music).toEqual({ source: 'library' })
  expect(projectPlanSchema.safeParse(renamed).success).toBe(true)
})
