/*
 * Sends the agent's save and delete operations for blueprints through `organizeAssets` against a
 * test workspace. The single test is one sequence: each step relies on what the earlier ones left
 * in the shared stores, so the order of the steps matters.
 */
import { proposePlan } from '@quobrix/agent-core/plan/revise'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { expect, test, vi } from 'vitest'
import { queuePendingRequest } from '@/conversation/requests/pending-request'
import { PlanStore } from '@/document/core/plan-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { HandlerContext } from '@/executor/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { organizeAssets } from '../organize-assets'
import type { Blueprint } from '../records'
import { BlueprintStore } from './blueprints'

const context = { assertCurrent() {} } as HandlerContext
const ask = (...operations: object[]) =>
  organizeAssets(
    { args: { operations }, scope: { projectId: 'film' } } as unknown as ToolCall<'organize_assets'>,
    context,
  )

test('the agent keeps a project as a blueprint, and throws one away', async () => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  await openTestWorkspace()
  const { project } = await createProject(
    { name: 'Film', description: '', width: 160, height: 90, fps: 30 },
    'film',
  )
  CurrentProjectStore.setState({ currentProject: project! })
  PlanStore.getState().hydrate(null)

  const save = { type: 'save_blueprint', name: 'Short film' }
  // With neither a plan nor a pending request there is nothing to build a blueprint from.
  await expect(ask(save)).rejects.toThrow('nothing to keep yet')
  queuePendingRequest('film', { request: { prompt: 'A short film' } })
  await expect(ask(save, save)).rejects.toThrow('Save a blueprint in a call of its own.')
  const saved = await ask(save)
  // Asking only prepares the operation. The list stays empty until `validate` runs, because that
  // is where the store is written.
  expect(BlueprintStore.getState().blueprints).toEqual([])
  await saved.validate!()
  const [blueprint] = BlueprintStore.getState().blueprints
  expect(blueprint).toMatchObject({ name: 'Short film', request: { prompt: 'A short film' } })

  const music = { source: 'library', mood: 'calm', bpm: 90 } as const
  const scenes = [{ beat: 'Dawn', visual: { kind: 'footage', description: 'Boats.', assetIds: ['boats'] } }]
  const input = { title: 'Film', brief: { goal: 'A film' }, scenes, music: { ...music, assetId: 'song' } }
  const plan = proposePlan(undefined, input as never, { id: 'plan', at: 1 })
  PlanStore.setState({ projectId: 'film', plan })
  await (await ask(save)).validate!()
  // The second save has the same name, so it replaces the first: the list must match exactly one
  // entry, now with a plan.
  expect(BlueprintStore.getState().blueprints).toMatchObject([{ plan: { music } }])
  // The asset ids must not travel with the blueprint. The pattern is case-sensitive, so the
  // description "Boats." may stay while the id `boats` may not.
  expect(JSON.stringify(BlueprintStore.getState().blueprints)).not.toMatch(/song|boats/)

  const [{ id: blueprintId }] = BlueprintStore.getState().blueprints as [Blueprint]
  const remove = await ask({ type: 'delete_blueprint', blueprintId })
  await remove.validate!()
  expect(BlueprintStore.getState().blueprints).toEqual([])
  // The id is looked up while the operation is being prepared, so a second deletion is refused
  // before any `validate`.
  await expect(ask({ type: 'delete_blueprint', blueprintId })).rejects.toThrow('has no saved blueprint')
})
