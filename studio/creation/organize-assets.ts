/*
 * Sends each call of the organizing tool to the code that can plan it. A call with a series or
 * blueprint operation goes to the planners beside this module, which are loaded on demand, and
 * must hold nothing else. The rest goes to the executor, along with the saved blueprints if a
 * proposed plan refers to one.
 */
import type { OrganizationOperation } from '@quobrix/agent-core/operations/library'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { refuseInvalid } from '@/executor/core/errors'
import { organizeAssets as organizeLibraryAndPlan } from '@/executor/edits/organize-assets'
import type { HandlerContext, ToolPlan } from '@/executor/records'
import { BlueprintStore } from './home/blueprints'

type WorkspaceOperation = Extract<
  OrganizationOperation,
  { type: 'save_series' | 'remember_series' | 'save_blueprint' | 'delete_blueprint' }
>

/**
 * Serves as the list of operations handled here and as the wording of their refusals. The `Record`
 * type demands an entry for every type in the union.
 */
const ALONE: Readonly<Record<WorkspaceOperation['type'], string>> = {
  save_series: 'Save a series in a call of its own.',
  remember_series: 'Remember a rule in a call of its own.',
  save_blueprint: 'Save a blueprint in a call of its own.',
  delete_blueprint: 'Delete a blueprint in a call of its own.',
}

/** Series and blueprints are kept here; every other operation goes on to the executor. */
export async function organizeAssets(
  call: ToolCall<'organize_assets'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const { operations } = call.args
  const operation = operations.find((candidate) => candidate.type in ALONE) as WorkspaceOperation | undefined
  if (!operation) return organizeLibraryAndPlan(call, context, await savedBlueprints(operations))
  // A `save_series` beside one other operation is refused as a whole, with the text for
  // `save_series`.
  if (operations.length > 1) refuseInvalid(ALONE[operation.type])
  const { projectId } = call.scope
  if (operation.type === 'save_blueprint' || operation.type === 'delete_blueprint') {
    return (await import('./home/blueprint-tools')).planBlueprintOperation(operation, projectId)
  }
  return (await import('./series/series-tools')).planSeriesOperation(operation, projectId, context)
}

async function savedBlueprints(operations: readonly OrganizationOperation[]) {
  // Undefined unless a plan names a blueprint, so other calls don't load the list.
  if (!operations.some((operation) => operation.type === 'propose_plan' && operation.blueprint)) return
  await BlueprintStore.getState().loadList()
  // The state is fetched anew, after the load has filled it.
  return new Map(BlueprintStore.getState().blueprints.map((blueprint) => [blueprint.id, blueprint]))
}
