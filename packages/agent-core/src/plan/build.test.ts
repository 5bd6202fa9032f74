/*
 * Tests how a mark changes the build of one scene: what each status keeps from the build before,
 * and when the plan comes back untouched. The plans go through `projectPlanSchema`, so the marks
 * work on parsed data.
 */
import { expect, it } from 'vitest'
import { markSceneBuild, type PlanBuildMark } from './build'
import { type PlanSceneBuild, type ProjectPlan, projectPlanSchema } from './records'

function planWith(build?: PlanSceneBuild): ProjectPlan {
  const visual = { kind: 'stock', description: 'Rain' }
  return projectPlanSchema.parse({
    id: 'plan',
    title: 'Launch',
    brief: { goal: 'Sell' },
    scenes: [
      { id: 'a', beat: 'Hook', visual, build },
      { id: 'b', beat: 'End', visual },
    ],
    version: 1,
    createdAt: 1,
    updatedAt: 1,
    versions: [{ version: 1, note: 'First plan', at: 1, by: 'agent' }],
  })
}

const ready: PlanSceneBuild = {
  status: 'ready',
  taskKey: 'job',
  itemIds: ['clip'],
  previewFrame: 0,
  previewAssetId: 'still',
}

// Each row gives the build before, the mark and the build after. Queueing drops everything, even
// the progress sent with it; making does not inherit the earlier 0.4; a failure falls back to the
// earlier error, then to a fixed sentence.
it.each<[PlanSceneBuild | undefined, Omit<PlanBuildMark, 'sceneId'>, PlanSceneBuild]>([
  [ready, { status: 'queued', progress: 0.5 }, { status: 'queued' }],
  [{ status: 'making', progress: 0.4 }, { status: 'making' }, { status: 'making' }],
  [undefined, { status: 'failed' }, { status: 'failed', error: 'This scene could not be made.' }],
  [
    { status: 'failed', error: 'No credits' },
    { status: 'failed' },
    { status: 'failed', error: 'No credits' },
  ],
  [ready, { status: 'ready', itemIds: ['other'] }, { ...ready, itemIds: ['other'] }],
])('from %j the mark %j makes %j', (before, mark, after) => {
  const marked = markSceneBuild(planWith(before), { sceneId: 'a', ...mark }, 7)
  expect(marked.scenes[0]?.build).toEqual(after)
})

it('changes the plan in place, and only when the mark is new', () => {
  const mark: PlanBuildMark = { sceneId: 'a', status: 'ready', previewFrame: 12, itemIds: ['clip'] }
  const marked = markSceneBuild(planWith(), mark, 7)
  expect(marked).toMatchObject({ version: 1, updatedAt: 7 })
  // Parsing yields a separate copy, so `toBe` shows that sameness is judged by content and that
  // time 8 is not written.
  const reloaded = projectPlanSchema.parse(marked)
  expect(markSceneBuild(reloaded, mark, 8)).toBe(reloaded)
  // A new `markerId` is enough to make the mark count, although the build itself is equal.
  expect(markSceneBuild(reloaded, { ...mark, markerId: 'm' }, 9).scenes[0]?.markerId).toBe('m')
  expect(() => markSceneBuild(marked, { ...mark, sceneId: 'x' }, 8)).toThrow(
    'The plan has no scene x; its scenes are a, b.',
  )
})
