/*
 * Gives components the plan of a project, its figures and whether work on it is going on. The live
 * plan of the open project comes first, then the one remembered in a map that all users of the
 * hook share, then one read from storage. What is live or read with success goes into that map, so
 * a project keeps its last known plan after it is closed.
 */
import { type PlanScene, type ProjectPlan, projectPlanSchema } from '@quobrix/agent-core/plan/records'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { createLogger } from '@/base/logger'
import { useStore } from '@/base/use-store'
import { onPlannerPort, plannerPort } from '@/conversation/planner-port'
import { PlanStore } from '@/document/core/plan-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { hostedAccount } from '@/storage/session'
import { loadStoredPlan } from '@/storage/workspace/projects'
import { loadCatalogue } from '../generation/generation-controller'
import { GenerationStore } from '../generation/generation-store'
import { TaskListStore } from '../generation/task-list'
import { type PlanFigures, planFigures } from './plan-figures'
import { needsModelPrices, pricesWithModels } from './plan-prices'

const log = createLogger('Plan')

/** By project; null for one without a plan. */
const knownPlans = new Map<string, ProjectPlan | null>()

/** The plan of any project. Only that of the open one can be edited. */
export function usePlan(projectId: string): {
  plan: ProjectPlan | null
  loading: boolean
  editable: boolean
} {
  const live = useLivePlan(projectId)
  const [read, setRead] = useState<{ projectId: string; plan: ProjectPlan | null } | null>(null)
  if (live !== undefined) knownPlans.set(projectId, live)
  // The state may still hold the answer for the project shown before, so its id is compared first.
  const known = knownPlans.get(projectId) ?? (read?.projectId === projectId ? read.plan : undefined)
  // Asks `has` and not for the value, because null is a known answer too: the project has no plan.
  const isUnknown = live === undefined && !knownPlans.has(projectId)

  useEffect(() => {
    if (!isUnknown) return
    let isCurrent = true
    readStoredPlan(projectId).then((plan) => {
      // An answer for a project that was left meanwhile is not shown, though `readStoredPlan` has
      // already remembered it.
      if (isCurrent) setRead({ projectId, plan })
    })
    return () => {
      isCurrent = false
    }
  }, [projectId, isUnknown])

  // A failed read also sets `read`, with a null plan, so loading ends even though the map has no
  // entry.
  const isLoading = isUnknown && read?.projectId !== projectId
  return { plan: live ?? known ?? null, loading: isLoading, editable: Boolean(live) }
}

export function usePlanFigures(plan: ProjectPlan | null): PlanFigures | null {
  const models = useStore(GenerationStore, (state) => state.catalog)
  const needsModels = plan !== null && needsModelPrices(plan)
  useEffect(() => {
    if (needsModels) void loadCatalogue()
  }, [needsModels])
  // Worked out again when the catalogue arrives. Without a hosted account `undefined` is passed,
  // and `planFigures` uses its own prices of 0.
  return useMemo(
    () => plan && planFigures(plan, hostedAccount() ? pricesWithModels(models) : undefined),
    [plan, models],
  )
}

/** Whether the agent works, or a service still makes something for one of these scenes. */
export function useIsAtWork(scenes: readonly PlanScene[]): boolean {
  const isAgentAtWork = useSyncExternalStore(onPlannerPort, () => plannerPort()?.running === true)
  const tasks = useStore(TaskListStore, (state) => state.tasks)
  // The status `making` isn't enough: the task with the scene's key must still be active, so a
  // status left behind by an ended task doesn't count.
  const isMade = ({ build }: PlanScene) =>
    build?.status === 'making' &&
    tasks.some(({ key, status }) => key === build.taskKey && status === 'active')
  return isAgentAtWork || scenes.some(isMade)
}

/** Undefined while the project is not the open one. */
function useLivePlan(projectId: string): ProjectPlan | null | undefined {
  const openId = useStore(CurrentProjectStore, (state) => state.currentProject?.id)
  const { projectId: owner, plan } = useStore(PlanStore, (state) => state)
  // Both stores must name this project; otherwise a plan store that still holds another project's
  // plan would show it here.
  return openId === projectId && owner === projectId ? plan : undefined
}

/** A plan that can't be read counts as none, until somebody asks again. */
async function readStoredPlan(projectId: string): Promise<ProjectPlan | null> {
  try {
    const stored = await loadStoredPlan(projectId)
    const plan = stored && projectPlanSchema.parse(stored)
    // The project may have been opened during the read, and its live plan must not be overwritten
    // by the stored one.
    if (!knownPlans.has(projectId)) knownPlans.set(projectId, plan)
    return plan
  } catch (error) {
    // Nothing is put into the map here, so a component that mounts later reads the plan again.
    log.warn('A stored plan could not be read', projectId, error)
    return null
  }
}
