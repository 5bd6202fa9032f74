/*
 * Works out what a project's plan becomes after a list of plan operations, without touching any
 * store. Each operation receives the plan left by the one before, so a proposal can be followed by
 * its script in the same list. The caller saves the result, and compares it with the plan it
 * passed in to see whether anything changed.
 */
import type { OrganizationOperation } from '@quobrix/agent-core/operations/library'
import { markSceneBuild } from '@quobrix/agent-core/plan/build'
import type { PlanOperationOf } from '@quobrix/agent-core/plan/contents'
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import {
  proposePlan,
  revisePlan,
  type SavedPlanBlueprint,
  writeScript,
} from '@quobrix/agent-core/plan/revise'
import { newId } from '@/base/ids'
import { refuseInvalid } from '../core/errors'
import { refusingErrors } from './refusals'

export type PlanOperation = PlanOperationOf<OrganizationOperation>

/** The plan after the operations, each working on what the one before it left. */
export function planAfter(
  plan: ProjectPlan | null,
  operations: readonly PlanOperation[],
  at: number,
  blueprints: ReadonlyMap<string, SavedPlanBlueprint>,
): ProjectPlan {
  // Wraps the whole chain, so an error in any step ends it and no half-changed plan is returned.
  return refusingErrors(() => {
    let current = plan
    for (const operation of operations) current = applyPlanOperation(current, operation, at, blueprints)
    // With at least one operation there is a plan here, since every step returns one or throws.
    return current!
  })
}

/**
 * A proposal is the one operation that may start without a plan, so it is handled before the plan
 * is required.
 */
function applyPlanOperation(
  plan: ProjectPlan | null,
  operation: PlanOperation,
  at: number,
  blueprints: ReadonlyMap<string, SavedPlanBlueprint>,
): ProjectPlan {
  if (operation.type === 'propose_plan') {
    const { blueprint: id } = operation
    const blueprint = id === undefined ? undefined : blueprints.get(id)
    // Leaving out the blueprint is fine, but naming one that is not in the map is refused;
    // otherwise the proposal would quietly go ahead without it.
    if (id !== undefined && !blueprint) {
      refuseInvalid(`This workspace has no saved blueprint ${id}. It may have been deleted already.`)
    }
    return proposePlan(plan ?? undefined, operation, { id: newId(), at }, blueprint)
  }
  // Everything below changes an existing plan, and past this line it is known not to be null.
  if (!plan) refuseInvalid('This project has no plan yet. Propose one first with quobrix plan propose.')
  switch (operation.type) {
    case 'mark_build':
      return markSceneBuild(plan, operation, at)
    case 'write_script':
      return writeScript(plan, operation, at)
    case 'revise_script':
      return revisePlan(plan, operation, at)
  }
}
