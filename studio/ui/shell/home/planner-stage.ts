/*
 * Holds the id of the project whose plan is shown; null means that no plan is open.
 */
import { createStore } from '@/base/store'

/** Whose plan covers the editor. */
export const PlannerStage = createStore<{ projectId: string | null }>(() => ({ projectId: null }))

export function openPlanner(projectId: string): void {
  PlannerStage.setState({ projectId })
}

export function closePlanner(): void {
  PlannerStage.setState({ projectId: null })
}
