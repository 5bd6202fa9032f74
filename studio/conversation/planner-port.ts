import { isSameData } from '@quobrix/agent-core/plain-data'
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import { newReason, TextError } from '@/base/text-error'
import { runHistoryCommand } from '@/document/core/history'
import { PlanStore } from '@/document/core/plan-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { PlannerPort } from './records'

let port: PlannerPort | null = null
const listeners = new Set<() => void>()

/** Publishes the open session's port; the answer removes it, unless another took its place. */
export function registerPlannerPort(next: PlannerPort): () => void {
  publish(next)
  return () => {
    if (port === next) publish(null)
  }
}

/** Without one the planner can only be read. */
export function plannerPort(): PlannerPort | null {
  return port
}

export function onPlannerPort(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** One undo step; what it throws is the sentence to show. */
export function editProjectPlan(projectId: string, before: ProjectPlan, next: ProjectPlan): void {
  const { plan, projectId: owner } = PlanStore.getState()
  if (CurrentProjectStore.getState().currentProject?.id !== projectId || owner !== projectId) {
    throw new TextError(newReason('errors.planClosed'))
  }
  if (!isSameData(plan, before)) throw new TextError(newReason('errors.planChanged'))
  runHistoryCommand('EDIT_PLAN', () => PlanStore.setState({ plan: next }), { planId: next.id })
}

function publish(next: PlannerPort | null): void {
  port = next
  for (const listener of listeners) listener()
}
