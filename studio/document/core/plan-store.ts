import { type ProjectPlan, projectPlanSchema } from '@quobrix/agent-core/plan/records'
import { createStore } from '@/base/store'
import { CurrentProjectStore } from './project-store'

interface PlanState {
  /** Whose plan this is: for a moment it may still be the last project's. */
  projectId: string | null
  plan: ProjectPlan | null
  /** A stored plan that its schema refuses; saving writes it back as it is. */
  unreadable: unknown
  /** What the open project holds; null for none. */
  hydrate(plan: unknown): void
}

export const PlanStore = createStore<PlanState>((set, get) => ({
  projectId: null,
  plan: null,
  unreadable: undefined,
  hydrate(stored) {
    const projectId = CurrentProjectStore.getState().currentProject?.id ?? null
    const held = get()
    if (held.projectId === projectId && (held.plan ?? held.unreadable ?? null) === stored) return
    const read = projectPlanSchema.safeParse(stored)
    if (read.success) set({ projectId, plan: read.data, unreadable: undefined })
    else set({ projectId, plan: null, unreadable: stored ?? undefined })
  },
}))
