import { isSameData } from '@quobrix/agent-core/plain-data'
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import { changeSnapshotTimelines } from '../compositions/every-timeline'
import { AssetOrganizationStore } from '../core/asset-organization-store'
import { HistoryStore } from '../core/history'
import { PlanStore } from '../core/plan-store'
import type { AssetOrganization, HistoryEntry, TimelineItem } from '../records'
import { withoutFileAddresses } from './session-addresses'

interface KeptHistory {
  undoStack: HistoryEntry[]
  redoStack: HistoryEntry[]
  organization: AssetOrganization
  plan: ProjectPlan | null
}

const MAX_PROJECTS = 8

/** Of projects that were left, the latest last. */
const keptHistories = new Map<string, KeptHistory>()

/** Before another project, or the same one again, fills the stores. */
export function keepHistory(projectId: string): void {
  const { undoStack, redoStack } = HistoryStore.getState()
  keptHistories.delete(projectId)
  if (undoStack.length + redoStack.length === 0) return
  const { organization } = AssetOrganizationStore.getState()
  keptHistories.set(projectId, { undoStack, redoStack, organization, plan: PlanStore.getState().plan })
  const [oldest] = keptHistories.keys()
  if (keptHistories.size > MAX_PROJECTS && oldest) keptHistories.delete(oldest)
}

/** Once the stores are filled: the steps go on when the project is still as it was left. */
export function recallHistory(projectId: string, isAsLeft: boolean): void {
  const kept = keptHistories.get(projectId)
  keptHistories.delete(projectId)
  HistoryStore.getState().clearHistory()
  if (!kept || !isAsLeft) return
  // Steps know folders and plan by their identity.
  if (isSameData(kept.organization, AssetOrganizationStore.getState().organization)) {
    AssetOrganizationStore.setState({ organization: kept.organization })
  }
  if (isSameData(kept.plan, PlanStore.getState().plan)) PlanStore.setState({ plan: kept.plan })
  const reopened = reopenEntries()
  HistoryStore.setState({
    undoStack: kept.undoStack.map(reopened),
    redoStack: kept.redoStack.map(reopened),
  })
}

/** The files may have got other addresses meanwhile. Most items lie in many steps and are changed once. */
function reopenEntries(): (entry: HistoryEntry) => HistoryEntry {
  const changed = new WeakMap<TimelineItem, TimelineItem>()
  const reopen = (item: TimelineItem) => {
    const next = changed.get(item) ?? withoutFileAddresses(item)
    changed.set(item, next)
    return next
  }
  return (entry) => ({
    ...entry,
    beforeSnapshot: changeSnapshotTimelines(entry.beforeSnapshot, (timeline) => {
      const items = timeline.items.map(reopen)
      return items.every((item, at) => item === timeline.items[at]) ? timeline : { ...timeline, items }
    }),
  })
}
