import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import { useSyncExternalStore } from 'react'
import { notices } from '@/base/notices'
import { errorText, reasonOf } from '@/base/text-error'
import { editProjectPlan, onPlannerPort, plannerPort } from '@/conversation/planner-port'
import type { PlannerPort } from '@/conversation/records'

/** Makes the next plan; throws why there is none. */
export type PlanEdit = (plan: ProjectPlan, at: number) => ProjectPlan

/** Null while the project has no session. */
export function usePlannerPort(projectId: string): PlannerPort | null {
  const port = useSyncExternalStore(onPlannerPort, plannerPort)
  return port?.projectId === projectId ? port : null
}

/** Takes no agent, only the open project. */
export function editPlan(projectId: string, plan: ProjectPlan, edit: PlanEdit): void {
  try {
    const next = edit(plan, Date.now())
    if (next !== plan) editProjectPlan(projectId, plan, next)
  } catch (error) {
    notices.error(errorText(reasonOf(error, 'errors.planChanged')))
  }
}
