/*
 * Turns the agent's request to save or delete a blueprint into a plan of what will be done.
 * Preparing the plan only reads the stores and refuses what cannot be done; `validate` then
 * changes the workspace through `BlueprintStore`, and `commit` merely composes the report.
 * `validate` therefore has to succeed before `commit` is called, or the report would tell of a
 * write that did not happen.
 */
import type { OrganizationOperation } from '@quobrix/agent-core/operations/library'
import { newId } from '@/base/ids'
import { pendingCreationRequest } from '@/conversation/requests/pending-request'
import { CurrentProjectStore } from '@/document/core/project-store'
import { refuseInvalid, ToolCallError } from '@/executor/core/errors'
import { fact } from '@/executor/core/facts'
import { openPlan } from '@/executor/edits/organize-assets'
import { refusingErrors } from '@/executor/edits/refusals'
import type { ToolPlan } from '@/executor/records'
import { BlueprintStore, buildBlueprint } from './blueprints'

type SaveBlueprint = Extract<OrganizationOperation, { type: 'save_blueprint' }>
type DeleteBlueprint = Extract<OrganizationOperation, { type: 'delete_blueprint' }>

/** Blueprints lie in the workspace: they are written once the person agrees, and no undo takes them back. */
export function planBlueprintOperation(
  operation: SaveBlueprint | DeleteBlueprint,
  projectId: string,
): ToolPlan | Promise<ToolPlan> {
  return operation.type === 'save_blueprint' ? planSave(operation, projectId) : planDelete(operation)
}

function planSave({ name, description }: SaveBlueprint, projectId: string): ToolPlan {
  // Built here once, so the text shown, the entry written and the id reported all belong to the
  // same blueprint, even if the project changes in the meantime.
  const blueprint = blueprintOfProject(name, description, projectId)
  const { id: blueprintId, plan, source } = blueprint
  const kept = plan
    ? `its brief and ${plan.scenes.length} scenes, the request and look`
    : 'its request and look'
  return {
    summary: `Save "${blueprint.name}" as a blueprint`,
    details: [
      `Keeps ${kept} as a blueprint of this workspace, shown in the composer's blueprints on Home and in the chat.`,
      'The project is not changed. A blueprint of the same name is replaced.',
    ],
    isLasting: true,
    // The write stands here because `commit` returns its result synchronously and could neither
    // wait for the file nor report its failure.
    validate: () =>
      BlueprintStore.getState()
        .save(blueprint)
        .catch(() => failed(blueprint.name, 'saved to')),
    commit: () => ({
      summary: `Saved the blueprint "${blueprint.name}" (${kept}). It is in the composer's blueprints; a request from it starts the plan with plan propose --blueprint ${blueprintId}.`,
      data: { blueprintId, source, timelineChanged: false },
    }),
  }
}

async function planDelete({ blueprintId }: DeleteBlueprint): Promise<ToolPlan> {
  const blueprint = await BlueprintStore.getState().load(blueprintId)
  if (!blueprint) {
    return refuseInvalid(
      `This workspace has no saved blueprint ${blueprintId}. It may have been deleted already.`,
    )
  }
  // Read before the deletion, since the entry is no longer in the list when `commit` names it.
  const { name } = blueprint
  return {
    summary: `Delete the blueprint "${name}"`,
    details: [
      fact('gone', `Removes "${name}" from the composer's blueprints in this workspace.`, { name }),
      'Projects and videos already made from it are not changed. This cannot be undone.',
    ],
    isLasting: true,
    validate: () =>
      BlueprintStore.getState()
        .delete(blueprintId)
        .catch(() => failed(name, 'deleted from')),
    commit: () => ({
      summary: `Deleted the blueprint "${name}". It no longer starts videos in the composer.`,
      data: { blueprintId, timelineChanged: false },
    }),
  }
}

function blueprintOfProject(name: string, description: string | undefined, projectId: string) {
  const plan = openPlan(projectId) ?? undefined
  const canvas = CurrentProjectStore.getState().currentProject?.metadata
  if (!canvas) return refuseInvalid('Wait for the project to load.')
  const started = pendingCreationRequest()
  // The pending request may belong to another project, and then it must not end up in this
  // blueprint. With null in its place, only a plan can still give the blueprint content.
  const request = started?.projectId === projectId ? started.request : null
  const id = newId()
  return refusingErrors(() =>
    buildBlueprint({ id, name, description, request, plan, canvas, at: Date.now() }),
  )
}

/**
 * Replaces the storage error with a sentence for the agent. When a write fails, the store has
 * already logged the cause and taken its change back by this point.
 */
function failed(name: string, what: 'saved to' | 'deleted from'): never {
  throw new ToolCallError(
    'error',
    `The blueprint "${name}" could not be ${what} the workspace folder. Check that Quobrix can still write to it, then try again.`,
  )
}
