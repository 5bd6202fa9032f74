import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import { useSyncExternalStore } from 'react'
import { notices } from '@/base/notices'
import { onPlannerPort, plannerPort } from '@/conversation/planner-port'
import type { PlannerPort } from '@/conversation/records'

/** Makes the next plan; throws the sentence to show. */
export type PlanEdit = (plan: ProjectPlan, at: number) => ProjectPlan

/** Null while the project has no session. */
export function usePlannerPort(projectId: string): PlannerPort | null {
  const port = useSyncExternalStore(onPlannerPort, plannerPort)
  return port?.projectId === projectId ? port : null
}

export async function editPlan(port: PlannerPort, plan: ProjectPlan, edit: PlanEdit): Promise<void> {
  try {
    const next = edit(plan, Date.now())
    const refusal = next === plan ? null : await port.editPlan(plan, next)
    if (refusal) notices.error(refusal)
  } catch (error) {
    notices.error((error as Error).message)
  }
}
